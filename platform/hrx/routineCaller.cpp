#include "routineCaller.h"

#include <dlfcn.h>
#include <ffi.h>

#include <algorithm>
#include <cstring>

#include "argumentMemory.h"

namespace hrx {
namespace {

// What the server tells its routines about the database: of the whole record they read the code pages only.
struct DatabaseInformation {
  char unused[260] = {};
  uint32_t singleByteCodePage = 1208;  // UTF-8
  uint32_t doubleByteCodePage = 1200;  // UTF-16
  uint32_t mixedCodePage = 1208;
  char rest[36] = {};
};
static_assert(sizeof(DatabaseInformation) == 308);

// Room for a CLOB whose declaration leaves it open: the inputs with every character escaped ("&quot;"), and
// ample space for what the routine adds.
uint32_t roomForClob(std::span<const Value> inputs) {
  uint64_t room = 1 << 20;
  for (const Value &input : inputs) {
    if (const auto *text = std::get_if<std::string>(&input)) room += 6 * text->size();
  }
  return static_cast<uint32_t>(std::min<uint64_t>(room, 1 << 30));
}

// The arguments of one call. Every argument is a pointer, in this order: the SQL arguments; their null
// indicators; SQLSTATE, the routine's name and its specific name, the message, the information on the
// database. A procedure gets all indicators as one array, a method gets a pointer to each, and two for every
// mining value.
class CallFrame {
public:
  CallFrame(const Routine &routine, std::span<const Value> inputs);

  // The status that a procedure returns; 0 for a method, which returns nothing.
  int run(void (*entryPoint)());
  std::vector<Value> results() const;

  std::string sqlState() const { return {ivSqlState, strnlen(ivSqlState, 5)}; }
  std::string message() const { return {ivMessage, strnlen(ivMessage, 70)}; }

private:
  struct Argument {
    const Parameter &parameter;
    ArgumentMemory memory;
    uint32_t room;
    size_t indicator;  // index of its first one
  };

  const Routine &ivRoutine;
  std::vector<Argument> ivArguments;
  std::vector<int16_t> ivIndicators;  // negative = NULL
  char ivSqlState[6] = "00000";
  char ivMessage[71] = "";
  DatabaseInformation ivDatabase;
};

CallFrame::CallFrame(const Routine &routine, std::span<const Value> inputs) : ivRoutine(routine) {
  const uint32_t clobRoom = roomForClob(inputs);
  auto input = inputs.begin();
  for (const Parameter &parameter : routine.parameters) {
    const uint32_t room = parameter.room != 0 ? parameter.room : clobRoom;
    // A procedure takes the indicator of a result for its caller's wish to have it.
    const bool isNull =
        parameter.isResult ? routine.kind == Routine::Method : std::holds_alternative<std::monostate>(*input);
    ivArguments.push_back({parameter,
                           parameter.isResult ? roomFor(parameter, room) : memoryOf(parameter, *input++),
                           room, ivIndicators.size()});
    const bool isMiningValue = routine.kind == Routine::Method && parameter.type == ParameterType::Clob;
    ivIndicators.insert(ivIndicators.end(), isMiningValue ? 2 : 1, isNull ? -1 : 0);
  }
}

int CallFrame::run(void (*entryPoint)()) {
  std::vector<void *> pointers;
  for (Argument &argument : ivArguments) pointers.push_back(argument.memory.get());
  if (ivRoutine.kind == Routine::Procedure) {
    pointers.push_back(ivIndicators.data());
  } else {
    for (int16_t &indicator : ivIndicators) pointers.push_back(&indicator);
  }
  char *name = const_cast<char *>(ivRoutine.name.c_str());
  for (void *trailing : std::initializer_list<void *>{ivSqlState, name, name, ivMessage, &ivDatabase}) {
    pointers.push_back(trailing);
  }

  std::vector<ffi_type *> types(pointers.size(), &ffi_type_pointer);
  std::vector<void *> places;
  for (void *&pointer : pointers) places.push_back(&pointer);
  ffi_cif call;
  ffi_prep_cif(&call, FFI_DEFAULT_ABI, pointers.size(),
               ivRoutine.kind == Routine::Procedure ? &ffi_type_sint : &ffi_type_void, types.data());
  ffi_arg status = 0;
  ffi_call(&call, entryPoint, &status, places.data());
  return static_cast<int>(status);
}

std::vector<Value> CallFrame::results() const {
  std::vector<Value> results;
  for (const auto &[parameter, memory, room, indicator] : ivArguments) {
    if (!parameter.isResult) continue;
    results.push_back(ivIndicators[indicator] < 0 ? Value() : resultIn(memory, parameter, room));
  }
  return results;
}

}  // namespace

RoutineCaller::RoutineCaller(Database &database, std::filesystem::path folder, WarningHandler onWarning)
    : ivDatabase(database), ivFolder(std::move(folder)), ivOnWarning(std::move(onWarning)) {}

std::vector<Value> RoutineCaller::call(const Routine &routine, std::span<const Value> inputs) {
  CallFrame frame(routine, inputs);
  const EntryPoint entryPoint = entryPointOf(routine);
  int status = 0;
  try {
    Database::Loan loan(ivDatabase);
    status = frame.run(entryPoint);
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
  return frame.results();
}

RoutineCaller::EntryPoint RoutineCaller::entryPointOf(const Routine &routine) {
  const std::string file = routine.kind == Routine::Procedure ? "libqrvengine.so" : "libqrvudf.so";
  void *&library = ivLibraries[file];
  if (library == nullptr) library = dlopen((ivFolder / file).c_str(), RTLD_NOW);
  void *entryPoint = library == nullptr ? nullptr : dlsym(library, routine.name.c_str());
  if (entryPoint == nullptr) throw DatabaseError("39000", routine.name + " is not installed: " + dlerror());
  return reinterpret_cast<EntryPoint>(entryPoint);
}

}  // namespace hrx
