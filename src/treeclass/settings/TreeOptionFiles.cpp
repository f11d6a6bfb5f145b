/*
 * Finds the name of an option file on a command line, and opens, reads and copies text files. Both
 * ways of opening set the classic locale first, and a failure is raised with a number that tells
 * the place.
 */
#include "TreeOptionFiles.h"

#include <fcntl.h>
#include <unistd.h>

#include "QRVMessages.h"
#include "QRVMsg.h"

namespace {

short cannotOpen(const JString &name, int place) {
  return QRVMsg::exception(QRV_ERROR, QRV_KERNEL, msg::treeRunFileNotOpened, {name, place});
}

}  // namespace

JString getParameterFileName(int argc, const char *const *argv) {
  // The loop stops before the last argument, so a -par without a name behind it counts as none.
  for (int i = 1; i + 1 < argc; ++i)
    if (std::string_view(argv[i]) == "-par") return argv[i + 1];
  return {};
}

int readOptionsFile(const JString &fileName, JString &options) {
  options = {};
  std::ifstream file;
  if (openInFile(fileName, file) < 0) {
    // openInFile has raised place 1 already; this adds the place of its caller.
    cannotOpen(fileName, 4);
    return -1;
  }
  int words = 0;
  for (std::string word; file >> word; ++words) options += (words > 0 ? " " : "") + word;
  return words;
}

short openInFile(const JString &name, std::ifstream &stream) {
  stream.imbue(std::locale::classic());
  stream.open(name.c_str());
  return stream.good() ? short{0} : cannotOpen(name, 1);
}

short openOutFile(const JString &name, std::ofstream &stream) {
  // A stream would make a file that everybody may write, as far as the process's mask allows it.
  if (const int file = ::open(name.c_str(), O_WRONLY | O_CREAT | O_CLOEXEC, 0664); file >= 0) ::close(file);
  stream.imbue(std::locale::classic());
  // Nine significant digits are enough to read any float of single precision back unchanged.
  stream.precision(9);
  stream.open(name.c_str());
  return stream.good() ? short{0} : cannotOpen(name, 2);
}

bool getNextLine(std::istream &stream, char *buffer, int size) {
  // A line of at most size - 1 characters fits. A longer one fails the stream and ends the loop
  // just as the end of the file does. A line of blanks does not count as empty.
  while (stream.getline(buffer, size))
    if (*buffer) return true;
  return false;
}

short ConcatFiles(std::ostream &out, const JString &name) {
  std::ifstream file;
  if (openInFile(name, file) < 0) return cannotOpen(name, 3);
  char line[2000];
  while (file.getline(line, sizeof line)) out << line << std::endl;
  // Reaching the end or a line that is too long ends the copy with 0; bad() singles out errors of
  // reading.
  return file.bad() ? QRVMsg::exception(QRV_ERROR, QRV_KERNEL, msg::treeRunFileNotRead, {name, 2}) : short{0};
}
