// A table function is a virtual table of SQLite that needs no CREATE. Its arguments are hidden columns behind
// the others, which every query has to give a value: SQLite then searches the table once for each row that it
// is joined to.
#include <optional>

#include "dialect.h"
#include "errors.h"
#include "functions.h"

namespace hrx {

namespace {

using Definition = Database::TableFunction;

struct Table : sqlite3_vtab {
  const Definition &definition;
  // A subquery gets a new cursor for each row, before its old one is closed: the count lasts through a
  // statement.
  int cursors = 0;
  Definition::Rows rows = {};  // from the first row until the last cursor is closed
};

struct Cursor : sqlite3_vtab_cursor {
  std::vector<Value> arguments, row;
  bool isAtEnd = true;

  Table &table() const { return *static_cast<Table *>(pVtab); }
};

int connect(sqlite3 *database, void *definition, int, const char *const *, sqlite3_vtab **made, char **) {
  const auto &function = *static_cast<const Definition *>(definition);
  try {
    std::string columns;
    for (const std::string &column : function.columns) columns += column + ", ";
    // Under these names they make no column of a joined table ambiguous.
    for (size_t i = 1; i <= function.argumentCount; ++i) columns += "\"$" + std::to_string(i) + "\" HIDDEN, ";
    columns.resize(columns.size() - 2);
    const std::string table = asSQLite("CREATE TABLE x(" + columns + ")", "");
    const int code = sqlite3_declare_vtab(database, table.c_str());
    if (code == SQLITE_OK) *made = new Table{{}, function};
    return code;
  } catch (...) {  // out of memory
    return SQLITE_NOMEM;
  }
}

// The only good plan is one in which all arguments are known. SQLite asks about others too, for each side of
// an OR; it takes one of those only when the statement lacks an argument, which the search then refuses.
int plan(sqlite3_vtab *table, sqlite3_index_info *plan) {
  const Definition &function = static_cast<Table *>(table)->definition;
  for (size_t argument = 0; argument < function.argumentCount; ++argument) {
    const auto column = static_cast<int>(function.columns.size() + argument);
    bool isGiven = false;
    std::optional<int> usable;
    for (int i = 0; i < plan->nConstraint && !usable; ++i) {
      const auto &constraint = plan->aConstraint[i];
      if (constraint.op != SQLITE_INDEX_CONSTRAINT_EQ || constraint.iColumn != column) continue;
      isGiven = true;
      if (constraint.usable) usable = i;
    }
    if (!isGiven) return SQLITE_OK;  // at the highest cost, with which SQLite begins
    if (!usable) return SQLITE_CONSTRAINT;
    plan->aConstraintUsage[*usable] = {.argvIndex = static_cast<int>(argument + 1), .omit = true};
  }
  plan->estimatedCost = 1;
  plan->estimatedRows = 1;
  return SQLITE_OK;
}

int open(sqlite3_vtab *table, sqlite3_vtab_cursor **made) {
  return guarded(table, [&] {
    *made = new Cursor();
    ++static_cast<Table *>(table)->cursors;
    return SQLITE_OK;
  });
}

int close(sqlite3_vtab_cursor *closed) {
  const std::unique_ptr<Cursor> cursor(static_cast<Cursor *>(closed));
  if (--cursor->table().cursors == 0) cursor->table().rows = nullptr;
  return SQLITE_OK;
}

int search(sqlite3_vtab_cursor *searching, int, const char *, int count, sqlite3_value **values) {
  Cursor &cursor = *static_cast<Cursor *>(searching);
  Table &table = cursor.table();
  return guarded(&table, [&] {
    const Definition &function = table.definition;
    if (static_cast<size_t>(count) != function.argumentCount) {
      throw DatabaseError("42884",
                          function.name + " takes " + std::to_string(function.argumentCount) + " arguments.");
    }
    cursor.arguments.clear();
    for (int i = 0; i < count; ++i) cursor.arguments.push_back(valueOf(values[i]));
    if (!table.rows) table.rows = function.beginStatement();
    cursor.row = table.rows(cursor.arguments);
    cursor.isAtEnd = false;
    return SQLITE_OK;
  });
}

int column(sqlite3_vtab_cursor *reading, sqlite3_context *call, int number) {
  const Cursor &cursor = *static_cast<Cursor *>(reading);
  const auto index = static_cast<size_t>(number), results = cursor.row.size();
  answer(call, index < results ? cursor.row[index] : cursor.arguments[index - results]);
  return SQLITE_OK;
}

constexpr sqlite3_module tableFunction = [] {
  sqlite3_module module{};
  module.xConnect = connect;
  module.xDisconnect = [](sqlite3_vtab *table) {
    delete static_cast<Table *>(table);
    return SQLITE_OK;
  };
  module.xBestIndex = plan;
  module.xOpen = open;
  module.xClose = close;
  module.xFilter = search;
  module.xNext = [](sqlite3_vtab_cursor *cursor) {
    static_cast<Cursor *>(cursor)->isAtEnd = true;
    return SQLITE_OK;
  };
  module.xEof = [](sqlite3_vtab_cursor *cursor) -> int { return static_cast<Cursor *>(cursor)->isAtEnd; };
  module.xColumn = column;
  module.xRowid = [](sqlite3_vtab_cursor *, sqlite3_int64 *id) {
    *id = 1;
    return SQLITE_OK;
  };
  return module;
}();

}  // namespace

void Database::defineTableFunction(TableFunction function) {
  auto *kept = new TableFunction(std::move(function));
  const auto drop = [](void *old) { delete static_cast<TableFunction *>(old); };
  // SQLite drops the function itself, also when it refuses it.
  if (sqlite3_create_module_v2(handle(), kept->name.c_str(), &tableFunction, kept, drop))
    throw failureOf(handle());
}

}  // namespace hrx
