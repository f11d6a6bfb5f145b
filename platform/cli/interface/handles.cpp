#include "handles.h"

#include <vector>

#include "statement.h"

namespace hrx {

Handles &Handles::all() {
  static auto &handles = *new Handles;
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
    if (isItsOwn) ended.push_back(std::move(entry->second));
    entry = isItsOwn ? ivObjects.erase(entry) : std::next(entry);
  }
}

void addException(Diagnostics &diagnostics) noexcept {
  try {
    throw;
  } catch (const DatabaseError &error) {
    diagnostics.add(error.sqlState, error.what());
  } catch (const std::bad_alloc &) {
    diagnostics.add("HY001", "The memory is exhausted.");
  } catch (const std::exception &error) {
    diagnostics.add("HY000", error.what());
  } catch (...) {  // thrown by a new-handler of the process
    diagnostics.add("HY001", "The memory is exhausted.");
  }
}

}  // namespace hrx
