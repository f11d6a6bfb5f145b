#include "routineCaller.h"

#include <dlfcn.h>
#include <sys/mman.h>

#include <new>

namespace hrx {

// A routine reads a view, which calls another routine, and so on.
constexpr int deepestRoutine = 16;

// What the first library takes with those that it needs, some 40 MiB, and a little more: an object of theirs that finds
// no memory when it begins would end the process. They write to some 13 MiB of it, which "ulimit -d" limits.
constexpr size_t roomForLibraries = 48 << 20, roomForTheirData = 14 << 20;

// Throws std::bad_alloc where the system has no such room. What the process itself holds free is of no use to a library.
static void checkRoom() {
  void *const room = mmap(nullptr, roomForLibraries, PROT_NONE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
  if (room == MAP_FAILED) throw std::bad_alloc();
  const bool holdsData = mprotect(room, roomForTheirData, PROT_READ | PROT_WRITE) == 0;
  munmap(room, roomForLibraries);
  if (!holdsData) throw std::bad_alloc();
}

RoutineCaller::RoutineCaller(Database &database, std::filesystem::path folder, WarningHandler onWarning)
    : ivDatabase(database), ivFolder(std::move(folder)), ivOnWarning(std::move(onWarning)) {}

std::vector<Value> RoutineCaller::call(const Routine &routine, std::span<const Value> inputs) {
  CallFrame frame(routine, inputs);
  run(frame, entryPointOf(routine));
  return frame.results();
}

void RoutineCaller::run(CallFrame &frame, CallFrame::EntryPoint entryPoint, CallFrame::Step step) {
  const Routine &routine = frame.routine();
  struct Level {
    explicit Level(int &levels) : depth(levels) { ++depth; }
    ~Level() { --depth; }
    int &depth;
  } const level(ivDepth);
  if (ivDepth > deepestRoutine) {
    throw DatabaseError("54000", routine.name + " runs inside " + std::to_string(deepestRoutine) +
                                     " other routines: there may be a circle.");
  }
  int status = 0;
  try {
    Database::Loan loan(ivDatabase);
    status = frame.run(entryPoint, step);
  } catch (const std::exception &exception) {
    throw DatabaseError("38000", routine.name + " ended with an exception: " + exception.what());
  } catch (...) {
    throw DatabaseError("38000", routine.name + " ended with an exception.");
  }

  const std::string sqlState = frame.sqlState();
  if (sqlState.starts_with("01")) {
    ivOnWarning(sqlState, frame.message());
  } else if (!sqlState.starts_with("00")) {
    throw DatabaseError(sqlState, frame.message());
  } else if (status != 0) {
    throw DatabaseError("38000", routine.name + " failed with status " + std::to_string(status) + ".");
  }
}

CallFrame::EntryPoint RoutineCaller::entryPointOf(const Routine &routine) {
  const std::string file = routine.kind == Routine::Method ? "libqrvudf.so" : "libqrvengine.so";
  if (ivLibraries.empty()) checkRoom();
  void *&library = ivLibraries[file];
  if (library == nullptr) library = dlopen((ivFolder / file).c_str(), RTLD_NOW);
  void *entryPoint = library == nullptr ? nullptr : dlsym(library, routine.name.c_str());
  if (entryPoint == nullptr) throw DatabaseError("39000", routine.name + " is not installed: " + dlerror());
  return reinterpret_cast<CallFrame::EntryPoint>(entryPoint);
}

}  // namespace hrx
