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

void Transaction::beginCall() {
  ivIsCommitted = false;
  const auto note = [](void *isCommitted) {
    *static_cast<bool *>(isCommitted) = true;
    return 0;
  };
  sqlite3_commit_hook(ivDatabase.handle(), note, &ivIsCommitted);
}

void Transaction::endCall(bool succeeded) {
  sqlite3_commit_hook(ivDatabase.handle(), nullptr, nullptr);
  if (!ivBegun.empty() && !ivIsCommitted && isOpen()) return;

  if (isOpen()) ivDatabase.run(succeeded ? "COMMIT" : "ROLLBACK");
  if (!ivIsCommitted) ivBegun.clear();
  for (const std::string &savepoint : ivBegun)
    ivDatabase.run(savepoint.empty() ? "BEGIN" : "SAVEPOINT " + savepoint);
}

}  // namespace hrx
