#include "QRVDResultFile.h"

#include <fcntl.h>
#include <unistd.h>

#include "QRVDMessages.h"

void qrvOpenResultFile(std::fstream &file, const QRVString &fileName, QRVDOldContent oldContent) {
  // A stream cannot be told the permissions of a new file.
  if (const int made = ::open(fileName.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0664); made >= 0)
    ::close(made);
  file.imbue(std::locale::classic());
  const std::ios::openmode mode = std::ios::in | std::ios::out;
  file.open(fileName.c_str(), oldContent == QRVDOldContent::DROP ? mode | std::ios::trunc : mode);
}

short qrvWriteXMLFile(const QRVString &fileName, int precision,
                      const std::function<short(QRVUXMLostream &)> &write) {
  std::fstream file;
  qrvOpenResultFile(file, fileName);
  file.precision(precision);
  QRVUXMLostream out(file);
  const short rc = write(out);
  out.flushPendingStuff();
  file.close();
  return file ? rc : short{QRV_ERROR};
}
