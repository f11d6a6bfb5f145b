// The transaction that the user has begun, with its savepoints.
//
// A routine that writes messages or progress commits each row at once, and with it all that its caller has done. What
// the user had begun then begins anew, so that the COMMIT, RELEASE or ROLLBACK to come finds it. When a call loses the
// user's changes instead, as on a full disk, nothing begins anew, and that COMMIT fails.
#pragma once

#include <string>
#include <vector>

#include "database.h"
#include "tokenReader.h"

namespace hrx {

class Transaction {
public:
  explicit Transaction(Database &database) : ivDatabase(database) {}

  // For each statement of the user that has succeeded ...
  void follow(TokenReader &statement);
  // ... or failed, with which SQLite may have rolled all back.
  void forgetWhatHasEnded();

  // Whether a COMMIT is missing that would keep them.
  bool hasChanges() const;

  // Around the call of a procedure. What that began by itself ends with it. Throws DatabaseError when that fails.
  void beginCall();
  void endCall(bool succeeded);

private:
  bool isOpen() const { return !sqlite3_get_autocommit(ivDatabase.handle()); }
  bool isMarked();

  Database &ivDatabase;
  std::vector<std::string> ivBegun;  // the names of savepoints; an empty one for BEGIN
  int64_t ivMark = 0;                // of the last call within a transaction
  bool ivHasCommitted = false;       // the call, or it has tried to
};

}  // namespace hrx
