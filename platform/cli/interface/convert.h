// Fetched values as the caller's variables want them. Every conversion answers the SQLSTATE of what went
// wrong, or null: "01004" when a text was cut to fit, "22003" for a number that is too large, "22005" for a
// value that has no such form. The caller's variables may lie at any address.
#pragma once

#include <string>
#include <string_view>

#include "hrxcli.h"
#include "result.h"

namespace hrx {

// A variable of the caller: its type, place and size in bytes.
struct Variable {
  SQLSMALLINT cType;
  char *value;
  size_t size;
};

// Stores a value at any address.
template <class Value>
void put(char *place, const Value &value) {
  std::memcpy(place, &value, sizeof value);
}

// The size that a value of the type always has; 0 for texts, bytes and unknown types.
size_t fixedSizeOf(SQLSMALLINT cType);

// Stores a cell that is not NULL. length is that of the whole value, also when it was cut; room serves texts
// that have to be composed.
const char *store(const Cell &cell, const ColumnType &type, const Variable &variable, SQLINTEGER &length,
                  std::string &room);

// A value as text: CHAR(n) filled up with blanks, DECIMAL(p,s) with s decimals, bytes as hexadecimal digits.
// It may be longer than the type declares, since SQLite enforces no length.
std::string_view textOf(const Cell &cell, const ColumnType &type, std::string &room);
// The bytes that this form takes at most for a number or a short text.
size_t leastTextSize(const ColumnType &type);

// The whole value as a variable of the type takes it: bytes, unless it wants text or the value is a number.
std::string_view bytesOf(const Cell &cell, const ColumnType &type, SQLSMALLINT cType, std::string &room);

// Reads a text that holds one number and nothing else but blanks.
const char *readNumber(std::string_view text, double &number);
bool readInteger(std::string_view text, int64_t &number);

// The part of a text that fits into this many bytes without a broken character at its end.
std::string_view fitting(std::string_view text, size_t size);

}  // namespace hrx
