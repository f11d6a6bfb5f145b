// Association rules, in CPU time. "call" runs the whole CALL in the server, model stored, and tells how many
// times as long that takes ("bare") as the SELECT alone in SQLite's own program, which must be installed, and
// the most memory of the server ("MB"). "phases" tells where the seconds of such a build go.
#include <benchmark/benchmark.h>

#include <random>
#include <set>

#include "Apriori.h"
#include "KernelTrace.h"
#include "costOfProgram.h"
#include "qrvAssocBuild.h"
#include "scratchDatabase.h"

using namespace assoc;

namespace {

// A database with a table T of baskets, and the task that mines it.
struct Baskets : ScratchDatabase {
  Baskets(const char *options, int maxRuleLength) {
    task = format(
        R"(<DataMining><MiningTask trainData="D"><MiningData name="D" tableName="T">)"
        R"(<Column name="TID" alias="TID"/><Column name="ITEM" alias="ITEM"/></MiningData>)"
        R"(<MiningSettings powerOptions="%s"><LogicalDataSpec><MiningField name="TID" type="categorical"/>)"
        R"(<MiningField name="ITEM" type="categorical"/></LogicalDataSpec>)"
        R"(<RuleSettings minConfidence="60" maxRuleLength="%d"/>)"
        R"(<FieldUsageEntry field="TID" usageType="group"/>)"
        R"(<FieldUsageEntry field="ITEM" usageType="item"/></MiningSettings></MiningTask></DataMining>)",
        options, maxRuleLength);
    database.run("CREATE TABLE T (TID VARCHAR(40), ITEM VARCHAR(40))");
    database.run("CREATE TABLE MODELS (ID VARCHAR(20), MODEL DM_RULEMODEL)");
  }

  // itemsOf(number) gives the items of each.
  void fill(int count, auto itemsOf) {
    database.run("BEGIN");
    for (int number = 1; number <= count; ++number) {
      std::string rows;
      for (const int item : itemsOf(number)) rows += format(",('T%06d','I%d')", number, item);
      database.run("INSERT INTO T VALUES " + rows.substr(1));
    }
    database.run("COMMIT");
  }

