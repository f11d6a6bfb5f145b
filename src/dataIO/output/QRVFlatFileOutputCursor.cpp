/*
 * Lays the current values of the fields into one line of fixed length and appends it to a data
 * file, changing to a further file when the next line would exceed the maximum size. initRecord
 * picks the fields, open2 fixes their places, putRecord2 fills and writes the line, and close2
 * ends the file and writes the parameter file. Any failure with a data file goes through fail,
 * after which no record is taken. The parameter file is built in memory, because its first line
 * needs a byte offset that is known only later.
 */
#include "QRVFlatFileOutputCursor.h"

#include <fcntl.h>
#include <unistd.h>

#include <sstream>
#include <utility>

#include "QRVDMessages.h"
#include "QRVFieldText.h"
#include "QRVFileErrors.h"
#include "QRVMessages.h"

namespace {

constexpr size_t StreamBufferSize = 64 * 1024;
// Blanks, over which a number is written once it is known.
constexpr size_t SectionOffsetWidth = 39, FileOffsetWidth = 20;

// Writes into blanks left earlier and returns to the end, so that later output is appended. A
// number wider than its blanks would overwrite the text behind them.
void fillIn(std::ostream &out, std::streampos place, long number) {
  const std::streampos end = out.tellp();
  out.seekp(place) << number;
  out.seekp(end);
}

bool writeFile(const std::string &path, std::string_view text) {
  const int file = ::open(path.c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, 0664);
  if (file < 0) return false;
  const bool isWritten = ::write(file, text.data(), text.size()) == std::ssize(text);
  // The close stands first in the condition, so that the file is closed after a failed or partial
  // write too.
  return ::close(file) == 0 && isWritten;
}

}  // namespace

QRVFlatFileOutputCursor::QRVFlatFileOutputCursor(short &rc, const char *outParFile, QRVBuffer &in,
                                                 const QRVString &name, const char *dataFile)
    : QRVFlatFileOutputCursor(name, dataFile ? dataFile : in.getLine().value_or("").c_str(),
                              outParFile ? outParFile : "") {
  // An empty name from the text is an error at once; an empty dataFile is refused only by open2.
  rc = dataFile || !getFirstDataFileName().empty() ? 0 : QRV_ERROR;
}

short QRVFlatFileOutputCursor::initRecord(std::vector<QRVField *> fields) {
  ivColumns.clear();
  for (const QRVField *field : fields) ivColumns.push_back({field});
  return fields.empty() ? qrvRefuse(msg::recordLayoutNotValid, {0}) : 0;
}

// ---- Records ----------------------------------------------------------------------------------------------

short QRVFlatFileOutputCursor::open2(long) {
  bool isComplete = !ivColumns.empty() && !getFirstDataFileName().empty();
  long length = 0;
  for (Column &column : ivColumns) {
    // Widths of 5, 3 and 10 give the offsets 0, 5 and 8 and a length of 18, to which the line end
    // adds one byte.
    column = {column.field, length, column.field->getFieldWidth()};
    length += column.width;
    if (column.width < 1) isComplete = false;  // all its values would be lost
  }
  if (!isComplete) return qrvRefuse(msg::recordLayoutNotValid, {0});

  ivRecord = std::string(length, ' ') + '\n';
  ivNbRecords = 0;
  // When the cursor is opened again, the names of further files from the last time are dropped.
  ivDataFileNames.resize(1);
  return openFile();
}

short QRVFlatFileOutputCursor::putRecord2() {
  if (ivState != State::OPEN) return QRV_ERROR;
  short rc = 0;
  for (const auto &[field, offset, width] : ivColumns) {
    // A value that does not fit does not stop the record: the other fields are still filled in,
    // the line is written, and the caller gets the warning.
    if (field->putValue(std::span(ivRecord).subspan(offset, width), ivHasCLocale) >= 0) continue;
    rc = QRV_WARNING;
    // The message comes once for the cursor, but each such record returns the warning.
    if (!std::exchange(ivOverflowWasTold, true))
      qrvWarn(msg::writtenValueDoesNotFit, {field->getName(), width, field->getStringValue(), ivNbRecords});
  }
  if (QRVUFile::fwriteFixRecN(ivRecord.data(), ivRecord.size(), 1, ivFile.get()) != 1)
    return fail(msg::dataFileNotWritten, ivDataFileNames.back());
  ++ivNbRecords;
  ivBytesInFile += std::ssize(ivRecord);
  // The file is changed as soon as another line would not fit, even if none follows. With a
  // maximum of 100 bytes and lines of 40, two records leave 20, so the next file is opened. A line
  // longer than the maximum is still written, one to a file.
  if (ivMaxFileSize - ivBytesInFile >= std::ssize(ivRecord)) return rc;

  if (closeFile() < 0) return QRV_ERROR;
  // The number is the count of names so far: with NAME alone it is 1, which gives NAME.1.
  ivDataFileNames.push_back(makeFileName(getFirstDataFileName(), std::ssize(ivDataFileNames)));
  if (openFile() < 0) return QRV_ERROR;
  return rc;
}

