// What is measured runs beside bare work over the same data. Other programs slow the machine down for a
// while: only times of the same moment compare.
#pragma once

#include <benchmark/benchmark.h>

#include <algorithm>
#include <chrono>
#include <ctime>
#include <vector>

template <class Work>
double seconds(Work work) {
  const auto start = std::chrono::steady_clock::now();
  work();
  return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

template <class Work>
double processorSeconds(Work work) {
  const std::clock_t start = std::clock();
  work();
  return static_cast<double>(std::clock() - start) / CLOCKS_PER_SEC;
}

// Runs both by turns, for a benchmark with UseManualTime. The time is that of the work; the counter "bare"
// tells how many times as long it takes as the bare work. Returns the seconds of all iterations of the work.
template <class Work, class Bare>
double compare(benchmark::State &state, Work work, Bare bare) {
  double workTime = 0, bareTime = 0;
  for (auto _ : state) {
    const double time = seconds(work);
    state.SetIterationTime(time);
    workTime += time;
    bareTime += seconds(bare);
  }
  state.counters["bare"] = workTime / bareTime;
  return workTime;
}

inline double median(std::vector<double> values) {
  std::ranges::nth_element(values, values.begin() + values.size() / 2);
  return values[values.size() / 2];
}
