// Builds a tree from the table MIXED, and tells the seconds of processor time of each phase. With 1,000,000
// rows the lists go to disk.
//
// The growth is also given in nanoseconds for one entry of a list on one level ("grow_ns"), beside a bare
// partition of such a list in memory by a probe ("bare_ns").
//
// "useTree" classifies one row, and then tests all of them, with a tree that is noisy: one has 100 classes, one is made of
// 150 columns of 0 and 1. Each counter is the time or the memory of the whole statement, divided by that of the CALL that
// has built the tree.
#include <benchmark/benchmark.h>

#include "QRVHRXDataCursorCS.h"
#include "QRVHeadedModel.h"
#include "SPRINTClassifier.h"
#include "TreeOptions.h"
#include "compare.h"
#include "costOfProgram.h"
#include "mixed.h"

namespace {

// Times the preparation of the data from within, because the base class calls it in the course of
// another phase and it can't be timed from outside.
class TimedClassifier : public SPRINTClassifier {
public:
  using SPRINTClassifier::SPRINTClassifier;
  double sortSeconds = 0;

private:
  short prepareData() override {
    short rc = 0;
    // The time is assigned, not added, so a second call would replace that of the first.
    sortSeconds = processorSeconds([&] { rc = SPRINTClassifier::prepareData(); });
    return rc;
  }
};

// Splits a shuffled list by one random bit for each row, and gives the average time for one entry.
// The number of rows must be positive and fit the 32-bit row id.
double bareNanoseconds(long rows) {
  constexpr int Rounds = 20;
  std::minstd_rand generator(1);
  std::vector<SprintAtt> list(rows), first(rows + 1), second(rows + 1);
  BitProbe probe(rows);
  for (int32_t rid = 0; rid < rows; ++rid) {
    list[rid].rid = rid;
    probe.consider(rid, generator() % 2);
  }
  // After shuffling, the row ids come in no order, so the lookups jump about in the probe instead
  // of running through it.
  std::ranges::shuffle(list, generator);
  const double seconds = processorSeconds([&] {
    for (int round = 0; round < Rounds; ++round) {
      SprintAtt *toFirst = first.data(), *toSecond = second.data();
      for (const SprintAtt entry : list) {
        const bool goesFirst = probe.probe(entry.rid) == 1;
        *toFirst = *toSecond = entry;
        // Each entry is written to both sides, but only the pointer of its own side moves on, so
        // the next entry overwrites the stray copy. This avoids a branch on a random bit. If a, b,
        // c get 1, 0, 1, the first side ends up with a, c and the second with b.
        toFirst += goesFirst;
        toSecond += !goesFirst;
      }
      benchmark::DoNotOptimize(toFirst);
      benchmark::ClobberMemory();
    }
  });
  // For 1,000,000 rows the divisor is 20 million entries; 0.04 seconds would give 2 ns.
  return 1e9 * seconds / static_cast<double>(Rounds * rows);
}

void buildTree(benchmark::State &state, long rows, const char *options) {
  MixedTable table(rows);
  // The loan is declared before the descriptor that uses the caller's connection, and so outlives
  // it.
  const hrx::Database::Loan loan(table.database);
  QRVHRXDatabaseDescrCS caller(QRVHRXDatabaseDescrCS::ofCaller);
  QRVMsg::init({.errorFile = "NONE"});
  for (auto _ : state) {
    short rc = 0;
    QRVHRXDataCursorCS cursor(rc, "MIXED", caller, "", "MIXED");
    QRVDClassificationResult result(QRV_TREE_CLASSIFICATION);
    const auto global = std::make_shared<TreeGlobal>();
    // The parameters hold the addresses of the cursor and the result. Both are declared before the
    // classifier, so they are still there when it is destroyed, even after the result has taken it
    // over.
    global->ivParameters = {.data = &cursor, .targetFieldName = "CLASS", .result = &result};
    for (const QRVField *field : cursor.getFields())
      global->ivParameters.fieldNames.push_back(field->getName());
    setPowerAndCmdLineOptions(options, *global);

    // The phases share rc: once it is negative, the remaining ones are skipped and set no counter.
    // Positive codes do not stop the run.
    const auto phase = [&](const char *name, auto work) {
      if (rc >= 0) state.counters[name] = processorSeconds([&] { rc = work(); });
    };
    std::unique_ptr<TimedClassifier> owner;
    phase("1_read", [&] {
      owner = std::make_unique<TimedClassifier>(rc, global);
      return rc < 0 ? rc : owner->initialize();
    });
    TimedClassifier &classifier = *owner;
    phase("3_grow", [&] { return classifier.build(); });
    phase("4_prune", [&] { return classifier.pruneTree(); });
    phase("5_classify", [&] {
      classifier.checkDistributionSize(global->ivCollectStatistics, global->distrSizeThreshold);
      classifier.genDistr();
      return classifier.classifyData(false);
    });
    phase("6_write", [&]() -> short {
      if (classifier.initializeResult() < 0) return -2;
      // Only ownership moves here, so the reference classifier stays usable below as long as the
      // result keeps the object.
      result.setTreeClassifier(std::move(owner));
      return QRVHeadedModel::fromResult(result) ? 0 : -2;
    });
    if (rc < 0) {
      state.SkipWithError(QRVMsg::getInstance()->currentError().text.c_str());
      break;
    }

    double entries = 0;
    // A split node counts its rows once for each feature, as each feature has a list of them:
    // 200,000 rows and 10 features make 2,000,000 entries. Leaves are not split and add nothing.
    qrvForEachNode(*classifier.ivRoot, [&entries](const TreeNode &node) {
      if (!node.isLeaf()) entries += static_cast<double>(node.points()) * node.features();
    });
    state.counters["2_sort"] = classifier.sortSeconds;
    // Sorting runs inside the growing phase, so its time is taken out here. This must come before
    // grow_ns, which is computed from the reduced value.
    state.counters["3_grow"] = state.counters["3_grow"] - classifier.sortSeconds;
    state.counters["grow_ns"] = 1e9 * state.counters["3_grow"] / entries;
    state.counters["leaves"] = global->leafCount;
    state.counters["error_%"] = global->ivErrorRate;
  }
  state.counters["bare_ns"] = bareNanoseconds(rows);
  QRVMsg::exit();
}

// The last column of the table is CLASS.
void useTree(benchmark::State &state, ScratchDatabase &scratch, const std::string &table) {
  scratch.database.run("CREATE TABLE TREES (ID VARCHAR(20), MODEL DM_CLASMODEL)");
  scratch.database.run("CREATE TABLE RESULTS (ID VARCHAR(20), MODEL DM_CLASTESTRESULT)");
  // A subquery with one column DATA. It joins one element for each column of the table, such as
  // <Column name="X1" sqlType="DOUBLE"/>, and serves both the build and the test.
  const std::string data =
      "(SELECT udf_setColumns(udf_defMiningData(NULL, '" + table +
      "'), group_concat('<Column name=\"' || COLNAME ||"
      " '\" sqlType=\"' || COLTYPE || '\"/>', '')) AS DATA FROM SYSCAT.COLUMNS WHERE TABNAME = '" +
      table + "')";
  const auto cost = [&](const std::string &sql) { return costOf(serverProgram(), scratch.path, sql); };
  for (auto _ : state) {
    // This has to run first: it stores the model under the ID 'oak', which the next two statements
    // read.
    const auto build = cost(
        "CALL qrv_spbuildClasModel((SELECT udf_defClasTask(NULL, DATA, NULL, udf_clasSetTarget("
        "udf_clasUseDataSpec(NULL, udf_genLogDataSpec(DATA)), 'CLASS')) FROM " +
        data + "), NULL, 'TREES', 'MODEL', 'ID', 'oak');");
    const auto row =
        cost("SELECT * FROM qrvTreeClassApply('TREES', 'MODEL', 'ID', 'oak', qrv_record('X1', 1));");
    const auto test = cost("CALL qrv_sptestClasInputModel(" + data +
                           ", 'TREES', 'MODEL', 'ID', 'oak', 'RESULTS', 'MODEL', 'ID', 'oak');");
    if (!build || !row || !test) return state.SkipWithError("hrx has failed");
    // Each figure is a share of the build: 0.2 seconds against 20 gives 0.01.
    state.counters["row"] = row->seconds / build->seconds;
    state.counters["row_memory"] = row->megabytes / build->megabytes;
    state.counters["test"] = test->seconds / build->seconds;
    state.counters["test_memory"] = test->megabytes / build->megabytes;
  }
}

void useTreeOfManyClasses(benchmark::State &state) {
  MixedTable table(100'000);
  // Nine rows in ten get a class from X1 and X2: 20.68 and 79.678 give 2 * 10 + 7, so k27. X1 can
  // exceed 100, hence the % 100. Every tenth row gets a class from its row number alone, which is
  // the noise: row 10 gets 7919 % 100, so k19.
  table.database.run(
      "UPDATE MIXED SET CLASS = 'k' || CASE WHEN rowid % 10 THEN"
      " (CAST(X1 / 10 AS INTEGER) * 10 + CAST(X2 / 11 AS INTEGER)) % 100 ELSE rowid * 7919 / 10 % 100 END");
  useTree(state, table, "MIXED");
}
BENCHMARK(useTreeOfManyClasses)->Iterations(1)->Unit(benchmark::kSecond);

void useTreeOfManyFields(benchmark::State &state) {
  std::string columns, values;
  for (int column = 1; column <= 150; ++column) {
    columns.append("X").append(std::to_string(column)).append(" INTEGER, ");
    // Takes bit 20 of a product with a different odd factor for each column, 3 to 301. The largest
    // product is about 1.6e16, which fits SQLite's 64-bit integers.
    values.append("I * 2654435761 * ").append(std::to_string(2 * column + 1)).append(" >> 20 & 1, ");
  }
  ScratchDatabase table;
  table.database.run("CREATE TABLE FLAGS (" + columns + "CLASS VARCHAR(40))");
  // The class is computed from the row number and not from the flags: row 1 gives 48271 % 1009 =
  // 848, hence 0.
  table.database.run(
      "INSERT INTO FLAGS WITH RECURSIVE S (I) AS (SELECT 1 UNION ALL SELECT I + 1 FROM S WHERE I < 20000) "
      "SELECT " +
      values + "I * 48271 % 1009 % 2 FROM S");
  useTree(state, table, "FLAGS");
}
BENCHMARK(useTreeOfManyFields)->Iterations(1)->Unit(benchmark::kSecond);

// One iteration is enough for a run of this length, and the counters are overwritten in each round
// anyway.
#define BUILD(name, rows, options) \
  BENCHMARK_CAPTURE(buildTree, name, rows, options)->Iterations(1)->Unit(benchmark::kSecond)
// The small runs have identical tables, as the generator has a fixed seed, so they differ in their
// options only.
BUILD(small, 200000, "");
BUILD(smallUnified, 200000, "-unified");
BUILD(smallDepthFirst, 200000, "-depthFirst");
BUILD(smallOnDisk, 200000, "-onDisk");
BUILD(large, 1000000, "");

}  // namespace
