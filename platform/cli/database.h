// One open database: an SQLite file that understands the statements of HRX. The call-level interface
// (hrxcli.h) and the server process (platform/hrx) both stand on it.
#pragma once

#include <sqlite3.h>

#include <functional>
#include <memory>
#include <span>
#include <stdexcept>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#define HRX_EXPORT __attribute__((visibility("default")))

namespace hrx {

class KeptResults;

// A failure of the database, as the caller of the server sees it.
class HRX_EXPORT DatabaseError : public std::runtime_error {
public:
  DatabaseError(std::string state, const std::string &text)
      : std::runtime_error(text), sqlState(std::move(state)) {}
  std::string sqlState;  // five characters
};

// The exception that is being handled, as the caller of the server sees it. It takes no memory to ask, and the texts
// last as long as the handler.
struct Failure {
  std::string_view sqlState, text;
};
HRX_EXPORT Failure currentFailure() noexcept;

// One value of a row; std::monostate is NULL. A type of our own among the alternatives keeps std::variant safe: with
// the library of GCC 12, one of standard types alone crashes when there is no memory for its copy.
struct Blob : std::vector<unsigned char> {
  using vector::vector;
};
using Value = std::variant<std::monostate, int64_t, double, std::string, Blob>;

class HRX_EXPORT Database {
public:
  // Opens the file, or creates it when it does not exist and create is set. Throws DatabaseError when it
  // cannot be read or is no database.
  explicit Database(const std::string &path, bool create = false);
  ~Database();
  Database(const Database &) = delete;
  Database &operator=(const Database &) = delete;

  // Runs one HRX statement and hands every row of its result to onRow. Without an open transaction the
  // statement commits by itself.
  using RowHandler = std::function<void(std::span<const Value>)>;
  void run(std::string_view statement, const RowHandler &onRow = {});

  // Makes a function callable from every statement. An exception DatabaseError that leaves it ends the
  // statement with its state and text. argumentCount -1 takes any number.
  using Function = std::function<Value(std::span<const Value>)>;
  void defineFunction(const std::string &name, int argumentCount, Function function);

  // The same for a function that stands in FROM and gives one row for its arguments.
  struct TableFunction {
    using Rows = std::function<std::vector<Value>(std::span<const Value> arguments)>;

    std::string name;
    std::vector<std::string> columns;  // as a table declares them: they compare like its columns
    size_t argumentCount;
    std::function<Rows()> beginStatement;  // what it returns ends with the statement
  };
  void defineTableFunction(TableFunction function);

  // The user's name in upper case: the schema of names without one.
  const std::string &schema() const;
  // SQLite's own connection, for what the operations above do not offer. Statements that change data or
  // schemas go through run: only then are kept results known to be out of date.
  sqlite3 *handle() const;
  // For the call-level interface alone.
  KeptResults &keptResults();

  // Lends this database to the routines that the calling thread runs, as the connection of their caller,
  // until the returned object ends.
  class HRX_EXPORT Loan {
  public:
    explicit Loan(Database &database);
    ~Loan();
    Loan(const Loan &) = delete;
    Loan &operator=(const Loan &) = delete;

  private:
    Database *ivBefore;
  };
  // The database lent to the calling thread, or null.
  static Database *ofCaller();

private:
  struct State;
  std::unique_ptr<State> ivState;
};

}  // namespace hrx
