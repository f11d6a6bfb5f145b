// Runs the routines of the extender as the server does. Their libraries are loaded with the first call; a
// routine works on its caller's database through the call-level interface.
#pragma once

#include <filesystem>
#include <functional>
#include <map>
#include <span>
#include <string>
#include <vector>

#include "callFrame.h"
#include "database.h"
#include "routines.h"

namespace hrx {

class RoutineCaller {
public:
  using WarningHandler = std::function<void(const std::string &sqlState, const std::string &text)>;

  // The folder holds the extender's libraries. A routine that ends with a warning tells the handler; its
  // results stand.
  RoutineCaller(Database &database, std::filesystem::path folder, WarningHandler onWarning);

  // Calls a routine with its inputs and returns its results, both in the order of the declaration. Throws
  // DatabaseError with the routine's SQLSTATE and text when it fails, and for an exception that leaves it.
  std::vector<Value> call(const Routine &routine, std::span<const Value> inputs);

  // The two halves of a call, for a routine that is called again and again. They throw in the same way.
  CallFrame::EntryPoint entryPointOf(const Routine &routine);
  void run(CallFrame &frame, CallFrame::EntryPoint entryPoint, CallFrame::Step step = CallFrame::FETCH);

private:
  Database &ivDatabase;
  std::filesystem::path ivFolder;
  WarningHandler ivOnWarning;
  std::map<std::string, void *> ivLibraries;  // by file name; they stay loaded until the process ends
  int ivDepth = 0;                            // of routines inside routines
};

}  // namespace hrx
