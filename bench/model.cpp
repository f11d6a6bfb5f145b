// A result of 10 MB PMML becomes a stored model, beside zlib's own compression of the same bytes. The counters
// give both times in milliseconds, their ratio, and the most memory that was needed, in lengths of the document.
#include <benchmark/benchmark.h>
#include <zlib.h>

#include <chrono>
#include <fstream>

#include "QRVDResult.h"
#include "QRVHeadedModel.h"

namespace {

constexpr size_t Size = 10'000'000;  // characters

// Writes elements of one kind up to that size.
class Result : public QRVDResult {
public:
  using Element = size_t (*)(QRVUXMLostream &out, int number);  // gives its length
  explicit Result(Element element) : QRVDResult(QRV_DEMOGRAPHIC_CLUSTERING), ivElement(element) {}

private:
  short saveModelXML(QRVUXMLostream &out) const override {
    out.startElem("ClusteringModel");
    size_t size = 0;
    for (int i = 0; size < Size; ++i) size += ivElement(out, i);
    out.endElem("ClusteringModel");
    return 0;
  }

  Element ivElement;
};

size_t node(QRVUXMLostream &out, int number) {
  out.startElem("Node");
  out.writeAttr("score", number % 3 ? "good" : "bad");
  out.writeAttr("recordCount", number % 1000);
  out.startElem("SimplePredicate");
  out.writeAttr("field", "AGE");
  out.writeAttr("operator", "lessOrEqual");
  out.writeAttr("value", number % 90 + 0.5);
  out.endElem("SimplePredicate");
  out.endElem("Node");
  return 105;
}

size_t numbers(QRVUXMLostream &out, int number) {
  out.startElem("Array");
  for (int i = 0; i < 10; ++i) {
    out.writePCDATA(" ");
    out.writePCDATA(number * 0.37 + i / 7.0);
  }
  out.endElem("Array");
  return 185;
}

template <class Work>
double milliseconds(Work work) {
  const auto start = std::chrono::steady_clock::now();
  work();
  return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count();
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
    ours += milliseconds([&] {
      model = QRVHeadedModel::fromResult(result);
      if (!model || !model->getHeadedModelInBuffer()) state.SkipWithError("cannot store the result");
    });
    const std::string_view text = *model->getPMMLUTF16BEInBuffer();
    peak = std::max(peak, double(memory("VmHWM:") - before) / (text.size() / 2));
    zlibs += milliseconds([&] {
      uLongf length = compressBound(text.size());
      const auto room = std::make_unique_for_overwrite<Bytef[]>(length);
      compress(room.get(), &length, reinterpret_cast<const Bytef *>(text.data()), text.size());
    });
  }
  state.counters["ours"] = ours / state.iterations();
  state.counters["zlib"] = zlibs / state.iterations();
  state.counters["ratio"] = ours / zlibs;
  state.counters["memory"] = peak;
}
BENCHMARK_CAPTURE(storeResult, nodes, node)->Unit(benchmark::kMillisecond)->MinTime(3);
BENCHMARK_CAPTURE(storeResult, numbers, numbers)->Unit(benchmark::kMillisecond)->MinTime(3);

}  // namespace
