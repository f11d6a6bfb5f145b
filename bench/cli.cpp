// Reads a table of 1,000,000 rows with 8 numeric columns as the data cursor does, block by block, and
// compares it with the bare loop over the same SELECT: the first pass should take at most twice that time,
// and a second pass over unchanged data at most a fifth of the first.
#include <cstring>

#include "compare.h"
#include "hrxcli.h"
#include "tableOfNumbers.h"

namespace {

constexpr size_t columns = TableOfNumbers::columns;
constexpr char select[] = "SELECT A, B, C, D, E, F, G, H FROM T FOR FETCH ONLY";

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

void readTable(benchmark::State &state) {
  TableOfNumbers table;
  std::vector<double> bareTimes, firstToBare, secondToFirst;
  for (auto _ : state) {
    const hrx::Database::Loan loan(table.database);  // its end forgets the kept result
    SQLHANDLE env = 0, connection = 0;
    SQLAllocEnv(&env);
    SQLAllocConnect(env, &connection);
    SQLConnect(connection, nullptr, SQL_NTS, nullptr, SQL_NTS, nullptr, SQL_NTS);
    double sum = 0;
    const double bare = seconds([&] { stepThrough(table.database.handle()); });
    const double first = seconds([&] { sum += fetchAll(connection); });
    const double second = seconds([&] { sum -= fetchAll(connection); });
    bareTimes.push_back(bare);
    firstToBare.push_back(first / bare);
    secondToFirst.push_back(second / first);
    if (sum != 0) state.SkipWithError("The passes differ.");
    SQLDisconnect(connection);
    SQLFreeConnect(connection);
    SQLFreeEnv(env);
  }
  state.counters["bare_ms"] = 1000 * median(bareTimes);
  state.counters["first/bare"] = median(firstToBare);
  state.counters["second/first"] = median(secondToFirst);
}
BENCHMARK(readTable)->Unit(benchmark::kMillisecond)->Iterations(15);

}  // namespace
