// What it costs to set the value of a field and to count it into the field's statistics, beside a bare loop
// that sums the same values. One item is one value.
#include <benchmark/benchmark.h>

#include <string>
#include <vector>

#include "QRVCategoricalField.h"
#include "QRVNumericField.h"

namespace {

// Values in no order, this many of them different.
std::vector<double> numbers(long different) {
  std::vector<double> values(100000);
  // Neither 100 nor 10007 shares a factor with 7919, so each run of that many items holds every
  // value from 0 up exactly once. For 100 the values begin 0, 19, 38, 57, 76, 95, 14. Another
  // count must keep this property, or fewer values occur.
  for (size_t i = 0; i < values.size(); ++i) values[i] = i * 7919 % different;
  return values;
}

std::vector<std::string> texts(long different) {
  std::vector<std::string> values;
  for (const double number : numbers(different)) values.push_back("category " + std::to_string(long(number)));
  return values;
}

void sumNumbers(benchmark::State &state) {
  const std::vector<double> values = numbers(10007);
  for (auto _ : state) {
    double sum = 0;
    for (const double value : values) sum += value;
    benchmark::DoNotOptimize(sum);
  }
  state.SetItemsProcessed(state.iterations() * values.size());
}
BENCHMARK(sumNumbers);

void sumTextLengths(benchmark::State &state) {
  const std::vector<std::string> values = texts(100);
  for (auto _ : state) {
    size_t sum = 0;
    // Only the lengths are read, not the characters, so this is a lower bound for a pass over the
    // texts.
    for (const std::string &value : values) sum += value.size();
    benchmark::DoNotOptimize(sum);
  }
  state.SetItemsProcessed(state.iterations() * values.size());
}
BENCHMARK(sumTextLengths);

void countContinuousNumbers(benchmark::State &state) {
  const std::vector<double> values = numbers(10007);
  QRVNumericField field("AMOUNT", QRV_CONTINUOUS);
  // The values reach 10006, so 10001 to 10006 lie above the upper limit.
  field.setLimits(0, 10000);
  field.initContStatistics();
  for (auto _ : state)
    for (const double value : values) {
      field.setValue(value);
      // The update takes no argument: it counts the value that the field was given last, so the
      // two calls must stay in this order.
      field.updateContStatistics();
    }
  state.SetItemsProcessed(state.iterations() * values.size());
}
BENCHMARK(countContinuousNumbers);

// A field passed as a temporary lives until the call ends, which covers all rounds.
template <class Field, class Value>
void countDiscreteValues(benchmark::State &state, Field &&field, const std::vector<Value> &values) {
  // The statistics are set up once and not reset between rounds. After the first round every value
  // has been seen before, so later rounds measure repeated values.
  field.initDiscrStatistics();
  for (auto _ : state)
    for (const Value &value : values) {
      field.setValue(value);
      field.updateDiscrStatistics();
    }
  state.SetItemsProcessed(state.iterations() * values.size());
}
void countDiscreteNumbers(benchmark::State &state) {
  countDiscreteValues(state, QRVNumericField("SIZE"), numbers(100));
}
BENCHMARK(countDiscreteNumbers);
void countTexts(benchmark::State &state) {
  countDiscreteValues(state, QRVCategoricalField("JOB"), texts(100));
}
BENCHMARK(countTexts);

}  // namespace
