#include "kept.h"

#include <algorithm>
#include <utility>

#include "compiled.h"
#include "dialect.h"
#include "errors.h"
#include "result.h"

namespace hrx {

namespace {

constexpr size_t mostResults = 8;

void add(std::vector<Named> &list, const char *schema, const char *name) {
  Named named{schema ? schema : "", name ? name : ""};
  if (std::ranges::find(list, named) == list.end()) list.push_back(std::move(named));
}

// The first number that the query answers, 0 without a row.
int numberFrom(sqlite3 *database, const std::string &query, const Named &named = {}) {
  const CompiledStatement statement = compile(database, query.c_str());
  if (!statement) throw failureOf(database);
  sqlite3_bind_text(statement.get(), 1, named.name.c_str(), -1, SQLITE_STATIC);
  sqlite3_bind_text(statement.get(), 2, named.schema.c_str(), -1, SQLITE_STATIC);
  const int code = sqlite3_step(statement.get());
  if (code != SQLITE_ROW && code != SQLITE_DONE) throw failureOf(database);
  return code == SQLITE_ROW ? sqlite3_column_int(statement.get(), 0) : 0;
}

// A virtual table may change without a write. A table of which no column is read comes as the statement
// spells it: it counts only when it is spelled in full. The functions of date and time know "now".
constexpr const char *isStoredTable =
    "SELECT 1 FROM pragma_table_list WHERE name = ?1 AND schema = ?2 AND type IN ('table', 'view')"
    " AND name NOT LIKE 'sqlite%'";
constexpr const char *isPureFunction =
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

KeptResults::Watch::Watch(KeptResults &results, Effects &effects)
    : ivResults(results), ivBefore(std::exchange(results.ivEffects, &effects)) {}
KeptResults::Watch::~Watch() {
  ivResults.ivEffects = ivBefore;
}

int KeptResults::onCompile(void *self, int action, const char *first, const char *second, const char *schema,
                           const char *) {
  Effects *const effects = static_cast<KeptResults *>(self)->ivEffects;
  if (!effects) return SQLITE_OK;
  try {
    switch (action) {
      case SQLITE_SELECT:
      case SQLITE_RECURSIVE:
        break;
      case SQLITE_READ:
        add(effects->reads, schema, first);
        break;
      case SQLITE_FUNCTION:
        add(effects->calls, nullptr, second);
        break;
      case SQLITE_INSERT:
      case SQLITE_UPDATE:
      case SQLITE_DELETE:
        add(effects->writes, schema, first);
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
    return SQLITE_OK;
  } catch (...) {  // out of memory; nothing may be thrown through SQLite
    return SQLITE_DENY;
  }
}

void KeptResults::onRollback(void *self) {
  static_cast<KeptResults *>(self)->changeAll();
}

void KeptResults::note(const Effects &effects) {
  ++ivClock;
  for (const Named &table : effects.writes) ivChanged[table] = ivClock;
  if (effects.changesAll) changeAll();
}

int KeptResults::versionOf(const std::string &schema) {
  return numberFrom(ivDatabase, "PRAGMA " + delimited(schema) + ".data_version");
}

std::optional<KeptResults::State> KeptResults::stateFor(const Effects &effects) {
  if (!isRepeatable(effects)) return std::nullopt;
  State state{ivClock, {}};
  for (const Named &table : effects.reads) {
    if (!state.versions.contains(table.schema)) state.versions[table.schema] = versionOf(table.schema);
  }
  return state;
}

bool KeptResults::isUnwritten(const Kept &kept) const {
  return kept.state.clock >= ivAllChanged && std::ranges::none_of(kept.reads, [&](const Named &table) {
           const auto changed = ivChanged.find(table);
           return changed != ivChanged.end() && changed->second > kept.state.clock;
         });
}

std::shared_ptr<const Result> KeptResults::find(const std::string &text) {
  ivResults.remove_if([&](const Kept &kept) { return !isUnwritten(kept); });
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
  return effects.writes.empty() && !effects.changesAll &&
         std::ranges::all_of(
             effects.reads,
             [&](const Named &table) { return numberFrom(ivDatabase, isStoredTable, table) != 0; }) &&
         std::ranges::all_of(effects.calls, [&](const Named &function) {
           return numberFrom(ivDatabase, isPureFunction, function) != 0;
         });
}

void KeptResults::keep(const std::string &text, const Effects &effects, State state,
                       std::shared_ptr<const Result> result) {
  ivResults.push_front({text, effects.reads, std::move(state), std::move(result)});
  if (ivResults.size() > mostResults) ivResults.pop_back();
}

}  // namespace hrx
