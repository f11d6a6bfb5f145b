// How the reading of a name mapping or a taxonomy ends.
#pragma once

#include "QRVDataInput.h"
#include "QRVMsg.h"

namespace assoc {

// Raises the message for a failure. A source that cannot be opened has told the reason as a rule, and that
// stays the current error.
inline short statusOfPass(QRVDataInput::Pass pass, msg::Number message) {
  if (pass == QRVDataInput::Pass::COMPLETE) return 0;
  const bool hasError = QRVMsg::instanceExists() && QRVMsg::getInstance()->currentError().severity < 0;
  if (pass == QRVDataInput::Pass::NOT_OPENED && hasError) return QRV_ERROR;
  return QRVMsg::exception(QRV_ERROR, QRV_KERNEL, message);
}

}  // namespace assoc
