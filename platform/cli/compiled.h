// An SQLite statement that ends with its owner.
#pragma once

#include <sqlite3.h>

#include <memory>

namespace hrx {

struct Finalize {
  void operator()(sqlite3_stmt *statement) const { sqlite3_finalize(statement); }
};
using CompiledStatement = std::unique_ptr<sqlite3_stmt, Finalize>;

}  // namespace hrx
