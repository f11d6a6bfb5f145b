// How an operation of the database manager tells what it does: its records in the trace, its messages and its
// status all go through this one small object.
//
//   const QRVPOperation operation(ClassName, "getNodes");
//   if (nodes.empty()) return operation.failWith(msg::managerFoundNoData);
//   return operation.end(0);                                  // "QRVPDbManager getNodes: Return code = 0"
#pragma once

#include <sstream>
#include <vector>

#include "QRVMsg.h"
#include "QRVTrace.h"

// Raise a message of the processing library, and return its severity as the status.
QRV_EXPORT short qrvpError(msg::Number number, const QRVInserts &inserts = {});
QRV_EXPORT short qrvpWarning(msg::Number number, const QRVInserts &inserts = {});

// A message writes a row into the task's error table, and that row is committed together with all that is
// pending: a DROP whose CREATE has just failed would become final. So while an operation has work under way,
// the messages of the database manager wait in here. The operation commits or rolls back, and raises them
// then; those that it does not raise are dropped.
class QRV_EXPORT QRVPHeldMessages {
public:
  QRVPHeldMessages();
  ~QRVPHeldMessages();
  QRVPHeldMessages(const QRVPHeldMessages &) = delete;
  QRVPHeldMessages &operator=(const QRVPHeldMessages &) = delete;

  // Ends the wait. Inside of another such operation the messages go on waiting for that one.
  void raise();

private:
  struct Message {
    short severity;
    msg::Number number;
    QRVInserts inserts;
  };
  static short holdOrRaise(const Message &message);
  friend short qrvpError(msg::Number, const QRVInserts &);
  friend short qrvpWarning(msg::Number, const QRVInserts &);

  QRVPHeldMessages *const ivOuter;
  std::vector<Message> ivMessages;
};

class QRV_EXPORT QRVPOperation {
public:
  constexpr QRVPOperation(const char *className, const char *name) : ivClassName(className), ivName(name) {}

  static bool isTraced(QRVTRCLVL level = QRVTRC_BASIC) {
    return QRVTrace::isEnabled(QRV_PROCESSING_LIBRARY, level);
  }

  // One record, of all the pieces. Its text is built only when it is written. Without memory for it the record is
  // dropped: it must neither keep a rollback from being issued nor fail what has been committed.
  template <class... Pieces>
  void trace(const Pieces &...pieces) const {
    if (!isTraced()) return;
    try {
      QRVTraceText text;
      (text << ... << pieces);
      if (text) write(text.str());
    } catch (const std::bad_alloc &) {
    }
  }

  // The ways out. Each traces the status and returns it. failWith raises its message before the record of the
  // trace, rejectWith after it.
  short end(short rc) const;
  short failWith(msg::Number message, const QRVInserts &inserts = {}) const;
  short rejectWith(msg::Number message, const QRVInserts &inserts = {}) const;

  // What msg::managerError says when the operation cannot do what it is asked: "Class::name.  Reason."
  QRVInserts because(const char *reason) const;

private:
  void write(const std::string &text) const;

  const char *ivClassName, *ivName;
};