  std::string task;
};

// Some items are popular, and so are some of 1000 patterns. 100,000 baskets have 999,710 rows, and with a
// support of 100 there are 9,250 itemsets and 16,010 rules.
void market(Baskets &baskets, int count) {
  std::minstd_rand generator(1);
  const auto random = [&](int below) { return static_cast<int>(generator() % below); };
  const auto skewed = [&] { return random(1000) * random(1000) / 1000; };
  std::vector<std::vector<int>> patterns(1000);
  for (std::vector<int> &pattern : patterns)
    for (int size = 2 + random(5); size > 0; --size) pattern.push_back(random(1000));
  baskets.fill(count, [&](int) {
    std::set<int> items;
    for (const size_t size = 4 + random(11); items.size() < size;) {
      if (random(2) == 1) {
        items.insert(skewed());
        continue;
      }
      for (const int item : patterns[skewed()])
        if (random(5) != 0) items.insert(item);
    }
    return items;
  });
}

// A table of 180 columns with two values each, as baskets: each has an item for every column. With a support of
// 1300 in 3000 baskets there are 106,928 itemsets of at most 3 items.
void dense(Baskets &baskets, int count) {
  std::minstd_rand generator;
  baskets.fill(count, [&](int) {
    std::vector<int> items;
    for (int column = 0; column < 180; ++column) items.push_back(10 * column + (generator() % 4 == 0));
    return items;
  });
}

// Few rows and very many itemsets: a basket has the divisors of its number, up to a twentieth of their count.
void divisors(Baskets &baskets, int count) {
  baskets.fill(count, [&](int number) {
    std::vector<int> items;
    for (int item = 1; item <= count / 20; ++item)
      if (number % item == 0) items.push_back(item);
    return items;
  });
}

// So many items that the counters of their pairs take ten times the budget. Hardly any pair is frequent.
void scattered(Baskets &baskets, int count) {
  std::minstd_rand generator;
  baskets.fill(count, [&](int) {
    std::set<int> items;
    while (items.size() < 12) items.insert(generator() % 25000);
    return items;
  });
}

struct Case {
  void (*fill)(Baskets &, int);
  int count;
  const char *options;
  int maxRuleLength = 0;
};

// ---- The whole --------------------------------------------------------------------------------------------

void call(benchmark::State &state, Case data) {
  Baskets baskets(data.options, data.maxRuleLength);
  data.fill(baskets, data.count);
  double all = 0, bare = 0;
  for (auto _ : state) {
    const auto select = costOf("sqlite3", baskets.path, "SELECT TID, ITEM FROM T ORDER BY TID;");
    const auto build =
        costOf(serverProgram(), baskets.path,
               "CALL qrv_spbuildRuleModel('" + baskets.task + "', NULL, 'MODELS', 'MODEL', 'ID', 'm');");
    if (!select || !build) return state.SkipWithError("sqlite3 or hrx has failed");
    state.SetIterationTime(build->seconds);
    all += build->seconds;
    bare += select->seconds;
    state.counters["MB"] = build->megabytes;
  }
  state.counters["bare"] = all / bare;
}

// ---- The phases -------------------------------------------------------------------------------------------

void phases(benchmark::State &state, Case data) {
  Baskets baskets(data.options, data.maxRuleLength);
  data.fill(baskets, data.count);
  const hrx::Database::Loan loan(baskets.database);
  QRVMsg::init({.errorFile = "NONE"});
  QRVHRXDatabaseDescrCS connection(QRVHRXDatabaseDescrCS::ofCaller);
  const auto cpu = [] { return static_cast<double>(std::clock()) / CLOCKS_PER_SEC; };
  for (auto _ : state) {
    short rc = 0;
    QRVAssocSeqPatParameters parameters(rc, baskets.task, connection);
    PatternPar pp;
    ControlPar cp;
    get_args(pp, cp, parameters);
    const double start = cpu();
    AprioriStat stat(false);
    Db db(rc, {*parameters.ivDataCursor, *parameters.ivGroupField, *parameters.ivItemField},
          {.keptBytes = pp.bufferSize / 2});
    DbStat dbStat(rc, db, false);
    dbStat.calc_nlarge(pp.minSupportCount);
    QRVKProgressIndicator progress;
    Apriori::Model found;
    Apriori{db, pp, cp, dbStat, stat, progress}.compute_rules(found);
    const double searched = stat.rows[stat.pass_no() - 1].cpu_time;
    state.counters = {{"1 read", stat.rows[0].cpu_time},
                      {"2 pairs", stat.rows[1].cpu_time - stat.rows[0].cpu_time},
                      {"3 later", searched - stat.rows[1].cpu_time},
                      {"4 rules", cpu() - start - searched}};

    std::unique_ptr<QRVHeadedModel> model;
    qrvAssocBuild(parameters, model);
    const QRVDAssociationResult &result = parameters.ivAssociationResult;
    const double built = cpu();
    model = QRVHeadedModel::fromResult(result);
    state.counters["5 write"] = cpu() - built;
    state.SetLabel(format("%zu itemsets, %zu rules", result.getItemsets().size(), result.getRules().size()));
  }
  QRVMsg::exit();
}

constexpr Case Market = {market, 100000, "-supcnt 100"}, Dense = {dense, 3000, "-supcnt 1300", 3},
               Deep = {divisors, 2000, "-supcnt 20"}, Wide = {divisors, 20000, "-supcnt 20", 3},
               Scattered = {scattered, 100000, "-supcnt 3"};
constexpr Case Million = {market, 1000000, "-supcnt 1000"},
               MillionInLittleMemory = {market, 1000000, "-supcnt 1000 -buf 16"};

// A child begins with the memory of this process, which the phases let grow: they come last.
BENCHMARK_CAPTURE(call, market, Market)->UseManualTime()->Iterations(5)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(call, dense, Dense)->UseManualTime()->Iterations(3)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(call, deep, Deep)->UseManualTime()->Iterations(3)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(call, wide, Wide)->UseManualTime()->Iterations(3)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(call, scattered, Scattered)->UseManualTime()->Iterations(3)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(call, million, Million)->UseManualTime()->Iterations(1)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(call, millionInLittleMemory, MillionInLittleMemory)
    ->UseManualTime()
    ->Iterations(1)
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(phases, market, Market)->Iterations(1)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(phases, dense, Dense)->Iterations(1)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(phases, deep, Deep)->Iterations(1)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(phases, wide, Wide)->Iterations(1)->Unit(benchmark::kMillisecond);

}  // namespace
