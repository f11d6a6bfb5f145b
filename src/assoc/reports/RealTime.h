// A time of day, or a span of time.
#pragma once

#include <chrono>
#include <cstdint>

namespace assoc {

struct RealTime {
  void clear() { *this = {}; }
  void mark() { set(std::chrono::system_clock::now().time_since_epoch()); }  // makes it the time of day
  explicit operator float() const { return static_cast<float>(sec + usec / 1e6); }  // seconds

  RealTime &operator+=(const RealTime &other) { return set(span() + other.span()); }
  RealTime &operator-=(const RealTime &other) { return set(span() - other.span()); }

  int64_t sec = 0, usec = 0;  // usec is 0 to 999999

private:
  std::chrono::microseconds span() const { return std::chrono::microseconds(sec * 1000000 + usec); }
  RealTime &set(std::chrono::nanoseconds time) {
    const auto seconds = std::chrono::floor<std::chrono::seconds>(time);
    sec = seconds.count();
    usec = std::chrono::floor<std::chrono::microseconds>(time - seconds).count();
    return *this;
  }
};

}  // namespace assoc
