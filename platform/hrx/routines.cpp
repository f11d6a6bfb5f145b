/*
 * Turns the text of a declaration file into Routine objects by recursive descent. The whole file
 * is read into one string, and a single TokenReader moves through it: each helper takes the tokens
 * of its part and leaves the reader at what follows. Nothing separates two declarations, so the
 * next one begins where the last one stopped. Inputs and results share one list of parameters in
 * the order of their declaration, and only isResult tells them apart.
 */
#include "routines.h"

#include <algorithm>
#include <charconv>
#include <fstream>

#include "tokenReader.h"

namespace hrx {
namespace {

ParameterType typeNamed(const Token &name) {
  constexpr std::pair<std::string_view, ParameterType> types[] = {
      {"VARCHAR", ParameterType::Varchar},   {"CLOB", ParameterType::Clob},
      {"CALLID", ParameterType::CallId},     {"INTEGER", ParameterType::Integer},
      {"SMALLINT", ParameterType::SmallInt}, {"DOUBLE", ParameterType::Double}};
  for (const auto &[text, type] : types) {
    if (name.is(text)) return type;
  }
  // Reached only when no name in the table fits, so a type that begins with DM_ travels as a CLOB.
  if (name.text.starts_with("DM_")) return ParameterType::Clob;
  throw DatabaseError("42704", "unknown type \"" + std::string(name.text) + "\"");
}

// [TYPE[(room)]]
void readType(TokenReader &declaration, Parameter &parameter) {
  // Without a type the parameter keeps its defaults, VARCHAR with room 0.
  if (declaration.next().kind != Token::Word) return;
  parameter.type = typeNamed(declaration.take());
  if (declaration.takeIf("(")) {
    std::string_view room = declaration.take().text;
    // An error is a text that does not begin with a digit, or a number above 4294967295.
    if (std::from_chars(room.data(), room.data() + room.size(), parameter.room).ec != std::errc()) {
      throw DatabaseError("42601", "expected a length instead of \"" + std::string(room) + "\"");
    }
    declaration.expect(")");
  }
}

Routine::Kind readKind(TokenReader &declaration) {
  if (declaration.takeIf("method")) return Routine::Method;
  if (declaration.takeIf("table")) return Routine::TableFunction;
  declaration.expect("procedure");
  return Routine::Procedure;
}

Routine readRoutine(TokenReader &declaration) {
  Routine routine;
  routine.kind = readKind(declaration);
  routine.name = declaration.word("a routine's name");
  declaration.expect("(");
  do {
    Parameter &parameter = routine.parameters.emplace_back();
    // The marks are looked for in this order, so OUT has to stand before ROW.
    parameter.isResult = declaration.takeIf("OUT");
    parameter.changesWithRow = declaration.takeIf("ROW");
    parameter.name = declaration.word("an argument's name");
    readType(declaration, parameter);
  } while (declaration.takeIf(","));
  declaration.expect(")");
  if (routine.kind == Routine::Method) {
    declaration.expect("returns");
    // A method's result joins the list behind the arguments: two inputs and a result make three
    // parameters, of which inputCount counts two.
    Parameter &result = routine.parameters.emplace_back(Parameter{.name = "result", .isResult = true});
    readType(declaration, result);
  }
  return routine;
}

}  // namespace

size_t Routine::inputCount() const {
  return std::ranges::count(parameters, false, &Parameter::isResult);
}

std::vector<Routine> readRoutines(const std::filesystem::path &file) {
  std::ifstream stream(file);
  const std::string declarations(std::istreambuf_iterator<char>(stream), {});
  // The iterators read from the buffer and leave the stream's state alone, so the end of the file
  // does not count as a failure here, while a file that could not be opened does.
  if (!stream) throw DatabaseError("39000", "Cannot read " + file.string() + ".");
  std::vector<Routine> routines;
  for (TokenReader reader(declarations); !reader.atEnd();) routines.push_back(readRoutine(reader));
  return routines;
}

}  // namespace hrx
