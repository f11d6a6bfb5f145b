// A connection of the call-level interface: a database of its own, or the one that the server lends to the
// routine.
#pragma once

#include <memory>

#include "database.h"
#include "handle.h"

namespace hrx {

class Connection : public Handle {
public:
  void attachToCaller();
  void open(const std::string &path, std::string_view user);
  // Ends the use of the database; work on the caller's connection stays open for the caller.
  void close();
  bool isOpen() const { return ivDatabase != nullptr; }

  // Throws DatabaseError without a connection, and when the caller's was taken back.
  Database &database() const;

  // Without automatic commits a unit of work begins with the first statement that changes something. Reading
  // takes part in none: it would lock other writers out until the next commit.
  void setAutocommit(bool isOn);
  bool beginWork();  // true when this call has begun one
  void commit();
  void rollback();

private:
  std::unique_ptr<Database> ivOwn;
  Database *ivDatabase = nullptr;
  bool ivAutocommit = true;
};

}  // namespace hrx
