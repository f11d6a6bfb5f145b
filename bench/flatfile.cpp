// Reads a flat file of 1,000,000 lines with 8 numbers beside a bare loop with fread and from_chars, which it
// should not take more than 3 times as long as. A second pass from the look-aside buffer should cost at most
// a third of the first.
#include <charconv>
#include <random>
#include <sstream>

#include "QRVFlatFileDataCursor.h"
#include "QRVLookasideBuffer.h"
#include "compare.h"

namespace {

constexpr int NbLines = 1'000'000, NbColumns = 8, Width = 10, LineSize = NbColumns * Width + 1;

QRVUTempFile newFile() {
  QRVUTempFile file("", "bench");
  std::mt19937 random;
  for (int line = 0; line < NbLines; ++line) {
    for (int column = 0; column < NbColumns; ++column)
      std::fprintf(file.stream(), "%-*.2f", Width, random() % 10'000'000 / 100.0);
    std::fputc('\n', file.stream());
  }
  file.close();
  return file;
}

std::string descriptionOf(const std::string &path) {
  std::ostringstream text;
  text << "datafiles 1\n" << path << "\nrecllen " << LineSize << " datafields " << NbColumns << '\n';
  for (int column = 0; column < NbColumns; ++column)
    text << column << "\ncont single 1 " << column * Width + 1 << ' ' << (column + 1) * Width << '\n';
  return text.str();
}

// All passes add up the last value of each record, which shows that all have arrived.
double bareLoop(const std::string &path) {
  const QRVUFilePtr file(std::fopen(path.c_str(), "rb"));
  std::vector<char> block(800 * LineSize);
  double sum = 0, value = 0;
  while (const size_t nbLines = std::fread(block.data(), LineSize, block.size() / LineSize, file.get())) {
    for (const char *line = block.data(); line < block.data() + nbLines * LineSize; line += LineSize) {
      for (const char *text = line; text < line + NbColumns * Width; text += Width)
        std::from_chars(text, text + Width, value);
      sum += value;
    }
  }
  return sum;
}

double records(QRVDataInput &input) {
  const QRVField &field = *input.getFields().back();
  double sum = 0;
  while (input.getNextRecord()) sum += field.getRealValue();
  return sum;
}

void readFlatFile(benchmark::State &state) {
  const QRVUTempFile file = newFile();
  std::istringstream description(descriptionOf(file.path()));
  QRVBuffer in(description);
  short rc = 0;
  QRVFlatFileDataCursor cursor(rc, in, "FILE", QRV_CURSOR_C_LOCALE);
  QRVLookasideBuffer buffer(cursor, nullptr);

  std::vector<double> fileRatios, bufferRatios;
  for (auto _ : state) {
    double expected = 0;
    const double bareTime = seconds([&] { expected = bareLoop(file.path()); });
    const auto timeOfPass = [&](QRVDataInput &input, short (QRVDataInput::*start)()) {
      return seconds([&] {
        if ((input.*start)() < 0 || records(input) != expected) state.SkipWithError("The passes differ.");
      });
    };
    fileRatios.push_back(timeOfPass(cursor, &QRVDataInput::open) / bareTime);

    buffer.setInputBufferFields(cursor.getNumericFields(), {});
    const double firstTime = timeOfPass(buffer, &QRVDataInput::open);
    bufferRatios.push_back(timeOfPass(buffer, &QRVDataInput::rewind) / firstTime);
    buffer.close();
  }
  state.counters["file/bare"] = median(fileRatios);
  state.counters["second/first"] = median(bufferRatios);
}
BENCHMARK(readFlatFile)->Unit(benchmark::kMillisecond)->Iterations(9);

}  // namespace
