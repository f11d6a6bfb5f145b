// The nine procedures that build a model and store it: one for each mining function, times three ways in
// which the task comes: as a text, or in a row of a table, with or without a call id. They differ in nothing
// but the lists at the end of this file.
#include <cstring>
#include <span>

#include "QRVDMMiningTask.h"
#include "QRVProcedure.h"

namespace {

// ---- The arguments ----------------------------------------------------------------------------------------

enum Type { TEXT, CLOB, CALL_ID };

struct Parameter {
  Type type;
  const char *label;  // in the trace; null: it is not shown
};

// The last four tell the place of the model; the first four that of the task, when it lies in a row.
constexpr Parameter taskAsText[] = {{CLOB, "Task->data  : "}, {CALL_ID, "CallId      : "},
                                    {TEXT, "TableName   : "}, {TEXT, "Col.Name    : "},
                                    {TEXT, "IdColName   : "}, {TEXT, "Id          : "}};
constexpr Parameter taskInRow[] = {{TEXT, "TaskTable    : "}, {TEXT, "TaskColName  : "},
                                   {TEXT, "TaskIdColName: "}, {TEXT, "TaskId       : "},
                                   {CALL_ID, nullptr},  // not with all procedures
                                   {TEXT, "TableName: "},     {TEXT, "Col.Name : "},
                                   {TEXT, "IdColName: "},     {TEXT, "Id       : "}};

struct Argument : Parameter {
  const void *value;  // null for NULL

  std::string_view view() const {
    const auto *text = static_cast<const char *>(value);
    if (!value) return {};
    if (type == CLOB) return static_cast<const QRVClob *>(value)->view();
    return {text, type == CALL_ID ? strnlen(text, QRVCallId::Length) : std::strlen(text)};
  }
};

class Arguments {
public:
  Arguments(std::span<const Parameter> parameters, std::initializer_list<const void *> values,
            const short *nulls) {
    for (const Parameter &parameter : parameters) {
      if (parameter.type == CALL_ID && values.size() < parameters.size()) continue;
      const size_t i = ivList.size();
      ivList.push_back({parameter, nulls[i] < 0 ? nullptr : values.begin()[i]});
    }
  }

  bool hasTaskText() const { return ivList[0].type == CLOB; }
  QRVString taskText() const { return QRVString(ivList[0].view()); }
  QRVLobLocator taskRow() const { return rowAt(0); }
  QRVLobLocator modelRow() const { return rowAt(ivList.size() - 4); }

  // Traces them all. False when one is missing; only the call id may be.
  bool check(const QRVString &codePage) const {
    bool isComplete = true;
    for (size_t i = 0; i < ivList.size(); ++i) {
      if (ivList[i].value) continue;
      QRVTRACE(QRV_MODELING, QRVTRC_ALL, "Null value found at parameter " << i + 1);
      if (ivList[i].type != CALL_ID) isComplete = false;
    }
    QRVTRACE(QRV_MODELING, QRVTRC_ALL, (hasTaskText() ? "CCSID       : " : "CCSID    : ") << codePage);
    for (const Argument &argument : ivList) {
      if (argument.label) QRVTRACE(QRV_MODELING, QRVTRC_ALL, argument.label << argument.view());
      if (argument.type == CLOB)
        QRVTRACE(QRV_MODELING, QRVTRC_ALL, "Task->Length: " << argument.view().size());
    }
    return isComplete;
  }

private:
  QRVLobLocator rowAt(size_t first) const {
    const auto text = [&](size_t i) { return QRVString(ivList[first + i].view()); };
    return {text(0), text(1), text(2), text(3)};
  }

  std::vector<Argument> ivList;
};

// ---- The call ---------------------------------------------------------------------------------------------

// Nothing when the task cannot be read, which the server has been told.
std::optional<QRVString> readTask(QRVStpManager &manager, const QRVLobLocator &row) {
  QRVTRACE(QRV_MODELING, QRVTRC_ALL, "readLOBIntoBuffer being executed ");
  const std::optional<std::string> task =
      QRVDBLobHandler(*manager.getDatabaseDescr()).readLOBIntoBuffer(row, QRVDBLobHandler::XMLDATA);
  QRVTRACE(QRV_MODELING, QRVTRC_ALL, "readLOBIntoBuffer executed with rc = " << (task ? 0 : QRV_ERROR));
  if (task) return QRVString(task->c_str());  // a zero byte ends it
  QRVTRACE(QRV_MODELING, QRVTRC_MOST, "Could not read the task from database...");
  manager.error()->synchronizeWithKernelError();
  manager.stpSetSQLState();
  return std::nullopt;
}

template <class Task>
int build(const QRVProcedure &procedure, const char *banner, std::span<const Parameter> parameters,
          std::initializer_list<const void *> values, const short *nulls, const QRVServerBlock &server) {
  return qrvRunProcedure(procedure, server, [&](QRVStpManager &manager) {
    QRVTRACE(QRV_MODELING, QRVTRC_ALL, banner);
    const Arguments arguments(parameters, values, nulls);
    if (!arguments.check(manager.getCodePage())) return manager.exception(QRV_ERROR, QRV_MODELING, 5400);
    const std::optional<QRVString> xml =
        arguments.hasTaskText() ? arguments.taskText() : readTask(manager, arguments.taskRow());
    if (!xml) return;

    QRVTRACE(QRV_MODELING, QRVTRC_ALL, "Creating a new task object...");
    short rc = 0;
    Task task(rc, manager, *xml);
    if (rc < 0) return manager.exception(QRV_ERROR, QRV_MODELING, 1076);
    QRVTRACE(QRV_MODELING, QRVTRC_ALL, "The new task object was created successfully.");
    manager.run(task, arguments.modelRow());
  });
}

}  // namespace

