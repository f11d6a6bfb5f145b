// One HRX statement, compiled by SQLite.
#pragma once

#include "columntype.h"
#include "compiled.h"
#include "database.h"
#include "kept.h"

namespace hrx {

class Prepared {
public:
  // Throws DatabaseError when the text is no single statement that can run.
  Prepared(Database &database, std::string_view statement);

  // Runs to the next row; false at the end, where the statement is ready to run again.
  bool step();
  // Gives up the rows that were not read.
  void reset();

  sqlite3_stmt *handle() const { return ivStatement.get(); }
  int columns() const { return sqlite3_column_count(handle()); }
  // Of a column, from 0 on.
  std::string nameOf(int column) const;
  ColumnType declaredTypeOf(int column) const;
  const Effects &effects() const { return ivEffects; }

private:
  KeptResults &ivKept;
  Effects ivEffects;
  CompiledStatement ivStatement;
};

}  // namespace hrx
