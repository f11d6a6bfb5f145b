// The administrative API of the HRX server, as far as the extender asks it: one query of the processor speed.
#pragma once

#include <cstdint>

// What is asked for, and where the answer goes.
struct HRXSystemItem {
  int16_t token;
  void *value;
};
enum : int16_t { HRX_PROCESSOR_SPEED = 42 };  // a float: the server's measure of time for one unit of work

// The server's status area. A negative code is a failure.
struct HRXStatusArea {
  int32_t code;
  char details[132];
};
static_assert(sizeof(HRXStatusArea) == 136);

extern "C" __attribute__((visibility("default"))) void sqlfxsys(uint32_t count, const HRXSystemItem *items,
                                                                HRXStatusArea *status);
