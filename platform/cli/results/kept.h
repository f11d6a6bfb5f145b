// Results kept for a SELECT that comes again, and the knowledge of when they are out of date.
//
// While SQLite compiles a statement it names every table that the statement writes, also through views, triggers
// and foreign keys; the program that it makes of a SELECT tells which tables that reads. A kept result is served as
// long as
//   - no statement of this connection has since written one of its tables, changed a schema or rolled back;
//   - no other connection has committed to one of the files it was read from.
// A progress row that a task writes between two passes over its data therefore costs nothing.
//
// The results that the calls of a thread have read end with the outermost of them. The program of a SELECT is what
// SQLite's EXPLAIN shows, which may change with any release: a new SQLite wants ./check.
#pragma once

#include <sqlite3.h>

#include <list>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <utility>
#include <vector>

namespace hrx {

class Result;

// A table together with the schema that holds it.
struct TableName {
  std::string schema, name;
  auto operator<=>(const TableName &) const = default;
};

// What a statement does, as SQLite's compiler tells it.
struct Effects {
  std::vector<TableName> writes;
  std::vector<std::string> calls;  // functions
  bool changesAll = false;  // it changes a schema or the set of schemas, or goes back to an older state
  bool setsSavepoint = false;
  bool isIncomplete = false;  // there was no memory to note all: it may write to any table

  bool changesRows() const { return (!writes.empty() || isIncomplete) && !changesAll; }
};

class KeptResults {
public:
  explicit KeptResults(sqlite3 *database);
  ~KeptResults();
  KeptResults(const KeptResults &) = delete;
  KeptResults &operator=(const KeptResults &) = delete;

  // Notes in effects what SQLite compiles while this object lives: a statement at its preparation, and again
  // in a step when a schema has changed.
  class Watch {
  public:
    Watch(KeptResults &results, Effects &effects)
        : ivResults(results), ivBefore(std::exchange(results.ivEffects, &effects)) {}
    ~Watch() { ivResults.ivEffects = ivBefore; }
    Watch(const Watch &) = delete;
    Watch &operator=(const Watch &) = delete;

  private:
    KeptResults &ivResults;
    Effects *ivBefore;
  };

  // A statement with these effects has run.
  void note(const Effects &effects) noexcept;
  // Goes up with each change that the connection makes or takes back.
  const uint64_t &changes() const { return ivClock; }

  // The state of the data that a statement is about to read; nothing when it may answer otherwise over the
  // same data.
  struct State {
    uint64_t clock = 0;
    std::vector<TableName> tables;        // that the statement reads
    std::map<std::string, int> versions;  // schema -> count of commits by others
  };
  std::optional<State> stateFor(sqlite3_stmt *statement, const Effects &effects);

  // The result of the same text over the same data, or null.
  std::shared_ptr<const Result> find(const std::string &text);
  // Keeps what was read in that state.
  void keep(const std::string &text, State state, std::shared_ptr<const Result> result);
  void clear() { ivResults.clear(); }
  // A function has been defined, and may replace one that results come from.
  void noteNewFunction();

private:
  struct Kept {
    std::string text;
    State state;
    std::shared_ptr<const Result> result;
  };

  static int onCompile(void *self, int action, const char *first, const char *second, const char *schema,
                       const char *trigger);
  static void onRollback(void *self);
  void changeAll() { ivAllChanged = ++ivClock; }
  int versionOf(const std::string &schema);
  bool isUnwritten(const State &state) const;
  bool isRepeatable(const Effects &effects);
  bool isPure(const std::string &function);

  sqlite3 *ivDatabase;
  Effects *ivEffects = nullptr;
  // Counts the changes made by this connection; a table is out of date when its last change is younger.
  uint64_t ivClock = 0;
  uint64_t ivAllChanged = 0;
  std::map<TableName, uint64_t> ivChanged;
  std::list<Kept> ivResults;                    // the last used first
  std::map<std::string, bool> ivPureFunctions;  // those that were asked for
};

}  // namespace hrx
