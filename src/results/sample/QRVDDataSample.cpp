// A sample in the file:
//
//   QRV-DATA-SAMPLE-RESULT 2.0
//   best                   its name
//   2025                   the message that is its title,
//   1                      and the inserts
//   SEGMENTS
//   3                      the charting type,
//   0                      and the lines of charting information
//   datatype UQXFILE       the description of a flat file, with the line in which the records begin
//   ...
//   red  12.5              the records
#include "QRVDDataSample.h"

#include <algorithm>
#include <limits>
#include <sstream>

#include "QRVDMessages.h"
#include "QRVDResultFile.h"
#include "QRVDTextStream.h"
#include "QRVFlatFileDataCursor.h"
#include "QRVFlatFileOutputCursor.h"
#include "QRVMessages.h"

namespace {

// writeDescription puts this in front of each sample, and read() demands it at the line to which
// an offset leads.
constexpr const char *cvKeyword = "QRV-DATA-SAMPLE-RESULT";

// Where the 0 stands that ends the offsets in the header, if this many characters more fit into its line.
std::optional<std::streamoff> findEndOfOffsets(std::istream &file, const QRVDTextHeader &header,
                                               size_t room) {
  // If the keyword is not in the file, the stream fails at its end, the reads below do nothing,
  // and the empty rest gives no place.
  file.seekg(0);
  std::string word;
  while (file && word != "QRV-DATA-SAMPLE-OFFSETS") file >> word;
  long offset = 0;
  for (size_t i = 0; i < header.offsets.size(); ++i) file >> offset;
  // Skipping the blanks first makes this the place of the 0 itself and not of the gap before it.
  const std::streamoff place = (file >> std::ws).tellg();
  std::string rest;
  std::getline(file, rest);
  const bool isFree = rest.starts_with('0') && rest.find_first_not_of(' ', 1) == rest.npos;
  // The new entry and a new 0 replace the old 0 and some blanks. For "47 " the room is 3, so the
  // rest needs 4 characters: "0   " will do, "0  " will not. Anything but blanks behind the 0
  // means that the line is not free.
  return isFree && rest.size() > room ? std::optional(place) : std::nullopt;
}

// The description of the records has a line for the name of each field, and for each of its categories.
short checkLines(const std::vector<QRVField *> &fields) {
  // The text is thrown away; only the status of the writer counts. So close() learns of a name or
  // category that cannot be a line before it touches the result file.
  std::ostringstream lines;
  QRVDTextWriter out(lines);
  for (const QRVField *field : fields) {
    out.line(field->getName());
    if (!field->isNumeric() && field->valueRangeIsClosed()) out.countedLines(field->getAllStringValues());
  }
  return out.status();
}

// Gives the last line its end if it has none. Returns the number of the next one.
long startLineAtEnd(std::iostream &file) {
  file.seekg(-1, std::ios::end);
  const bool isEnded = file.get() == '\n';
  // A file stream must be repositioned between reading and writing, so this is needed even though
  // the last character has just been read.
  file.seekp(0, std::ios::end);
  if (!isEnded) file << '\n';
  return QRVUFile::tellpLine(file);
}

// Empty without columns.
template <class T>
QRVMatrix0<T> matrixOf(std::vector<T> &cells, long rows) {
  // Rows must not be 0; getTableAsMatrix returns before that. The cells lie row by row: 6 cells in
  // 3 rows make 2 columns, and cell 5 goes to row 2, column 1.
  const long columns = std::ssize(cells) / rows;
  if (columns == 0) return {};
  long rc;  // the cells are there, so their matrix is possible
  QRVMatrix0<T> matrix(rc, rows, columns, T(), false);
  for (long i = 0; i < std::ssize(cells); ++i) matrix.setValue(i / columns, i % columns, std::move(cells[i]));
  return matrix;
}

}  // namespace

QRVDDataSample::QRVDDataSample() : QRVDResult(QRV_DATA_SAMPLE) {}

