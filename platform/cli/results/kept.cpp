#include "kept.h"

#include <algorithm>
#include <utility>

#include "dialect.h"
#include "errors.h"
#include "functions.h"
#include "result.h"

namespace hrx {

namespace {

constexpr size_t mostResults = 8;

template <class Name>
void addOnce(std::vector<Name> &list, Name name) {
  if (std::ranges::find(list, name) == list.end()) list.push_back(std::move(name));
}

bool isAtRow(const CompiledStatement &statement) {
  const int code = sqlite3_step(statement.get());
  if (code != SQLITE_ROW && code != SQLITE_DONE) throw failureOf(sqlite3_db_handle(statement.get()));
  return code == SQLITE_ROW;
}

std::string_view textAt(const CompiledStatement &row, int column) {
  return textIn(sqlite3_column_value(row.get(), column));
}

// The table whose rows or index begin at a page; nothing for the tables of SQLite itself.
std::optional<TableName> tableAt(sqlite3 *database, const char *schema, int page) {
  const CompiledStatement table =
      compiled(database, "SELECT tbl_name FROM " + delimited(schema) +
                             ".sqlite_schema WHERE rootpage = ? AND tbl_name NOT LIKE 'sqlite%'");
  sqlite3_bind_int(table.get(), 1, page);
  if (!isAtRow(table)) return std::nullopt;
  return TableName{schema, std::string(textAt(table, 0))};
}

// Nothing when the statement also reads what may change without a write to a table. The program into which SQLite
// compiles a statement is the only place that tells all: while it compiles, SQLite names no table of which only the
// columns of a USING are read.
std::optional<std::vector<TableName>> tablesOf(sqlite3_stmt *statement) {
  constexpr int opcode = 1, page = 3, schema = 4;  // the columns of EXPLAIN
  sqlite3 *const database = sqlite3_db_handle(statement);
  std::vector<TableName> tables;
  const CompiledStatement program = compiled(database, std::string("EXPLAIN ") + sqlite3_sql(statement));
  while (isAtRow(program)) {
    if (textAt(program, opcode) == "VOpen") return std::nullopt;
    if (textAt(program, opcode) != "OpenRead" && textAt(program, opcode) != "ReopenIdx") continue;
    const char *const name = sqlite3_db_name(database, sqlite3_column_int(program.get(), schema));
    std::optional<TableName> table = tableAt(database, name, sqlite3_column_int(program.get(), page));
    if (!table) return std::nullopt;
    addOnce(tables, *std::move(table));
  }
  return tables;
}

// Whether a function always answers the same to the same arguments: SQLite has marked it so
// (SQLITE_DETERMINISTIC, 0x800), or it is a built-in one over several rows. But those of date and time know
// "now".
constexpr const char *pureFunctionQuery =
    "SELECT min((flags & 0x800 OR (builtin AND type <> 's')) AND name NOT IN"
    " ('date', 'time', 'datetime', 'julianday', 'unixepoch', 'strftime', 'timediff'))"
    " FROM pragma_function_list WHERE name = lower(?1)";

}  // namespace

KeptResults::KeptResults(sqlite3 *database) : ivDatabase(database) {
  sqlite3_set_authorizer(database, onCompile, this);
  sqlite3_rollback_hook(database, onRollback, this);
}

// The connection may outlive this object while a statement holds on to it.
KeptResults::~KeptResults() {
  sqlite3_set_authorizer(ivDatabase, nullptr, nullptr);
  sqlite3_rollback_hook(ivDatabase, nullptr, nullptr);
}

int KeptResults::onCompile(void *self, int action, const char *first, const char *second, const char *schema,
                           const char *) {
  Effects *const effects = static_cast<KeptResults *>(self)->ivEffects;
  if (!effects) return SQLITE_OK;
  try {  // nothing may be thrown through SQLite
    switch (action) {
      case SQLITE_SELECT:
      case SQLITE_RECURSIVE:
      case SQLITE_READ:
        break;
      case SQLITE_FUNCTION:
        addOnce<std::string>(effects->calls, second);
        break;
      case SQLITE_INSERT:
      case SQLITE_UPDATE:
      case SQLITE_DELETE:
        addOnce<TableName>(effects->writes, {schema, first});
        if (std::string_view(first).starts_with("sqlite_")) effects->changesAll = true;
        break;
      case SQLITE_PRAGMA:  // the catalog reads the schema with those of tables and indexes, and its version
        if (second && !std::string_view(first).starts_with("table_") &&
            !std::string_view(first).starts_with("index_")) {
          effects->changesAll = true;
        }
        break;
      case SQLITE_TRANSACTION:
      case SQLITE_SAVEPOINT:
        if (std::string_view(first) == "ROLLBACK") effects->changesAll = true;
        effects->setsSavepoint = action == SQLITE_SAVEPOINT && std::string_view(first) == "BEGIN";
        break;
      default:
        effects->changesAll = true;
    }
  } catch (...) {  // out of memory
    effects->isIncomplete = true;
  }
  return SQLITE_OK;
}

void KeptResults::onRollback(void *self) {
  static_cast<KeptResults *>(self)->changeAll();
}

void KeptResults::note(const Effects &effects) noexcept {
  ++ivClock;
  try {
    for (const TableName &table : effects.writes) ivChanged[table] = ivClock;
    if (effects.changesAll || effects.isIncomplete) changeAll();
  } catch (...) {  // out of memory; what has been done must not fail any more
    changeAll();
  }
}

int KeptResults::versionOf(const std::string &schema) {
  const CompiledStatement version = compiled(ivDatabase, "PRAGMA " + delimited(schema) + ".data_version");
  return isAtRow(version) ? sqlite3_column_int(version.get(), 0) : 0;
}

std::optional<KeptResults::State> KeptResults::stateFor(sqlite3_stmt *statement, const Effects &effects) {
  if (sqlite3_stmt_isexplain(statement) || !isRepeatable(effects)) return std::nullopt;
  std::optional<std::vector<TableName>> tables = tablesOf(statement);
  if (!tables) return std::nullopt;
  State state{ivClock, *std::move(tables), {}};
  for (const TableName &table : state.tables) {
    if (!state.versions.contains(table.schema)) state.versions[table.schema] = versionOf(table.schema);
  }
  return state;
}

bool KeptResults::isUnwritten(const State &state) const {
  return state.clock >= ivAllChanged && std::ranges::none_of(state.tables, [&](const TableName &table) {
           const auto changed = ivChanged.find(table);
           return changed != ivChanged.end() && changed->second > state.clock;
         });
}

std::shared_ptr<const Result> KeptResults::find(const std::string &text) {
  ivResults.remove_if([&](const Kept &kept) { return !isUnwritten(kept.state); });
  const auto kept = std::ranges::find(ivResults, text, &Kept::text);
  if (kept == ivResults.end()) return nullptr;
  for (const auto &[schema, version] : kept->state.versions) {
    if (versionOf(schema) != version) {
      ivResults.erase(kept);
      return nullptr;
    }
  }
  ivResults.splice(ivResults.begin(), ivResults, kept);
  return kept->result;
}

bool KeptResults::isRepeatable(const Effects &effects) {
  return !effects.changesRows() && !effects.changesAll &&
         std::ranges::all_of(effects.calls, [&](const std::string &function) { return isPure(function); });
}

// SQLite goes through all its functions to find one: the answer is kept.
bool KeptResults::isPure(const std::string &function) {
  if (const auto known = ivPureFunctions.find(function); known != ivPureFunctions.end()) return known->second;
  const CompiledStatement pure = compiled(ivDatabase, pureFunctionQuery);
  if (sqlite3_bind_text(pure.get(), 1, function.c_str(), -1, SQLITE_STATIC)) throw failureOf(ivDatabase);
  const bool answer = isAtRow(pure) && sqlite3_column_int(pure.get(), 0) != 0;
  ivPureFunctions.emplace(function, answer);
  return answer;
}

void KeptResults::noteNewFunction() {
  ivResults.clear();
  ivPureFunctions.clear();
}

void KeptResults::keep(const std::string &text, State state, std::shared_ptr<const Result> result) {
  ivResults.push_front({text, std::move(state), std::move(result)});
  if (ivResults.size() > mostResults) ivResults.pop_back();
}

}  // namespace hrx
