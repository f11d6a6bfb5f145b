// The codes under which a message is seen from outside: its severity letter, the name of its component and,
// for the caller of the routine, its external code (the SQLSTATE of the SQL routines).
#pragma once

#include "QRVSeverity.h"
#include "QRVString.h"

// The kind of interface that called; it chooses the external codes.
enum QRVCallType : int {
  QRV_CALL_SQL = 0,             // stored procedures, table function and type methods
  QRV_CALL_OTHER = 1,           // a second interface with codes of its own
  QRV_CALL_PMML_CONVERSION = 3  // the message number itself is the code
};

// The SQLSTATE of every error but those of the mining engines. It also stands for a failure that has no message.
inline constexpr const char *QRV_ERROR_SQLSTATE = "38M01";

class QRV_EXPORT QRVErrorMap {
public:
  // Writes the external code of a message. A negative number has none: the result is -2 and the text stays.
  static short getExternalError(QRVCallType callType, int32_t number, short severity, QRVString &code);
};
