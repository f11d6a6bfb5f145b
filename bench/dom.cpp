// A tree model of 10 MB as a document: building it and reading every value of it, beside the XML reader
// alone.
#include <benchmark/benchmark.h>

#include <xercesc/sax2/DefaultHandler.hpp>

#include "QRVDOMDocument.h"
#include "QRVXMLReader.h"

namespace {

// In UTF-16BE, as stored models are.
const std::string &model() {
  // The lambda runs on the first call only; later calls, from whichever benchmark, get a reference
  // to the same string.
  static const std::string bytes = [] {
    std::string text = "<PMML version=\"2.0\">";
    // The size is tested before each Node is added, so the text passes 10,000,000 characters by
    // less than one Node and the closing tag. Widening then doubles the bytes.
    for (int i = 0; text.size() < 10000000; ++i) {
      // With i = 2 the number is "0.740000". It is written twice, as the value of the predicate
      // and as the first entry of the array.
      const std::string number = std::to_string(i * 0.37);
      text += "<Node score=\"class" + std::to_string(i % 7) + "\" recordCount=\"" + std::to_string(i) +
              "\">\n <SimplePredicate field=\"AGE\" operator=\"lessOrEqual\" value=\"" + number +
              "\"/>\n <Array n=\"3\" type=\"real\">" + number + " 2 3</Array></Node>\n";
    }
    text += "</PMML>";
    std::string bigEndian;
    // A zero byte before each character is correct UTF-16BE for ASCII only: '<' becomes 00 3C.
    // Text with other characters would need a real conversion.
    for (const char character : text) bigEndian += {'\0', character};
    return bigEndian;
  }();
  return bytes;
}

// The default handler ignores all events, which leaves the cost of parsing.
void readEvents(benchmark::State &state) {
  for (auto _ : state) {
    xercesc::DefaultHandler handler;
    QRVXMLReader reader;
    reader.setContentHandler(&handler);
    reader.read(model(), u"UTF-16BE");
  }
}
BENCHMARK(readEvents)->Unit(benchmark::kMillisecond);

void buildDocument(benchmark::State &state) {
  for (auto _ : state) {
    QRVDOMDocument document;
    QRVDOMDocument::parseDocument({model()}, {.isUTF16BE = true}, document);
  }
}
BENCHMARK(buildDocument)->Unit(benchmark::kMillisecond);

// Parsing happens before the loop, so only navigation and conversion of values are timed.
void readValues(benchmark::State &state) {
  QRVDOMDocument document;
  QRVDOMDocument::parseDocument({model()}, {.isUTF16BE = true}, document);
  for (auto _ : state) {
    double sum = 0;
    DOM_Node node, child;
    // The sibling call takes node as its start and overwrites it with the result; a nonzero code
    // ends the walk.
    for (short rc = document.getFirstElementChild(document.getDOMDocumentElement(), node); rc == 0;
         rc = document.getNextElementSibling(node, node)) {
      QRVString text;
      long count = 0;
      document.getAttributeValue(node, "score", text);
      document.getAttributeValue(node, "recordCount", count);
      document.getFirstElementChildWithName(node, "SimplePredicate", child);
      document.getAttributeValue(child, "field", text);
      document.getAttributeValue(child, "operator", text);
      double value = 0;
      document.getAttributeValue(child, "value", value);
      document.getFirstElementChildWithName(node, "Array", child);
      std::unique_ptr<QRVArray<double>> values;
      document.getContentArray(child, values, 0.0);
      // The third array entry is 3 in every Node, so the one with i = 2 adds 0.74 + 2 + 3 = 5.74.
      sum += value + count + (*values)[2];
    }
    benchmark::DoNotOptimize(sum);
  }
}
BENCHMARK(readValues)->Unit(benchmark::kMillisecond);

}  // namespace
