/*
 * Wraps the body of an SQL method: it reads the raw pointers of the call, runs the work and writes
 * back a result or an error. run() builds a QRVMethodCall and hands it to the work function, which
 * takes arguments, checks return codes with succeeded() and ends with give(). The result counts as
 * NULL until give() has copied it, so a call that fails on the way needs no clean-up of its
 * result. Exceptions stop in run() and become an SQL state with a message.
 */
#include "QRVTypeMethod.h"

#include <cstring>

#include "QRVMessages.h"
#include "QRVMessagingTurn.h"

// The closing pointers are found from the end, so the number of arguments and indicators before
// them does not matter.
QRVClosingPointers::QRVClosingPointers(std::span<void *const> allPointers) {
  const std::span<void *const> closing = allPointers.last(count);
  sqlState = static_cast<char *>(closing[0]);
  name = static_cast<const char *>(closing[1]);
  // closing[2] is its specific name.
  message = static_cast<char *>(closing[3]);
  databaseInformation = closing[4];
}

QRVStpAnswer QRVClosingPointers::answer() const {
  constexpr int longestMessage = 69;  // bytes; that of a procedure may have one more
  return {sqlState, message, longestMessage};
}

void QRVMethodCall::run(const char *method, std::span<void *const> pointers, Shape shape,
                        void (*work)(QRVMethodCall &)) {
  const QRVNewHandler newHandler;
  // Made before the try block, so that the handlers can still report when the start of the
  // libraries or the constructor throws.
  const QRVStpAnswer answer = QRVClosingPointers(pointers).answer();
  try {
    const QRVMessagingTurn turn;
    qrvStartLibraries();
    QRVMethodCall call(method, pointers, shape);
    work(call);
  } catch (const std::bad_alloc &) {
    answer.set("38000", "The system has an memory allocation error");
  } catch (const std::exception &exception) {
    answer.set(QRV_ERROR_SQLSTATE, exception.what());
  } catch (...) {
    answer.set(QRV_ERROR_SQLSTATE, "The method ended with an unknown exception.");
  }
}

// The result is the last of shape.arguments. With 3 of them, pointers 0 and 1 are inputs, 2 is the
// result, and the indicators begin at 3. The indicators of the result are the ones just before the
// closing pointers.
QRVMethodCall::QRVMethodCall(const char *method, std::span<void *const> pointers, Shape shape)
    : ivMethod(method),
      ivArgument(pointers.data()),
      ivIndicator(pointers.data() + shape.arguments),
      ivResult(pointers[shape.arguments - 1]),
      ivResultIndicators(
          pointers.last(QRVClosingPointers::count + shape.resultIndicators).first(shape.resultIndicators)) {
  // -1 marks an SQL NULL; only give() changes it to 0.
  setResultIndicators(-1);
  const QRVClosingPointers closing(pointers);
  ivAnswer = closing.answer();
  ivName = closing.name;
  ivCodePage = qrvCodePageOf(closing.databaseInformation);
}

// A mining value has two indicators, one for itself and one for its text. If either says NULL, there is
// no text to read.
QRVDMXml QRVMethodCall::takeXml(const void *argument, bool isNull) {
  // isNextNull() stands first so that it is called even when isNull is already true; the other
  // order would skip it.
  const bool hasText = !isNextNull() && !isNull;
  return {hasText ? QRVString(static_cast<const QRVClob *>(argument)->view()) : QRVString()};
}

// A positive rc also puts its error into the answer but still counts as success. A value without
// an error object ends the call with an exception, which run() catches.
bool QRVMethodCall::succeeded(const QRVDMBase &value, short rc) const {
  if (!value.error()) throw QRVMemoryException();
  if (rc != 0) ivAnswer.set(value.error());
  return rc >= 0;
}

// At first the length of the result tells how much room it has.
void QRVMethodCall::give(const QRVDMXml &value, const char *traceText, uint32_t) const {
  auto *clob = static_cast<QRVClob *>(ivResult);
  const uint32_t length = value.text.length();
  // Checked before anything is written, so a result that is too long stays NULL. A text that fills
  // the room exactly is accepted, because no terminator is copied.
  if (length > clob->length) return fail(msg::resultTooLong, {length, clob->length});
  std::memcpy(clob->text, value.text.c_str(), length);
  clob->length = length;
  setResultIndicators(0);
  trace(traceText, value.text);
}

void QRVMethodCall::give(const QRVString &text, const char *traceText, uint32_t room) const {
  const uint32_t length = text.length();
  // Here the terminating zero is copied too, so a text of 10 bytes needs a room of at least 11.
  if (length >= room) return fail(msg::textResultTooLong, {length, room});
  std::memcpy(ivResult, text.c_str(), length + 1);
  setResultIndicators(0);
  trace(traceText, text);
}

void QRVMethodCall::setResultIndicators(int16_t value) const {
  for (void *indicator : ivResultIndicators) *static_cast<int16_t *>(indicator) = value;
}

// Both forms of give() come here before they touch the result indicators, which therefore still
// say NULL.
void QRVMethodCall::fail(msg::Number number, const QRVInserts &inserts) const {
  short rc = 0;
  QRVDMError error(rc, QRV_CALL_SQL, ivName, QRVString::getDefaultLocale(), ivCodePage, QRVCallId());
  error.exception(QRV_ERROR, QRV_MODELING, number, inserts);
  ivAnswer.set(&error);
}
