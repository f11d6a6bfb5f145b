// Functions that statements call: those that HRX has and SQLite lacks, and those that a program defines.
#pragma once

#include "database.h"

namespace hrx {

void defineFunction(sqlite3 *database, const std::string &name, int argumentCount,
                    Database::Function function);

// Those of HRX: the parts of dates and times, and conversions such as FLOAT and DIGITS.
void defineServerFunctions(sqlite3 *database);

// Whether a value is not there: NULL, or the blank text that SQLite's import leaves for it.
bool isGap(sqlite3_value *value);
// A value that SQLite lends, as a value of our own.
Value valueOf(sqlite3_value *value);
// Hands a value to SQLite as the result of a call.
void answer(sqlite3_context *call, const Value &value);

}  // namespace hrx
