#include "hrxadmin.h"

#include <algorithm>
#include <cstring>
#include <span>

void sqlfxsys(uint32_t count, const HRXSystemItem *items, HRXStatusArea *status) {
  // A fifth of the seconds that one field of one record takes. With it the time of a clustering is foretold
  // rather too long than too short.
  constexpr float processorSpeed = 1.6e-8f;
  constexpr int32_t unknownToken = -1;

  *status = {};
  const std::span asked(items, count);
  if (std::ranges::any_of(asked,
                          [](const HRXSystemItem &item) { return item.token != HRX_PROCESSOR_SPEED; })) {
    status->code = unknownToken;
    return;
  }
  for (const HRXSystemItem &item : asked) std::memcpy(item.value, &processorSpeed, sizeof processorSpeed);
}
