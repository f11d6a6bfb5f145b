#include "routineCaller.h"

#include <dlfcn.h>

#include <new>

namespace hrx {

// A routine reads a view, which calls another routine, and so on.
constexpr int deepestRoutine = 16;

// What the first library and those that it needs take, some 40 MiB, and more. An exception of the objects that begin
// with a library would end the process: it is better not to load it.
constexpr size_t roomForLibraries = 48 << 20;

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
  if (ivLibraries.empty()) ::operator delete(::operator new(roomForLibraries));
  void *&library = ivLibraries[file];
  if (library == nullptr) library = dlopen((ivFolder / file).c_str(), RTLD_NOW);
  void *entryPoint = library == nullptr ? nullptr : dlsym(library, routine.name.c_str());
  if (entryPoint == nullptr) throw DatabaseError("39000", routine.name + " is not installed: " + dlerror());
  return reinterpret_cast<CallFrame::EntryPoint>(entryPoint);
}

}  // namespace hrx
