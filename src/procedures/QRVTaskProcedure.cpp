/*
 * Gives the procedures that run a task one way to handle their arguments, though each takes them
 * in its own order. A signature lists groups of parameters by role, and QRVCallArguments works out
 * from it where each role begins among the values. QRVTaskProcedure::run then checks and traces
 * the arguments, gets the document from the text or from its row, and passes it to the work, all
 * within qrvRunProcedure.
 */
#include "QRVTaskProcedure.h"

#include <cstring>

#include "QRVMessages.h"

using enum QRVParameterGroup::Role;

// ---- Signatures -------------------------------------------------------------------------------------------

namespace {

// The signatures and the places in QRVCallArguments point to these groups without copying them, so
// they need static lifetime.
constexpr QRVParameterGroup documentRow = {
    DOCUMENT_ROW, {"TaskTable    : ", "TaskColName  : ", "TaskIdColName: ", "TaskId       : "}};
constexpr QRVParameterGroup resultRow = {RESULT_ROW,
                                         {"TableName: ", "Col.Name : ", "IdColName: ", "Id       : "}};

constexpr QRVParameterGroup taskText[] = {
    {DOCUMENT, {"Task->data  : ", "Task->Length: "}},
    {CALL_ID, {"CallId      : "}},
    {RESULT_ROW, {"TableName   : ", "Col.Name    : ", "IdColName   : ", "Id          : "}}};
// The call id has no labels here, so check does not trace its value.
constexpr QRVParameterGroup taskRowWithCallId[] = {documentRow, {CALL_ID, {}}, resultRow};
constexpr QRVParameterGroup taskRow[] = {documentRow, resultRow};
constexpr QRVParameterGroup dataTextAndModel[] = {
    {DOCUMENT, {"MinDat->data  : ", "MinDat->Length: "}},
    {INPUT_MODEL_ROW, {"InputTable    : ", "InputColName  : ", "InputIdColName: ", "InputId       : "}},
    {RESULT_ROW, {"TableName     : ", "Col.Name      : ", "IdColName     : ", "Id            : "}}};
constexpr QRVParameterGroup dataRowAndModel[] = {
    documentRow,
    {INPUT_MODEL_ROW, {"InputTable: ", "InputColName: ", "InputIdColName: ", "InputId       : "}},
    resultRow};

}  // namespace

const QRVCallSignature qrvTaskText = {"CCSID       : ", taskText};
const QRVCallSignature qrvTaskRowWithCallId = {"CCSID    : ", taskRowWithCallId};
const QRVCallSignature qrvTaskRow = {"CCSID    : ", taskRow};
const QRVCallSignature qrvDataTextAndModel = {"CCSID         : ", dataTextAndModel};
const QRVCallSignature qrvDataRowAndModel = {"CCSID    : ", dataRowAndModel};

// ---- The arguments ----------------------------------------------------------------------------------------

QRVCallArguments::QRVCallArguments(const QRVCallSignature &signature, std::span<const void *const> values,
                                   const short *nulls)
    : ivCodePageLabel(signature.codePageLabel), ivValues(values), ivNulls(nulls) {
  // The groups follow each other in the values. For qrvTaskRowWithCallId the document row begins
  // at 0, the call id at 4 and the result row at 5, nine values in all. A role that the signature
  // lacks keeps its null group.
  size_t first = 0;
  for (const QRVParameterGroup &group : signature.groups) {
    ivPlaces[group.role] = {&group, first};
    first += group.size();
  }
}

// The view points into the caller's memory. A document brings its own length and other texts end
// with a NUL, but a call id may fill all its bytes without one, so its search for the end is
// bounded.
std::string_view QRVCallArguments::text(Role role, size_t index) const {
  const void *argument = value(ivPlaces[role].first + index);
  if (!argument) return {};
  if (role == DOCUMENT) return static_cast<const QRVClob *>(argument)->view();
  const auto *bytes = static_cast<const char *>(argument);
  return {bytes, role == CALL_ID ? strnlen(bytes, QRVCallId::Length) : std::strlen(bytes)};
}

QRVCallId QRVCallArguments::callId() const {
  // Without this test a missing role would read value 0, as its place begins there, and the first
  // argument would pass for a call id.
  if (!has(CALL_ID)) return {};
  return QRVCallId(static_cast<const unsigned char *>(value(ivPlaces[CALL_ID].first)));
}

