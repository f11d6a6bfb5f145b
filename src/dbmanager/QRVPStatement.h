// A statement of the database manager. What the server answers becomes a message of the processing library,
// and a warning is told but ends nothing: a table that was created with one exists.
#pragma once

#include "QRVStatement.h"

class QRV_EXPORT QRVPStatement : public QRVStatement {
public:
  explicit QRVPStatement(QRVConnection &connection) : QRVStatement(connection, "SQL") {}

protected:
  bool check(SQLRETURN result, const std::string &step) override;

private:
  short report(SQLRETURN result);  // returns the severity
};
