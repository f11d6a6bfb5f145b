#include "schemacolumns.h"

#include <new>
#include <optional>

#include "columntype.h"
#include "compiled.h"
#include "errors.h"
#include "hrxcli.h"
#include "valuetypes.h"

namespace hrx {

namespace {

// Trailing blanks do not count in names.
constexpr const char *declaration = R"(
    CREATE TABLE hrx_columns(creator COLLATE RTRIM, tableName COLLATE RTRIM, tableType, position,
                             name COLLATE RTRIM, nulls, colType, typeName COLLATE RTRIM,
                             typeSchema COLLATE RTRIM, length, scale, codePage))";
// The order is that of the declaration, since SQLite asks for columns by number. The first three
// also follow tablesQuery, and Position to Nulls follow columnsQuery, so a change in one place
// must be made in the others.
enum Column {
  Creator,
  TableName,
  TableType,
  Position,
  Name,
  Nulls,
  ColType,
  TypeName,
  TypeSchema,
  Length,
  Scale,
  CodePage
};

// Creator to TableType, of all tables or of the one with a name.
constexpr const char *tablesQuery = R"(
    SELECT schema, name, iif(type = 'view', 'V', 'T') FROM pragma_table_list(?1)
    WHERE schema NOT IN ('SYSVYK', 'SYSCAT') AND type <> 'shadow' AND name NOT LIKE 'sqlite\_%' ESCAPE '\')";
// Position to Nulls, and the declared type, of the columns of one table.
constexpr const char *columnsQuery = R"(
    SELECT cid, name, iif("notnull" OR pk, 'N', 'Y'), type
    FROM pragma_table_xinfo(?1, ?2) WHERE hidden <> 1)";
// The index of the type in columnsQuery, which has no column of its own in the enum.
constexpr int declaredType = 3;

constexpr int utf8 = 1208;

struct SchemaColumns : sqlite3_vtab {
  // The base is zeroed because SQLite frees its error message, which must therefore start as null.
  SchemaColumns(sqlite3 *connection, const uint64_t &changes)
      : sqlite3_vtab{}, database(connection), valueTypes(changes) {}
  sqlite3 *const database;
  ValueTypes valueTypes;
};

// Stands on one column, and goes through the columns of one table after the other.
class Cursor : public sqlite3_vtab_cursor {
public:
  explicit Cursor(SchemaColumns &schema) : sqlite3_vtab_cursor{}, ivSchema(schema) {}

  // Trailing blanks do not count in the name of the only table wanted.
  int begin(sqlite3_value *tableName) {
    ivTables = compile(ivSchema.database, tablesQuery);
    ivColumns = compile(ivSchema.database, columnsQuery);
    if (!ivTables || !ivColumns) return sqlite3_errcode(ivSchema.database);
    if (tableName && sqlite3_value_text(tableName)) {
      const std::string_view name(reinterpret_cast<const char *>(sqlite3_value_text(tableName)));
      sqlite3_bind_text(ivTables.get(), 1, name.data(), static_cast<int>(name.find_last_not_of(' ') + 1),
                        SQLITE_TRANSIENT);
    }
    return nextTable();
  }

  int next() {
    ivType.reset();
    // The end of the columns and a failure both lead to nextTable(), which tells them apart.
    return sqlite3_step(ivColumns.get()) == SQLITE_ROW ? SQLITE_OK : nextTable();
  }

  bool isAtEnd() const { return ivIsAtEnd; }

  void answer(sqlite3_context *call, int column) {
    const auto answerText = [call](std::string_view text) {
      sqlite3_result_text(call, text.data(), static_cast<int>(text.size()), SQLITE_TRANSIENT);
    };
    if (column < Position) return sqlite3_result_value(call, sqlite3_column_value(ivTables.get(), column));
    if (column < ColType) {
      // Nulls, for example, is 5 in the enum and 5 - 3 = 2 in columnsQuery.
      return sqlite3_result_value(call, sqlite3_column_value(ivColumns.get(), column - Position));
    }
    const bool isStructured = type().catalogName == "STRUCT";
    switch (column) {
      case ColType:
        return answerText(type().catalogName);
      case TypeName:
        return answerText(type().typeName);
      case TypeSchema:
        if (!isStructured) return answerText("SYSVYK");
        // A structured type that names no schema is taken to be in the schema of its table.
        return answerText(type().typeSchema.empty() ? textOf(ivTables.get(), Creator) : type().typeSchema);
      case Length:
        return sqlite3_result_int(call, type().length);
      case Scale:
        return sqlite3_result_int(call, type().scale);
      case CodePage:
        // Code page 0 on a character type means bytes: the catalog's query for columns then
        // answers 'B' in FOREIGNKEY.
        return sqlite3_result_int(call, isText(type()) || type().sqlType == SQL_CLOB ? utf8 : 0);
    }
  }

private:
  int nextTable() {
    do {
      // A view whose tables are gone answers with a plain error: it has no columns.
      const int failure = sqlite3_reset(ivColumns.get());
      // sqlite3_reset returns the failure of the last step, so running out of memory while reading
      // columns ends the scan here. The reset must also come before the binding below, which
      // SQLite refuses on a running statement.
      if (failure != SQLITE_OK && failure != SQLITE_ERROR) return failure;
      const int code = sqlite3_step(ivTables.get());
      ivIsAtEnd = code == SQLITE_DONE;
      if (code != SQLITE_ROW) return ivIsAtEnd ? SQLITE_OK : code;
      sqlite3_bind_value(ivColumns.get(), 1, sqlite3_column_value(ivTables.get(), TableName));
      sqlite3_bind_value(ivColumns.get(), 2, sqlite3_column_value(ivTables.get(), Creator));
    } while (sqlite3_step(ivColumns.get()) != SQLITE_ROW);
    return SQLITE_OK;
  }

