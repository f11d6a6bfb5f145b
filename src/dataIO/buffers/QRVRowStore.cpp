/*
 * Moves rows between one page of mapped memory and a temporary file. A request outside the page
 * goes to turnTo, which writes the page if it was changed, moves the bounds and reads the wanted
 * page if the file reaches that far. Each transfer takes its position from ivFirstRow, so the
 * bounds must still be the old ones while writing and already the new ones while reading.
 */
#include "QRVRowStore.h"

#include <sys/mman.h>

#include <algorithm>
#include <cerrno>
#include <cstring>

#include "QRVMessages.h"
#include "QRVSeverity.h"
#include "QRVUError.h"

void QRVRowStore::Unmap::operator()(std::byte *page) const {
  munmap(page, size);
}

// The page comes straight from the system: a refusal does not run the new-handler, which would end the call, and
// rows that are never written cost no memory.
bool QRVRowStore::allocatePage(long nbRows) {
  size_t size = 0;
  // mmap refuses a length of 0, so a row of no bytes is counted as one byte.
  if (nbRows < 1 || __builtin_mul_overflow(nbRows, std::max<size_t>(ivRowSize, 1), &size)) return false;
  void *page = mmap(nullptr, size, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
  if (page == MAP_FAILED) return false;
  ivPage = {static_cast<std::byte *>(page), Unmap{size}};
  ivRowsPerPage = ivEndRow = nbRows;
  return true;
}

bool QRVRowStore::createFile() {
  ivFailure = CREATING;
  ivFile = QRVUTempFile(ivDirectory, ivPrefix);
  if (ivFile)
    std::setvbuf(ivFile.stream(), nullptr, _IONBF, 0);  // so that a full disk shows at the write
  else
    QRVUError::error(QRV_ERROR, msg::fileNotOpened,
                     {ivFile.path(), QRVString::fromInt(errno), std::strerror(errno)});
  return static_cast<bool>(ivFile);
}

bool QRVRowStore::turnTo(long row) {
  // After a failed write the page and its changed mark stay, so the next turn tries again.
  if (ivIsChanged && ivRowSize > 0 && !writePage()) return false;
  ivIsChanged = false;
  // With 100 rows per page, row 250 leads to first row 200. The page counts as empty until the
  // read has succeeded; only then does its end become 300.
  ivFirstRow = ivEndRow = row - row % ivRowsPerPage;
  if (ivFirstRow < ivRowsInFile && !readPage()) return false;
  ivEndRow += ivRowsPerPage;
  return true;
}

bool QRVRowStore::writePage() {
  if ((!ivFile && !createFile()) || !seekPage()) return false;
  ivFailure = WRITING;
  if (QRVUFile::fwriteFixRecN(ivPage.get(), ivRowSize * ivRowsPerPage, 1, ivFile.stream()) != 1) return false;
  // Rewriting an earlier page must not lower the count.
  ivRowsInFile = std::max(ivRowsInFile, ivEndRow);
  return true;
}

bool QRVRowStore::readPage() {
  if (!seekPage()) return false;
  ivFailure = READING;
  return QRVUFile::freadFixRecN(ivPage.get(), ivRowSize * ivRowsPerPage, 1, ivFile.stream()) == 1;
}

bool QRVRowStore::seekPage() {
  ivFailure = SEEKING;
  if (QRVUFile::fseekFixRec(ivFile.stream(), ivRowSize, ivFirstRow, SEEK_SET) == 0) return true;
  QRVUError::error(QRV_ERROR, msg::fileNotRewound, {QRVString::fromInt(errno), std::strerror(errno)});
  return false;
}
