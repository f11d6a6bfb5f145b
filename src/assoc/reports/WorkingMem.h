// The ledger of a search: its memory budget, and the bytes that are charged to it.
#pragma once

#include <cstdint>

#include "export.h"

namespace assoc {

struct QRV_EXPORT WorkingMem {
  int64_t budget = 0;
  int64_t itemHashMem = 0, namesMem = 0, taxonomyMem = 0, dbStatMem = 0;  // these stay as they are
  int64_t flatTaxMem = 0, largeMem = 0, generatorMem = 0;
  bool isFirstReport = true;

  int64_t used() const {
    return itemHashMem + namesMem + taxonomyMem + dbStatMem + flatTaxMem + largeMem + generatorMem;
  }
  int64_t free() const { return budget - used(); }  // may be negative
  void display();                                   // in the trace
};

}  // namespace assoc
