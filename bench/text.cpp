// QRVString beside std::string, and a conversion between code pages beside the bare converter.
#include <benchmark/benchmark.h>

#include <algorithm>
#include <random>

#include "QRVString.h"

namespace {

// Names as tables have them: 4 to 40 bytes, many with the same beginning.
template <class Text>
std::vector<Text> names() {
  // The same seed for both text types makes them work on identical names.
  std::mt19937 random(1);
  std::vector<Text> all;
  for (int i = 0; i < 10000; ++i) {
    std::string name = "CUSTOMER_ACCOUNT_BALANCE_" + std::to_string(random() % 100000);
    // The prefix has 25 characters and at most 24 are cut off, so the number stays whole. A cut of
    // 9 leaves "ACCOUNT_BALANCE_" and the number.
    all.emplace_back(name.substr(random() % 25));
  }
  return all;
}

template <class Text>
void append(benchmark::State &state) {
  const auto all = names<Text>();
  for (auto _ : state) {
    // Each round starts with an empty text, so the cost of growing it is included.
    Text text;
    for (const Text &name : all) text.append(name);
    benchmark::DoNotOptimize(text);
  }
}

template <class Text>
void copy(benchmark::State &state) {
  const auto all = names<Text>();
  for (auto _ : state) {
    auto copies = all;
    benchmark::DoNotOptimize(copies);
  }
}

template <class Text>
void compare(benchmark::State &state) {
  const auto all = names<Text>();
  for (auto _ : state) {
    // Sorting needs a fresh copy each round, or later rounds would get sorted input. The time
    // therefore includes what copy measures.
    auto sorted = all;
    std::sort(sorted.begin(), sorted.end());
    benchmark::DoNotOptimize(sorted);
  }
}

template <class Text>
void compareLong(benchmark::State &state) {
  // The texts differ only in their last character, so a comparison has to get past 10,000 equal
  // ones.
  const Text a(std::string(10000, 'a') + "b"), b(std::string(10000, 'a') + "c");
  for (auto _ : state) {
    benchmark::DoNotOptimize(a < b);
    // This makes the compiler assume that memory has changed, so it cannot compare once and reuse
    // the answer.
    benchmark::ClobberMemory();
  }
}

const std::string umlauts = "Kundennummer des letzten Käufers, Straße und Ort";

void convertBare(benchmark::State &state) {
  const QRVConverter from = QRVString::createConverter(1208), to = QRVString::createConverter(1252);
  for (auto _ : state) {
    // The text has 48 characters, so 100 places are enough in both buffers; a longer one needs
    // larger buffers.
    char16_t units[100];
    char bytes[100];
    UErrorCode error = U_ZERO_ERROR;
    // Both ICU calls share the error code: if the first fails, the second does nothing. It must be
    // reset in each round.
    const int count = ucnv_toUChars(from.get(), units, 100, umlauts.data(), umlauts.size(), &error);
    std::string text(bytes, ucnv_fromUChars(to.get(), bytes, 100, units, count, &error));
    benchmark::DoNotOptimize(text);
  }
}

void convert(benchmark::State &state) {
  const QRVConverter to = QRVString::createConverter(1252);
  // The text is built once, outside the loop, so only the way to the target code page is timed.
  const QRVString text = umlauts;
  for (auto _ : state) {
    int ok;
    benchmark::DoNotOptimize(text.toCodepage(ok, *to));
  }
}

BENCHMARK(append<std::string>);
BENCHMARK(append<QRVString>);
BENCHMARK(copy<std::string>);
BENCHMARK(copy<QRVString>);
BENCHMARK(compare<std::string>);
BENCHMARK(compare<QRVString>);
BENCHMARK(compareLong<std::string>);
BENCHMARK(compareLong<QRVString>);
BENCHMARK(convertBare);
BENCHMARK(convert);

}  // namespace
