// The diagnostic trace: one object a process decides which lines are written, and where. Its settings come from
// environment variables, which then hold against every later change, or from the caller.
//
// All code traces through the macro:
//
//   QRVTRACE(QRV_DATA_ACCESS, QRVTRC_BASIC, "table " << name << " has " << rows << " rows");
//
// A statement that is switched off costs one comparison; its text is built only when it is written.
#pragma once

#include <atomic>
#include <array>
#include <sstream>

#include "QRVComponent.h"
#include "export.h"

enum QRVTRCLVL : int { QRVTRC_NONE = 0, QRVTRC_MINIMUM = 1, QRVTRC_BASIC = 2, QRVTRC_MOST = 3, QRVTRC_ALL = 4 };

#define QRVTRACE(component, level, text)                         \
  do {                                                           \
    if (QRVTrace::isEnabled(component, level)) {                 \
      std::ostringstream qrvTraceText;                           \
      qrvTraceText << text;                                      \
      QRVTrace::write(qrvTraceText.str(), component, level);     \
    }                                                            \
  } while (false)

class QRV_EXPORT QRVTrace {
 public:
  static bool isEnabled(QRV_Component component, QRVTRCLVL level) {
    return level <= cvEnabledLevel[component].load(std::memory_order_relaxed);
  }
  static void write(const std::string &text, QRV_Component component, QRVTRCLVL level);

 private:
  // For each component the highest level that is written now: the one thing that a statement looks at.
  static std::array<std::atomic<int>, QRV_COMPONENT_COUNT> cvEnabledLevel;
};
