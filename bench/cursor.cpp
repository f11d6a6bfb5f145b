// Reads a table of 1,000,000 rows with 8 numeric columns through the data cursor, record by record, beside
// the same fetches without it. A pass should take at most 1.5 times as long.
#include "QRVHRXDataCursorCS.h"
#include "compare.h"
#include "tableOfNumbers.h"

namespace {

constexpr char select[] =
    "SELECT \"A\", \"B\", \"C\", \"D\", \"E\", \"F\", \"G\", \"H\" FROM \"T\" FOR FETCH ONLY";

// Both passes add up a value of each record, which shows that all have arrived.
double fetches(QRVHRXDatabaseDescr &connection) {
  QRVRowBlocks rows(connection, TableOfNumbers::columns, {});
  rows.open(select);
  double sum = 0;
  while (rows.fetch() == QRVRowBlocks::ROWS)
    for (size_t row = 0; row < rows.nbRows(); ++row) sum += QRVRowBlocks::numbers(rows.row(row))[0];
  return sum;
}

double records(QRVDataInput &cursor) {
  cursor.rewind();
  const QRVField &field = *cursor.getFields().front();
  double sum = 0;
  while (cursor.getNextRecord()) sum += field.getRealValue();
  return sum;
}

void readRecords(benchmark::State &state) {
  TableOfNumbers table;
  const hrx::Database::Loan loan(table.database);
  QRVHRXDatabaseDescrCS caller(QRVHRXDatabaseDescrCS::ofCaller);
  short rc = 0;
  QRVHRXDataCursorCS cursor(rc, "T", caller, "", "T");
  if (cursor.open() < 0) state.SkipWithError("The table cannot be read.");
  std::vector<double> fetchTimes, recordTimes, ratios;
  for (auto _ : state) {
    double sum = 0;
    fetchTimes.push_back(seconds([&] { sum += fetches(caller); }));
    recordTimes.push_back(seconds([&] { sum -= records(cursor); }));
    ratios.push_back(recordTimes.back() / fetchTimes.back());
    if (sum != 0) state.SkipWithError("The passes differ.");
  }
  cursor.close();
  state.counters["fetches_ms"] = 1000 * median(fetchTimes);
  state.counters["records_ms"] = 1000 * median(recordTimes);
  state.counters["records/fetches"] = median(ratios);
}
BENCHMARK(readRecords)->Unit(benchmark::kMillisecond)->Iterations(25);

}  // namespace
