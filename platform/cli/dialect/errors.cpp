#include "errors.h"

#include <algorithm>
#include <functional>
#include <new>
#include <utility>

namespace hrx {

namespace {

// Extended codes come before the primary code that they refine.
struct State {
  int code;
  const char *sqlState;
};
constexpr State states[] = {
    {SQLITE_CONSTRAINT_PRIMARYKEY, "23505"},
    {SQLITE_CONSTRAINT_UNIQUE, "23505"},
    {SQLITE_CONSTRAINT_NOTNULL, "23502"},
    {SQLITE_CONSTRAINT_FOREIGNKEY, "23503"},
    {SQLITE_CONSTRAINT, "23000"},
    {SQLITE_BUSY, "HYT00"},
    {SQLITE_LOCKED, "HYT00"},
    {SQLITE_NOMEM, "HY001"},
    {SQLITE_INTERRUPT, "57014"},
    {SQLITE_READONLY, "25006"},
    {SQLITE_AUTH, "42501"},
    {SQLITE_TOOBIG, "54000"},
    {SQLITE_MISMATCH, "22005"},
    {SQLITE_IOERR, "58030"},
    {SQLITE_FULL, "58030"},
    {SQLITE_CORRUPT, "58030"},
    {SQLITE_NOTADB, "58030"},
    {SQLITE_CANTOPEN, "58030"},
};

// SQLite tells these apart by their text alone.
struct TextState {
  std::string_view text;
  const char *sqlState;
};
constexpr TextState textStates[] = {
    {"no such table", "42704"},    {"no such column", "42703"}, {"has no column named", "42703"},
    {"no such function", "42884"}, {"already exists", "42710"},
};

std::string stateOf(int code, std::string_view text) {
  for (const int wanted : {code, code & 0xff}) {
    const auto *known = std::ranges::find(states, wanted, &State::code);
    if (known != std::end(states)) return known->sqlState;
  }
  for (const TextState &known : textStates) {
    if (text.find(known.text) != std::string_view::npos) return known.sqlState;
  }
  return (code & 0xff) == SQLITE_ERROR ? "42601" : "HY000";
}

// SQLite keeps only the text of a function's error; this is the state that goes with it. It has no
// destructor: registering one for a thread needs memory, and ends the process without it.
struct FunctionError {
  char sqlState[6] = "";  // empty: none
  size_t textHash = 0;
};
thread_local FunctionError functionError;

size_t hashOf(std::string_view text) {
  return std::hash<std::string_view>()(text);
}

// Gives the text, which SQLite is to keep.
std::string_view keepException() noexcept {
  const auto [sqlState, text] = currentFailure();
  functionError = {.textHash = hashOf(text)};
  sqlState.copy(functionError.sqlState, sizeof functionError.sqlState - 1);
  return text;
}

}  // namespace

Failure currentFailure() noexcept {
  constexpr Failure noMemory = {"HY001", "The memory is exhausted."};
  try {
    throw;
  } catch (const DatabaseError &error) {
    return {error.sqlState, error.what()};
  } catch (const std::bad_alloc &) {
    return noMemory;
  } catch (const std::exception &error) {
    return {"HY000", error.what()};
  } catch (...) {  // thrown by a new-handler of the process
    return noMemory;
  }
}

DatabaseError failureOf(sqlite3 *database) {
  const std::string text = sqlite3_errmsg(database);
  const FunctionError own = std::exchange(functionError, {});
  if (*own.sqlState && own.textHash == hashOf(text)) return {own.sqlState, text};
  return {stateOf(sqlite3_extended_errcode(database), text), text};
}

void endWithException(sqlite3_context *call) noexcept {
  const std::string_view text = keepException();
  sqlite3_result_error(call, text.data(), static_cast<int>(text.size()));
}

int endWithException(sqlite3_vtab *table) noexcept {
  const std::string_view text = keepException();
  sqlite3_free(table->zErrMsg);
  table->zErrMsg = sqlite3_mprintf("%.*s", static_cast<int>(text.size()), text.data());
  return table->zErrMsg ? SQLITE_ERROR : SQLITE_NOMEM;
}

}  // namespace hrx
