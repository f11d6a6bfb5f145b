// One column of a statement's result, described without handing out a row.
#pragma once

#include <string>

#include "columntype.h"
#include "hrxcli.h"
#include "prepared.h"

namespace hrx {

struct Description {
  // Throws DatabaseError when there is no such column. Columns are counted from 1.
  Description(Database &database, Prepared &statement, SQLUSMALLINT column);

  std::string name;
  ColumnType type;
  SQLSMALLINT sqlType;
  SQLSMALLINT nullable;
  std::string distinctType;  // "SCHEMA.NAME"; empty for the server's own types
};

}  // namespace hrx
