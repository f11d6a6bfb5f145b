#include "database.h"

#include <pwd.h>
#include <unistd.h>

#include <algorithm>
#include <utility>

#include "catalog.h"
#include "dialect.h"
#include "errors.h"
#include "functions.h"
#include "prepared.h"

namespace hrx {

namespace {

constexpr int lockWait = 30'000;  // milliseconds until a locked database becomes an error
constexpr size_t longestName = 30;
constexpr int bloomFilter = 0x80000;  // its bit among SQLite's optimisations

thread_local Database *caller = nullptr;

// The operating system's name of the user who runs the process, whatever the environment claims.
std::string userSchema() {
  passwd entry{};
  passwd *found = nullptr;
  char buffer[16384];
  std::string name = "UID" + std::to_string(getuid());
  if (getpwuid_r(getuid(), &entry, buffer, sizeof buffer, &found) == 0 && found) name = found->pw_name;
  std::ranges::transform(name, name.begin(), upperCase);
  return name.substr(0, longestName);
}

struct Close {
  // SQLite waits for statements that still live.
  void operator()(sqlite3 *database) const { sqlite3_close_v2(database); }
};
using OpenFile = std::unique_ptr<sqlite3, Close>;

// One thread at a time uses a connection: SQLite need not lock it.
OpenFile openFile(const std::string &path, bool create) {
  if (path.empty()) throw DatabaseError("08001", "The database has no name.");
  sqlite3 *opened = nullptr;
  const int flags = SQLITE_OPEN_READWRITE | SQLITE_OPEN_NOMUTEX | (create ? SQLITE_OPEN_CREATE : 0);
  const int code = sqlite3_open_v2(path.c_str(), &opened, flags, nullptr);
  OpenFile database(opened);
  if (opened) sqlite3_busy_timeout(opened, lockWait);  // there is none when memory runs out
  // Reading the schema tells whether the file is a database at all.
  if (code || sqlite3_exec(opened, "SELECT 1 FROM sqlite_schema", nullptr, nullptr, nullptr)) {
    throw DatabaseError("08001",
                        "The database " + path + " cannot be opened: " + sqlite3_errmsg(opened) + ".");
  }
  return database;
}

}  // namespace

struct Database::State {
  State(const std::string &path, bool create)
      : schema(userSchema()), database(openFile(path, create)), kept(database.get()) {}

  const std::string schema;  // SQLite keeps a pointer to it
  OpenFile database;
  KeptResults kept;
};

Database::Database(const std::string &path, bool create) : ivState(std::make_unique<State>(path, create)) {
  sqlite3_db_config(handle(), SQLITE_DBCONFIG_MAINDBNAME, schema().c_str());
  // Double quotes always hold a name: an unknown column must not become a text.
  sqlite3_db_config(handle(), SQLITE_DBCONFIG_DQS_DML, 0, nullptr);
  sqlite3_db_config(handle(), SQLITE_DBCONFIG_DQS_DDL, 0, nullptr);
  // SQLite's Bloom filter misses rows of a join whose texts differ only in trailing blanks: it is off.
  sqlite3_test_control(SQLITE_TESTCTRL_OPTIMIZATIONS, handle(), bloomFilter);
  defineServerFunctions(handle());
  attachCatalog(handle(), keptResults().changes());
}

Database::~Database() = default;

void Database::run(std::string_view statement, const RowHandler &onRow) {
  Prepared prepared(*this, statement);
  std::vector<Value> row;
  while (prepared.step()) {
    if (!onRow) continue;
    if (row.empty()) row.resize(static_cast<size_t>(prepared.columns()));  // the first step settles them
    for (size_t i = 0; i < row.size(); ++i)
      row[i] = valueOf(sqlite3_column_value(prepared.handle(), static_cast<int>(i)));
    onRow(row);
  }
}

void Database::defineFunction(const std::string &name, int argumentCount, Function function) {
  hrx::defineFunction(handle(), name, argumentCount, std::move(function));
  keptResults().noteNewFunction();
}

const std::string &Database::schema() const {
  return ivState->schema;
}
sqlite3 *Database::handle() const {
  return ivState->database.get();
}
KeptResults &Database::keptResults() {
  return ivState->kept;
}

Database::Loan::Loan(Database &database) : ivBefore(std::exchange(caller, &database)) {}

// Results are kept for the passes of a routine over its data: the end of the outermost one frees them.
Database::Loan::~Loan() {
  if (!ivBefore) caller->keptResults().clear();
  caller = ivBefore;
}

Database *Database::ofCaller() {
  return caller;
}

}  // namespace hrx
