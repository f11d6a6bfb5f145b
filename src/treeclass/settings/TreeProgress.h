// How the tree kernel reports its progress, which is also how it learns that it is to stop. Every report
// returns 0, or -2 when the run is cancelled, which has then been raised. A thread without messaging counts
// as cancelled.
#pragma once

#include <chrono>

#include "QRVMsg.h"

class QRV_EXPORT TreeProgress {
public:
  short reset();
  short begin(msg::Number phase);
  short reached(double share);  // of the phase
  short advanced(double share);
  short grownLevels(int levels);

  // For loops that have nothing to report, with the entries or candidates since the last call. It repeats the
  // status when there was none for a while, so that a cancel request never waits long.
  short worked(long steps) {
    ivSteps += steps;
    return ivSteps < StepsBetweenLooks ? 0 : lookAtClock();
  }

  bool isCancelled() const { return ivCancelled; }

private:
  using Clock = std::chrono::steady_clock;
  static constexpr long StepsBetweenLooks = 1 << 20;
  static constexpr std::chrono::milliseconds LongestSilence{400};

  template <class Write>
  short report(Write write);
  short lookAtClock();

  long ivSteps = 0;
  Clock::time_point ivLastReport = Clock::now();
  bool ivCancelled = false;
};
