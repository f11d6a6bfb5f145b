// Measures the seconds since its construction or reset. It does not follow changes of the system clock, so that a time
// budget holds across them.
#pragma once

#include <chrono>

class QRVTimer {
public:
  double getElapsedTime() const { return std::chrono::duration<double>(Clock::now() - ivStart).count(); }
  void reset() { ivStart = Clock::now(); }

  // The system clock: seconds since the epoch.
  static double getSystemTime() {
    return std::chrono::duration<double>(std::chrono::system_clock::now().time_since_epoch()).count();
  }

private:
  using Clock = std::chrono::steady_clock;
  Clock::time_point ivStart = Clock::now();
};
