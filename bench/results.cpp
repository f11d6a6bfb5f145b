// Writing a clustering of many fields as a PMML document, beside a stream that gets nothing but the same
// numbers. The counter "bare" tells how many times as long it takes.
#include <benchmark/benchmark.h>

#include <deque>
#include <random>
#include <sstream>

#include "QRVDClusteringResult.h"
#include "compare.h"

namespace {

// Gives the result this many clusters of fields with 40 buckets each.
void fill(QRVDClusteringResult &result, std::deque<QRVNumericField> &fields, int clusters) {
  // The fixed seed gives the same clustering on every call. All statistics draw from this one
  // generator in turn, so each gets values of its own.
  std::mt19937 random(1);
  std::uniform_real_distribution<double> values(0, 1000);
  const auto statistics = [&] {
    // Values run from 0 to 1000 but the limits from 100 to 900, so about 80 of the 400 values fall
    // outside the limits.
    QRVContinuousStatistics filled({.nbBuckets = 40, .lowestLimit = 100, .highestLimit = 900});
    for (int i = 0; i < 400; ++i) filled.update(values(random), true);
    filled.complete();
    return filled;
  };
  QRVDContinuousFields used;
  for (QRVNumericField &field : fields) {
    field.setStatistics(statistics());
    // Only the address is stored here, so the caller's fields have to stay where they are while
    // the list is in use.
    used.push_back({&field});
  }
  result.initialize({}, used);
  for (int i = 0; i < clusters; ++i) {
    QRVDCluster cluster;
    cluster.name = QRVString::fromInt(i + 1);
    // The statistics of a cluster are appended in the order of the fields; their position is all
    // that ties them to a field here.
    for (size_t field = 0; field < fields.size(); ++field)
      cluster.continuousStatistics.push_back(statistics());
    // Each cluster goes in once for each mode, and the bare loop below visits both modes too. With
    // 10 clusters of 50 fields it walks through 1000 statistics.
    result.addCluster(cluster, QRV_CLUSTER_FOR_APPLICATION);
    result.addCluster(cluster, QRV_CLUSTER_FOR_VISUALIZATION);
  }
}

void writeClustering(benchmark::State &state) {
  std::deque<QRVNumericField> fields;
  // A deque leaves its elements in place when it grows at the end, so a field is never moved after
  // it has been built.
  for (int i = 0; i < 50; ++i) fields.emplace_back("FIELD_" + std::to_string(i), QRV_CONTINUOUS);
  QRVDClusteringResult result;
  fill(result, fields, state.range(0));

  size_t bytes = 0;
  compare(
      state,
      [&] {
        std::ostringstream out;
        // Both streams use 16 digits, since formatting numbers is the work they share.
        out.precision(16);
        QRVUXMLostream xml(out);
        if (result.saveResults(xml) != 0) state.SkipWithError("cannot write the document");
        // This is the size of one document. Every round writes the same result, so the last size
        // multiplied by the rounds gives the total.
        bytes = out.view().size();
      },
      [&] {
        std::ostringstream out;
        out.precision(16);
        for (const QRV_ClusterUseMode mode : {QRV_CLUSTER_FOR_APPLICATION, QRV_CLUSTER_FOR_VISUALIZATION})
          for (const QRVDCluster *cluster : result.getClusters(mode))
            for (const QRVContinuousStatistics &statistics : cluster->continuousStatistics) {
              for (const long frequency : statistics.getListedFrequencies()) out << ' ' << frequency;
              for (const double sum : statistics.getListedValuesSums()) out << ' ' << sum;
              for (const double sum : statistics.getListedSquaresSums()) out << ' ' << sum;
            }
        benchmark::DoNotOptimize(out.view().size());
      });
  state.SetBytesProcessed(state.iterations() * bytes);
  state.counters["MB"] = bytes / 1e6;
}
BENCHMARK(writeClustering)->Arg(10)->Arg(50)->Arg(250)->UseManualTime()->Unit(benchmark::kMillisecond);

}  // namespace
