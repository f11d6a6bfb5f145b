// The files that results and models are written to.
#pragma once

#include <csignal>
#include <fstream>
#include <functional>

#include "QRVString.h"
#include "QRVUXMLostream.h"

constexpr int cvQRVShortPrecision = 6, cvQRVFullPrecision = 16;  // significant digits of reals

// Holds back the signal that ends a process when it writes into a pipe whose reader has left: as long as one lives, the
// stream fails instead.
class QRVDBrokenPipe {
public:
  QRVDBrokenPipe();
  ~QRVDBrokenPipe();
  QRVDBrokenPipe(const QRVDBrokenPipe &) = delete;

private:
  sigset_t ivSignal, ivCallersMask;
};

// Opens the file to read and write it, with numbers in the "C" form. A new one is not writable for all. The
// state of the stream tells a failure. With DROP a pipe is only written, and waits for its reader.
enum class QRVDOldContent : bool { DROP, KEEP };
void qrvOpenResultFile(std::fstream &file, const QRVString &fileName,
                       QRVDOldContent oldContent = QRVDOldContent::DROP);

// Lets the function write a new file, which takes the place of the old one when it is complete: until then,
// and after any failure, that stays as it was. What cannot change its place, such as a mount point or a file in
// somebody else's folder, is overwritten with the new file; only pipes and devices are written to directly.
// Returns the function's status, or -2 without a message when the file fails.
short qrvReplaceFile(const QRVString &fileName, const std::function<short(std::fstream &)> &write);
// The same for an XML document.
short qrvWriteXMLFile(const QRVString &fileName, int precision,
                      const std::function<short(QRVUXMLostream &)> &write);
