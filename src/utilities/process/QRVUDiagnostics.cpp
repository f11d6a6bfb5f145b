/*
 * Leaves a record when an assertion fails, and writes to the caller's stream what the process sees
 * of its surroundings. A failed assertion goes to a file first, then to the handler or to standard
 * error, and ends in an abort. The steps of the report share errno: a check prints it and sets it
 * to 0, so that the next one tells only what happened since.
 */
#include "QRVUDiagnostics.h"

#include <grp.h>
#include <pwd.h>
#include <unistd.h>

#include <array>
#include <atomic>
#include <cerrno>
#include <climits>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <fstream>
#include <iostream>

#include "QRVUTempFile.h"

// ---- Assertions -------------------------------------------------------------------------------------------

namespace {
std::atomic<QRVAssertHandler> assertHandler = nullptr;
}

QRVAssertHandler qrvSetAssertHandler(QRVAssertHandler handler) {
  return assertHandler.exchange(handler);
}

// The record is written before the handler runs, so that it stands even if the handler does not
// return. Its std::endl matters: abort runs no destructors, and text still in the buffer would be
// lost.
void qrvCatchAssertException(const char *expression, const char *file, int line) {
  std::ofstream record(QRVUFile::newTempFileName("qrvAssertion"), std::ios::app);
  record << "Assert failed: " << expression << ", file " << file << ", line " << line << std::endl;
  // One read of the atomic serves both the test and the call, so a thread that sets null in
  // between cannot make this call null.
  if (const QRVAssertHandler handler = assertHandler)
    handler(expression, file, line);
  else
    std::cerr << "QRV Assertion failed: " << expression << ", file " << file << ", line " << line
              << std::endl;
  qrvFlushAllStreams();
  std::abort();
}

void qrvFlushAllStreams() {
  // While the C++ streams are synchronized with stdio, std::cout hands its text to stdout, so
  // stdout is flushed after it.
  std::cout.flush();
  std::cerr.flush();
  std::fflush(stdout);
  std::fflush(stderr);
}

// ---- The report -------------------------------------------------------------------------------------------

namespace {

void showAccount(std::ostream &out) {
  out << "uid=" << getuid() << " euid=" << geteuid() << " gid=" << getgid() << " egid=" << getegid()
      << std::endl;
  std::array<char, 4096> texts;
  passwd entry;
  passwd *account = nullptr;
  // getpwuid_r returns its error instead of setting errno, which perror reads. An account without
  // an entry need not be an error to it, so the pointer decides.
  if (const int error = getpwuid_r(getuid(), &entry, texts.data(), texts.size(), &account); !account) {
    errno = error;
    std::perror("getpwuid() error");
    return;
  }
  out << "  pw_name  = " << account->pw_name << "\n  pw_uid   = " << account->pw_uid
      << "\n  pw_gid   = " << account->pw_gid << "\n  pw_dir   = " << account->pw_dir
      << "\n  pw_shell = " << account->pw_shell << std::endl;
}

void showGroups(std::ostream &out) {
  std::array<gid_t, 32> groups;
  // This is -1 on failure, also when the process has more than 32 groups; then the loop does not
  // run.
  const int count = getgroups(groups.size(), groups.data());
  out << "getgroups() = [ ";
  for (int i = 0; i < count; ++i) {
    out << (i > 0 ? ", " : "") << groups[i];
    std::array<char, 4096> texts;
    group entry;
    group *known = nullptr;
    getgrgid_r(groups[i], &entry, texts.data(), texts.size(), &known);
    if (known) out << '(' << known->gr_name << ')';
  }
  out << " ]" << std::endl;
}

}  // namespace