std::string_view QRVCallArguments::documentText() const {
  return text(DOCUMENT, 0);
}

// The role must be in the signature, for the same reason as in callId. A NULL part becomes an
// empty string, which is why run calls check first.
QRVLobLocator QRVCallArguments::row(Role role) const {
  const auto part = [&](size_t index) { return QRVString(text(role, index)); };
  return {part(0), part(1), part(2), part(3)};
}

bool QRVCallArguments::check(const QRVString &codePage) const {
  bool isComplete = true;
  // Goes on after the first NULL, so that the trace names each of them by its position, counted
  // from 1.
  for (size_t i = 0; i < ivValues.size(); ++i) {
    if (value(i)) continue;
    QRVTRACE(QRV_MODELING, QRVTRC_ALL, "Null value found at parameter " << i + 1);
    if (!has(CALL_ID) || i != ivPlaces[CALL_ID].first) isComplete = false;
  }
  QRVTRACE(QRV_MODELING, QRVTRC_ALL, ivCodePageLabel << codePage);
  // The places are in the order of the roles, not of the arguments: for qrvDataTextAndModel the
  // result row is traced before the input model's row, though it is passed after it.
  for (const Place &place : ivPlaces) {
    if (!place.group) continue;
    const auto &[role, labels] = *place.group;
    for (size_t i = 0; i < place.group->size(); ++i) {
      if (labels[i]) QRVTRACE(QRV_MODELING, QRVTRC_ALL, labels[i] << text(role, i));
    }
    // A document is a single argument, so the loop has shown only its text; its second label
    // belongs to the length.
    if (role == DOCUMENT) QRVTRACE(QRV_MODELING, QRVTRC_ALL, labels[1] << documentText().size());
  }
  return isComplete;
}

// ---- The call ---------------------------------------------------------------------------------------------

namespace {

// Nothing when it cannot be read, which has been raised.
std::optional<QRVString> readDocument(QRVStpManager &manager, const QRVCallArguments &arguments) {
  // A signature has the document either as a text or in a row. The text needs no database access
  // and cannot fail to be read.
  if (arguments.has(DOCUMENT)) return QRVString(arguments.documentText());
  QRVTRACE(QRV_MODELING, QRVTRC_ALL, "readLOBIntoBuffer being executed ");
  const std::optional<std::string> bytes =
      QRVDBLobHandler(*manager.getDatabaseDescr())
          .readLOBIntoBuffer(arguments.row(DOCUMENT_ROW), QRVDBLobHandler::XMLDATA);
  QRVTRACE(QRV_MODELING, QRVTRC_ALL, "readLOBIntoBuffer executed with rc = " << (bytes ? 0 : QRV_ERROR));
  if (!bytes) return std::nullopt;
  return QRVString(bytes->c_str());  // a zero byte ends it
}

}  // namespace

int QRVTaskProcedure::run(const QRVCallArguments &arguments, const QRVServerBlock &server) const {
  const QRVProcedure procedure = {.entryPoint = entryPoint,
                                  .callName = callName,
                                  .callId = arguments.callId(),
                                  .endTraceLevel = endTraceLevel,
                                  .nameInMemoryTrace = nameInMemoryTrace};
  return qrvRunProcedure(procedure, server, [&](QRVStpManager &manager) {
    QRVTRACE(QRV_MODELING, QRVTRC_ALL, banner);
    // Must precede the reading, which could not tell a NULL name from an empty one. Returning from
    // this lambda, even after a failure, still leads to stpExit in qrvRunProcedure.
    if (!arguments.check(manager.getCodePage()))
      return manager.exception(QRV_ERROR, QRV_MODELING, msg::requiredArgumentNull);
    const std::optional<QRVString> document = readDocument(manager, arguments);
    if (document) return work(manager, *document, arguments);

    // Reached only when the document could not be read; the work has not run.
    manager.reportKernelError();
    if (tracesAnswerOfFailedRead) {
      QRVTRACE(QRV_MODELING, QRVTRC_MOST,
               "Could not read the task from database...12.. " << server.answer.sqlState << "  "
                                                               << server.answer.diagText);
    } else {
      QRVTRACE(QRV_MODELING, QRVTRC_MOST, "Could not read the task from database...");
    }
  });
}
