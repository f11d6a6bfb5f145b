// hrx DATABASE [SCRIPT.sql ...] [--keep-going]
//
// The server process in small: runs the statements of the scripts, or of the standard input, on an SQLite
// file. Exit status 1 tells that a statement failed; without --keep-going it was the last one that ran. At a
// terminal it prompts, and goes on.
#include <unistd.h>

#include <fstream>
#include <iostream>

#include "session.h"

namespace {

constexpr char usage[] = "usage: hrx DATABASE [SCRIPT.sql ...] [--keep-going]";
constexpr char help[] = R"(
Runs the SQL of the scripts, or of the standard input, on an SQLite file, which is created if need be.
CALL runs a stored procedure; routines.txt, beside this program, lists the procedures and methods.

  --keep-going   an error does not end a script
)";

int fail(std::string_view text) {
  std::cerr << "hrx: " << text << '\n';
  return 1;
}

// Opens a script and touches its first byte: a folder opens like a file and fails only then.
bool open(std::ifstream &script, const std::string &name) {
  script.open(name);
  script.peek();
  const bool isReadable = script.is_open() && !script.bad();
  script.clear();
  return isReadable;
}

}  // namespace

int main(int argc, char **argv) {
  std::vector<std::string> files;
  bool keepGoing = false;
  for (const std::string argument : std::span(argv, argc).subspan(1)) {
    if (argument == "--keep-going") {
      keepGoing = true;
    } else if (argument == "--help") {
      std::cout << usage << '\n' << help;
      return 0;
    } else if (argument.starts_with("-")) {
      return fail(usage);
    } else {
      files.push_back(argument);
    }
  }
  if (files.empty()) return fail(usage);

  // All scripts are there before the first one changes anything.
  std::vector<std::ifstream> scripts(files.size() - 1);
  for (size_t i = 0; i < scripts.size(); ++i) {
    if (!open(scripts[i], files[i + 1])) return fail("cannot read " + files[i + 1]);
  }

  std::ios::sync_with_stdio(false);
  bool succeeded = true;
  try {
    const std::filesystem::path program = std::filesystem::read_symlink("/proc/self/exe");
    hrx::Session session(files[0], program.parent_path(), std::cout, std::cerr);
    if (scripts.empty()) {
      const bool isTyped = isatty(STDIN_FILENO);
      succeeded = session.run(std::cin, {.keepGoing = keepGoing || isTyped, .prompts = isTyped});
      if (isTyped) std::cout << '\n';
    }
    for (size_t i = 0; i < scripts.size() && (succeeded || keepGoing); ++i) {
      if (!session.run(scripts[i], {.keepGoing = keepGoing, .scriptName = files[i + 1]})) succeeded = false;
    }
    session.end();
  } catch (...) {
    return fail(hrx::currentFailure().text);
  }
  if (!std::cout.flush()) return fail("cannot write the results");
  return succeeded ? 0 : 1;
}
