// What the cursors over flat files and over pipes share: records are text, and each field has its columns in it.
//
//   reclen 13                  records of exactly 13 bytes; recllen: lines of at most 13
//   datafields 2
//   AGE
//   num single 1 1 4           one piece: the bytes 1 to 4; the field's par form follows (QRVFieldText.h)
//   JOB
//   cat single 2 5 8 11 12     two pieces, which are joined
//
// Numbers have the decimal point of the thread's locale, or with QRV_CURSOR_C_LOCALE always '.'.
#pragma once

#include "QRVBuffer.h"
#include "QRVDataInput.h"
#include "QRVRecordReader.h"

class QRV_EXPORT QRVFlatFileFieldDescr : public QRVFieldDescr {
public:
  void addPiece(size_t offset, size_t length);
  // The text of the field; valid as long as the record, and until the next call. It ends where the record does,
  // and at a NUL.
  std::string_view readValue(std::string_view record);

private:
  struct Piece {
    size_t offset, length;
    std::string_view of(std::string_view record) const {
      return record.substr(std::min(offset, record.size()), length);
    }
  };
  std::vector<Piece> ivPieces;
  std::string ivJoined;
};

class QRV_EXPORT QRVFilePipeDataCursor : public QRVDataSourceInput {
public:
  InputType getInputType() const override { return FILE_CURSOR; }
  long getInputSize() override { return ivInputSize; }

protected:
  using QRVDataSourceInput::QRVDataSourceInput;

  struct Input {
    std::string name;  // of the file, or the command
    QRVRecordReader reader;
  };

  short readCommonParameters(QRVBuffer &in);
  short startPass();                        // with the first input, from where its reader stands
  virtual short finishPass() { return 0; }  // the last input is at its end
  short fail(msg::Number message, const QRVInserts &inserts);  // raises it; the cursor has failed
  short failWithErrno(msg::Number message, const std::string &fileName);
  // The number of records that are left in a file. Counting may read them. Nothing when the file cannot be
  // read.
  std::optional<long> countRecords(QRVRecordReader &reader) const;

  std::vector<Input> ivInputs;  // one sequence of records
  long ivInputSize = -1;

private:
  struct Column {
    QRVField *field;
    QRVFlatFileFieldDescr *descr;  // the field's
  };

  short readField(QRVBuffer &in);
  bool getNextRecord2() override;
  bool skipRecord2(long count) override;
  bool readRecord(std::string_view &record, bool isSkipped);
  std::string_view withPoint(std::string_view number);

  long ivRecordLength = 0;
  bool ivHasLines = false;
  std::vector<Column> ivColumns;
  size_t ivCurrentInput = 0;
  char ivDecimalSeparator = '.';
  std::string ivNumber;  // what withPoint returns
};
