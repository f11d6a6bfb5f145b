/*
 * Passes messages and trace records on to the library, or keeps the messages back while a holder
 * lives on the thread. The holders form a stack through ivOuter, with the innermost one in a
 * per-thread slot, so qrvpError and qrvpWarning work alike inside and outside of one.
 */
#include "QRVPOperation.h"

#include <utility>

#include "QRVMessages.h"
#include "QRVPerThread.h"

namespace {

// Where the messages of this thread wait now; null when they don't. Only its first use allocates.
QRVPHeldMessages *&innermost() {
  return QRVPerThread<QRVPHeldMessages *>::get();
}

}  // namespace

// ---- Messages ---------------------------------------------------------------------------------------------

short qrvpError(msg::Number number, const QRVInserts &inserts) {
  return QRVPHeldMessages::holdOrRaise({QRV_ERROR, number, inserts});
}

short qrvpWarning(msg::Number number, const QRVInserts &inserts) {
  return QRVPHeldMessages::holdOrRaise({QRV_WARNING, number, inserts});
}

QRVPHeldMessages::QRVPHeldMessages() : ivOuter(std::exchange(innermost(), this)) {}

// Holders must end in the reverse order of their making and on their own thread, as local
// variables do, or the slot would point to one that is gone.
QRVPHeldMessages::~QRVPHeldMessages() {
  innermost() = ivOuter;
}

void QRVPHeldMessages::raise() {
  // The slot is reset first: with this object still in it, holdOrRaise would put the messages back
  // in here. The list is emptied before the loop, so a second call repeats nothing.
  innermost() = ivOuter;
  for (const Message &message : std::exchange(ivMessages, {})) holdOrRaise(message);
}

short QRVPHeldMessages::holdOrRaise(const Message &message) {
  if (QRVPHeldMessages *held = innermost()) {
    held->ivMessages.push_back(message);
  } else {
    QRVMsg::exception(message.severity, QRV_PROCESSING_LIBRARY, message.number, message.inserts);
  }
  return message.severity;
}

// ---- Operations -------------------------------------------------------------------------------------------

void QRVPOperation::write(const std::string &text) const {
  QRVMsg::trace(QRV_PROCESSING_LIBRARY, 1, msg::managerTraceText, {ivClassName, ivName, text});
}

short QRVPOperation::end(short rc) const {
  trace("Return code = ", rc);
  return rc;
}

short QRVPOperation::failWith(msg::Number message, const QRVInserts &inserts) const {
  // The argument is evaluated first, which raises the message before end writes its record.
  return end(qrvpError(message, inserts));
}

short QRVPOperation::rejectWith(msg::Number message, const QRVInserts &inserts) const {
  end(QRV_ERROR);
  return qrvpError(message, inserts);
}

QRVInserts QRVPOperation::because(const char *reason) const {
  return {std::string(ivClassName) + "::" + ivName + ".  " + reason};
}
