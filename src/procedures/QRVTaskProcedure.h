// What the procedures share that run a task and store what it produces: those that build a model and those that
// test one. Each gets a document, as a text or in a row of a table, and the row for its result; its signature
// says in which order, and what else. A procedure whose document is its task is one line:
//
//   QRV_RUNS_TASK_TEXT(qrv_spExample, QRVDMExampleTask, "DM_example", "Stored Procedure: qrv_spExample")
#pragma once

#include <array>
#include <optional>
#include <span>

#include "QRVMessages.h"
#include "QRVProcedure.h"

// ---- Signatures -------------------------------------------------------------------------------------------

// Parameters that belong together. A row has four: table, column, id column and id.
struct QRVParameterGroup {
  // In the order of the trace.
  enum Role { DOCUMENT, DOCUMENT_ROW, CALL_ID, RESULT_ROW, INPUT_MODEL_ROW, ROLE_COUNT };

  Role role;
  // In the trace; null: it is not shown. A document has one for its text and one for its length.
  std::array<const char *, 4> labels;

  size_t size() const { return role == DOCUMENT || role == CALL_ID ? 1 : 4; }
};

struct QRVCallSignature {
  const char *codePageLabel;
  std::span<const QRVParameterGroup> groups;
};

extern const QRVCallSignature qrvTaskText, qrvTaskRowWithCallId, qrvTaskRow;
extern const QRVCallSignature qrvDataTextAndModel, qrvDataRowAndModel;

// ---- One call ---------------------------------------------------------------------------------------------

// The arguments as the server passed them, by their roles. Making it takes no memory.
class QRVCallArguments {
public:
  using Role = QRVParameterGroup::Role;

  // The values stay the caller's.
  QRVCallArguments(const QRVCallSignature &signature, std::span<const void *const> values,
                   const short *nulls);

  bool has(Role role) const { return ivPlaces[role].group != nullptr; }
  QRVCallId callId() const;
  std::string_view documentText() const;
  QRVLobLocator row(Role role) const;

  // Traces them all. False when one is missing; only the call id may be.
  bool check(const QRVString &codePage) const;

private:
  struct Place {
    const QRVParameterGroup *group = nullptr;  // null: the procedure has nothing in this role
    size_t first = 0;                          // of the values
  };

  const void *value(size_t index) const { return ivNulls[index] < 0 ? nullptr : ivValues[index]; }
  std::string_view text(Role role, size_t index) const;  // empty for NULL

  const char *ivCodePageLabel;
  std::span<const void *const> ivValues;
  const short *ivNulls;
  std::array<Place, QRVParameterGroup::ROLE_COUNT> ivPlaces;
};

struct QRVTaskProcedure {
  // Makes a task of the document and has the manager run it.
  using Work = void (*)(QRVStpManager &manager, const QRVString &document, const QRVCallArguments &arguments);

  const char *entryPoint;
  const char *callName;  // as the error and progress tables show it
  const char *banner;    // the first line of its trace
  Work work;
  QRVTRCLVL endTraceLevel = QRVTRC_BASIC;
  const char *nameInMemoryTrace = nullptr;  // where it is not the entry point's
  bool tracesAnswerOfFailedRead = false;

  // Refuses missing arguments, fetches the document and does the work, all inside qrvRunProcedure.
  int run(const QRVCallArguments &arguments, const QRVServerBlock &server) const;
};

// The work for a document that is the task.
template <class Task>
void qrvRunTask(QRVStpManager &manager, const QRVString &document, const QRVCallArguments &arguments) {
  QRVTRACE(QRV_MODELING, QRVTRC_ALL, "Creating a new task object...");
  short rc = 0;
  Task task(rc, manager, document, *manager.getDatabaseDescr());
  if (rc < 0) return manager.exception(QRV_ERROR, QRV_MODELING, msg::taskNotCreated);
  QRVTRACE(QRV_MODELING, QRVTRC_ALL, "The new task object was created successfully.");
  manager.run(task, arguments.row(QRVParameterGroup::RESULT_ROW));
}

// ---- Entry points -----------------------------------------------------------------------------------------

#define QRV_ROW(row) \
  const char *row##Table, const char *row##Column, const char *row##IdColumn, const char *row##Id
#define QRV_ROW_VALUES(row) row##Table, row##Column, row##IdColumn, row##Id

// The name, the class of its task, the call name, the banner, and what else of QRVTaskProcedure it needs.
#define QRV_RUNS_TASK_TEXT(name, Task, ...)                                                                  \
  extern "C" QRV_EXPORT int name(const QRVClob *task, const unsigned char *callId, QRV_ROW(result),          \
                                 const short *nulls, QRV_SERVER_BLOCK) {                                     \
    const void *const values[] = {task, callId, QRV_ROW_VALUES(result)};                                     \
    return QRV_TASK_PROCEDURE(name, Task, __VA_ARGS__).run({qrvTaskText, values, nulls}, QRV_SERVER_ANSWER); \
  }
#define QRV_RUNS_TASK_ROW_WITH_CALL_ID(name, Task, ...)                                       \
  extern "C" QRV_EXPORT int name(QRV_ROW(task), const unsigned char *callId, QRV_ROW(result), \
                                 const short *nulls, QRV_SERVER_BLOCK) {                      \
    const void *const values[] = {QRV_ROW_VALUES(task), callId, QRV_ROW_VALUES(result)};      \
    return QRV_TASK_PROCEDURE(name, Task, __VA_ARGS__)                                        \
        .run({qrvTaskRowWithCallId, values, nulls}, QRV_SERVER_ANSWER);                       \
  }
#define QRV_RUNS_TASK_ROW(name, Task, ...)                                                                  \
  extern "C" QRV_EXPORT int name(QRV_ROW(task), QRV_ROW(result), const short *nulls, QRV_SERVER_BLOCK) {    \
    const void *const values[] = {QRV_ROW_VALUES(task), QRV_ROW_VALUES(result)};                            \
    return QRV_TASK_PROCEDURE(name, Task, __VA_ARGS__).run({qrvTaskRow, values, nulls}, QRV_SERVER_ANSWER); \
  }

#define QRV_TASK_PROCEDURE(name, Task, call, firstLine, ...) \
  (QRVTaskProcedure{                                         \
      .entryPoint = #name, .callName = call, .banner = firstLine, .work = qrvRunTask<Task>, __VA_ARGS__})
