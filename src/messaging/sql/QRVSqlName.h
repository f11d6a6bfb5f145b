// Names of tables and columns as parts of SQL text. Every name and text that comes from outside passes
// through here before it stands in a statement. A statement ends at a zero byte: one in a name becomes the
// control character SUB, which no table or column has.
#pragma once

#include "QRVString.h"

// The name without what stands behind it and does not count: blanks, tabs and line ends. A wide blank,
// U+3000, is a part of the name.
QRV_EXPORT std::string_view qrvTrimName(std::string_view name);
// As a name: "T" with its double quotes. Trailing blanks don't count.
QRV_EXPORT std::string asSQLIdentifier(const QRVString &name);
// "S"."T", or "T" alone when the schema is empty or blank.
QRV_EXPORT std::string asSQLIdentifier(const QRVString &schema, const QRVString &table);
// The same for the name of a column as the catalog has it: here the trailing blanks do count.
QRV_EXPORT std::string asSQLColumn(const QRVString &name);
// As the inside of a string constant: 'T' without its quotes. Trailing blanks don't count.
QRV_EXPORT std::string asSQLConstantName(const QRVString &name);
// Splits S.T at the first point. A name without one has an empty schema.
QRV_EXPORT void qrvExtractSchemaAndTableName(const QRVString &name, QRVString &schema, QRVString &table);
