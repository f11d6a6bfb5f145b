#include "transaction.h"

#include <algorithm>

namespace hrx {

void Transaction::follow(TokenReader &words) {
  if (words.takeIf("BEGIN")) {
    ivBegun = {""};
  } else if (words.takeIf("SAVEPOINT")) {
    ivBegun.emplace_back(words.take().text);
  } else if (const bool releases = words.takeIf("RELEASE"); releases || words.takeIf("ROLLBACK")) {
    Token name = words.take();
    while (!words.atEnd() && !words.next().is(";")) name = words.take();
    const auto found = std::find_if(ivBegun.rbegin(), ivBegun.rend(),
                                    [&](const std::string &savepoint) { return name.is(savepoint); });
    if (found != ivBegun.rend()) ivBegun.erase(found.base() - releases, ivBegun.end());
  }
  forgetWhatHasEnded();
}

void Transaction::forgetWhatHasEnded() {
  if (!isOpen()) ivBegun.clear();
}

// The mark is part of the user's changes, in the memory of the catalog: it is there as long as they are.
void Transaction::beginCall() {
  if (!ivBegun.empty()) ivDatabase.run("PRAGMA SYSCAT.user_version = " + std::to_string(++ivMark));
  ivHasCommitted = false;
  const auto note = [](void *hasCommitted) {
    *static_cast<bool *>(hasCommitted) = true;
    return 0;
  };
  sqlite3_commit_hook(ivDatabase.handle(), note, &ivHasCommitted);
}

bool Transaction::isMarked() {
  bool isMarked = false;
  ivDatabase.run("PRAGMA SYSCAT.user_version",
                 [&](std::span<const Value> row) { isMarked = row[0] == Value(ivMark); });
  return isMarked;
}

void Transaction::endCall(bool succeeded) {
  sqlite3_commit_hook(ivDatabase.handle(), nullptr, nullptr);
  const bool isLost = !ivBegun.empty() && !isMarked();
  if (!ivBegun.empty() && !isLost && !ivHasCommitted) return;

  if (isOpen()) ivDatabase.run(succeeded ? "COMMIT" : "ROLLBACK");
  if (isLost) ivBegun.clear();
  for (const std::string &savepoint : ivBegun)
    ivDatabase.run(savepoint.empty() ? "BEGIN" : "SAVEPOINT " + savepoint);
}

}  // namespace hrx
