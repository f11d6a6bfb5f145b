// Writes records into flat files, and the description with which QRVFlatFileDataCursor reads them again. A record
// is a line of fixed length, in which each field takes its width. When a file is full, NAME.1, NAME.2 ... follow.
//
// The parameter file has two sections. The first lists name, files and fields without keywords, below a line with
// the byte at which the second begins; that one is the description, from "datatype" on.
#pragma once

#include <iosfwd>

#include "QRVBuffer.h"
#include "QRVOutputCursor.h"
#include "QRVUFile.h"

class QRV_EXPORT QRVFlatFileOutputCursor : public QRVOutputCursor {
public:
  // The close writes the parameter file, if there is a name for it.
  QRVFlatFileOutputCursor(const QRVString &name, std::string dataFile, std::string outParFile = {})
      : QRVOutputCursor(name, std::move(outParFile)), ivDataFileNames{std::move(dataFile)} {}
  // Without a dataFile, the next line of the text names it; rc is -2 when there is none.
  QRVFlatFileOutputCursor(short &rc, const char *outParFile, QRVBuffer &in, const QRVString &name,
                          const char *dataFile);

  // ---- Before the open ------------------------------------------------------------------------------------
  short initRecord(std::vector<QRVField *> fields) override;  // each needs a width by the open
  void setNUMERIC_C() { ivHasCLocale = true; }  // '.' is the decimal point, not that of the thread's locale
  void setSingleTaskOnly() {}                   // nothing to do: there are never several tasks
  void setMaxFileSize(long bytes) { ivMaxFileSize = bytes; }

  // ---- What was written -----------------------------------------------------------------------------------
  const std::string &getFirstDataFileName() const { return ivDataFileNames.front(); }
  long getNbOfRecordsWritten() const { return ivNbRecords; }
  static std::string makeFileName(const std::string &base, long number);  // the first file has the number 0
  short writeOutParFile() const;
  // Writes the description. An embedded one is for records that the caller puts right behind it: its file offset
  // is the number of lines before them less lineBase, which the reader adds again.
  short writeOutParFile2(std::iostream &out, bool embedded, long maxRecords, long lineBase,
                         bool noNameMapping) const;

private:
  struct Column {
    const QRVField *field;
    long offset = 0, width = 0;  // in the record, as they were at the open
  };

  short open2(long expectedRecords) override;
  short putRecord2() override;  // 1: a number does not fit, and its place is blank
  short close2() override;
  short openFile();
  short closeFile();
  short fail(msg::Number message, const std::string &fileName);
  void writeListing(std::ostream &out) const;

  std::vector<Column> ivColumns;
  std::string ivRecord;  // with its line end
  bool ivHasCLocale = false, ivOverflowWasTold = false;
  long ivNbRecords = 0;

  std::vector<std::string> ivDataFileNames;  // the last is being written
  long ivMaxFileSize = 2'048'000'000, ivBytesInFile = 0;
  std::vector<char> ivStreamBuffer;  // outlives the file
  QRVUFilePtr ivFile;
};
