#include "tableFunction.h"

#include <algorithm>

namespace hrx {
namespace {

// The table function as one statement uses it: open once for each set of inputs that do not change with the row.
class OpenFunctions {
public:
  OpenFunctions(const Routine &routine, RoutineCaller &caller)
      : ivRoutine(routine), ivCaller(caller), ivEntryPoint(caller.entryPointOf(routine)) {}
  OpenFunctions(const OpenFunctions &) = delete;
  OpenFunctions &operator=(const OpenFunctions &) = delete;

  // The statement has its outcome already: how a function ends changes nothing.
  ~OpenFunctions() {
    for (const auto &[key, frame] : ivFrames) {
      try {
        if (frame) frame->run(ivEntryPoint, CallFrame::CLOSE);
      } catch (...) {
      }
    }
  }

  std::vector<Value> fetch(std::span<const Value> inputs) {
    CallFrame &frame = frameFor(inputs);
    frame.setRowInputs(inputs);
    ivCaller.run(frame, ivEntryPoint, CallFrame::FETCH);
    return frame.results();
  }

private:
  CallFrame &frameFor(std::span<const Value> inputs) {
    ivKey.clear();
    auto input = inputs.begin();
    for (const Parameter &parameter : ivRoutine.parameters) {
      if (parameter.isResult) continue;
      if (!parameter.changesWithRow) ivKey.push_back(*input);
      ++input;
    }
    std::unique_ptr<CallFrame> &open = ivFrames[ivKey];
    if (!open) {
      auto frame = std::make_unique<CallFrame>(ivRoutine, inputs);
      ivCaller.run(*frame, ivEntryPoint, CallFrame::OPEN);
      open = std::move(frame);
    }
    return *open;
  }

  const Routine &ivRoutine;
  RoutineCaller &ivCaller;
  CallFrame::EntryPoint ivEntryPoint;
  std::map<std::vector<Value>, std::unique_ptr<CallFrame>> ivFrames;  // null where the opening failed
  std::vector<Value> ivKey;                                           // kept for its memory
};

// With a type, by which the results compare like other columns.
std::string definitionOf(const Parameter &result) {
  const bool isText = result.type == ParameterType::Varchar || result.type == ParameterType::Clob;
  return '"' + result.name + (isText ? "\" VARCHAR" : "\" DOUBLE");
}

}  // namespace

Database::TableFunction tableFunctionOf(const Routine &routine, RoutineCaller &caller) {
  std::vector<std::string> columns;
  for (const Parameter &parameter : routine.parameters) {
    if (parameter.isResult) columns.push_back(definitionOf(parameter));
  }
  const auto beginStatement = [&routine, &caller]() -> Database::TableFunction::Rows {
    return [open = std::make_shared<OpenFunctions>(routine, caller)](std::span<const Value> inputs) {
      return open->fetch(inputs);
    };
  };
  return {routine.name, std::move(columns), routine.inputCount(), beginStatement};
}

}  // namespace hrx
