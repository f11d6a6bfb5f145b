// A connection to the database server: the one of the routine's caller, or one of its own. It is opened by
// the first of its users and closed by the last, so that they can connect and terminate in pairs without
// knowing of each other.
#pragma once

#include <memory>
#include <utility>

#include "QRVHRXDatabaseDescr.h"

class QRVBuffer;

class QRV_EXPORT QRVHRXDatabaseDescrCS : public QRVHRXDatabaseDescr {
public:
  // The connection on which the server called the routine.
  static constexpr struct Caller {
  } ofCaller{};
  explicit QRVHRXDatabaseDescrCS(Caller) { ivCallerConnection = true; }

  // A connection of its own, made by DbConnect. The user id is sent only together with a password, which
  // comes in its scrambled form.
  explicit QRVHRXDatabaseDescrCS(const QRVString &dbName, const QRVString &userId = {},
                                 const QRVString &scrambledPassword = {});

  // The same from a description in a parameter text. With a negative rc a keyword is missing, which has been raised.
  //
  //   dbname SALES
  //   userid ANALYST             optional
  //   password 101 23 ...        optional: the rest of the line, scrambled (QRVUNLS)
  //   end-of-database-setting
  QRVHRXDatabaseDescrCS(short &rc, QRVBuffer &in);
  // Likewise, but a description without a user id gets the login name of the process. Null after a failure, which
  // has been raised.
  static std::shared_ptr<QRVHRXDatabaseDescrCS> create(QRVBuffer &in);
  // One holder lets go of it, and the trace tells what becomes of it. This does not end an open connection.
  static void drop(std::shared_ptr<QRVHRXDatabaseDescrCS> &database);

  // Each successful connect is to be followed by one terminate. What fails is raised as a message.
  bool DbConnect();
  // The last one ends the unit of work: a connection of its own is committed, or rolled back when the commit
  // fails, and the answer is false then. The caller's work stays the caller's.
  bool DbTerminate();

  // Runs a statement that has no result, while the connection is open. A warning of the server is passed over, but a
  // change that finds no row fails.
  bool executeStmt(const QRVString &statement);

  const QRVString &dbName() const { return ivDbName; }  // empty for the caller's connection
  const QRVString &productName() const { return ivDbProdName; }
  const QRVString &productRelease() const { return ivDbProdRelease; }

private:
  bool connect();
  bool setUp();
  bool setDbProdRelease();
  bool terminate(bool isUsable);
  bool freeHandles();
  bool checkRelease(SQLRETURN result, const char *call);

  QRVString ivDbName;
  std::optional<QRVString> ivPassword;  // in the clear: it goes to the server and nowhere else
  QRVString ivDbProdName;
  int ivConnectCount = 0;
};

// A user of a connection: connects and terminates in pairs. Without success it is false.
class QRVDatabaseUse {
public:
  explicit QRVDatabaseUse(QRVHRXDatabaseDescrCS &database)
      : ivDatabase(database), ivIsConnected(database.DbConnect()) {}
  ~QRVDatabaseUse() { end(); }
  // For whoever has changed something: the last use of a connection commits, and only here a failure shows.
  bool end() { return !std::exchange(ivIsConnected, false) || ivDatabase.DbTerminate(); }
  QRVDatabaseUse(const QRVDatabaseUse &) = delete;
  QRVDatabaseUse &operator=(const QRVDatabaseUse &) = delete;
  explicit operator bool() const { return ivIsConnected; }

private:
  QRVHRXDatabaseDescrCS &ivDatabase;
  bool ivIsConnected;
};
