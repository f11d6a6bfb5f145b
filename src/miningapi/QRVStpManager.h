// The frame of one stored-procedure call: it starts the call's messaging, attaches the connection on which the
// server called, runs a task and stores its model, and reports failures through the procedure's SQLSTATE and
// diagnostic text.
#pragma once

#include "QRVDMTask.h"
#include "QRVServerCall.h"

class QRV_EXPORT QRVStpManager : public QRVDMBase {
public:
  enum Connects { WITHOUT_DATABASE, ON_CALLER_CONNECTION };

  // With a negative rc the call cannot go on: its reason has been raised.
  QRVStpManager(short &rc, const QRVString &callName, const QRVString &codePage, const QRVCallId &callId,
                QRVStpAnswer answer, Connects connects);
  // Neither commits nor rolls back the caller's work.
  ~QRVStpManager() override;

  // The connection of the call; null without one.
  QRVHRXDatabaseDescrCS *getDatabaseDescr() { return ivDatabase.get(); }
  // Makes the caller's work durable at once.
  short stpCommit();

  // Runs a task on the connection of the call, which must be there, and puts its model in the place of an older
  // one. A failure changes nothing in the model table, and has been told to the server.
  short run(QRVDMTask &task, const QRVLobLocator &model);

  // Settles the answer when the work is done. The last row of a progress table commits that work, and a call
  // whose commit fails has failed.
  void stpExit();

  // Raises a message and hands it to the server.
  void exception(short severity, QRV_Component component, msg::Number number, const QRVInserts &inserts = {});
  // Hands the last message to the server.
  void stpSetSQLState() const;
  // The same for a failure of a layer below, which raises its messages for the thread.
  void reportKernelError();

private:
  short stpInit();

  QRVStpAnswer ivAnswer;
  std::unique_ptr<QRVHRXDatabaseDescrCS> ivDatabase;
};
