#include "transaction.h"

#include <strings.h>

#include <algorithm>
#include <utility>

#include "errors.h"

namespace hrx {

void Transaction::follow(TokenReader &words) {
  const Token verb = words.take();
  if (verb.is("BEGIN")) {
    const bool locks = words.next().is("IMMEDIATE") || words.next().is("EXCLUSIVE");
    ivBegun = {locks ? "BEGIN " + std::string(words.next().text) : "BEGIN"};
  } else if (verb.is("SAVEPOINT")) {
    ivBegun.push_back("SAVEPOINT " + std::string(words.take().text));
  } else if (verb.is("RELEASE") || verb.is("ROLLBACK")) {
    Token name = words.take();  // the last word
    while (!words.atEnd() && !words.next().is(";")) name = words.take();
    const std::string savepoint = "SAVEPOINT " + std::string(name.text);
    const auto found = std::find_if(ivBegun.rbegin(), ivBegun.rend(), [&](const std::string &begun) {
      return strcasecmp(begun.c_str(), savepoint.c_str()) == 0;
    });
    if (found != ivBegun.rend()) {
      ivBegun.erase(found.base(), ivBegun.end());
      if (verb.is("RELEASE")) ivBegun.pop_back();  // ROLLBACK TO leaves the savepoint itself
    }
  }
  forgetWhatHasEnded();
}

void Transaction::forgetWhatHasEnded() {
  if (!isOpen()) ivBegun.clear();
}

// Marks the user's transaction with a number in the catalog, which lies in memory. Whatever loses the user's
// changes takes the mark back with them, which endCall sees.
void Transaction::beginCall() {
  ivRollback = compiled(ivDatabase.handle(), "ROLLBACK");
  if (!ivBegun.empty()) {
    ivReadMark = compiled(ivDatabase.handle(), "PRAGMA SYSCAT.user_version");
    ivDatabase.run("PRAGMA SYSCAT.user_version = " + std::to_string(++ivMark));
  }
  ivHasCommitted = false;
  const auto note = [](void *hasCommitted) {
    *static_cast<bool *>(hasCommitted) = true;
    return 0;
  };
  sqlite3_commit_hook(ivDatabase.handle(), note, &ivHasCommitted);
}

bool Transaction::hasChanges() const {
  for (int i = 0; const char *schema = sqlite3_db_name(ivDatabase.handle(), i); ++i) {
    const bool hasMark = schema == std::string_view("SYSCAT");
    if (!hasMark && sqlite3_txn_state(ivDatabase.handle(), schema) == SQLITE_TXN_WRITE) return true;
  }
  return false;
}

bool Transaction::isMarked() {
  if (sqlite3_step(ivReadMark.get()) != SQLITE_ROW) throw failureOf(ivDatabase.handle());
  const bool isMarked = sqlite3_column_int64(ivReadMark.get(), 0) == ivMark;
  sqlite3_reset(ivReadMark.get());
  return isMarked;
}

void Transaction::endCall(bool succeeded) {
  sqlite3_commit_hook(ivDatabase.handle(), nullptr, nullptr);
  const bool isLost = !ivBegun.empty() && !isMarked();
  if (!ivBegun.empty() && !isLost && !ivHasCommitted) return;  // it is open, as the user left it

  if (isOpen()) {
    if (succeeded) {
      ivDatabase.run("COMMIT");
    } else if (sqlite3_step(ivRollback.get()) != SQLITE_DONE) {
      throw failureOf(ivDatabase.handle());
    }
  }
  if (isLost) ivBegun.clear();
  // What cannot begin anew has ended: another session may hold the lock that it needs.
  for (const std::string &begun : std::exchange(ivBegun, {})) {
    try {
      ivDatabase.run(begun);
    } catch (...) {
      const auto [sqlState, text] = currentFailure();
      throw DatabaseError(
          std::string(sqlState),
          "The call has committed the transaction, and none can begin anew: " + std::string(text));
    }
    ivBegun.push_back(begun);
  }
}

}  // namespace hrx
