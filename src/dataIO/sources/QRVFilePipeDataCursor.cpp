/*
 * Turns the bytes of flat files or of a command's output into field values. readCommonParameters
 * reads the record length and then the fields, each with the pieces of the record that make it up.
 * A subclass fills ivInputs, places the readers and calls startPass; from then on getNextRecord2
 * takes a record from readRecord and has each descriptor cut out its text. These texts are views
 * into the reader's block, ivJoined or ivNumber, so each value is set before the next is fetched.
 */
#include "QRVFilePipeDataCursor.h"

#include <limits>

#include "QRVDMessages.h"
#include "QRVFieldText.h"
#include "QRVFileErrors.h"
#include "QRVMessages.h"
#include "QRVTextValue.h"

// ---- The place of a field ---------------------------------------------------------------------------------

void QRVFlatFileFieldDescr::addPiece(size_t offset, size_t length) {
  // The pieces 5 to 8 and 11 to 12 arrive as offsets 4 and 10 with lengths 4 and 2, and give a
  // width of 6.
  ivPieces.push_back({offset, length});
  setWidth(getWidth() + static_cast<long>(length));
}

std::string_view QRVFlatFileFieldDescr::readValue(std::string_view record) {
  std::string_view text;
  if (ivPieces.size() == 1) {
    text = ivPieces.front().of(record);
  } else {
    ivJoined.clear();
    for (const Piece &piece : ivPieces) {
      ivJoined += piece.of(record);
      // Nothing is joined after a piece that the record cuts off. With a record of 7 bytes, the
      // piece 5 to 8 gives 3 bytes, and the piece 11 to 12 is not looked at.
      if (piece.offset + piece.length > record.size()) break;
    }
    text = ivJoined;
  }
  return text.substr(0, text.find('\0'));
}

// ---- The description --------------------------------------------------------------------------------------

short QRVFilePipeDataCursor::readCommonParameters(QRVBuffer &in) {
  ivHasLines = in.checkOptionalToken("recllen");
  if (!ivHasLines && !in.checkToken("reclen")) return QRV_ERROR;
  const std::optional<long> length = in.readInteger();
  if (!length) return QRV_ERROR;
  if (*length < 1 || *length > std::numeric_limits<int32_t>::max())
    return qrvRefuse(msg::recordLayoutNotValid, {*length});
  // readField checks the pieces against this length, so it must be set before the fields are read.
  ivRecordLength = *length;
  in.extend(ivRecordLength + 2);  // with a line end and a NUL

  return qrvReadDataFields(in, [&] { return readField(in); });
}

short QRVFilePipeDataCursor::readField(QRVBuffer &in) {
  const std::optional<QRVFieldDeclaration> declared = qrvReadFieldDeclaration(in);
  const std::optional<long> nbPieces = declared ? in.readInteger() : std::nullopt;
  if (!nbPieces) return QRV_ERROR;
  if (*nbPieces < 1) return qrvRefuse(msg::recordLayoutNotValid, {*nbPieces});

  auto descr = std::make_unique<QRVFlatFileFieldDescr>();
  for (long i = 0; i < *nbPieces; ++i) {
    const std::optional<long> first = in.readInteger();
    const std::optional<long> last = first ? in.readInteger() : std::nullopt;
    if (!last) return QRV_ERROR;
    if (*first < 1 || *last < *first || *last > ivRecordLength)
      return qrvRefuse(msg::recordLayoutNotValid, {*first < 1 ? *first : *last});
    descr->addPiece(*first - 1, *last - *first + 1);
  }

  // The field takes over the descriptor, so the address is taken before the move.
  QRVFlatFileFieldDescr *place = descr.get();
  std::unique_ptr<QRVField> field = qrvReadField(in, declared->name, declared->type, std::move(descr));
  if (!field) return QRV_ERROR;
  ivColumns.push_back({&addField(std::move(field)), place});
  // QRVFlatFileOutputCursor writes the name mapping of a field there; it is skipped.
  return in.checkOptionalToken("name-mapping") && !in.getWholeLine() ? QRV_ERROR : 0;
}

