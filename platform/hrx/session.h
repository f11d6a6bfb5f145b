// What a user of the server sees: runs statements and prints what they answer.
//
// A row is one line with | between its columns; NULL prints as nothing and a binary value as x'..'. An error
// or a warning prints as "SQLSTATE 38M01: text", behind the name and line of its script. Besides SQL there is
//
//   CALL procedure(expression, ?, ...);      ? stands for a result; the results are printed as a row
//   pmml(column)                             a function: the model in a column as readable text
//   qrv_record(name, value, ...)             a function: values as the record that a table function takes
#pragma once

#include <filesystem>
#include <istream>
#include <ostream>
#include <span>
#include <string_view>
#include <vector>

#include "database.h"
#include "routineCaller.h"
#include "routines.h"
#include "tokenReader.h"
#include "transaction.h"

namespace hrx {

class Session {
public:
  // Opens the database file, or creates it. The extender's folder holds routines.txt and its libraries.
  // Throws DatabaseError.
  Session(const std::string &databaseFile, const std::filesystem::path &extender, std::ostream &results,
          std::ostream &messages);

  struct Manner {
    bool keepGoing = false;  // else the first statement that fails is the last
    bool prompts = false;
    std::string scriptName = {};  // empty: messages do not tell their place
  };
  // Runs the statements of a script. True when none failed.
  bool run(std::istream &script, const Manner &manner);
  // Tells of changes that are lost because no COMMIT has followed them.
  void end();

private:
  void execute(std::string_view statement);
  void call(TokenReader &tokens);
  const Routine &procedureNamed(const std::string &name) const;
  std::vector<Value> inputsOf(const Routine &routine, std::span<const std::string_view> arguments);
  void print(std::span<const Value> row);
  void reportException();  // the one that is being handled
  void report(std::string_view sqlState, std::string_view text);
  void nameErrorLog();

  Database ivDatabase;
  Transaction ivTransaction{ivDatabase};
  std::ostream &ivResults;
  std::ostream &ivMessages;
  std::vector<Routine> ivRoutines;
  RoutineCaller ivCaller;
  struct Place {
    std::string script;
    long line = 0;
  };
  Place ivPlace;             // of the running statement
  Place ivTransactionPlace;  // of the one that has begun the last transaction
  bool ivHasNamedErrorLog = false;
};

}  // namespace hrx
