// Reads tables through the data cursor, record by record: one of 1,000,000 rows with 8 numeric columns, which should
// take at most 1.5 times as long as the same fetches without it; and some with few and many columns of TEXT, which
// should take less time than a bare loop through the same SELECT.
#include <cstring>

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

// Categories, as most texts are.
struct TableOfTexts : ScratchDatabase {
  TableOfTexts(long columns, long rows) {
    std::string names, values;
    for (long i = 0; i < columns; ++i) {
      const std::string number = std::to_string(i), comma = i == 0 ? "" : ", ";
      names += comma + "C" + number + " TEXT";
      values += comma + "'text ' || (I + " + number + ") % 50";
    }
    database.run("CREATE TABLE T (" + names + ")");
    database.run("WITH RECURSIVE N(I) AS (SELECT 1 UNION ALL SELECT I + 1 FROM N WHERE I < " +
                 std::to_string(rows) + ") INSERT INTO T SELECT " + values + " FROM N");
  }
};

// Both passes add up the lengths of all texts.
size_t bareTexts(sqlite3 *database) {
  sqlite3_stmt *statement = nullptr;
  sqlite3_prepare_v2(database, "SELECT * FROM T", -1, &statement, nullptr);
  size_t length = 0;
  while (sqlite3_step(statement) == SQLITE_ROW)
    for (int i = 0; i < sqlite3_column_count(statement); ++i)
      length += std::strlen(reinterpret_cast<const char *>(sqlite3_column_text(statement, i)));
  sqlite3_finalize(statement);
  return length;
}

size_t texts(QRVDataInput &cursor) {
  cursor.rewind();
  size_t length = 0;
  while (cursor.getNextRecord())
    for (const QRVField *field : cursor.getFields())
      length += static_cast<const QRVCategoricalField *>(field)->getValue().size();
  return length;
}

void readTexts(benchmark::State &state) {
  TableOfTexts table(state.range(0), state.range(1));
  const hrx::Database::Loan loan(table.database);
  QRVHRXDatabaseDescrCS caller(QRVHRXDatabaseDescrCS::ofCaller);
  short rc = 0;
  QRVHRXDataCursorCS cursor(rc, "T", caller, "", "T");
  if (cursor.open() < 0) state.SkipWithError("The table cannot be read.");
  std::vector<double> recordTimes, ratios;
  for (auto _ : state) {
    size_t length = 0;
    const double bareTime = seconds([&] { length += bareTexts(table.database.handle()); });
    recordTimes.push_back(seconds([&] { length -= texts(cursor); }));
    ratios.push_back(recordTimes.back() / bareTime);
    if (length != 0) state.SkipWithError("The passes differ.");
  }
  cursor.close();
  state.counters["records_ms"] = 1000 * median(recordTimes);
  state.counters["records/bare"] = median(ratios);
}
BENCHMARK(readTexts)
    ->ArgNames({"columns", "rows"})
    ->Args({8, 100'000})
    ->Args({100, 10'000})
    ->Args({150, 10'000})
    ->Args({300, 10'000})
    ->Unit(benchmark::kMillisecond)
    ->Iterations(25);

}  // namespace
