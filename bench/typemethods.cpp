// One call of a method as the server makes it, on a value of about 10 KB, beside reading and writing the same
// document. The counter "bare" tells how many times as long the call takes.
#include <benchmark/benchmark.h>

#include "QRVDataMining.h"
#include "compare.h"
#include "server.h"

namespace {

QRVString fields() {
  QRVDataMining document;
  for (int i = 0; i < 170; ++i) {
    QRVMiningField &field = document.logicalDataSpec.open().miningField.add();
    field.name.set("FIELD_" + std::to_string(i));
    field.type.set(QRVMiningField::NUMERICAL);
  }
  QRVString text;
  document.buildXML(text);
  return text;
}

void method(benchmark::State &state, const std::string &name, std::vector<hrx::Value> arguments) {
  hrx::Database database(":memory:", true);
  Server server(database);

  const QRVString text = fields();
  arguments.insert(arguments.begin(), std::string(text.view()));
  compare(
      state, [&] { benchmark::DoNotOptimize(server.call(name, arguments)); },
      [&] {
        QRVDataMining document;
        QRVString written;
        document.parseString(text);
        document.buildXML(written);
        benchmark::DoNotOptimize(written);
      });
  state.SetBytesProcessed(state.iterations() * text.length());
}

BENCHMARK_CAPTURE(method, changes, "udf_addDataSpecFld", {std::string("NEW")})
    ->UseManualTime()
    ->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(method, answers, "udf_getNOFields", {})->UseManualTime()->Unit(benchmark::kMicrosecond);

}  // namespace