// The parameter file is written after a failure too: it tells what there is.
short QRVFlatFileOutputCursor::close2() {
  // Noted before the state becomes CLOSED, which would hide an earlier failure from the result.
  const bool hadFailed = ivState == State::FAILED;
  const bool isClosed = closeFile() >= 0;
  if (isClosed) ivState = State::CLOSED;
  const bool isDescribed = ivOutParFileName.empty() || writeOutParFile() >= 0;
  return isClosed && isDescribed && !hadFailed ? 0 : QRV_ERROR;
}

// ---- Data files -------------------------------------------------------------------------------------------

std::string QRVFlatFileOutputCursor::makeFileName(const std::string &base, long number) {
  return number < 1 ? base : base + '.' + std::to_string(number);
}

short QRVFlatFileOutputCursor::openFile() {
  ivStreamBuffer.resize(StreamBufferSize);
  ivFile = QRVUFile::fopenFixRec(ivDataFileNames.back(), "we");
  if (!ivFile) {
    qrvRaiseFileError();
    return fail(msg::dataFileNotOpened, ivDataFileNames.back());
  }
  // The buffer must be handed over before the first write. The stream uses it until it is closed,
  // so the vector must not be moved or resized in between.
  std::setvbuf(ivFile.get(), ivStreamBuffer.data(), _IOFBF, ivStreamBuffer.size());
  ivBytesInFile = 0;
  ivState = State::OPEN;
  return 0;
}

short QRVFlatFileOutputCursor::closeFile() {
  // Without an open file there is nothing to do and no failure, as in a close after openFile has
  // failed.
  return ivFile && QRVUFile::fcloseFixRec(std::move(ivFile)) < 0
             ? fail(msg::dataFileNotWritten, ivDataFileNames.back())
             : 0;
}

short QRVFlatFileOutputCursor::fail(msg::Number message, const std::string &fileName) {
  ivState = State::FAILED;
  return qrvRefuse(message, {fileName});
}

// ---- The description --------------------------------------------------------------------------------------

short QRVFlatFileOutputCursor::writeOutParFile() const {
  std::stringstream text;
  text.imbue(std::locale::classic());
  text << std::string(SectionOffsetWidth, ' ') << '\n';
  writeListing(text);
  if (!text) return QRV_ERROR;  // a name has been refused
  // The position is now the length of the listing, and so the byte, counted from 0, at which the
  // description begins. Once the description is written, it would be the end of the text.
  fillIn(text, 0, text.tellp());
  if (writeOutParFile2(text, false, -1, 0, false) < 0) return QRV_ERROR;
  return writeFile(ivOutParFileName, text.view())
             ? 0
             : qrvRefuse(msg::parameterFileNotWritten, {ivOutParFileName});
}

void QRVFlatFileOutputCursor::writeListing(std::ostream &out) const {
  qrvWriteLine(out, ivName);
  out << "0\n" << ivDataFileNames.size() << '\n';
  for (const std::string &name : ivDataFileNames) qrvWriteLine(out, name);
  out << ivRecord.size() << '\n' << ivColumns.size() << '\n';
  for (const auto &[field, offset, width] : ivColumns) {
    qrvWriteLine(out, field->getName());
    field->writeFieldMnbFormat(out);
    // Columns count from 1 and the last one is included: offset 5 and width 3 are written as 6 and
    // 8.
    out << "2 " << offset + 1 << ' ' << offset + width << '\n';
  }
}

short QRVFlatFileOutputCursor::writeOutParFile2(std::iostream &out, bool embedded, long maxRecords,
                                                long lineBase, bool noNameMapping) const {
  const auto refuse = [this] { return qrvRefuse(msg::parameterFileNotWritten, {ivOutParFileName}); };
  if (!out) return refuse();
  out << "datatype UQXFILE\n";
  std::streampos fileOffset;
  if (embedded) {
    fileOffset = (out << "file-offset ").tellp();
    out << std::string(FileOffsetWidth, ' ') << "\nmax-nb-records " << maxRecords << '\n';
  }
  out << "datafiles " << ivDataFileNames.size() << '\n';
  for (size_t i = 0; i < ivDataFileNames.size(); ++i)
    qrvWriteLine(out, embedded && i == 0 ? "this file" : ivDataFileNames[i]);
  out << (embedded ? "recllen " : "reclen ") << ivRecord.size() << '\n';
  out << "datafields " << ivColumns.size() << '\n';
  for (const auto &[field, offset, width] : ivColumns) {
    qrvWriteLine(out, field->getName());
    out << qrvFieldTypeWord(field->getFieldType()) << ' ' << qrvCardinalityWord(field->getCardinality())
        << " 1 " << offset + 1 << ' ' << offset + width;
    field->writeFieldParFormat(out, noNameMapping);
  }
  // Has to wait for the last line of the description, as its own lines count too. With 12 lines
  // before the records and a lineBase of 2, the offset is 10.
  if (embedded && out.flush()) fillIn(out, fileOffset, QRVUFile::tellpLine(out) - lineBase);
  if (out.flush()) return 0;
  if (out.bad()) return refuse();
  return QRV_ERROR;  // a text has been refused
}
