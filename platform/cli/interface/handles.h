// The handles of the process, and the one way of a call to the object behind its handle.
#pragma once

#include <map>
#include <memory>
#include <mutex>
#include <type_traits>

#include "database.h"
#include "handle.h"
#include "hrxcli.h"

namespace hrx {

class Connection;

class Handles {
public:
  // The handles of the process. They never end: other libraries may free theirs while the process exits.
  static Handles &all();

  // Numbers are never used again, so that a freed handle stays invalid.
  SQLHANDLE add(std::unique_ptr<Handle> object);
  void remove(SQLHANDLE handle);
  void removeStatementsOf(const Connection &connection);

  // The object, or null when the handle is none of this type.
  template <class Type>
  Type *find(SQLHANDLE handle) {
    return dynamic_cast<Type *>(find(handle));
  }

private:
  Handle *find(SQLHANDLE handle);

  std::mutex ivMutex;
  std::map<SQLHANDLE, std::unique_ptr<Handle>> ivObjects;
  SQLHANDLE ivLast = 0;
};

// Runs a call on the object behind the handle. What it throws becomes a diagnostic record: no exception
// leaves the interface.
template <class Type, class Call>
SQLRETURN on(SQLHANDLE handle, Call call) noexcept {
  Type *const object = Handles::all().find<Type>(handle);
  if (!object) return SQL_INVALID_HANDLE;
  object->diagnostics.clear();
  try {
    if constexpr (std::is_void_v<decltype(call(*object))>) {
      call(*object);
      return SQL_SUCCESS;
    } else {
      return call(*object);
    }
  } catch (...) {
    const auto [sqlState, text] = currentFailure();
    object->diagnostics.add(sqlState, text);
    return SQL_ERROR;
  }
}

}  // namespace hrx