void qrvEnvChecks(std::ostream &out) {
  qrvTraceErrnoCheck("Before EnvCheck", out);
  std::array<char, HOST_NAME_MAX + 1> host;
  if (gethostname(host.data(), host.size()) == 0)
    out << "gethostname() = '" << host.data() << "'" << std::endl;
  else
    std::perror("gethostname() error");
  showAccount(out);
  showGroups(out);
  for (const char *name : {"HOME", "QRV_BIN_DIR", "PATH", "LIBPATH", "LD_LIBRARY_PATH", "LC_ALL",
                           "LC_NUMERIC", "LANG", "HRXINSTANCE", "HRXDBDFT"})
    qrvTraceShowEnvVar(name, out);
  std::array<char, PATH_MAX> directory = {};
  if (getcwd(directory.data(), directory.size()))
    out << "getcwd() = '" << directory.data() << "'" << std::endl;
  else
    std::perror("getcwd() error");
  qrvTraceShowEnvVar("TMPDIR", out);
  qrvTraceTryWrite(QRVUFile::newTempFileName(""), 10000, out);
  if (const char *binaries = std::getenv("QRV_BIN_DIR")) QRVUFile::showAllPermissions(binaries, out);
  QRVUFile::showAllPermissions(directory.data(), out);
  qrvTraceSystemCall("set", out);
}

void qrvTraceErrnoCheck(const std::string &label, std::ostream &out) {
  if (errno == 0) return;
  out << label << " errno=" << errno << ' ' << std::strerror(errno) << std::endl;
  errno = 0;
}

void qrvTraceShowEnvVar(const std::string &name, std::ostream &out) {
  if (const char *value = std::getenv(name.c_str()))
    out << name << " = '" << value << "'" << std::endl;
  else
    out << name << " = NULL" << std::endl;
}

namespace {

// Between single quotes the shell takes every character as it is, except the quote itself.
std::string asShellWord(const std::string &text) {
  std::string word = "'";
  // A quote ends the word, adds an escaped quote and begins again: it's becomes 'it'\''s'.
  for (const char character : text) word += character == '\'' ? "'\\''" : std::string(1, character);
  return word + "'";
}

}  // namespace

void qrvTraceSystemCall(const std::string &command, std::ostream &out) {
  // The object must live to the end of the function: the shell writes to its path, the stream
  // below reads from there, and the destructor removes the file.
  const QRVUTempFile output("", "");
  const std::string line = command + " > " + asShellWord(output.path()) + " 2>&1 ";
  // Flushed before the command runs, so that the line can be seen while a command hangs.
  out << "shellCmd: '" << line << "'" << std::flush;
  // This is the wait status, not the exit code: on Linux a command that exits with 1 shows rc=256.
  out << " rc=" << std::system(line.c_str()) << std::endl;
  qrvTraceErrnoCheck("system(.)", out);
  if (std::ifstream text(output.path()); text) {
    for (char character; text.get(character);) out << character;
    out << "EOF" << std::endl;
  } else {
    out << "no output read" << std::endl;
  }
}

int qrvTraceTryWrite(const std::string &path, int bytes, std::ostream &out) {
  qrvTraceErrnoCheck("tryWrite", out);
  QRVUFilePtr file(std::fopen(path.c_str(), "wb"));
  if (!file) {
    qrvTraceErrnoCheck("tryWrite:open", out);
    out << "could not open temporary file '" << path << "'" << std::endl;
    return -1;
  }
  const std::string data(bytes, 'X');
  const bool written = std::fwrite(data.data(), 1, data.size(), file.get()) == data.size();
  // A full disk may show only when fclose writes out the buffer, so both results count. release()
  // keeps the pointer from closing the file a second time.
  const bool closed = std::fclose(file.release()) == 0;
  if (written && closed) {
    out << "successfully wrote " << bytes << " bytes to temporary file '" << path << "'" << std::endl;
    std::remove(path.c_str());
    return 0;
  }
  qrvTraceErrnoCheck("tryWrite:close", out);
  out << "could not write " << bytes << " bytes to temporary file '" << path << "'" << std::endl;
  return -1;
}
