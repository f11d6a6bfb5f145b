// Describes a table as mining data: its columns that can be mined, in the form in which such values travel in
// SQL. Only the catalog is read.
#include <cstring>

#include "QRVHRXTableDescr.h"
#include "QRVMessages.h"
#include "QRVProcedure.h"
#include "QRVRecordText.h"
#include "QRVSqlName.h"
#include "QRVTrace.h"

namespace {

constexpr size_t room = 153600;  // bytes of the description, as the server declares it; a NUL ends it

// Whoever reads an attribute gets blanks for its tabs and line ends, unless they are references.
std::string attribute(const char *name, const QRVString &value) {
  QRVString text = qrvEscapeString(value.view());
  text.replaceAll("\t", "&#9;").replaceAll("\n", "&#10;").replaceAll("\r", "&#13;");
  return std::string(" ") + name + "=\"" + text.c_str() + "\"";
}

// Mining data knows two types by other names than the catalog. A test would take a column of an unknown type for
// numbers.
QRVString sqlTypeOf(const QRVHRXColumnDescr &column) {
  if (column.type == "LONGVAR") return "LONG_VARCHAR";
  if (column.type == "TIMESTMP") return "TIMESTAMP";
  return column.type;
}

std::string descriptionOf(const QRVString &tableName, const std::vector<QRVHRXColumnDescr> &columns) {
  std::string text =
      "<DataMining type=\"DM_MiningData\"><MiningData" + attribute("tableName", tableName) + ">";
  for (const QRVHRXColumnDescr &column : columns) {
    text += "<Column" + attribute("name", column.name) + attribute("alias", column.name) +
            attribute("sqlType", sqlTypeOf(column)) + "/>";
  }
  return text + "</MiningData></DataMining>";
}

}  // namespace

// The description is a CLOB: its length in 32 bits, then the text. Unlike its sisters this procedure returns
// -1 when it has none to give, but 0 for a NULL name.
extern "C" QRV_EXPORT int qrv_spgetMiningData(const char *tableName, char *description, short *nulls,
                                              QRV_SERVER_BLOCK) {
  int result = -1;
  nulls[1] = -1;
  const QRVProcedure procedure = {.entryPoint = "qrv_spgetMiningData",
                                  .callName = "DM_getMiningData",
                                  .endTraceLevel = QRVTRC_NONE,
                                  .failedStartTrace = "Cannot create store procedure manager"};
  qrvRunProcedure(procedure, QRV_SERVER_ANSWER, [&](QRVStpManager &manager) {
    // Not before: the frame of the call starts the trace.
    QRVTRACE(QRV_MODELING, QRVTRC_BASIC, "Entering qrv_spgetMiningData");
    const bool isNull = nulls[0] < 0 || !tableName;
    if (isNull) QRVTRACE(QRV_MODELING, QRVTRC_ALL, "Null value found at parameter 0");
    QRVTRACE(QRV_MODELING, QRVTRC_ALL, "CCSID    : " << manager.getCodePage());
    QRVTRACE(QRV_MODELING, QRVTRC_ALL, "TableName: " << (isNull ? "" : tableName));
    if (isNull) {
      result = 0;
      return manager.exception(QRV_ERROR, QRV_MODELING, msg::requiredArgumentNull);
    }
    QRVTRACE(QRV_MODELING, QRVTRC_ALL, "Searching the columns of table " << tableName << " ...");
    QRVString schema, name;
    qrvExtractSchemaAndTableName(tableName, schema, name);
    QRVHRXTableDescr table(*manager.getDatabaseDescr());
    if (!table.setName(schema, name) || !table.addAllColumns() || !table.checkHasColumns()) {
      QRVTRACE(QRV_MODELING, QRVTRC_ALL, "Cannot use table " << tableName << "...");
      return manager.reportKernelError();
    }
    // ".T" is T; a name that has a point itself keeps the one in front, without which its begin would be a schema.
    const bool isPlain = schema.isEmpty() && name.find(".") == QRVString::npos;
    const std::string text = descriptionOf(isPlain ? name : QRVString(tableName), table.columns());
    QRVTRACE(QRV_MODELING, QRVTRC_ALL, text.size() << " bytes: " << text);
    if (text.size() >= room)
      return manager.exception(QRV_ERROR, QRV_MODELING, msg::resultTooLong, {text.size(), room});
    const auto length = static_cast<uint32_t>(text.size());
    std::memcpy(description, &length, sizeof length);
    std::memcpy(description + sizeof length, text.c_str(), text.size() + 1);
    nulls[1] = 0;
    result = 0;
  });
  if (result == 0) QRVTRACE(QRV_MODELING, QRVTRC_BASIC, "Leaving qrv_spgetMiningData");
  return result;
}
