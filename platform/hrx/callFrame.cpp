/*
 * Builds the argument list of a routine once and calls it through libffi as often as needed. The
 * constructor lays out memory and indicators, then prepareCall collects their addresses. For each
 * further row setRowInputs replaces inputs in place, run makes the call, and the SQLSTATE, message
 * and results are read before the next run. The routine is held by reference and must outlive the
 * frame.
 */
#include "callFrame.h"

#include <algorithm>
#include <cstring>

namespace hrx {
namespace {

// Room for a CLOB whose declaration leaves it open: the inputs with every character escaped ("&quot;"), and
// ample space for what the routine adds.
uint32_t roomForClob(std::span<const Value> inputs) {
  // One text of 1000 bytes gives 1048576 + 6000 bytes. The sum has 64 bits, so it cannot wrap
  // before it is limited to 1 GiB.
  uint64_t room = 1 << 20;
  for (const Value &input : inputs) {
    if (const auto *text = std::get_if<std::string>(&input)) room += 6 * text->size();
  }
  return static_cast<uint32_t>(std::min<uint64_t>(room, 1 << 30));
}

}  // namespace

// The inputs hold one value for each parameter that is not a result, in the order of the
// parameters.
CallFrame::CallFrame(const Routine &routine, std::span<const Value> inputs) : ivRoutine(routine) {
  const uint32_t clobRoom = roomForClob(inputs);
  auto input = inputs.begin();
  for (const Parameter &parameter : routine.parameters) {
    const uint32_t room = parameter.room != 0 ? parameter.room : clobRoom;
    // A procedure takes the indicator of a result for its caller's wish to have it.
    const bool isNull =
        parameter.isResult ? routine.kind == Routine::Method : std::holds_alternative<std::monostate>(*input);
    // The index is taken before the indicators are added. In a method with a CLOB before an
    // INTEGER, they begin at 0 and 2.
    ivArguments.push_back({parameter,
                           parameter.isResult ? roomFor(parameter, room) : memoryOf(parameter, *input++),
                           room, ivIndicators.size()});
    const bool isMiningValue = routine.kind == Routine::Method && parameter.type == ParameterType::Clob;
    ivIndicators.insert(ivIndicators.end(), isMiningValue ? 2 : 1, isNull ? -1 : 0);
  }
  prepareCall();
}

// Runs once all arguments and indicators are there: a vector that grew later would move its
// elements away from the addresses taken here.
void CallFrame::prepareCall() {
  for (Argument &argument : ivArguments) ivPointers.push_back(argument.memory.get());
  if (ivRoutine.kind == Routine::Method) {
    for (int16_t &indicator : ivIndicators) ivPointers.push_back(&indicator);
  } else {
    ivPointers.push_back(ivIndicators.data());
  }
  char *name = const_cast<char *>(ivRoutine.name.c_str());
  ivPointers.insert(ivPointers.end(), {ivSqlState, name, name, ivMessage, &ivDatabase});
  if (ivRoutine.kind == Routine::TableFunction) ivPointers.insert(ivPointers.end(), {&ivScratchpad, &ivStep});

  // libffi wants the address of each argument's value. The values are pointers themselves, so
  // these places lie within ivPointers, which must keep its size from here on.
  for (void *&pointer : ivPointers) ivPlaces.push_back(&pointer);
  ivTypes.assign(ivPointers.size(), &ffi_type_pointer);
  ffi_prep_cif(&ivCall, FFI_DEFAULT_ABI, ivTypes.size(),
               ivRoutine.kind == Routine::Procedure ? &ffi_type_sint : &ffi_type_void, ivTypes.data());
}

// Takes the full list again, as the constructor does; values of parameters that stay the same are
// skipped.
void CallFrame::setRowInputs(std::span<const Value> inputs) {
  auto input = inputs.begin();
  for (size_t i = 0; i < ivArguments.size(); ++i) {
    Argument &argument = ivArguments[i];
    if (argument.parameter.isResult) continue;
    const Value &value = *input++;
    if (!argument.parameter.changesWithRow) continue;
    argument.memory = memoryOf(argument.parameter, value);
    // The old memory is gone, so its pointer must follow. The SQL arguments come first in
    // ivPointers, so both share the index i.
    ivPointers[i] = argument.memory.get();
    ivIndicators[argument.indicator] = std::holds_alternative<std::monostate>(value) ? -1 : 0;
  }
}

int CallFrame::run(EntryPoint entryPoint, Step step) {
  // A routine that reports nothing counts as successful, and nothing remains from the run before.
  std::strcpy(ivSqlState, "00000");
  ivMessage[0] = '\0';
  ivStep = step;
  // libffi widens a returned int to a whole ffi_arg. Without a return value the 0 stays.
  ffi_arg status = 0;
  ffi_call(&ivCall, entryPoint, &status, ivPlaces.data());
  return static_cast<int>(status);
}

std::string CallFrame::sqlState() const {
  // Reads at most 5 characters, even if the routine has overwritten the zero byte at the end.
  return {ivSqlState, strnlen(ivSqlState, sizeof ivSqlState - 1)};
}

std::string CallFrame::message() const {
  return {ivMessage, strnlen(ivMessage, sizeof ivMessage - 1)};
}

std::vector<Value> CallFrame::results() const {
  std::vector<Value> results;
  for (const auto &[parameter, memory, room, indicator] : ivArguments) {
    if (!parameter.isResult) continue;
    // A negative indicator decides alone; the memory is not read then. Results of a method start
    // out as NULL, so it must set the indicator to deliver one.
    results.push_back(ivIndicators[indicator] < 0 ? Value() : resultIn(memory, parameter, room));
  }
  return results;
}

}  // namespace hrx
