// The values of a row as one text, in which a table function takes them: the function qrv_record of the server process.
//
//   qrv_record('AGE', 31, 'JOB', NULL)
//   <row><column name="AGE">31</column><column name="JOB" null="true"/></row>
//
// SQLite gives a function at most 127 arguments. A row of more than 63 columns is written in steps, each with the
// record so far as its first argument: qrv_record(qrv_record('AGE', 31), 'JOB', NULL).
#pragma once

#include "database.h"

namespace hrx {

// The arguments are names and values in turn. A number has as many digits as it takes to read it back unchanged.
// Throws DatabaseError for a name that is no text, a name without its value, and a binary value.
std::string recordText(std::span<const Value> arguments);

}  // namespace hrx
