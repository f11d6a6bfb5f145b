// The XML writer on a document of 13 MB, beside the same characters appended to a string; and a trace
// statement that is off.
#include <benchmark/benchmark.h>

#include <charconv>
#include <sstream>
#include <string>

#include "QRVTrace.h"
#include "QRVUXMLostream.h"

namespace {

// Both writers loop over this same count, so that their times can be compared.
constexpr int records = 160000;  // of about 64 bytes
// The ampersand gives the loop over the characters its work: it grows from one character to five.
const std::string category = "a category with & and a few words";

void writeXml(benchmark::State &state) {
  std::size_t size = 0;
  for (auto _ : state) {
    std::ostringstream out;
    QRVUXMLostream xml(out);
    xml.startElem("Document");
    for (int i = 0; i < records; ++i) {
      xml.startElem("Value");
      xml.writeAttr("value", category);
      xml.writeAttr("n", i);
      xml.writePCDATA(i * 0.37);
      xml.endElem("Value");
    }
    xml.endElem("Document");
    // Comes before the size is read, so that text the writer may still hold back is counted.
    xml.flushPendingStuff();
    size = out.view().size();
  }
  state.SetBytesProcessed(static_cast<int64_t>(size) * state.iterations());
}
BENCHMARK(writeXml)->Unit(benchmark::kMillisecond);

void appendTheSameText(benchmark::State &state) {
  std::size_t size = 0;
  // Wide enough for both uses: an int takes at most 11 characters, a double of six digits at most
  // 13. No terminator is written, so append() needs the end that to_chars() returns.
  char number[32];
  for (auto _ : state) {
    std::string out = "<Document>";
    for (int i = 0; i < records; ++i) {
      out += "\n <Value value=\"";
      for (const char character : category) {
        if (character == '&')
          out += "&amp;";
        else
          out += character;
      }
      out += "\" n=\"";
      out.append(number, std::to_chars(number, std::end(number), i).ptr);
      out += "\">";
      // Six significant digits, as a stream writes a double by default: 159999 gives 59199.6 and
      // not 59199.63.
      out.append(number,
                 std::to_chars(number, std::end(number), i * 0.37, std::chars_format::general, 6).ptr);
      out += "</Value>";
    }
    out += "\n</Document>\n";
    size = out.size();
  }
  state.SetBytesProcessed(static_cast<int64_t>(size) * state.iterations());
}
BENCHMARK(appendTheSameText)->Unit(benchmark::kMillisecond);

// A trace statement that is off, beside the loop without it.
void traceOff(benchmark::State &state) {
  QRVTrace::getInstance()->setTraceLevel(QRVTRC_NONE);
  int sum = 0;
  for (auto _ : state) {
    benchmark::DoNotOptimize(++sum);
    QRVTRACE(QRV_KERNEL, QRVTRC_ALL, "sum " << sum);
  }
}
BENCHMARK(traceOff);

// DoNotOptimize keeps the compiler from adding up the rounds at once. The time of traceOff less
// this one is the cost of the disabled statement.
void noTrace(benchmark::State &state) {
  int sum = 0;
  for (auto _ : state) benchmark::DoNotOptimize(++sum);
}
BENCHMARK(noTrace);

}  // namespace
