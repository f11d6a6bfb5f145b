// The whole call that clusters the 1,000,000 rows of MIXED, without CLASS, into at most 8 clusters, beside a
// bare scan that reads each of the same values once. The times are those of the processor.
#include <benchmark/benchmark.h>

#include "compare.h"
#include "mixed.h"
#include "server.h"

namespace {

void scan(sqlite3 *database) {
  sqlite3_stmt *rows = nullptr;
  sqlite3_prepare_v2(database, "SELECT X1, X2, X3, X4, X5, C1, C2, C3, C4, C5 FROM MIXED", -1, &rows,
                     nullptr);
  while (sqlite3_step(rows) == SQLITE_ROW) {
    for (int i = 0; i < 5; ++i) {
      benchmark::DoNotOptimize(sqlite3_column_double(rows, i));
      benchmark::DoNotOptimize(sqlite3_column_text(rows, 5 + i));
    }
  }
  sqlite3_finalize(rows);
}

void buildClusModel(benchmark::State &state) {
  MixedTable table(1000000);
  table.database.run("CREATE TABLE SEGMENTS (ID VARCHAR(20), MODEL DM_CLUSTERINGMODEL)");
  Server server(table.database);
  const auto valueOf = [&](const char *method, const std::vector<hrx::Value> &arguments) {
    return server.call(method, arguments).front();
  };

  std::string columns;
  for (const std::string number : {"1", "2", "3", "4", "5"})
    columns +=
        "<Column name='X" + number + "' sqlType='DOUBLE'/><Column name='C" + number + "' sqlType='VARCHAR'/>";
  const hrx::Value null;
  const hrx::Value data = valueOf("udf_setColumns", {valueOf("udf_defMiningData", {null, "MIXED"}), columns});
  const hrx::Value settings = valueOf("udf_clusUseDataSpec", {null, valueOf("udf_genLogDataSpec", {data})});
  const hrx::Value task =
      valueOf("udf_defClusTask", {null, data, valueOf("udf_setMaxNOClus", {settings, 8})});

  std::vector<double> callTimes, scanTimes, ratios;
  for (auto _ : state) {
    table.database.run("UPDATE MIXED SET X1 = X1 WHERE ROWID = 1");  // so that the server has kept no rows
    callTimes.push_back(processorSeconds([&] {
      server.call("qrv_spbuildClusModel", {task, null, "SEGMENTS", "MODEL", "ID", "mixed"});
    }));
    scanTimes.push_back(processorSeconds([&] { scan(table.database.handle()); }));
    ratios.push_back(callTimes.back() / scanTimes.back());
  }
  state.counters["call_s"] = median(callTimes);
  state.counters["scan_s"] = median(scanTimes);
  state.counters["call/scan"] = median(ratios);
}
BENCHMARK(buildClusModel)->Unit(benchmark::kSecond)->Iterations(5);

}  // namespace