QRVDDataSample::QRVDDataSample(short &rc, const QRVString &name, const QRVString &resultFile)
    : QRVDDataSample() {
  updateName(name);
  rc = updateResultFile(resultFile);
}

QRVDDataSample::~QRVDDataSample() = default;

void QRVDDataSample::setTitle(int32_t message, std::vector<QRVString> inserts) {
  ivTitleMessage = message;
  ivTitleInserts = std::move(inserts);
}

QRVString QRVDDataSample::getTitle() const {
  const QRVMsg *messaging = QRVMsg::getInstance();
  if (!messaging) return "Messaging not initialized !";
  // The message takes five inserts. Those that are not there are passed as null, and any beyond
  // the fifth are not shown.
  const auto insert = [this](size_t i) {
    return i < ivTitleInserts.size() ? ivTitleInserts[i].c_str() : nullptr;
  };
  return messaging->igetMessage(ivTitleMessage, "", {insert(0), insert(1), insert(2), insert(3), insert(4)});
}

// ---- Writing ----------------------------------------------------------------------------------------------

short QRVDDataSample::initialize(const std::vector<QRVField *> &fields) {
  if (getResultFile().isEmpty()) return qrvRefuse(msg::noResultFileName);
  // The old cursor goes before its file is replaced. It also means that after a failure below
  // there is no cursor, so putRecord() and close() refuse.
  ivOutputCursor.reset();
  ivRecords = QRVUTempFile("", "");
  // Only the path is needed: the temporary file is closed here and the cursor opens it by name.
  if (!ivRecords || !ivRecords.close()) return qrvRefuse(msg::dataFileNotOpened, {ivRecords.path()});

  auto cursor = std::make_unique<QRVFlatFileOutputCursor>(getName(), ivRecords.path());
  // read() makes its cursor with QRV_CURSOR_C_LOCALE, so the numbers must be written in the C form
  // whatever the locale of the process is.
  cursor->setNUMERIC_C();
  cursor->setMaxFileSize(std::numeric_limits<long>::max());  // only one file is copied
  short rc = cursor->initRecord(fields);
  if (rc >= 0) rc = cursor->open(0);
  if (rc < 0) return rc;
  ivOutputCursor = std::move(cursor);
  // Only the pointers are kept. The fields must live until close(), which goes through them again,
  // and putRecord() takes the current values from them.
  ivFields = fields;
  return rc;
}

bool QRVDDataSample::putRecord() {
  if (!ivOutputCursor) return false;
  for (const QRVField *field : ivFields) {
    if (field->isNumeric() || !field->isValidValue()) continue;
    const QRVString value = field->getStringValue();
    // A record is one line of the file, so a line break within a value would split it in two. Such
    // a record is refused as a whole before anything of it is written, and the next one can still
    // be put.
    if (value.view().find('\n') == std::string_view::npos) continue;
    exceptionMessageNL(value);
    return false;
  }
  return ivOutputCursor->putRecord();
}

// read() takes these lines in exactly this order, so a change here needs the same change there.
void QRVDDataSample::writeDescription(QRVDTextWriter &out) const {
  out << cvKeyword << " 2.0\n";
  out.line(getName());
  out << ivTitleMessage << '\n';
  out.countedLines(ivTitleInserts);
  out << ivChartingInfo.type << '\n';
  out.countedLines(ivChartingInfo.lines);
}

