// An SQLite statement that ends with its owner.
#pragma once

#include <sqlite3.h>

#include <memory>
#include <string>

namespace hrx {

struct Finalize {
  void operator()(sqlite3_stmt *statement) const { sqlite3_finalize(statement); }
};
using CompiledStatement = std::unique_ptr<sqlite3_stmt, Finalize>;

// Null when SQLite refuses the text; its error then stands on the connection.
inline CompiledStatement compile(sqlite3 *database, const char *text) {
  sqlite3_stmt *compiled = nullptr;
  sqlite3_prepare_v2(database, text, -1, &compiled, nullptr);
  return CompiledStatement(compiled);
}

// Empty for NULL.
inline std::string textOf(sqlite3_stmt *row, int column) {
  const auto *text = reinterpret_cast<const char *>(sqlite3_column_text(row, column));
  return text ? text : "";
}

}  // namespace hrx
