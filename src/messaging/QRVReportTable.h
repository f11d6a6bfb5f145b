// The error table and the progress table of a task: tables of the user into which the system writes rows
// under the id of the call. The system never creates them. Before it uses one, it checks the columns against
// a fixed list; columns beyond the list are left alone, and must accept nulls. A group of optional columns,
// for the inserts of messages, is used when all of them are there.
//
// Each row is committed at once, so that other connections see it while the task runs. That commits the
// pending work of the task on the same connection, too.
#pragma once

#include <span>

#include "QRVCatalogTable.h"
#include "QRVComponent.h"
#include "QRVInserts.h"
#include "QRVStatement.h"

// A column as the system needs it.
struct QRVColumnDefinition {
  const char *name;
  QRVSqlType type;
  int32_t length = 0;           // the least length, and the most that is written, in bytes; 0 for numbers
  const char *label = nullptr;  // names the value in the trace; null for what is not traced
};

// The columns that each of the two tables must have, in the order of their definitions.
struct QRVErrorColumn {
  enum { CALLID, RC, SQLSTATE, EXCID, PROCNAME, COMPNAME, TIMESTMP, MESSAGE, COUNT };
};
struct QRVProgressColumn {
  enum {
    CALLID,
    PROCNAME,
    KERNELPHASEID,
    KERNELPHASE,
    KERNELINFO,
    ITERATIONNO,
    PROGRESS,
    QUALITYID,
    QUALITYMEASURE,
    QUALITYVALUE,
    TIMESTMP,
    MESSAGEID,
    MESSAGE,
    CANCELREQUEST,
    COUNT
  };
};
// The values of a row of either table by their columns; NULL until they are set.
using QRVReportRow = std::array<QRVSqlValue, QRVProgressColumn::COUNT>;

class QRVReportTable {
public:
  // A message that the caller is to raise; number 0 stands for success.
  struct Failure {
    msg::Number number{};
    QRVInserts inserts;
  };

  // What tells the two tables apart.
  struct Definition {
    const char *name;  // in the trace
    std::span<const QRVColumnDefinition> columns, optionalColumns;
    bool tracesValues;
    struct {
      msg::Number notFound, columnsMissing, columnsUnsuitable, recordsNotRemoved;
    } messages;
  };
  static const Definition errorTable, progressTable;

  QRVReportTable(const Definition &definition, QRVHRXDatabaseDescr &connection)
      : ivDefinition(definition), ivTable(connection) {}

  // Looks the table up in the catalog and checks its columns. Only a table that passed can be used.
  Failure check(const QRVString &name);
  // Removes what an earlier run left under the same id.
  Failure deleteOldRecords(const QRVCallId &callId);
  // Writes and commits one row. The inserts, if the row has any, go into the optional columns, if the table has
  // them. A text is cut to the length of its column.
  bool insert(const QRVReportRow &row, const QRVInserts *inserts);

  QRVHRXDatabaseDescr &connection() const { return ivTable.connection(); }
  std::string sqlName() const { return ivTable.sqlName(); }  // "S"."T"
  static std::string sqlCondition(const QRVCallId &callId);  // CALLID = x'00..', or CALLID IS NULL
  static TIMESTAMP_STRUCT now();                             // in whole seconds

private:
  const Definition &ivDefinition;
  QRVCatalogTable ivTable;
  std::vector<QRVColumnDefinition> ivColumns;  // those that are written
  std::string ivInsertStatement;
};