// ---- Passes -----------------------------------------------------------------------------------------------

short QRVFilePipeDataCursor::startPass() {
  // The separator is looked up once for a pass, not for each record.
  ivDecimalSeparator =
      getCursorType() == QRV_CURSOR_C_LOCALE ? '.' : QRVString::getDefaultLocale().decimalSeparator();
  ivCurrentInput = 0;
  ivState = OPEN;
  return 0;
}

short QRVFilePipeDataCursor::fail(msg::Number message, const QRVInserts &inserts) {
  ivState = FAILED;
  return qrvRefuse(message, inserts);
}

short QRVFilePipeDataCursor::failWithErrno(msg::Number message, const std::string &fileName) {
  ivState = FAILED;
  return qrvRaiseWithErrno(message, fileName);
}

// A line that is no record ends the count, as it will end the pass.
std::optional<long> QRVFilePipeDataCursor::countRecords(QRVRecordReader &reader) const {
  // A remainder is no record: 40 bytes in records of 13 count as 3, and readRecord warns of the
  // last byte.
  if (!ivHasLines) return reader.getBytesLeft() / ivRecordLength;
  std::string_view line;
  for (long count = 0;; ++count) {
    const QRVRecordReader::Result result = reader.readLine(ivRecordLength, line);
    if (result == QRVRecordReader::FAILED) return std::nullopt;
    if (result != QRVRecordReader::RECORD) return count;
  }
}

// ---- Records ----------------------------------------------------------------------------------------------

bool QRVFilePipeDataCursor::readRecord(std::string_view &record, bool isSkipped) {
  // END and INCOMPLETE leave only the switch, and the loop goes on with the next input; a bad line
  // or a read error ends the whole pass. finishPass is called once no input is left.
  for (; ivCurrentInput < ivInputs.size(); ++ivCurrentInput) {
    auto &[name, reader] = ivInputs[ivCurrentInput];
    switch (ivHasLines ? reader.readLine(ivRecordLength, record) : reader.readBytes(ivRecordLength, record)) {
      case QRVRecordReader::RECORD:
        return true;
      case QRVRecordReader::END:
        break;
      case QRVRecordReader::INCOMPLETE:
        if (!isSkipped) qrvWarn(msg::lastRecordTooShort, {ivRecordLength});
        break;
      case QRVRecordReader::BAD_LINE:
        fail(msg::recordLayoutNotValid, {record.size()});
        return false;
      case QRVRecordReader::FAILED:
        failWithErrno(msg::inputFileNotRead, name);
        return false;
    }
  }
  ivState = finishPass() < 0 ? FAILED : END_OF_DATA;
  return false;
}

// The two signs change places: where the comma is the decimal point, 12.5 is no number.
std::string_view QRVFilePipeDataCursor::withPoint(std::string_view number) {
  ivNumber = number;
  for (char &sign : ivNumber) {
    if (sign == ivDecimalSeparator)
      sign = '.';
    else if (sign == '.')
      sign = ivDecimalSeparator;
  }
  return ivNumber;
}

bool QRVFilePipeDataCursor::getNextRecord2() {
  std::string_view record;
  if (!readRecord(record, false)) return false;
  for (const auto &[field, descr] : ivColumns) {
    const std::string_view text = descr->readValue(record);
    // With a comma as the separator, the number 12,5 becomes 12.5; categorical texts keep their
    // signs.
    qrvSetValueFromText(*field, ivDecimalSeparator != '.' && field->isNumeric() ? withPoint(text) : text);
  }
  return true;
}

bool QRVFilePipeDataCursor::skipRecord2(long count) {
  std::string_view record;
  while (count > 0 && readRecord(record, true)) --count;
  // Skipped records are read but set no field. When the inputs end first, count stays above 0 and
  // readRecord has already set the state.
  return count == 0;
}
