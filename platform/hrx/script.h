// The statements of a script, one after the other. No more is read than a statement needs, so that a user who
// types them gets each answer at once.
#pragma once

#include <poll.h>
#include <termios.h>
#include <unistd.h>

#include <algorithm>
#include <istream>
#include <new>
#include <optional>
#include <ostream>
#include <string>
#include <string_view>

#include "dialect.h"

namespace hrx {

class Script {
public:
  // Whoever types the text, as the standard input, is asked for each line through the prompts.
  explicit Script(std::istream &text, std::ostream *prompts = nullptr) : ivText(text), ivPrompts(prompts) {
    ivText.exceptions(std::ios::badbit);  // else an error would pass for the end of the text
    ivLine.reserve(usualLength);
    ivRead.reserve(usualLength);
  }

  // The next statement, which lasts until the next call, or nothing at the end. The last one may lack its semicolon.
  // Throws DatabaseError for a typed line that is cut and for a statement that is too long for the memory, and the
  // stream's own exception for a text that cannot be read on.
  std::optional<std::string_view> next() {
    if (ivText.bad()) return std::nullopt;
    size_t length = 0;
    try {
      length = readStatement();
    } catch (const std::bad_alloc &) {
      dropRest();
      throw DatabaseError(
          "HY001", "The statement is too long for the memory. It has not run, nor has what follows it.");
    }
    if (length == 0) return std::nullopt;
    length = std::min(rest().find_first_not_of(blank, length), rest().size());  // the next text begins there
    const std::string_view statement = rest().substr(0, length);
    ivGiven += length;
    ivNextLine += std::ranges::count(statement, '\n');
    return statement;
  }

  // Where the text of the next statement begins, with the comments before it. Lines count from 1.
  long nextLine() const { return ivNextLine; }

private:
  static constexpr const char *blank = " \t\r\n";
  static constexpr size_t usualLength = 1 << 14;  // a statement within it is read without new memory

  // Its length; 0 at the end of the text.
  size_t readStatement() {
    StatementSearch search;
    size_t length = search.lengthIn(rest());
    while (length == 0 && readLine()) {
      ivRead.erase(0, ivGiven).append(ivLine).append("\n");
      ivGiven = 0;
      if (ivLine.size() > usualLength) std::string().swap(ivLine);  // which gives its memory back
      length = search.lengthIn(ivRead);
    }
    return length == 0 ? rest().size() : length;
  }

  std::string_view rest() const { return std::string_view(ivRead).substr(ivGiven); }

  bool readLine() {
    if (ivPrompts && ivText) {
      const bool goesOn = rest().find_first_not_of(blank) != std::string::npos;
      *ivPrompts << (goesOn ? "...> " : "hrx> ") << std::flush;
    }
    if (!std::getline(ivText, ivLine)) return false;
    if (ivPrompts && ivLine.size() >= cutLine && editsLines()) refuseCutLine();
    return true;
  }

  // A terminal that lets its user edit a line hands over this many bytes of it, and drops the others without a sign.
  static constexpr size_t cutLine = 4095;
  static bool editsLines() {
    termios terminal{};
    return tcgetattr(STDIN_FILENO, &terminal) == 0 && (terminal.c_lflag & ICANON) != 0;
  }

  // What follows a lost line would mean something else without it: the rest of a script, or what was pasted.
  void dropRest() {
    constexpr int pause = 200;  // milliseconds without a line, which tell the end of what was pasted
    std::string().swap(ivLine);
    std::string().swap(ivRead);
    ivGiven = 0;
    if (!ivPrompts) return ivText.clear(std::ios::eofbit);
    ivText.clear();
    pollfd keyboard{.fd = STDIN_FILENO, .events = POLLIN, .revents = 0};
    for (std::string line; poll(&keyboard, 1, pause) > 0 && std::getline(ivText, line);) {
    }
    tcflush(STDIN_FILENO, TCIFLUSH);
  }

  [[noreturn]] void refuseCutLine() {
    dropRest();
    throw DatabaseError(
        "54000",
        "The terminal has cut this line at " + std::to_string(cutLine) +
            " bytes. Its statement has not run, nor has what was pasted behind it: break the line, or put it "
            "into a script.");
  }

  std::istream &ivText;
  std::ostream *ivPrompts;
  std::string ivLine;  // the last one
  std::string ivRead;
  size_t ivGiven = 0;  // how much of that
  long ivNextLine = 1;
};

}  // namespace hrx
