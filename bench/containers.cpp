// The lists and matrices that the engines read in their inner loops, beside a bare vector with the same
// numbers.
#include <benchmark/benchmark.h>

#include <vector>

#include "QRVArray.h"
#include "QRVDMatrix.h"

namespace {

constexpr long cvElements = 1000;

void appendToVector(benchmark::State &state) {
  for (auto _ : state) {
    std::vector<long> values;
    for (long i = 0; i < cvElements; ++i) values.push_back(i);
    benchmark::DoNotOptimize(values.data());
  }
}
BENCHMARK(appendToVector);

void appendToArray(benchmark::State &state) {
  for (auto _ : state) {
    QRVArray<long> values;
    for (long i = 0; i < cvElements; ++i) values.addAsLast(i);
    benchmark::DoNotOptimize(values.array());
  }
}
BENCHMARK(appendToArray);

void readVector(benchmark::State &state) {
  const std::vector<double> values(cvElements, 1.5);
  for (auto _ : state) {
    double sum = 0;
    for (long i = 0; i < cvElements; ++i) sum += values[i];
    benchmark::DoNotOptimize(sum);
  }
}
BENCHMARK(readVector);

void readArray(benchmark::State &state) {
  QRVArray<double> values;
  values.setNumberOfElements(cvElements);
  for (auto _ : state) {
    double sum = 0;
    for (long i = 0; i < cvElements; ++i) sum += values[i];
    benchmark::DoNotOptimize(sum);
  }
}
BENCHMARK(readArray);

// A row of similarities: stored densely, as a band of cells beside the diagonal, or not at all.
void readMatrixRow(benchmark::State &state) {
  QRVDSymmMatrix<double> matrix(cvElements);
  const long band = state.range(0);
  for (long i = 0; i < cvElements; ++i) {
    for (long j = std::max(0L, i - band); j < i; ++j) matrix.setElement(i, j, 0.5);
  }
  for (auto _ : state) {
    double sum = 0;
    for (long i = 0; i < cvElements; ++i) sum += matrix.getElement(cvElements / 2, i);
    benchmark::DoNotOptimize(sum);
  }
}
BENCHMARK(readMatrixRow)->Arg(0)->Arg(10)->Arg(cvElements);

}  // namespace
