#include "handles.h"

#include "statement.h"

namespace hrx {

// Made as the library is loaded: a call may find no memory for them.
static Handles &handles = *new Handles;

Handles &Handles::all() {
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
  decltype(ivObjects) ended;
  const std::lock_guard lock(ivMutex);
  for (auto entry = ivObjects.begin(); entry != ivObjects.end();) {
    const auto next = std::next(entry);
    const auto *const statement = dynamic_cast<const Statement *>(entry->second.get());
    if (statement && &statement->connection() == &connection) ended.insert(ivObjects.extract(entry));
    entry = next;
  }
}

}  // namespace hrx
