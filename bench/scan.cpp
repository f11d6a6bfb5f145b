// The scan of a PMML document for its key figures, beside a bare pass of the XML reader over the same text.
// The counter "bare" tells how many such passes it takes.
#include <benchmark/benchmark.h>

#include <xercesc/sax2/DefaultHandler.hpp>

#include "QRVHMDLScan.h"
#include "QRVXMLReader.h"
#include "compare.h"

namespace {

std::string repeat(size_t bytes, const std::string &text) {
  std::string all;
  while (all.size() < bytes) all += text;
  return all;
}

constexpr size_t Size = 5'000'000;  // characters, of two bytes each

// The largest models are trees and rules; one of fields and clusters gives the scan the most to do.
const std::string tree =
    repeat(Size, R"(<Node recordCount="12" score="good"><SimplePredicate field="AGE")"
                 R"( operator="lessThan" value="33.5"/><ScoreDistribution value="good")"
                 R"( recordCount="10"/><ScoreDistribution value="bad" recordCount="2"/></Node>)");
const std::string rules =
    repeat(Size, R"(<Itemset id="1" support="0.25" numberOfItems="2"><ItemRef itemRef="1"/>)"
                 R"(<ItemRef itemRef="7"/></Itemset><AssociationRule antecedent="12")"
                 R"( consequent="5" support="0.25" confidence="0.75"/>)");
const std::string clusters =
    repeat(Size, R"(<Cluster name="12"><Partition name="12" size="40"><PartitionFieldStats)"
                 R"( field="AGE"><Counts totalFreq="40"/><Array n="4" type="int"> 12 0 18 10)"
                 R"(</Array></PartitionFieldStats></Partition></Cluster>)");

// A table as wide as a table can be, with all values of its columns.
std::string fields() {
  constexpr int Columns = 1000;
  const std::string values = repeat(Size / Columns, R"(<Value value="baker"/><Value value="smith"/>)");
  std::string dictionary, schema;
  for (int i = 0; i < Columns; ++i) {
    const std::string name = "name=\"FIELD_" + std::to_string(i) + "\"";
    dictionary += "<DataField " + name + " optype=\"categorical\">" + values + "</DataField>";
    schema += "<MiningField " + name + " usageType=\"supplementary\"/>";
  }
  return dictionary + schema;
}

void scan(benchmark::State &state, const std::string &content) {
  const std::u16string text =
      QRVString(R"(<PMML version="2.0"><TreeModel modelName="M">)" + content + "</TreeModel></PMML>")
          .asUTF16BE();
  const std::string_view bytes(reinterpret_cast<const char *>(text.data()), text.size() * 2);
  compare(
      state,
      [&] {
        if (parsePMML(bytes, u"UTF-16BE").ivRC != 0) state.SkipWithError("cannot read the document");
      },
      [&] {
        xercesc::DefaultHandler handler;
        QRVXMLReader reader;
        reader.setContentHandler(&handler);
        reader.read(bytes, u"UTF-16BE");
      });
  state.SetBytesProcessed(state.iterations() * bytes.size());
}

#define MEASURE(name, content) \
  BENCHMARK_CAPTURE(scan, name, content)->UseManualTime()->Unit(benchmark::kMillisecond)->MinTime(2)
MEASURE(tree, tree);
MEASURE(rules, rules);
MEASURE(clusters, clusters);
MEASURE(fields, fields());

}  // namespace
