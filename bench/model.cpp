// A result of 10 MB PMML becomes a stored model, beside zlib's own compression of the same bytes. The
// counters give both times in milliseconds, their ratio, and the most memory that was needed, in lengths of
// the document.
#include <benchmark/benchmark.h>
#include <zlib.h>

#include <fstream>
#include <random>

#include "QRVDResult.h"
#include "QRVHeadedModel.h"
#include "compare.h"

namespace {

constexpr size_t Size = 10'000'000;  // characters

// Writes elements of one kind up to that size.
class Result : public QRVDResult {
public:
  using Element = size_t (*)(QRVUXMLostream &out);  // gives its length
  explicit Result(Element element) : QRVDResult(QRV_DEMOGRAPHIC_CLUSTERING), ivElement(element) {}

private:
  short writeModelElement(QRVUXMLostream &out) const override {
    out.startElem("ClusteringModel");
    size_t size = 0;
    while (size < Size) size += ivElement(out);
    out.endElem("ClusteringModel");
    return 0;
  }

  Element ivElement;
};

std::minstd_rand chance;

// What tree models consist of, and clusterings.
size_t node(QRVUXMLostream &out) {
  out.startElem("Node");
  out.writeAttr("score", chance() % 3 ? "good" : "bad");
  out.writeAttr("recordCount", chance() % 5000);
  out.startElem("SimplePredicate");
  out.writeAttr("field", chance() % 2 ? "AGE" : "INCOME");
  out.writeAttr("operator", "lessOrEqual");
  out.writeAttr("value", chance() % 200 / 2.0);
  out.endElem("SimplePredicate");
  out.endElem("Node");
  return 105;
}

size_t statistics(QRVUXMLostream &out) {
  out.startElem("PartitionFieldStats");
  out.writeAttr("field", chance() % 2 ? "AGE" : "INCOME");
  out.startElem("Array");
  for (int i = 0; i < 12; ++i) {
    out.writePCDATA(" ");
    out.writePCDATA(chance() % 400);
  }
  out.endElem("Array");
  out.startElem("NumericInfo");
  out.writeAttr("mean", chance() % 100'000 / 37.0);
  out.writeAttr("standardDeviation", chance() % 10'000 / 7.0);
  out.endElem("NumericInfo");
  out.endElem("PartitionFieldStats");
  return 220;
}

// What the process has held in memory, in bytes; the peak can be set back.
size_t memory(const std::string &which) {
  std::ifstream status("/proc/self/status");
  for (std::string word; status >> word;) {
    if (size_t kilobytes; word == which && status >> kilobytes) return kilobytes * 1024;
  }
  return 0;
}

void storeResult(benchmark::State &state, Result::Element element) {
  const Result result(element);
  double ours = 0, zlibs = 0, peak = 0;
  for (auto _ : state) {
    std::ofstream("/proc/self/clear_refs") << 5;
    const size_t before = memory("VmRSS:");
    std::unique_ptr<QRVHeadedModel> model;
    ours += seconds([&] {
      model = QRVHeadedModel::fromResult(result);
      if (!model) state.SkipWithError("cannot store the result");
    });
    const size_t most = memory("VmHWM:");
    const std::string_view text = *model->getPMMLUTF16BEInBuffer();
    peak = std::max(peak, double(most - before) / (text.size() / 2));
    zlibs += seconds([&] {
      uLongf length = compressBound(text.size());
      const auto room = std::make_unique_for_overwrite<Bytef[]>(length);
      compress(room.get(), &length, reinterpret_cast<const Bytef *>(text.data()), text.size());
    });
  }
  state.counters["ours"] = 1000 * ours / state.iterations();
  state.counters["zlib"] = 1000 * zlibs / state.iterations();
  state.counters["ratio"] = ours / zlibs;
  state.counters["memory"] = peak;
}
BENCHMARK_CAPTURE(storeResult, tree, node)->Unit(benchmark::kMillisecond)->MinTime(3);
BENCHMARK_CAPTURE(storeResult, clustering, statistics)->Unit(benchmark::kMillisecond)->MinTime(3);

}  // namespace
