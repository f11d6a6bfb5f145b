// Reads a table of 1,000,000 rows with 8 numeric columns as the data cursor does, block by block, and
// compares it with the bare loop over the same SELECT: the first pass should take at most twice that time,
// and a second pass over unchanged data at most a fifth of the first.
#include <benchmark/benchmark.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <cstdlib>
#include <cstring>
#include <vector>

#include "database.h"
#include "hrxcli.h"

namespace {

constexpr size_t columns = 8;
constexpr char select[] = "SELECT A, B, C, D, E, F, G, H FROM T FOR FETCH ONLY";

void makeTable(hrx::Database &database) {
  database.run(
      "CREATE TABLE T (A INTEGER, B INTEGER, C DOUBLE, D DOUBLE, E DOUBLE, F REAL, G SMALLINT, H "
      "DECIMAL(9,2))");
  database.run(
      "WITH RECURSIVE N(I) AS (SELECT 1 UNION ALL SELECT I + 1 FROM N WHERE I < 1000000) "
      "INSERT INTO T SELECT I, I % 90, I / 7.0, I * 0.001, sqrt(I), 1.0 / I, I % 7, I / 100.0 FROM N");
}

void stepThrough(sqlite3 *database) {
  sqlite3_stmt *statement = nullptr;
  sqlite3_prepare_v2(database, "SELECT A, B, C, D, E, F, G, H FROM T", -1, &statement, nullptr);
  while (sqlite3_step(statement) == SQLITE_ROW) {
  }
  sqlite3_finalize(statement);
}

// The sum shows that every value has arrived.
double fetchAll(SQLHANDLE connection) {
  constexpr size_t rowWidth = columns * (sizeof(SQLINTEGER) + sizeof(double));
  constexpr size_t rowsInBlock = 100000 / rowWidth;
  std::vector<char> buffer(rowsInBlock * rowWidth);
  std::vector<SQLUSMALLINT> status(rowsInBlock);
  SQLHANDLE statement = 0;
  SQLAllocStmt(connection, &statement);
  SQLExecDirect(statement, select, SQL_NTS);
  SQLSetStmtOption(statement, SQL_ROWSET_SIZE, rowsInBlock);
  SQLSetStmtOption(statement, SQL_BIND_TYPE, rowWidth);
  for (size_t i = 0; i < columns; ++i) {
    char *const indicator = buffer.data() + i * (sizeof(SQLINTEGER) + sizeof(double));
    SQLBindCol(statement, static_cast<SQLUSMALLINT>(i + 1), SQL_C_DOUBLE, indicator + sizeof(SQLINTEGER),
               sizeof(double), reinterpret_cast<SQLINTEGER *>(indicator));
  }
  double sum = 0;
  SQLUINTEGER rows = 0;
  while (SQLExtendedFetch(statement, SQL_FETCH_NEXT, 0, &rows, status.data()) == SQL_SUCCESS) {
    for (size_t row = 0; row < rows; ++row) {
      double value;
      std::memcpy(&value, buffer.data() + row * rowWidth + sizeof(SQLINTEGER), sizeof value);
      sum += value;
    }
  }
  SQLFreeStmt(statement, SQL_DROP);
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

void readTable(benchmark::State &state) {
  char path[] = "/tmp/hrxbenchXXXXXX";
  close(mkstemp(path));
  {
    hrx::Database database(path, true);
    makeTable(database);
    // Other programs slow the machine down for a while: only times of the same moment compare.
    std::vector<double> bareTimes, firstToBare, secondToFirst;
    for (auto _ : state) {
      const hrx::Database::Loan loan(database);  // its end forgets the kept result
      SQLHANDLE env = 0, connection = 0;
      SQLAllocEnv(&env);
      SQLAllocConnect(env, &connection);
      SQLConnect(connection, nullptr, SQL_NTS, nullptr, SQL_NTS, nullptr, SQL_NTS);
      double sum = 0;
      const double bare = millisecondsOf([&] { stepThrough(database.handle()); });
      const double first = millisecondsOf([&] { sum += fetchAll(connection); });
      const double second = millisecondsOf([&] { sum -= fetchAll(connection); });
      bareTimes.push_back(bare);
      firstToBare.push_back(first / bare);
      secondToFirst.push_back(second / first);
      if (sum != 0) state.SkipWithError("The passes differ.");
      SQLDisconnect(connection);
      SQLFreeConnect(connection);
      SQLFreeEnv(env);
    }
    state.counters["bare_ms"] = median(bareTimes);
    state.counters["first/bare"] = median(firstToBare);
    state.counters["second/first"] = median(secondToFirst);
  }
  unlink(path);
}
BENCHMARK(readTable)->Unit(benchmark::kMillisecond)->Iterations(15);

}  // namespace
