// What a progress report of a mining engine costs, beside the bare insert and commit of such a row: one
// report is one row, plus a look for cancel requests, which finds nothing to change. Raising a message is
// measured without an error table.
#include <benchmark/benchmark.h>

#include "../tests/messaging/reportTables.h"
#include "QRVHRXDatabaseDescr.h"
#include "QRVMessages.h"
#include "QRVMsg.h"
#include "scratchDatabase.h"

namespace {

// A new database that is lent to this thread as the connection of its caller.
class Call : public QRVHRXDatabaseDescr {
public:
  Call() {
    database().run(createProgressTable);
    SQLAllocEnv(&ivHenv);
    SQLAllocConnect(ivHenv, &ivHdbc);
    SQLConnect(ivHdbc, nullptr, 0, nullptr, 0, nullptr, 0);
    SQLSetConnectOption(ivHdbc, SQL_AUTOCOMMIT, SQL_AUTOCOMMIT_OFF);
    ivCallerConnection = true;
    QRVMsg::init({.name = "DM_buildClusModel", .errorFile = "/dev/null", .connection = this});
  }
  ~Call() {
    QRVMsg::exit();
    SQLDisconnect(ivHdbc);
    SQLFreeConnect(ivHdbc);
    SQLFreeEnv(ivHenv);
  }
  hrx::Database &database() { return ivScratch.database; }

private:
  ScratchDatabase ivScratch;
  hrx::Database::Loan ivLoan{ivScratch.database};
};

void bareRow(benchmark::State &state) {
  Call call;
  sqlite3 *database = call.database().handle();
  sqlite3_stmt *insert = nullptr;
  sqlite3_prepare_v2(
      database,
      "INSERT INTO PROGRESS VALUES (NULL, 'DM_buildClusModel', 3052, 'Building clusters', NULL, 1, 0.5, 0, "
      "'Unknown Quality Measure', 0.0, '2026-01-01-00.00.00', 0, 'Unknown Progress Message', NULL)",
      -1, &insert, nullptr);
  for (auto _ : state) {
    sqlite3_exec(database, "BEGIN", nullptr, nullptr, nullptr);
    sqlite3_step(insert);
    sqlite3_reset(insert);
    sqlite3_exec(database, "COMMIT", nullptr, nullptr, nullptr);
  }
  sqlite3_finalize(insert);
}
BENCHMARK(bareRow)->UseRealTime();

void progressReport(benchmark::State &state) {
  Call call;
  QRVMsg &messaging = *QRVMsg::getInstance();
  if (messaging.iinitStatus("PROGRESS", true) != 0) state.SkipWithError("no progress table");
  for (auto _ : state) messaging.iupdateStatusPhase(msg::buildingClusters, 1, 0.5);
}
BENCHMARK(progressReport)->UseRealTime();

void raisedMessage(benchmark::State &state) {
  Call call;
  for (auto _ : state)
    QRVMsg::exception(QRV_ERROR, QRV_DATA_ACCESS, msg::errorTableNotFound, {"SCHEMA", "TABLE"});
}
BENCHMARK(raisedMessage);

}  // namespace