  // Read when it is asked for: it may take a look at the data.
  const ColumnType &type() {
    if (!ivType) {
      ivType = columnTypeOf(textOf(ivColumns.get(), declaredType));
      // A view's expression may have no declared type, and then its values decide: 1 and 2.5 make
      // typeOf() answer DOUBLE. If reading the view leads back here, the inner question gets an
      // empty answer.
      if (ivType->isOpen) {
        ivType = settledType(*ivType,
                             ivSchema.valueTypes.typeOf(ivSchema.database, textOf(ivTables.get(), Creator),
                                                        textOf(ivTables.get(), TableName),
                                                        textOf(ivColumns.get(), Name - Position)));
      }
    }
    return *ivType;
  }

  SchemaColumns &ivSchema;
  CompiledStatement ivTables, ivColumns;
  std::optional<ColumnType> ivType;  // of the column it stands on
  bool ivIsAtEnd = false;
};

// ---- The functions through which SQLite reads a virtual table -------------------------------------------

int connect(sqlite3 *database, void *changes, int, const char *const *, sqlite3_vtab **table, char **) {
  // Lets views use this table even where the connection restricts what a schema may call; the
  // catalog consists of such views.
  sqlite3_vtab_config(database, SQLITE_VTAB_INNOCUOUS);
  const int code = sqlite3_declare_vtab(database, declaration);
  if (code != SQLITE_OK) return code;
  // There is no table yet that guarded() could be given, so running out of memory is caught by
  // hand.
  try {
    *table = new SchemaColumns(database, *static_cast<const uint64_t *>(changes));
    return SQLITE_OK;
  } catch (const std::bad_alloc &) {
    return SQLITE_NOMEM;
  }
}

int disconnect(sqlite3_vtab *table) {
  // The base has no virtual destructor, so the cast is needed to destroy the ValueTypes as well.
  delete static_cast<SchemaColumns *>(table);
  return SQLITE_OK;
}

// One table is looked up by its name, in whatever way SQLite then compares the name itself.
int chooseIndex(sqlite3_vtab *, sqlite3_index_info *plan) {
  plan->estimatedCost = 1e6;
  plan->estimatedRows = 10000;
  for (int i = 0; i < plan->nConstraint; ++i) {
    const auto &constraint = plan->aConstraint[i];
    // A constraint is not usable when its value comes from a table that SQLite would read later in
    // this join order.
    if (constraint.iColumn != TableName || constraint.op != SQLITE_INDEX_CONSTRAINT_EQ || !constraint.usable)
      continue;
    // The name arrives as values[0] in filter(). As "omit" stays unset, SQLite tests each row
    // again, so filter() may return too many rows but not too few.
    plan->aConstraintUsage[i].argvIndex = 1;
    // Far below the cost of a full scan, to draw SQLite towards plans that look tables up by name.
    plan->estimatedCost = 100;
    plan->estimatedRows = 20;
    break;
  }
  return SQLITE_OK;
}

int open(sqlite3_vtab *table, sqlite3_vtab_cursor **cursor) {
  return guarded(table, [&] {
    *cursor = new Cursor(*static_cast<SchemaColumns *>(table));
    return SQLITE_OK;
  });
}

int close(sqlite3_vtab_cursor *cursor) {
  delete static_cast<Cursor *>(cursor);
  return SQLITE_OK;
}

int filter(sqlite3_vtab_cursor *cursor, int, const char *, int count, sqlite3_value **values) {
  return static_cast<Cursor *>(cursor)->begin(count == 0 ? nullptr : values[0]);
}

int next(sqlite3_vtab_cursor *cursor) {
  return static_cast<Cursor *>(cursor)->next();
}

int isAtEnd(sqlite3_vtab_cursor *cursor) {
  return static_cast<Cursor *>(cursor)->isAtEnd();
}

int column(sqlite3_vtab_cursor *cursor, sqlite3_context *call, int number) {
  // Working out a type builds strings and may read data; an exception from it must not pass
  // through SQLite's C code.
  return guarded(cursor->pVtab, [&] {
    static_cast<Cursor *>(cursor)->answer(call, number);
    return SQLITE_OK;
  });
}

int rowId(sqlite3_vtab_cursor *, sqlite3_int64 *id) {
  *id = 0;
  return SQLITE_OK;
}

// Without a function that creates it, the table is simply there.
constexpr sqlite3_module schemaColumns = [] {
  // What is not set stays null; without xUpdate the table is read-only.
  sqlite3_module module{};
  module.xConnect = connect;
  module.xDisconnect = disconnect;
  module.xBestIndex = chooseIndex;
  module.xOpen = open;
  module.xClose = close;
  module.xFilter = filter;
  module.xNext = next;
  module.xEof = isAtEnd;
  module.xColumn = column;
  module.xRowid = rowId;
  return module;
}();

}  // namespace

// SQLite keeps the address of "changes" and hands it to connect(), so the number must outlive the
// connection's use of the table. The cast only fits the parameter's type: connect() makes it const
// again.
void defineSchemaColumns(sqlite3 *database, const uint64_t &changes) {
  if (sqlite3_create_module(database, "hrx_columns", &schemaColumns, const_cast<uint64_t *>(&changes))) {
    throw DatabaseError("58004", sqlite3_errmsg(database));
  }
}

}  // namespace hrx
