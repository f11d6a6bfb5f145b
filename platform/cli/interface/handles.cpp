#include "handles.h"

#include <cstddef>
#include <new>
#include <vector>

#include "statement.h"

namespace hrx {

Handles &Handles::all() {
  alignas(Handles) static std::byte place[sizeof(Handles)];
  static auto &handles = *new (place) Handles;
  return handles;
}

SQLHANDLE Handles::add(std::unique_ptr<Handle> object) {
  const std::lock_guard lock(ivMutex);
  ivObjects.emplace(++ivLast, std::move(object));
  return ivLast;
}

Handle *Handles::find(SQLHANDLE handle) {
  const std::lock_guard lock(ivMutex);
  const auto found = ivObjects.find(handle);
  return found == ivObjects.end() ? nullptr : found->second.get();
}

// Objects end outside the lock: their results may take a while.
void Handles::remove(SQLHANDLE handle) {
  std::unique_lock lock(ivMutex);
  const auto ended = ivObjects.extract(handle);
  lock.unlock();
}

void Handles::removeStatementsOf(const Connection &connection) {
  std::vector<std::unique_ptr<Handle>> ended;
  const std::lock_guard lock(ivMutex);
  for (auto entry = ivObjects.begin(); entry != ivObjects.end();) {
    const auto *const statement = dynamic_cast<const Statement *>(entry->second.get());
    const bool isItsOwn = statement && &statement->connection() == &connection;
    try {
      if (isItsOwn) ended.push_back(std::move(entry->second));
    } catch (...) {  // without memory it ends right here
    }
    entry = isItsOwn ? ivObjects.erase(entry) : std::next(entry);
  }
}

}  // namespace hrx
