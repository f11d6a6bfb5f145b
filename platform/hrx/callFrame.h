// The arguments of a routine, as its entry point takes them. Every argument is a pointer, in this order: the SQL
// arguments; their null indicators; SQLSTATE, the routine's name and its specific name, the message, the information
// on the database. A method gets a pointer to each indicator, and two for every mining value; the others get all
// indicators as one array.
//
// A table function is called many times with one frame, and gets two pointers more: to its scratchpad, a pointer
// that is null at first and its own to use, and to the Step in 32 bits.
#pragma once

#include <ffi.h>

#include "argumentMemory.h"

namespace hrx {

class CallFrame {
public:
  using EntryPoint = void (*)();
  // CLOSE ends what an OPEN that succeeded has begun.
  enum Step : int32_t { OPEN, FETCH, CLOSE };

  // Throws DatabaseError for an input that does not suit its parameter.
  CallFrame(const Routine &routine, std::span<const Value> inputs);
  CallFrame(const CallFrame &) = delete;
  CallFrame &operator=(const CallFrame &) = delete;

  // Takes over those inputs that change with each row.
  void setRowInputs(std::span<const Value> inputs);
  // The status that a procedure returns; 0 for the others, which return nothing.
  int run(EntryPoint entryPoint, Step step = FETCH);
  std::vector<Value> results() const;

  const Routine &routine() const { return ivRoutine; }
  std::string sqlState() const;
  std::string message() const;

private:
  struct Argument {
    const Parameter &parameter;
    ArgumentMemory memory;
    uint32_t room;
    size_t indicator;  // index of its first one
  };
  // The server's record about the database. The routines read only the code pages.
  struct DatabaseInformation {
    char unused[260] = {};
    uint32_t singleByteCodePage = 1208;  // UTF-8
    uint32_t doubleByteCodePage = 1200;  // UTF-16
    uint32_t mixedCodePage = 1208;
    char rest[36] = {};
  };
  static_assert(sizeof(DatabaseInformation) == 308);

  void prepareCall();

  const Routine &ivRoutine;
  std::vector<Argument> ivArguments;
  std::vector<int16_t> ivIndicators;  // negative = NULL
  char ivSqlState[6] = "";
  char ivMessage[71] = "";
  DatabaseInformation ivDatabase;
  void *ivScratchpad = nullptr;
  Step ivStep = FETCH;

  std::vector<void *> ivPointers;  // what the entry point gets
  std::vector<void *> ivPlaces;    // where each of these lies, as libffi wants to know
  std::vector<ffi_type *> ivTypes;
  ffi_cif ivCall;
};

}  // namespace hrx
