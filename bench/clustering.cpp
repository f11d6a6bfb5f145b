// Scoring records against clusters, the inner loop of clustering: nanoseconds for one record, cluster and
// field ("ns"), and how many times as long that takes ("bare") as reading nothing but the same rows of votes
// and members.
#include <benchmark/benchmark.h>

#include <algorithm>
#include <deque>
#include <random>

#include "QRVDClusteringResult.h"
#include "QRVSSegments.h"
#include "compare.h"

namespace {

// Fills segments with random records in random clusters and then times how long it takes to score
// each record against all clusters. Categories and Numbers offer the same members, so that one
// template measures both kinds of field. The fields need their statistics before the result is
// initialized with them, and the segments are built on that result.
constexpr int nbFields = 10, nbValues = 8, nbRecords = 1000;

// All benchmarks share this generator and none resets it, so the records of one depend on what ran
// before it.
std::mt19937 generator(1);
int random(int below) {
  return std::uniform_int_distribution(0, below - 1)(generator);
}

// Fields that hold a random value at each call of next.
struct Categories {
  // A deque leaves its elements in place as it grows, so the fields need not be movable while
  // their addresses are handed out.
  std::deque<QRVCategoricalField> fields;
  Categories() {
    for (int i = 0; i < nbFields; ++i) {
      QRVCategoricalField &field = fields.emplace_back("FIELD_" + std::to_string(i));
      field.initDiscrStatistics();
      // Each text is counted once, and next draws from the same eight, so no record holds a value
      // that the statistics have not seen.
      for (int value = 0; value < nbValues; ++value) {
        field.setValue("value " + std::to_string(value));
        field.updateDiscrStatistics();
      }
      field.completeDiscrStatistics();
    }
  }
  void initialize(QRVDResult &result) {
    QRVDDiscreteFields used;
    for (QRVField &field : fields) used.push_back({&field});
    result.initialize(used, {});
  }
  void next() {
    for (QRVCategoricalField &field : fields) field.setValue("value " + std::to_string(random(nbValues)));
  }
};

struct Numbers {
  std::deque<QRVNumericField> fields;
  Numbers() {
    for (int i = 0; i < nbFields; ++i) {
      QRVNumericField &field = fields.emplace_back("FIELD_" + std::to_string(i), QRV_CONTINUOUS);
      QRVContinuousStatistics statistics({.lowestLimit = 0, .highestLimit = 1000});
      // Covers 0 to 999 evenly, the range from which next draws.
      for (int value = 0; value < 1000; ++value) statistics.update(value, true);
      statistics.complete();
      field.setStatistics(statistics);
    }
  }
  void initialize(QRVDResult &result) {
    QRVDContinuousFields used;
    for (const QRVNumericField &field : fields) used.push_back({&field});
    result.initialize({}, used);
  }
  void next() {
    for (QRVNumericField &field : fields) field.setValue(random(1000));
  }
};

// Adds up two rows for each field of a record.
void readRows(const std::vector<double> &rows, const std::vector<int> &record, std::vector<double> &sums) {
  // One row has a cell for each cluster: with 10 clusters, row 3 and cluster 4 are at 34. Row 0
  // stands in for the members and is added for every field.
  const size_t length = sums.size();
  std::ranges::fill(sums, 0);
  for (const int row : record)
    for (size_t i = 0; i < length; ++i) sums[i] += rows[row * length + i] + rows[i];
}

template <class Fields>
void score(benchmark::State &state) {
  const int nbClusters = state.range(0);
  Fields fields;
  QRVDClusteringResult result;
  fields.initialize(result);
  std::vector<QRVSActiveField> active;
  short rc = 0;
  for (QRVField &field : fields.fields) active.emplace_back(rc, QRVFieldSettings{&field}, active.size());
  QRVSSegments segments(result, active, nbClusters);

  std::vector<QRVSSegments::Record> records(nbRecords);
  std::vector<std::vector<int>> rowsOfRecords(nbRecords);
  for (int i = 0; i < nbRecords; ++i) {
    // Must come before the values are read, as the active fields refer to these same fields.
    fields.next();
    for (const QRVSActiveField &field : active) records[i].push_back(field.getCurrentValue());
    // The bare work gets any 10 of the 80 rows, whatever the record holds; rows may repeat.
    for (int field = 0; field < nbFields; ++field) rowsOfRecords[i].push_back(random(nbFields * nbValues));
    segments.addMember(random(nbClusters), records[i]);
  }
  const std::vector<double> rows(nbFields * nbValues * nbClusters, 1);
  std::vector<double> sums(nbClusters);

  const double all = compare(
      state,
      [&] {
        for (const QRVSSegments::Record &record : records)
          benchmark::DoNotOptimize(segments.score(record, 0.5).data());
      },
      [&] {
        for (const std::vector<int> &record : rowsOfRecords) {
          readRows(rows, record, sums);
          benchmark::DoNotOptimize(sums.data());
        }
      });
  // With 50 clusters an iteration covers 1000 * 50 * 10 = 500,000 steps, so 1 ms for it means 2
  // ns.
  state.counters["ns"] = 1e9 * all / (state.iterations() * double(nbRecords) * nbClusters * nbFields);
}
BENCHMARK(score<Categories>)->Arg(10)->Arg(50)->Arg(200)->UseManualTime()->Unit(benchmark::kMicrosecond);
BENCHMARK(score<Numbers>)->Arg(10)->Arg(50)->Arg(200)->UseManualTime()->Unit(benchmark::kMicrosecond);

}  // namespace
