// The statements of a script, one after the other. No more is read than a statement needs, so that a user who
// types them gets each answer at once.
#pragma once

#include <poll.h>
#include <termios.h>
#include <unistd.h>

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
  // Whoever types the text, as the standard input, is asked for each line through the prompts.
  explicit Script(std::istream &text, std::ostream *prompts = nullptr) : ivText(text), ivPrompts(prompts) {}

  // The next statement, or nothing at the end. The last one may lack its semicolon. Throws DatabaseError for a
  // typed line that is cut.
  std::optional<std::string> next() {
    StatementSearch search;
    size_t length = search.lengthIn(rest());
    for (std::string line; length == 0 && readLine(line);) {
      ivRead.erase(0, ivGiven).append(line).append("\n");
      ivGiven = 0;
      length = search.lengthIn(ivRead);
    }
    if (length == 0) length = rest().size();
    if (length == 0) return std::nullopt;
    std::string statement(rest().substr(0, length));
    ivGiven += length;
    ivFirstLine = ivNextLine;
    ivNextLine += std::ranges::count(statement, '\n');
    return statement;
  }

  // Where the text of that statement begins, with the comments before it. Lines count from 1.
  long firstLine() const { return ivFirstLine; }

private:
  std::string_view rest() const { return std::string_view(ivRead).substr(ivGiven); }

  bool readLine(std::string &line) {
    if (ivPrompts && ivText) {
      const bool goesOn = rest().find_first_not_of(" \t\r\n") != std::string::npos;
      *ivPrompts << (goesOn ? "...> " : "hrx> ") << std::flush;
    }
    if (!std::getline(ivText, line)) return false;
    if (ivPrompts && line.size() >= cutLine && editsLines()) refuseCutLine();
    return true;
  }

  // A terminal that lets its user edit a line hands over so many bytes of it, and drops the others without a sign.
  static constexpr size_t cutLine = 4095;
  static bool editsLines() {
    termios terminal{};
    return tcgetattr(STDIN_FILENO, &terminal) == 0 && (terminal.c_lflag & ICANON) != 0;
  }

  // The lines that were pasted behind a cut one would mean something else without it: they are dropped too.
  [[noreturn]] void refuseCutLine() {
    constexpr int pause = 200;  // milliseconds without a line, which tell the end of what was pasted
    pollfd keyboard{.fd = STDIN_FILENO, .events = POLLIN, .revents = 0};
    for (std::string line; poll(&keyboard, 1, pause) > 0 && std::getline(ivText, line);) {
    }
    tcflush(STDIN_FILENO, TCIFLUSH);
    ivRead.clear();
    ivGiven = 0;
    throw DatabaseError(
        "54000",
        "The terminal has cut this line at " + std::to_string(cutLine) +
            " bytes. Its statement has not run, nor has what was pasted behind it: break the line, or put it "
            "into a script.");
  }

  std::istream &ivText;
  std::ostream *ivPrompts;
  std::string ivRead;
  size_t ivGiven = 0;  // how much of that
  long ivFirstLine = 1, ivNextLine = 1;
};

}  // namespace hrx
