// A connection to the database server: the one of the routine's caller, or one of its own. It is opened by
// the first of its users and closed by the last, so that they can connect and terminate in pairs without
// knowing of each other.
#pragma once

#include "QRVConnection.h"

class QRV_EXPORT QRVHRXDatabaseDescrCS : public QRVConnection {
public:
  // The connection on which the server called the routine.
  static constexpr struct Caller {
  } ofCaller{};
  explicit QRVHRXDatabaseDescrCS(Caller) { ivCallerConnection = true; }

  // A connection of its own, made by DbConnect. The user id is sent only together with a password, which
  // comes in its scrambled form.
  explicit QRVHRXDatabaseDescrCS(const QRVString &dbName, const QRVString &userId = {},
                                 const QRVString &scrambledPassword = {});

  // Each successful connect is to be followed by one terminate. What fails is raised as a message.
  bool DbConnect();
  // The last one ends the unit of work: a connection of its own is committed, or rolled back when the commit
  // fails; the caller's work stays the caller's.
  bool DbTerminate();

  const QRVString &productName() const { return ivDbProdName; }
  const QRVString &productRelease() const { return ivDbProdRelease; }

private:
  bool connect();
  bool readProduct();
  bool disconnect();

  QRVString ivDbName, ivPassword;
  QRVString ivDbProdName;
  int ivConnectCount = 0;
};

// A user of a connection: connects and terminates in pairs. Without success it is false.
class QRVDatabaseUse {
public:
  explicit QRVDatabaseUse(QRVHRXDatabaseDescrCS &database)
      : ivDatabase(database), ivIsConnected(database.DbConnect()) {}
  ~QRVDatabaseUse() {
    if (ivIsConnected) ivDatabase.DbTerminate();
  }
  QRVDatabaseUse(const QRVDatabaseUse &) = delete;
  QRVDatabaseUse &operator=(const QRVDatabaseUse &) = delete;
  explicit operator bool() const { return ivIsConnected; }

private:
  QRVHRXDatabaseDescrCS &ivDatabase;
  bool ivIsConnected;
};
