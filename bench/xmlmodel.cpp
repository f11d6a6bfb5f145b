// Reading a document into the object model and writing it back, beside a bare pass of the XML reader over the
// same text. The counter "bare" tells how many such passes it takes.
#include <benchmark/benchmark.h>

#include <xercesc/sax2/DefaultHandler.hpp>

#include "QRVDataMining.h"
#include "QRVXMLReader.h"
#include "compare.h"

namespace {

// A clustering task over this many fields, with everything that a field can have.
QRVString task(int fields) {
  QRVDataMining document;
  QRVMiningTask &task = document.miningTask.add();
  task.trainData.set("train");
  QRVMiningData &data = task.miningData.add();
  data.name.set("train");
  data.tableName.set("BANK.CUSTOMERS");
  QRVMiningSettings &settings = task.miningSettings.open();
  settings.clusSettings.open();
  for (int i = 0; i < fields; ++i) {
    const QRVString name = "FIELD_" + std::to_string(i);
    QRVColumn &column = data.column.add();
    column.alias.set(name);
    column.name.set(name);
    column.sqlType.set(QRVColumn::DOUBLE);
    QRVMiningField &field = settings.logicalDataSpec.open().miningField.add();
    field.name.set(name);
    field.type.set(QRVMiningField::NUMERICAL);
    field.numericalProperties.open().upperBound.set(i / 7.0);
    QRVFieldUsageEntry &usage = settings.fieldUsageEntry.add();
    usage.field.set(name);
    usage.weight.set(1.5);
    usage.fieldUsageClus.open().similarityScale.set(i);
  }
  QRVString text;
  document.buildXML(text);
  return text;
}

void readAndWrite(benchmark::State &state, const QRVString &text) {
  compare(
      state,
      [&] {
        QRVDataMining document;
        QRVString written;
        if (document.parseString(text) != 0) state.SkipWithError("cannot read the document");
        document.buildXML(written);
        benchmark::DoNotOptimize(written);
      },
      [&] {
        xercesc::DefaultHandler handler;
        QRVXMLReader reader;
        reader.setContentHandler(&handler);
        reader.read(text.view(), u"UTF-8");
      });
  state.SetBytesProcessed(state.iterations() * text.length());
}

void unknownTags(int depth, QRVString &text) {
  for (int i = 0; i < depth; ++i) text += "<a>";
  for (int i = 0; i < depth; ++i) text += "</a>";
}

QRVString nested(int depth) {
  QRVString text("<DataMining>");
  unknownTags(depth, text);
  return text += "</DataMining>";
}

BENCHMARK_CAPTURE(readAndWrite, task of 1 MB, task(3300))->UseManualTime()->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(readAndWrite, small task, task(5))->UseManualTime()->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(readAndWrite, 200000 nested unknown tags, nested(200000))
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond);

}  // namespace
