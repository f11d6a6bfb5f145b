/*
 * Traces the ledger in kibibytes; the taxonomy, the item hash and the names appear only in the
 * first report, and only when they are not 0.
 */
#include "WorkingMem.h"

#include "KernelTrace.h"

namespace assoc {

void WorkingMem::display() {
  const auto line = [](const char *name, int64_t bytes) {
    // Rounds towards 0: 1023 bytes show as 0K.
    const int64_t kibibytes = bytes / 1024;
    trace("%s: %ldK", name, kibibytes);
  };
  if (isFirstReport) {
    if (taxonomyMem != 0) line("Taxonomy", taxonomyMem);
    if (itemHashMem != 0) line("ItemHash ", itemHashMem);
    if (namesMem != 0) line("NumName ", namesMem);
    isFirstReport = false;
  }
  line("HashTree", largeMem);
  line("FlatTax", flatTaxMem);
  line("AgrioriGen", generatorMem);
  line("DbStat", dbStatMem);
  line("Total", used());
  line("Free", free());
}

}  // namespace assoc
