// What a database answers, as text: one line a row, "|" between the columns.
#pragma once

#include <sstream>
#include <string>
#include <utility>

#include "database.h"

// For std::visit: a std::monostate prints nothing, and a blob shows only its size, so binary data
// never gets into an expected text.
struct PrintValue {
  std::ostream &out;
  void operator()(std::monostate) const {}
  void operator()(const hrx::Blob &bytes) const { out << bytes.size() << " bytes"; }
  void operator()(const auto &value) const { out << value; }
};

inline std::string answerOf(hrx::Database &database, std::string_view statement) {
  std::ostringstream text;
  const char *lineEnd = "";
  database.run(statement, [&](std::span<const hrx::Value> row) {
    // The first row gets nothing in front and later rows a line end, so the text ends without one.
    const char *separator = std::exchange(lineEnd, "\n");
    for (const hrx::Value &value : row) {
      text << separator;
      std::visit(PrintValue{text}, value);
      separator = "|";
    }
  });
  return text.str();
}
