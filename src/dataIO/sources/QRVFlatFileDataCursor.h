// Reads the records of one or more flat files, one file after the other. Its description:
//
//   file-offset 1          lines to skip at the start of each file; may be left out
//   max-nb-records 100     likewise
//   datafiles 2
//   /data/january
//   /data/february
//   reclen ...             as QRVFilePipeDataCursor.h tells
//
// The description names files of the server's machine: it must never come from SQL.
//
// A named pipe can be read only once. The first open copies it into a temporary file, unless the caller has
// said that it needs no second pass.
#pragma once

#include "QRVFilePipeDataCursor.h"
#include "QRVUTempFile.h"

class QRV_EXPORT QRVFlatFileDataCursor : public QRVFilePipeDataCursor {
public:
  // dataFile, when given, takes the place of each file in the description, and offsetAdd is added to its file
  // offset: so a file can hold its own description. A negative rc has been raised.
  QRVFlatFileDataCursor(short &rc, QRVBuffer &in, const QRVString &name, QRV_CursorType type,
                        const char *dataFile = nullptr, long offsetAdd = 0, const char *tempDir = nullptr);

  void needMultiplePasses(bool areNeeded) override { ivHasMultiplePasses = areNeeded; }

private:
  short readParameters(QRVBuffer &in, const char *dataFile, long offsetAdd);
  short open2() override;
  short rewind2() override;
  void close2() override;
  short openFile(std::string &name);
  short copyPipe(std::string &name);
  short skipOffset(Input &input);
  short restart(Input &input);
  short measure();

  std::vector<std::string> ivFileNames;
  long ivFileOffset = 0;
  bool ivHasMultiplePasses = true;
  std::string ivTempDir;                 // empty: the system's
  std::vector<QRVUTempFile> ivCopies;    // of named pipes
  std::vector<QRVUFilePtr> ivOpenFiles;  // of the inputs
};
