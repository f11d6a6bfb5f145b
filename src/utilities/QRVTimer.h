// Measures the seconds since its construction. It does not follow changes of the system clock, so that a time
// budget holds across them.
#pragma once

#include <chrono>

class QRVTimer {
public:
  double getElapsedTime() const { return std::chrono::duration<double>(Clock::now() - ivStart).count(); }

private:
  using Clock = std::chrono::steady_clock;
  Clock::time_point ivStart = Clock::now();
};
