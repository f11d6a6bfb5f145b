/*
 * Reads and writes the numbers and texts of results, with the stream's own failbit as the memory
 * of a failure. A value out of range sets it through require, later reads then give 0 or an empty
 * text, and status turns it into a message at the end. The writer also keeps whether a message was
 * raised already, so that status adds no second one.
 */
#include "QRVDTextStream.h"

#include <limits>

#include "QRVDMessages.h"
#include "QRVDResult.h"
#include "QRVMessages.h"

QRVDClassicNumbers::QRVDClassicNumbers(std::ios &stream) : ivStream(stream), ivLocale(stream.getloc()) {
  if (ivLocale != std::locale::classic()) stream.imbue(std::locale::classic());
}

QRVDClassicNumbers::~QRVDClassicNumbers() {
  if (ivLocale != std::locale::classic()) ivStream.imbue(ivLocale);
}

// ---- Reading ----------------------------------------------------------------------------------------------

void QRVDTextReader::require(bool condition) {
  if (!condition) ivIn.setstate(std::ios::failbit);
}

short QRVDTextReader::status(const QRVString &fileName) const {
  return hasFailed() ? qrvRefuse(msg::resultTextNotReadable, {fileName}) : 0;
}

double QRVDTextReader::real() {
  double number = 0;
  return ivIn >> number ? number : 0;
}

long QRVDTextReader::integer() {
  // The limit is 1,099,511,627,776, so a 64-bit long holds the sum of 8 million such numbers. One
  // more than the limit sets the failbit and gives 0.
  constexpr long largest = 1L << 40;
  long number = 0;
  ivIn >> number;
  require(number >= -largest && number <= largest);
  return hasFailed() ? 0 : number;
}

long QRVDTextReader::count() {
  const long number = integer();
  require(number >= 0);
  return hasFailed() ? 0 : number;
}

// With a count of 5 before only 1 and 2 the result is 1, 2, 0: the read that fails still appends
// its 0, and then the loop ends.
std::vector<double> QRVDTextReader::reals(long count) {
  std::vector<double> numbers;
  while (std::ssize(numbers) < count && !hasFailed()) numbers.push_back(real());
  return numbers;
}

std::vector<long> QRVDTextReader::integers(long count) {
  std::vector<long> numbers;
  while (std::ssize(numbers) < count && !hasFailed()) numbers.push_back(integer());
  return numbers;
}

std::optional<std::vector<double>> QRVDTextReader::list() {
  const auto array = QRVArrayIO<double>::loadNumeric(ivIn);
  if (!array) return std::nullopt;
  return std::vector<double>(array->begin(), array->end());
}

std::vector<double> QRVDTextReader::basicList() {
  const auto array = QRVArrayIO<double>::loadBasic(ivIn);
  return {array->begin(), array->end()};
}

bool QRVDTextReader::isAtLineEnd() {
  while (ivIn.peek() == ' ') ivIn.get();
  return !ivIn.good() || ivIn.peek() == '\n';
}

void QRVDTextReader::endLine() {
  ivIn.ignore(std::numeric_limits<std::streamsize>::max(), '\n');
}

QRVString QRVDTextReader::line() {
  // A stream at its end fails here, which tells a missing line from an empty one.
  require(ivIn.good());
  return hasFailed() ? QRVString() : ivWords.getLine(QRVBuffer::KEEP_EMPTY).value_or("");
}

QRVString QRVDTextReader::wholeLine() {
  require(ivIn.good());
  return hasFailed() ? QRVString() : ivWords.getWholeLine().value_or("");
}

std::vector<QRVString> QRVDTextReader::countedLines() {
  const long nbLines = count();
  // The count leaves its line end behind, which would otherwise be taken for the first text.
  endLine();
  std::vector<QRVString> lines;
  while (std::ssize(lines) < nbLines && !hasFailed()) lines.push_back(wholeLine());
  return lines;
}

// ---- Writing ----------------------------------------------------------------------------------------------

short QRVDTextWriter::status() const {
  return ivOut.fail() ? short{QRV_ERROR} : 0;
}

short QRVDTextWriter::status(const QRVString &fileName) const {
  if (ivOut.fail() && !ivIsRaised) qrvRefuse(msg::resultFileNotWritten, {fileName});
  return status();
}

void QRVDTextWriter::failAfterMessage() {
  ivIsRaised = true;
  ivOut.setstate(std::ios::failbit);
}

void QRVDTextWriter::line(const QRVString &text) {
  // Written as it is, such a text would take two lines and put a counted list out of step. After
  // an earlier failure nothing is raised any more.
  if (!ivOut.fail() && text.view().find('\n') != std::string_view::npos) {
    QRVDResult::exceptionMessageNL(text);
    failAfterMessage();
  }
  ivOut << text << '\n';
}

void QRVDTextWriter::countedLines(const std::vector<QRVString> &texts) {
  ivOut << texts.size() << '\n';
  for (const QRVString &text : texts) line(text);
}
