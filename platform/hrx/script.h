// The statements of a script, one after the other. No more is read than a statement needs, so that a user who
// types them gets each answer at once.
#pragma once

#include <algorithm>
#include <istream>
#include <optional>
#include <ostream>
#include <string>
#include <string_view>

#include "dialect.h"

namespace hrx {

class Script {
public:
  // Whoever types the text is asked for each line through the prompts.
  explicit Script(std::istream &text, std::ostream *prompts = nullptr) : ivText(text), ivPrompts(prompts) {}

  // The next statement, or nothing at the end. The last one may lack its semicolon.
  std::optional<std::string> next() {
    StatementSearch search;
    size_t length = search.lengthIn(ivRead);
    for (std::string line; length == 0 && readLine(line);) {
      ivRead += line + '\n';
      if (line.find(';') != line.npos) length = search.lengthIn(ivRead);
    }
    if (length == 0) length = ivRead.size();
    if (length == 0) return std::nullopt;
    std::string statement = ivRead.substr(0, length);
    ivRead.erase(0, length);
    ivFirstLine = ivNextLine;
    ivNextLine += std::ranges::count(statement, '\n');
    return statement;
  }

  // Where the text of that statement begins, with the comments before it. Lines count from 1.
  long firstLine() const { return ivFirstLine; }

private:
  bool readLine(std::string &line) {
    if (ivPrompts && ivText) {
      const bool goesOn = ivRead.find_first_not_of(" \t\r\n") != std::string::npos;
      *ivPrompts << (goesOn ? "...> " : "hrx> ") << std::flush;
    }
    return static_cast<bool>(std::getline(ivText, line));
  }

  std::istream &ivText;
  std::ostream *ivPrompts;
  std::string ivRead;  // but not yet given
  long ivFirstLine = 1, ivNextLine = 1;
};

}  // namespace hrx