// The header learns of the sample last: one that could not be written wholly is never found.
short QRVDDataSample::close() {
  if (!ivOutputCursor) return qrvRefuse(msg::sampleNotInitialized, {getName()});
  std::ostringstream description;
  QRVDTextWriter out(description);
  writeDescription(out);
  // Status codes below 0 are errors, so the smaller of the two shows whether either check failed.
  // Up to the call of append() a failure leaves cursor and records in place, and close() can be
  // called again.
  if (const short rc = std::min(out.status(), checkLines(ivFields)); rc < 0) return rc;

  std::fstream file;
  qrvOpenResultFile(file, getResultFile(), QRVDOldContent::KEEP);
  // An empty file is a new one and gets its header first, so that the reading below finds one in
  // either case.
  if (file.seekp(0, std::ios::end).tellp() == 0) writeCommonHeader(file);
  if (!file.seekg(0)) return qrvRefuse(msg::resultFileNotWritten, {getResultFile()});
  QRVDTextReader in(file);
  QRVDTextHeader header;
  if (const short rc = readCommonHeader(in, header, getResultFile()); rc < 0) return rc;

  const long offset = startLineAtEnd(file) - header.offsetBase;
  if (offset <= 0) return qrvRefuse(msg::resultTextNotReadable, {getResultFile()});
  const std::string entry = std::to_string(offset) + " ";
  // Asked before anything of the sample is appended, since without room in the header its text
  // could not be found.
  const std::optional<std::streamoff> place = findEndOfOffsets(file, header, entry.size());
  if (!place) return qrvRefuse(msg::noRoomForSample, {getName(), getResultFile()});

  if (const short rc = append(file, description.str(), header.offsetBase); rc < 0) return rc;
  // Overwrites in place: "12 0    " becomes "12 47 0 ". The line keeps its length, so nothing
  // behind it moves.
  file.seekp(*place) << entry << '0';
  // Closing writes out what is still buffered, so only the state after it tells whether the entry
  // has reached the file.
  file.close();
  return file ? 0 : qrvRefuse(msg::resultFileNotWritten, {getResultFile()});
}

short QRVDDataSample::append(std::fstream &file, const std::string &description, long offsetBase) {
  // From here on the sample has no records any more, even when this fails: they are deleted with these two.
  const QRVUTempFile recordsFile = std::move(ivRecords);
  // Declared after the file and therefore destroyed before it, so the cursor is gone when its file
  // is deleted.
  const std::unique_ptr<QRVFlatFileOutputCursor> cursor = std::move(ivOutputCursor);

  // The records must have left the cursor before the file is opened for reading.
  if (const short rc = cursor->close(); rc < 0) return rc;
  std::ifstream records(recordsFile.path(), std::ios::binary);
  if (!records) return qrvRefuse(msg::dataFileNotOpened, {recordsFile.path()});

  file.seekp(0, std::ios::end) << description;
  const short rc = cursor->writeOutParFile2(file, true, cursor->getNbOfRecordsWritten(), offsetBase, true);
  if (rc < 0) return rc;
  // Inserting an empty buffer would set the fail bit of the target, so a sample without records
  // must skip this.
  if (cursor->getNbOfRecordsWritten() > 0) file << records.rdbuf();
  // The copy also stops when the target takes no more. Only a source read to its end together with
  // a successful flush means that all records have arrived.
  const bool isCopied = records.peek() == std::istream::traits_type::eof() && file.flush();
  return isCopied ? 0 : qrvRefuse(msg::resultFileNotWritten, {getResultFile()});
}

// ---- Reading ----------------------------------------------------------------------------------------------

short QRVDDataSample::loadDataSamples(const QRVString &resultFile,
                                      std::vector<std::unique_ptr<QRVDDataSample>> &samples) {
  if (resultFile.isEmpty()) return qrvRefuse(msg::noResultFileName);
  std::ifstream file(resultFile.c_str());
  if (!file) return qrvRefuse(msg::resultTextNotReadable, {resultFile});
  QRVDTextReader in(file);
  QRVDTextHeader header;
  if (const short rc = readCommonHeader(in, header, resultFile); rc < 0) return rc;

  // Until the header has been read, the samples of the caller stay as they are. If one of the new
  // samples fails, those loaded before it remain in the vector.
  samples.clear();
  for (const long offset : header.offsets) {
    short rc;
    auto sample = std::make_unique<QRVDDataSample>(rc, file, offset, header.offsetBase, resultFile);
    if (rc < 0) return rc;
    samples.push_back(std::move(sample));
  }
  return 0;
}

QRVDDataSample::QRVDDataSample(short &rc, std::istream &in, long offset, long offsetBase,
                               const QRVString &resultFile)
    : QRVDDataSample(rc, {}, resultFile) {
  // The name was left empty in the delegation, as read() takes it from the file.
  if (rc >= 0) rc = read(in, offset, offsetBase);
}

