// Rows of one size at numbered places, as many as the disk holds. One page of them is in memory; the others lie in
// a temporary file, each at the offset that its number tells. A page is written only when it was changed and
// another one is wanted: rows that fit into one page never reach the file.
#pragma once

#include <cstddef>
#include <memory>

#include "QRVUTempFile.h"

class QRV_EXPORT QRVRowStore {
public:
  // The file will lie in the directory, or with an empty one in the system's, and its name begins with the prefix.
  QRVRowStore(size_t rowSize, std::string directory, const char *prefix)
      : ivRowSize(rowSize), ivDirectory(std::move(directory)), ivPrefix(prefix) {}

  // Comes first. False when the system refuses the memory, which raises nothing: the caller may ask for less.
  bool allocatePage(long nbRows);
  bool createFile();  // at once, and not when the first page has to go

  // The bytes of a row, until the next call; those of a row that was never written mean nothing. Null after a
  // failure, which errno and QRVUError tell of.
  const std::byte *read(long row) { return isInPage(row) || turnTo(row) ? inPage(row) : nullptr; }
  std::byte *write(long row) {
    if (!isInPage(row) && !turnTo(row)) return nullptr;
    ivIsChanged = true;
    return inPage(row);
  }

  enum Failure { CREATING, SEEKING, READING, WRITING };
  Failure getFailure() const { return ivFailure; }  // the last one
  const std::string &getPath() const { return ivFile.path(); }

private:
  struct Unmap {
    size_t size;
    void operator()(std::byte *page) const;
  };

  bool isInPage(long row) const { return row >= ivFirstRow && row < ivEndRow; }
  std::byte *inPage(long row) const { return ivPage.get() + (row - ivFirstRow) * ivRowSize; }
  bool turnTo(long row);
  bool writePage();
  bool readPage();
  bool seekPage();

  size_t ivRowSize;
  std::unique_ptr<std::byte, Unmap> ivPage;
  long ivRowsPerPage = 0;
  long ivFirstRow = 0, ivEndRow = 0;  // in the page; none after a read that failed
  bool ivIsChanged = false;

  std::string ivDirectory;
  const char *ivPrefix;
  QRVUTempFile ivFile;
  long ivRowsInFile = 0;
  Failure ivFailure = CREATING;
};
