// A single record as text, in the notation of XML:
//
//   <row><column name="AGE">31.5</column><column name="JOB">R&amp;D</column><column name="CAR" null="true"/></row>
//
// The row tags may be left out, and <row/> is a record without columns. Names and values are in the code page
// of the call, with the five escapes of XML and no others. White space may stand before every tag and between
// the parts of a tag; in a value it counts.
//
// Here are the writers and the lexer; the grammar is with QRVDSingleRecordFeeder.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "export.h"

// ---- Escapes ----------------------------------------------------------------------------------------------
QRV_EXPORT std::string qrvEscapeString(std::string_view text);
// An ampersand that starts no escape stays.
QRV_EXPORT std::string qrvParseEscapedString(std::string_view text);
// The same without an allocation for each text: the result is the text itself, or lies in the buffer.
QRV_EXPORT std::string_view qrvParseEscapedString(std::string_view text, std::string &buffer);

// ---- Writing ----------------------------------------------------------------------------------------------
using QRVRecordValue = std::optional<std::string_view>;  // nothing: SQL's NULL

QRV_EXPORT std::string qrvRecordDataPair(std::string_view name, QRVRecordValue value);  // one column
// The columns of the record, and one more. A number gets up to 16 digits.
QRV_EXPORT std::string qrvRecordDataStr(std::string record, std::string_view name, QRVRecordValue value);
QRV_EXPORT std::string qrvRecordDataNum(std::string record, std::string_view name, double value);
QRV_EXPORT std::string qrvRecordDataNum0(std::string record, std::string_view name);  // a null column
inline std::string qrvRecordData(std::string record, std::string_view name, QRVRecordValue value) {
  return qrvRecordDataStr(std::move(record), name, value);
}
inline std::string qrvRecordData(std::string record, std::string_view name, double value) {
  return qrvRecordDataNum(std::move(record), name, value);
}
// The text without its row tags, and without the white space between them and the columns.
QRV_EXPORT std::string_view qrvRecordPruneRowTags(std::string_view text);

// ---- Reading ----------------------------------------------------------------------------------------------
enum class QRVRecordSymbol : int {
  NONE = -1,
  END_OF_TEXT,
  TAG_END,        // >
  QUOTE,          // "
  COLUMN_START,   // <column
  NAME,           // name=
  IS_NULL,        // null=
  EMPTY_TAG_END,  // />
  COLUMN_END,     // </column>
  ROW_START,      // <row>
  ROW_END,        // </row>
  EMPTY_ROW,      // <row/>
};

// Takes the next symbol, and the white space before it, from the front of the text; nothing when it is NONE.
QRV_EXPORT QRVRecordSymbol qrvParseNextID(std::string_view &text);
// Takes what stands before the next such symbol from the front of the text, and the symbol. Without one the
// text stays as it is.
QRV_EXPORT std::optional<std::string_view> qrvParseNextDataUntil(std::string_view &text,
                                                                 QRVRecordSymbol symbol);