short QRVDDataSample::read(std::istream &stream, long offset, long offsetBase) {
  if (QRVUFile::seekgLine(stream, offsetBase + offset) != 0)
    return qrvRefuse(msg::resultTextNotReadable, {getResultFile()});
  QRVDTextReader in(stream);
  if (!in.words().checkToken(cvKeyword) || !in.words().checkToken("2.0")) return QRV_ERROR;
  in.endLine();
  updateName(in.line());
  ivTitleMessage = in.code<int32_t>();
  ivTitleInserts = in.countedLines();
  // Braces evaluate from left to right, so the type is read before the lines, as the file has
  // them. Arguments in parentheses would not guarantee that.
  ivChartingInfo = {in.code<QRV_ChartingType>(), in.countedLines()};
  short rc = in.status(getResultFile());

  // Whatever the file says, the records are read from no other file, and from no command.
  if (rc < 0 || !in.words().checkToken("datatype") || !in.words().checkToken("UQXFILE")) return QRV_ERROR;
  auto cursor = std::make_unique<QRVFlatFileDataCursor>(rc, in.words(), getName(), QRV_CURSOR_C_LOCALE,
                                                        getResultFile().c_str(), offsetBase);
  if (rc < 0)
    return stream.eof() ? qrvRefuse(msg::resultTextNotReadable, {getResultFile()})
                        : rc;  // to the cursor that is a warning
  // Reached with positive codes too: a warning keeps the cursor and is passed on to the caller.
  ivDataCursor = std::move(cursor);
  return rc;
}

std::vector<QRVCategoricalField *> QRVDDataSample::getCategoricalFields() const {
  // The cursor comes from read(), so a sample that is only being written has no fields to show
  // here.
  return ivDataCursor ? ivDataCursor->getCategoricalFields() : std::vector<QRVCategoricalField *>();
}

std::vector<QRVNumericField *> QRVDDataSample::getNumericFields() const {
  return ivDataCursor ? ivDataCursor->getNumericFields() : std::vector<QRVNumericField *>();
}

short QRVDDataSample::getTableAsMatrix(QRVMatrix0<QRVString> &texts, QRVMatrix0<double> &numbers) {
  texts = {};
  numbers = {};
  if (!ivDataCursor) return qrvRefuse(msg::sampleWithoutSource, {getName()});
  const std::vector<QRVCategoricalField *> categoricalFields = getCategoricalFields();
  const std::vector<QRVNumericField *> numericFields = getNumericFields();
  std::vector<QRVString> textCells;
  std::vector<double> numberCells;
  long rows = 0;
  // Every field adds a cell for every record, even without a valid value: an empty text or 0.
  // Skipping one would shift all cells behind it, as matrixOf finds rows and columns by counting.
  // In the matrix such a 0 looks like a real one.
  const QRVDataInput::Pass pass = ivDataCursor->readAll([&] {
    for (const QRVField *field : categoricalFields)
      textCells.push_back(field->isValidValue() ? field->getStringValue() : QRVString());
    for (const QRVField *field : numericFields)
      numberCells.push_back(field->isValidValue() ? field->getRealValue() : 0);
    ++rows;
  });
  if (pass == QRVDataInput::Pass::NOT_OPENED) return QRV_ERROR;
  // Fewer rows than the cursor expects mean that the file ends too early. This comes before the
  // test for 0 rows, so a file that has lost all its records is reported as unreadable and not as
  // an empty sample.
  if (pass == QRVDataInput::Pass::BROKEN_OFF || rows < ivDataCursor->getMaxNbRecords())
    return qrvRefuse(msg::resultTextNotReadable, {getResultFile()});
  if (rows == 0) return qrvRefuse(msg::sampleWithoutRecords, {getName()});
  texts = matrixOf(textCells, rows);
  numbers = matrixOf(numberCells, rows);
  return 0;
}
