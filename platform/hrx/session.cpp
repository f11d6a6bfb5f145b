/*
 * Runs the statements of a script on one database and writes rows to one stream and messages to
 * another. The constructor makes the built-in functions, methods and table functions known to the
 * database, so that SQL can use them; procedures are reached through CALL alone. For each
 * statement, run has execute choose between call and the database, and turns whatever is thrown
 * into a message. ivPlace says where the current statement stands and has to be set before
 * anything can fail, because report reads it.
 */
#include "session.h"

#include "pmml.h"
#include "record.h"
#include "script.h"
#include "tableFunction.h"
#include "tokenReader.h"

namespace hrx {
namespace {

constexpr std::string_view extendersErrors = "38M";  // how their SQLSTATEs begin

// Where the extender writes its messages; empty when it is told to write none.
std::filesystem::path errorLog() {
  const char *named = std::getenv("QRV_JW_ERRORFILE");
  // A variable that is set but empty counts as not set. The empty path for NONE is no regular
  // file, so nameErrorLog stays silent.
  if (named && *named) return named == std::string_view("NONE") ? "" : named;
  const char *folder = std::getenv("TMPDIR");
  std::error_code ignored;
  const bool isFolder = folder && std::filesystem::is_directory(folder, ignored);
  return std::filesystem::path(isFolder ? folder : P_tmpdir) / "qrvJwError.log";
}

// The text of each argument of a call, up to its closing parenthesis.
std::vector<std::string_view> readArguments(TokenReader &tokens) {
  std::vector<std::string_view> arguments;
  if (tokens.takeIf(")")) return arguments;
  do {
    const char *begin = tokens.next().text.data();
    const char *end = begin;
    // A comma ends an argument only outside parentheses: f(1, 2), ? gives the two arguments f(1,
    // 2) and ?. The views run from the first token to the last, so the text between tokens is kept
    // as it was written.
    for (int depth = 0; depth > 0 || !(tokens.next().is(",") || tokens.next().is(")"));) {
      if (tokens.atEnd()) tokens.fail("\")\"");
      const Token token = tokens.take();
      if (token.is("(")) ++depth;
      if (token.is(")")) --depth;
      end = token.text.data() + token.text.size();
    }
    arguments.emplace_back(begin, end);
  } while (tokens.takeIf(","));
  tokens.expect(")");
  return arguments;
}

// NULL matches no branch and prints nothing, just as a text of length 0 does.
void printValue(std::ostream &out, const Value &value) {
  if (const auto *number = std::get_if<int64_t>(&value)) {
    out << *number;
  } else if (const auto *real = std::get_if<double>(&value)) {
    char text[32];
    // The exclamation mark makes SQLite write a decimal point, so the real number 2 prints as 2.0
    // and differs from the integer.
    out << sqlite3_snprintf(sizeof text, text, "%!.15g", *real);
  } else if (const auto *text = std::get_if<std::string>(&value)) {
    out << *text;
  } else if (const auto *bytes = std::get_if<Blob>(&value)) {
    out << "x'";
    // The upper half of a byte comes first: 175 gives 10 and 15, hence AF. An unsigned byte keeps
    // both indexes within 0 to 15.
    for (unsigned char byte : *bytes) out << "0123456789ABCDEF"[byte >> 4] << "0123456789ABCDEF"[byte & 15];
    out << '\'';
  }
}

// pmml(model): NULL stays NULL.
Value pmml(const Value &model, size_t longestText) {
  if (std::holds_alternative<std::monostate>(model)) return {};
  std::string_view bytes = "";
  if (const auto *blob = std::get_if<Blob>(&model))
    bytes = {reinterpret_cast<const char *>(blob->data()), blob->size()};
  if (const auto *text = std::get_if<std::string>(&model)) bytes = *text;
  return readablePMML(bytes, longestText);
}

}  // namespace

Session::Session(const std::string &databaseFile, const std::filesystem::path &extender,
                 std::ostream &results, std::ostream &messages)
    : ivDatabase(databaseFile, true),
      ivResults(results),
      ivMessages(messages),
      ivRoutines(readRoutines(extender / "routines.txt")),
      ivCaller(ivDatabase, extender, [this](const std::string &sqlState, const std::string &text) {
        report(sqlState, text);
        nameErrorLog();
      }) {
  ivDatabase.defineFunction("pmml", 1, [this](std::span<const Value> inputs) {
    // The limit -1 changes nothing and only asks for the present one, anew with each call.
    return pmml(inputs[0], static_cast<size_t>(sqlite3_limit(ivDatabase.handle(), SQLITE_LIMIT_LENGTH, -1)));
  });
  ivDatabase.defineFunction("qrv_record", -1, recordText);
  for (const Routine &routine : ivRoutines) {
    if (routine.kind == Routine::TableFunction)
      ivDatabase.defineTableFunction(tableFunctionOf(routine, ivCaller));
    if (routine.kind != Routine::Method) continue;
    // The function keeps a reference to its routine, so ivRoutines must not grow or be replaced
    // while the database can call it. call returns results without inputs, so for a method whose
    // arguments are all inputs the first value is its result.
    ivDatabase.defineFunction(
        routine.name, static_cast<int>(routine.inputCount()),
        [this, &routine](std::span<const Value> inputs) { return ivCaller.call(routine, inputs).front(); });
  }
}

bool Session::run(std::istream &text, const Manner &manner) {
  bool succeeded = true;
  Script script(text, manner.prompts ? &ivResults : nullptr);
  ivPlace.script = manner.scriptName;
  while (true) {
    try {
      // Set before the statement is read, so that a failure in reading has a line too.
      ivPlace.line = script.nextLine();
      const auto statement = script.next();
      if (!statement) break;
      execute(*statement);
    } catch (...) {
      reportException();
      ivTransaction.forgetWhatHasEnded();
      succeeded = false;
      // Going on after a read error cannot loop forever: next returns nothing once the stream is
      // bad.
      if (!manner.keepGoing) break;
    }
    ivResults.flush();
  }
  return succeeded;
}

void Session::end() {
  if (!ivTransaction.hasChanges()) return;
  // The message points to the statement that began the transaction, not to the end of the script.
  ivPlace = ivTransactionPlace;
  report("01000", "The last transaction was not committed: its changes are undone.");
}

void Session::execute(std::string_view statement) {
  TokenReader tokens(statement);
  if (tokens.atEnd() || tokens.next().is(";")) return;
  ivPlace.line += std::count(statement.data(), tokens.next().text.data(), '\n');
  if (!ivTransaction.isOpen()) ivTransactionPlace = ivPlace;  // this statement may begin one
  if (tokens.takeIf("CALL")) {
    call(tokens);
  } else {
    ivDatabase.run(statement, [this](std::span<const Value> row) { print(row); });
    // Reached only if the statement has succeeded, as run throws otherwise.
    ivTransaction.follow(tokens);
  }
}

void Session::call(TokenReader &tokens) {
  const std::string name = tokens.word("a procedure's name");
  tokens.expect("(");
  const std::vector<std::string_view> arguments = readArguments(tokens);
  tokens.takeIf(";");
  if (!tokens.atEnd()) tokens.fail("the end");
  // Name and arguments are settled before beginCall, so a mistake in them leaves ivTransaction out
  // of it.
  const Routine &routine = procedureNamed(name);
  const std::vector<Value> inputs = inputsOf(routine, arguments);

  std::vector<Value> results;
  ivTransaction.beginCall();
  try {
    results = ivCaller.call(routine, inputs);
    ivTransaction.endCall(true);
  } catch (...) {
    // A second failure, in ending the call, is reported at once and swallowed here, so that the
    // throw below still passes on the first one. This also runs when endCall(true) itself throws.
    try {
      ivTransaction.endCall(false);
    } catch (...) {
      reportException();
    }
    throw;
  }
  if (!results.empty()) print(results);
}

const Routine &Session::procedureNamed(const std::string &name) const {
  for (const Routine &routine : ivRoutines) {
    if (routine.kind == Routine::Procedure && Token{Token::Word, name}.is(routine.name)) return routine;
  }
  throw DatabaseError("42884", "There is no procedure " + name + ".");
}

// Checks the arguments of a call against the declaration and evaluates those that go in.
std::vector<Value> Session::inputsOf(const Routine &routine, std::span<const std::string_view> arguments) {
  if (arguments.size() != routine.parameters.size()) {
    throw DatabaseError("42884", routine.name + " takes " + std::to_string(routine.parameters.size()) +
                                     " arguments instead of " + std::to_string(arguments.size()) + ".");
  }
  std::string select;
  for (size_t i = 0; i < arguments.size(); ++i) {
    const Parameter &parameter = routine.parameters[i];
    // Refuses both mistakes: a value where a result belongs, and a ? where a value is needed.
    if (parameter.isResult != (arguments[i] == "?")) {
      throw DatabaseError("42886",
                          "The argument \"" + parameter.name + "\" of " + routine.name +
                              (parameter.isResult ? " is a result: write ?." : " needs a value, not ?."));
    }
    // The database evaluates all inputs in one query: the arguments 1 + 1, ?, 'a' become SELECT (1
    // + 1), ('a'). If there are only results, no query runs.
    if (!parameter.isResult)
      select.append(select.empty() ? "SELECT (" : ", (").append(arguments[i]).append(")");
  }
  std::vector<Value> inputs;
  if (!select.empty()) {
    ivDatabase.run(select, [&](std::span<const Value> row) { inputs.assign(row.begin(), row.end()); });
    if (inputs.size() != routine.inputCount())
      throw DatabaseError("42601", "The arguments of " + routine.name + " are no list of values.");
  }
  return inputs;
}

void Session::print(std::span<const Value> row) {
  for (size_t i = 0; i < row.size(); ++i) {
    if (i > 0) ivResults << '|';
    printValue(ivResults, row[i]);
  }
  ivResults << '\n';
}

void Session::reportException() {
  // currentFailure takes no argument and works on the exception being handled, so this must be
  // called from a catch block.
  const auto [sqlState, text] = currentFailure();
  report(sqlState, text);
  if (sqlState.starts_with(extendersErrors)) nameErrorLog();
}

void Session::report(std::string_view sqlState, std::string_view text) {
  ivResults.flush();  // so that both streams read in order at a terminal
  if (!ivPlace.script.empty()) ivMessages << ivPlace.script << ':' << ivPlace.line << ": ";
  ivMessages << "SQLSTATE " << sqlState << ": " << text << std::endl;
}

// A routine can answer with 70 bytes only, and only with the last of its messages.
void Session::nameErrorLog() {
  // The log is named once in a session. The flag is set only after the line is written, so a log
  // that does not exist yet is looked for again at the next occasion.
  if (ivHasNamedErrorLog) return;
  try {
    const std::filesystem::path log = errorLog();
    if (std::error_code ignored; !is_regular_file(log, ignored)) return;
    ivMessages << "More in the error log: " << log.native() << std::endl;
    // Running out of memory is caught below because this is called while another failure is being
    // handled, and an exception from here would leave run.
    ivHasNamedErrorLog = true;
  } catch (const std::bad_alloc &) {  // it is named another time
  }
}

}  // namespace hrx
