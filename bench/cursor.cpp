// Reads a table of 1,000,000 rows with 8 numeric columns through the data cursor, record by record, beside
// the same fetches without it. A pass should take at most 1.5 times as long.
#include <benchmark/benchmark.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>

#include "QRVHRXDataCursorCS.h"
#include "database.h"

namespace {

constexpr size_t columns = 8;
constexpr char select[] =
    "SELECT \"A\", \"B\", \"C\", \"D\", \"E\", \"F\", \"G\", \"H\" FROM \"T\" FOR FETCH ONLY";

void makeTable(hrx::Database &database) {
  database.run(
      "CREATE TABLE T (A INTEGER, B INTEGER, C DOUBLE, D DOUBLE, E DOUBLE, F REAL, G SMALLINT, H "
      "DECIMAL(9,2))");
  database.run(
      "WITH RECURSIVE N(I) AS (SELECT 1 UNION ALL SELECT I + 1 FROM N WHERE I < 1000000) "
      "INSERT INTO T SELECT I, I % 90, I / 7.0, I * 0.001, sqrt(I), 1.0 / I, I % 7, I / 100.0 FROM N");
}

// Both passes add up a value of each record, which shows that all have arrived.
double fetches(QRVConnection &connection) {
  QRVRowBlocks rows(connection, columns, {});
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

template <class Work>
double millisecondsOf(Work work) {
  const auto start = std::chrono::steady_clock::now();
  work();
  return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count();
}

double median(std::vector<double> values) {
  std::ranges::nth_element(values, values.begin() + values.size() / 2);
  return values[values.size() / 2];
}

void readRecords(benchmark::State &state) {
  char path[] = "/tmp/hrxbenchXXXXXX";
  close(mkstemp(path));
  {
    hrx::Database database(path, true);
    makeTable(database);
    const hrx::Database::Loan loan(database);
    QRVHRXDatabaseDescrCS caller(QRVHRXDatabaseDescrCS::ofCaller);
    short rc = 0;
    QRVHRXDataCursorCS cursor(rc, "T", caller, "", "T");
    if (cursor.open() < 0) state.SkipWithError("The table cannot be read.");
    std::vector<double> fetchTimes, recordTimes, ratios;
    for (auto _ : state) {
      double sum = 0;
      fetchTimes.push_back(millisecondsOf([&] { sum += fetches(caller); }));
      recordTimes.push_back(millisecondsOf([&] { sum -= records(cursor); }));
      ratios.push_back(recordTimes.back() / fetchTimes.back());
      if (sum != 0) state.SkipWithError("The passes differ.");
    }
    cursor.close();
    state.counters["fetches_ms"] = median(fetchTimes);
    state.counters["records_ms"] = median(recordTimes);
    state.counters["records/fetches"] = median(ratios);
  }
  unlink(path);
}
BENCHMARK(readRecords)->Unit(benchmark::kMillisecond)->Iterations(25);

}  // namespace
