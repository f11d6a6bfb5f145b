// The frame around every stored procedure. The server passes the SQL arguments, their null indicators, and
// what this file calls the server's block; the procedure returns 0 and tells a failure through SQLSTATE and
// text.
//
//   extern "C" QRV_EXPORT int qrv_spExample(const char *table, const short *nulls, QRV_SERVER_BLOCK) {
//     return qrvRunProcedure({.entryPoint = "qrv_spExample", .callName = "DM_example"}, QRV_SERVER_ANSWER,
//                            [&](QRVStpManager &manager) { ... });
//   }
#pragma once

#include <functional>

#include "QRVStpManager.h"
#include "QRVTrace.h"

// SQLSTATE (6 bytes), the procedure's names, the diagnostic text (71 bytes), the information on the database.
#define QRV_SERVER_BLOCK \
  char *sqlState, const char *, const char *, char *diagText, const void *databaseInformation
#define QRV_SERVER_ANSWER                     \
  QRVServerBlock {                            \
    {sqlState, diagText}, databaseInformation \
  }

struct QRVServerBlock {
  QRVStpAnswer answer;
  const void *databaseInformation;
};

struct QRVProcedure {
  const char *entryPoint;
  const char *callName;  // as the error and progress tables show it
  QRVCallId callId = {};
  QRVStpManager::Connects connects = QRVStpManager::ON_CALLER_CONNECTION;
  QRVTRCLVL endTraceLevel = QRVTRC_BASIC;   // QRVTRC_NONE: the end of the call is not traced
  const char *nameInMemoryTrace = nullptr;  // where it is not the entry point's
  // What a call that cannot start raises and traces after the reason; none and null: nothing.
  msg::Number failedStartMessage = msg::none;
  const char *failedStartTrace = nullptr;
};

// Runs the work between the start and the end of the call. It is left out when the call cannot start. No
// exception leaves the frame, and none passes for a success.
int qrvRunProcedure(const QRVProcedure &procedure, const QRVServerBlock &server,
                    const std::function<void(QRVStpManager &)> &work);
// For a lambda: std::function refers to it instead of copying it, which would need memory. A call must begin
// without any.
template <class Work>
int qrvRunProcedure(const QRVProcedure &procedure, const QRVServerBlock &server, const Work &work) {
  return qrvRunProcedure(procedure, server, std::function<void(QRVStpManager &)>(std::cref(work)));
}
