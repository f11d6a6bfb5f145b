/*
 * Translates a message's severity, component and number into what is seen outside. For the
 * external code the call type selects a set of codes, then a warning takes precedence over the
 * number's range.
 */
#include "QRVErrorMap.h"

#include <algorithm>
#include <array>
#include <cstdio>

#include "QRVMsg.h"

const char *QRVMsg::severity(short severity) {
  switch (severity) {
    case QRV_INFORMATION:
      return "I";
    case QRV_WARNING:
      return "W";
    case QRV_SEVERE:
      return "S";
    default:
      return "E";
  }
}

const char *QRVMsg::componentName(QRV_Component component) {
  // Indexed by the component's value, so the order must follow QRV_Component.
  static constexpr std::array<const char *, QRV_COMPONENT_COUNT> names = {
      "Utilities",
      "Data Access API",
      "Processing Library",
      "Kernel",
      "Statistics",
      "Environment Layer API",
      "Client/Server API",
      "VYK Class Library",
      "HRX Call Level Interface",
      "Result API",
      "Graphical User Interface",
      "Scoring SQL API",
      "Dezidevu SQL API",
  };
  return component >= 0 && component < QRV_COMPONENT_COUNT ? names[component] : "Unknown Component";
}

namespace {

// The messages of the mining engines, both ends included.
struct Range {
  int32_t first, last;
};
// Numbers in the gaps, such as 3500, do not count as engine messages.
constexpr Range engineRanges[] = {
    {3000, 3199},  // clustering
    {3200, 3299},  // radial basis functions
    {4000, 4499},  // neural networks
    {8000, 8199},  // association rules
    {8400, 8699},  // tree classification
};

struct Codes {
  const char *warning, *engine, *other;
};
constexpr Codes sqlCodes = {"01HM0", "38M00", QRV_ERROR_SQLSTATE};
constexpr Codes otherCodes = {"20102", "20100", "20101"};

}  // namespace

short QRVErrorMap::getExternalError(QRVCallType callType, int32_t number, short severity, QRVString &code) {
  if (number < 0) return QRV_ERROR;

  bool hasCodes = callType == QRV_CALL_SQL || callType == QRV_CALL_OTHER;
  if (number == 0 || !hasCodes) {
    // Padded to five digits: 42 becomes "00042", and 0 becomes "00000" for every call type. Twelve
    // bytes hold the longest value, ten digits and the final null.
    char digits[12];
    std::snprintf(digits, sizeof digits, "%05d", number);
    code = digits;
    return 0;
  }
  const Codes &codes = callType == QRV_CALL_SQL ? sqlCodes : otherCodes;
  bool ofEngine = std::ranges::any_of(
      engineRanges, [&](const Range &range) { return range.first <= number && number <= range.last; });
  // For an SQL call, 3150 as a warning gives 01HM0 and as an error 38M00; 5000 as an error gives
  // 38M01.
  if (severity == QRV_WARNING) {
    code = codes.warning;
  } else {
    code = ofEngine ? codes.engine : codes.other;
  }
  return 0;
}
