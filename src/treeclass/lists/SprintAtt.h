// An entry of an attribute list: what one training record has in one feature. In a file it lies as in memory.
#pragma once

#include <cstdint>

struct SprintAtt {
  float value = 0;        // a number, or the id of a category
  int32_t rid = -1;       // the record's position among those that the tree grows from
  float classValue = -1;  // the id of its class, or its number

  bool operator==(const SprintAtt &) const = default;
};
static_assert(sizeof(SprintAtt) == 12);
