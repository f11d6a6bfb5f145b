#include "QRVCatalogTable.h"

#include "QRVSqlName.h"
#include "QRVStatement.h"

void QRVCatalogTable::setName(const QRVString &name) {
  QRVString schema;
  qrvExtractSchemaAndTableName(name, schema, ivTable);
  if (!schema.isEmpty()) ivSchema = schema;
}

bool QRVCatalogTable::setSchema() {
  if (!ivSchema.isEmpty()) return true;
  ivSchema = ivConnection.userId();
  if (!ivSchema.isEmpty()) return true;
  const std::optional<QRVString> user = ivConnection.currentUser();
  if (user) ivSchema = *user;
  return user.has_value();
}

std::optional<std::vector<QRVCatalogColumn>> QRVCatalogTable::readColumns() const {
  const std::string owner = asSQLConstantName(ivSchema).c_str(), table = asSQLConstantName(ivTable).c_str();
  const std::string ofTable = "C.TBCREATOR = '" + owner + "' AND C.TBNAME = '" + table + "'";
  std::string text;
  if (ivConnection.hasUserDefinedTypes()) {
    text =
        "SELECT C.COLNO, C.NAME, C.COLTYPE, C.LENGTH, C.SCALE, C.NULLS, C.TYPENAME, C.TYPESCHEMA"
        " FROM SYSVYK.SYSCOLUMNS C WHERE " +
        ofTable +
        " AND C.COLTYPE <> 'DISTINCT'"
        " UNION "
        "SELECT C.COLNO, C.NAME, T.SOURCETYPE, T.LENGTH, T.SCALE, C.NULLS, T.NAME, T.SCHEMA"
        " FROM SYSVYK.SYSCOLUMNS C, SYSVYK.SYSDATATYPES T"
        " WHERE T.NAME = C.TYPENAME AND T.SCHEMA = C.TYPESCHEMA AND " +
        ofTable +
        " AND C.COLTYPE = 'DISTINCT'"
        " ORDER BY 1 FOR FETCH ONLY";
  } else {
    text =
        "SELECT C.COLNO, C.NAME, C.COLTYPE, C.LENGTH, C.SCALE, C.NULLS"
        " FROM SYSVYK.SYSCOLUMNS C WHERE " +
        ofTable + " ORDER BY 1 FOR FETCH ONLY";
  }

  char name[129] = "", type[129] = "", nulls[2] = "", udtName[129] = "", udtSchema[129] = "";
  int32_t length = 0;
  int16_t scale = 0;
  QRVStatement select(ivConnection, "SELECT");
  bool isBound = select.execute(text) && select.bindColumn(2, name) && select.bindColumn(3, type) &&
                 select.bindColumn(4, length) && select.bindColumn(5, scale) && select.bindColumn(6, nulls);
  if (ivConnection.hasUserDefinedTypes())
    isBound = isBound && select.bindColumn(7, udtName) && select.bindColumn(8, udtSchema);

  std::vector<QRVCatalogColumn> columns;
  while (isBound && select.fetch()) {
    QRVCatalogColumn column{name, type, length, scale, nulls[0] == 'Y', udtName, udtSchema};
    column.type.stripTrailingBlanks();
    column.udtSchema.stripTrailingBlanks();
    if (column.udtSchema == "SYSVYK") column.udtName = column.udtSchema = "";  // the server's own types
    columns.push_back(std::move(column));
  }
  if (select.hasFailed()) return std::nullopt;
  return columns;
}
