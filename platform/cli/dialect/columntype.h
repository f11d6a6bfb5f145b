// The types of HRX, and the names under which tables of other SQLite tools declare the same.
#pragma once

#include <string>
#include <string_view>

namespace hrx {

// A declared column type, as the catalog and the conversions of the call-level interface see it.
struct ColumnType {
  std::string_view catalogName;  // COLTYPE: "CHAR", "TIMESTMP", "STRUCT" ...
  short sqlType;                 // SQL_CHAR ...
  int length;                    // LENGTH
  int scale;
  bool bitData;            // CHAR or VARCHAR without a code page
  std::string typeName;    // the type's own name; that of a structured type for "STRUCT"
  std::string typeSchema;  // of a structured type that is declared with one, else empty
};

// Reads a declared type such as "DECIMAL(9,2)" or "CHAR FOR BIT DATA(19)". A type that the server has no name
// for is a structured type; a column without any declared type reads as VARCHAR.
ColumnType columnTypeOf(std::string_view declared);

// Whether values of the type are texts that compare without regard to trailing blanks.
bool isText(const ColumnType &type);
bool isNumber(short sqlType);

// The names of the built-in types, as SQL values: ('CHARACTER'), ('VARCHAR') ...
std::string builtInTypes();

}  // namespace hrx
