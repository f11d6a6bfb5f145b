// The types of HRX, and what the types of tables that other programs have made mean here.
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
  bool isOpen = false;     // the declaration leaves it to the values whether they are numbers or texts
};

// Reads a declared type such as "DECIMAL(9,2)" or "CHAR FOR BIT DATA(19)". A structured type has a point in its name
// or begins with "DM_". SQLite takes any other word too, and its rule tells what to expect in such a column.
ColumnType columnTypeOf(std::string_view declared);
// The type of an open column whose values have this one, in the words of a declaration; empty without values.
ColumnType settledType(const ColumnType &open, std::string_view ofValues);

// Whether values of the type are texts that compare without regard to trailing blanks.
bool isText(const ColumnType &type);
bool isNumber(short sqlType);
bool isMoment(short sqlType);

// Whether a text holds blanks at most. Where a file of values has a gap, SQLite's import puts an empty text even among
// numbers, dates and times: there it is a missing value.
bool isBlank(std::string_view text);

// The names of the built-in types, as SQL values: ('CHARACTER'), ('VARCHAR') ...
std::string builtInTypes();

}  // namespace hrx