// ---- The procedures ---------------------------------------------------------------------------------------

#define SERVER const short *nulls, QRV_SERVER_BLOCK
#define TASK_ROW const char *taskTable, const char *taskColumn, const char *taskIdColumn, const char *taskId
#define MODEL_ROW const char *table, const char *column, const char *idColumn, const char *id

#define BUILDS_FROM_TEXT(name, Task, call, banner)                                                      \
  extern "C" QRV_EXPORT int name(const QRVClob *task, const unsigned char *callId, MODEL_ROW, SERVER) { \
    return build<Task>({#name, call, QRVCallId(nulls[1] < 0 ? nullptr : callId)}, banner, taskAsText,   \
                       {task, callId, table, column, idColumn, id}, nulls, QRV_SERVER_ANSWER);          \
  }
#define BUILDS_FROM_ROW_WITH_CALL_ID(name, Task, call, banner)                                             \
  extern "C" QRV_EXPORT int name(TASK_ROW, const unsigned char *callId, MODEL_ROW, SERVER) {               \
    return build<Task>({#name, call, QRVCallId(nulls[4] < 0 ? nullptr : callId)}, banner, taskInRow,       \
                       {taskTable, taskColumn, taskIdColumn, taskId, callId, table, column, idColumn, id}, \
                       nulls, QRV_SERVER_ANSWER);                                                          \
  }
#define BUILDS_FROM_ROW(name, Task, call, banner, ...)                                                    \
  extern "C" QRV_EXPORT int name(TASK_ROW, MODEL_ROW, SERVER) {                                           \
    return build<Task>({.entryPoint = #name, .callName = call __VA_OPT__(, ) __VA_ARGS__}, banner,        \
                       taskInRow,                                                                         \
                       {taskTable, taskColumn, taskIdColumn, taskId, table, column, idColumn, id}, nulls, \
                       QRV_SERVER_ANSWER);                                                                \
  }

// The name, the class of its task, the call name in the tables of the task, and the first line of the trace.
BUILDS_FROM_TEXT(qrv_spbuildClusModel, QRVDMClusTask, "DM_buildClusModel",
                 "Stored Precedure: qrv_spbuildClusModel")
BUILDS_FROM_TEXT(qrv_spbuildClasModel, QRVDMClasTask, "DM_buildClasModel",
                 "Stored Procedure: qrv_spbuildClasModel(CLOB + callid)")
BUILDS_FROM_TEXT(qrv_spbuildRuleModel, QRVDMRuleTask, "DM_buildRuleModel",
                 "Stored Procedure: qrv_spbuildRuleModel(CLOB + callid)")

BUILDS_FROM_ROW_WITH_CALL_ID(qrv_spbuildClusModelTC, QRVDMClusTask, "DM_buildClusModel",
                             "Stored Precedure: qrv_spbuildClusModelTC(locator with callid)")
BUILDS_FROM_ROW_WITH_CALL_ID(qrv_spbuildClasModelTC, QRVDMClasTask, "DM_buildClasModel",
                             "Stored Precedure: qrv_spbuildClasModelTC(locator with callid)")
BUILDS_FROM_ROW_WITH_CALL_ID(qrv_spbuildRuleModelTC, QRVDMRuleTask, "DM_buildRuleModel",
                             "Stored Precedure: qrv_spbuildRuleModelTC(locator with callid)")

BUILDS_FROM_ROW(qrv_spbuildClusModelT, QRVDMClusTask, "DM_buildClusModelCmd",
                "Stored Precedure: qrv_spbuildClusModelCmd(locator without callid)",
                .endTraceLevel = QRVTRC_NONE)
BUILDS_FROM_ROW(qrv_spbuildClasModelT, QRVDMClasTask, "DM_buildClasModelCmd",
                "Stored Precedure: qrv_spbuildClasModelT(locator without callid)")
BUILDS_FROM_ROW(qrv_spbuildRuleModelT, QRVDMRuleTask, "DM_buildRuleModelCmd",
                "Stored Precedure: qrv_spbuildRuleModelCmd(locator without callid)")
