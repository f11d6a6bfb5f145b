// The transaction that the user has begun, with its savepoints.
//
// A routine that writes messages or progress commits each row at once, and with it all that its caller has done. What
// the user had begun then begins anew, so that the COMMIT, RELEASE or ROLLBACK to come finds it. When a call loses the
// user's changes instead, as on a full disk, nothing begins anew, and that COMMIT fails.
#pragma once

#include <string>
#include <vector>

#include "compiled.h"
#include "database.h"
#include "tokenReader.h"

namespace hrx {

class Transaction {
public:
  explicit Transaction(Database &database) : ivDatabase(database) {}

  // To be called after each statement of the user that has succeeded.
  void follow(TokenReader &statement);
  // To be called after each one that has failed: SQLite may have rolled the transaction back with it.
  void forgetWhatHasEnded();

  bool isOpen() const { return !sqlite3_get_autocommit(ivDatabase.handle()); }
  // Whether there are changes that only a COMMIT would keep.
  bool hasChanges() const;

  // To be called before and after each procedure, however it ends. A transaction that the procedure has begun ends with
  // it. Both throw when they fail.
  void beginCall();
  void endCall(bool succeeded);

private:
  bool isMarked();

  Database &ivDatabase;
  std::vector<std::string> ivBegun;  // BEGIN and SAVEPOINT, as they begin anew
  int64_t ivMark = 0;                // of the last call within a transaction
  bool ivHasCommitted = false;       // the last call has committed, or tried to
  // Ready before a call, after which there may be no memory for them.
  CompiledStatement ivReadMark, ivRollback;
};

}  // namespace hrx
