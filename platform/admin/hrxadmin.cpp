#include "hrxadmin.h"

#include <algorithm>
#include <cstring>

void sqlfxsys(uint32_t count, const HRXSystemItem *items, HRXStatusArea *status) {
  constexpr float processorSpeed = 2.5e-8f;
  constexpr int32_t unknownToken = -1;

  *status = {};
  bool known = std::all_of(items, items + count,
                           [](const HRXSystemItem &item) { return item.token == HRX_PROCESSOR_SPEED; });
  if (!known) {
    status->code = unknownToken;
    return;
  }
  for (const HRXSystemItem *item = items; item != items + count; ++item)
    std::memcpy(item->value, &processorSpeed, sizeof processorSpeed);
}
