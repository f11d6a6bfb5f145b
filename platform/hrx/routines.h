// The routines that users can call, as the file routines.txt declares them.
#pragma once

#include <cstdint>
#include <filesystem>
#include <string>
#include <vector>

namespace hrx {

enum class ParameterType { Varchar, Clob, CallId, Integer, SmallInt, Double };

struct Parameter {
  std::string name;
  ParameterType type = ParameterType::Varchar;
  bool isResult = false;
  bool changesWithRow = false;  // an input of a table function; a new value does not open the function anew
  uint32_t room = 0;            // of a text result in bytes; 0 = the caller chooses
};

struct Routine {
  enum Kind { Procedure, Method, TableFunction };
  Kind kind;
  std::string name;
  std::vector<Parameter> parameters;  // the last one is a method's result

  size_t inputCount() const;
};

// Reads a file of declarations, whose form the head of routines.txt explains. Throws DatabaseError.
std::vector<Routine> readRoutines(const std::filesystem::path &file);

}  // namespace hrx
