// The frame of a text result file:
//
//   QRV-RESULT-TYPE       10
//   QRV-DATA-SAMPLE-OFFSET-BASE 37          filled up with blanks
//   QRV-DATA-SAMPLE-OFFSETS 3 57 0          likewise
//   ...                                     the sections of the result
//   ...                                     the rest: lines that are only kept
//   ...                                     the embedded data: samples, here in the lines 40 and 94
//
// Lines count from 0. The blanks let the header be written over when a sample is added, or when all samples
// have moved because the sections have another length.
#include <fstream>

#include "QRVDMessages.h"
#include "QRVDResTypeCheck.h"
#include "QRVDResult.h"
#include "QRVDTextStream.h"
#include "QRVMessages.h"
#include "QRVUFile.h"

namespace {

constexpr const char *cvType = "QRV-RESULT-TYPE";
constexpr const char *cvOffsetBase = "QRV-DATA-SAMPLE-OFFSET-BASE";
constexpr const char *cvOffsets = "QRV-DATA-SAMPLE-OFFSETS";
constexpr size_t cvOffsetBaseWidth = 31, cvOffsetsWidth = 202;

// A text that is too long would run into the next line.
void writeFilled(std::ostream &out, const std::string &text, size_t width) {
  if (text.size() > width) return out.setstate(std::ios::failbit);
  out << text << std::string(width - text.size(), ' ') << '\n';
}

void writeHeader(std::ostream &out, const QRVDTextHeader &header) {
  out << cvType << "       " << std::to_string(header.type) << '\n';
  QRVDResult::writeOffsetBase(out, header.offsetBase);
  std::string offsets;
  for (const long offset : header.offsets) offsets.append(" ").append(std::to_string(offset));
  out << cvOffsets;
  writeFilled(out, offsets + " 0", cvOffsetsWidth);
}

}  // namespace

// ---- The header -------------------------------------------------------------------------------------------

void QRVDResult::writeCommonHeader(std::ostream &out) const {
  writeHeader(out, {.type = ivResultType});
}

void QRVDResult::writeOffsetBase(std::ostream &out, long base) {
  out << cvOffsetBase << ' ';
  writeFilled(out, std::to_string(base), cvOffsetBaseWidth);
}

short QRVDResult::readCommonHeader(QRVDTextReader &in, QRVDTextHeader &header, const QRVString &fileName) {
  if (!in.words().checkToken(cvType)) return QRV_ERROR;
  header = {.type = in.code<QRV_ResultType>()};
  in.endLine();
  header.hasOffsetBase = in.words().checkOptionalToken(cvOffsetBase);
  if (header.hasOffsetBase) {
    header.offsetBase = in.integer();
    in.endLine();
  }
  if (!in.words().checkToken(cvOffsets)) return QRV_ERROR;
  for (long offset = in.integer(); offset > 0; offset = in.integer()) header.offsets.push_back(offset);
  in.endLine();
  return in.status(fileName);
}

short QRVDResult::readCommonHeader(QRVDTextReader &in, std::initializer_list<const char *> words) {
  QRVDTextHeader header;
  if (const short rc = readCommonHeader(in, header, ivResultFile); rc < 0) return rc;
  for (const char *word : words)
    if (!in.words().checkToken(word)) return QRV_ERROR;
  ivResultType = header.type;
  beginText(std::move(header));
  return 0;
}

short QRVDResult::checkCommonHeader(std::istream &stream) {
  QRVDTextReader in(stream);
  QRVDTextHeader header;
  return readCommonHeader(in, header, {});
}

QRV_ResultType QRVDResult::getResultType(std::istream &stream) {
  QRVDTextReader in(stream);
  if (in.words().checkOptionalToken(cvType)) return in.code<QRV_ResultType>();
  stream.clear();
  stream.seekg(0);
  const bool isRegression = QRVDResTypeCheck(stream).getFamily() == QRVDResTypeCheck::LINEAR_REGRESSION;
  return isRegression ? QRV_LINEAR_REGRESSION : QRV_NO_RESULT;
}

// ---- What follows the sections ----------------------------------------------------------------------------

void QRVDResult::beginText(QRVDTextHeader header) {
  forgetTold();
  ivTextHeader = std::move(header);
  if (!ivResultFile.isEmpty() && ivOwnFile == ivResultFile) return;
  ivOwnFile = ivResultFile;
  ivResultRest.clear();
  ivEmbeddedData.clear();
  ivSampleOffsets = ivTextHeader.offsets;
}

bool QRVDResult::hasUnreadSamples() const {
  if (ivSampleOffsets.empty() || hasEmbeddedData() || ivOwnFile != ivResultFile) return false;
  std::ifstream file(ivOwnFile.c_str());  // which may have been written anew since
  if (!QRVBuffer(file).checkOptionalToken(cvType)) return false;
  file.seekg(0);
  QRVDTextReader in(file);
  QRVDTextHeader header;
  return readCommonHeader(in, header, ivOwnFile) >= 0 && !header.offsets.empty();
}

long QRVDResult::getEmbeddedDataFirstLineOffset() const {
  return ivTextHeader.offsets.empty() ? -1 : ivTextHeader.offsetBase + ivTextHeader.offsets.front();
}

void QRVDResult::loadResultRest(std::istream &in) {
  ivResultRest = ivTextHeader.offsets.empty()
                     ? QRVUFile::getnewUntilEOF(in)
                     : QRVUFile::getnewLines(in, getEmbeddedDataFirstLineOffset() - QRVUFile::tellgLine(in));
}

void QRVDResult::saveResultRest(std::ostream &out) const {
  out << ivResultRest;
}

short QRVDResult::loadEmbeddedData(std::istream &in) {
  ivEmbeddedData.clear();
  if (ivTextHeader.offsets.empty()) return 0;
  ivSampleOffsets = ivTextHeader.offsets;
  const long line = getEmbeddedDataFirstLineOffset();
  const std::streamoff begin =
      line > 0 && QRVUFile::seekgLine(in, line) == 0 ? std::streamoff(in.tellg()) : -1;
  const std::streamoff end = in.seekg(0, std::ios::end).tellg();
  if (begin >= 0 && end > begin) ivEmbeddedData.resize(end - begin);
  if (ivEmbeddedData.empty() || !in.seekg(begin).read(ivEmbeddedData.data(), std::ssize(ivEmbeddedData)))
    return qrvRefuse(msg::resultTextNotReadable, {ivResultFile});
  const bool hasGrown = in.peek() != std::istream::traits_type::eof();
  return hasGrown ? qrvWarn(msg::dataBehindEmbeddedData) : 0;
}

void QRVDResult::saveEmbeddedData(std::iostream &file) const {
  if (ivEmbeddedData.empty() || !file) return;
  const long base = QRVUFile::tellpLine(file) - ivSampleOffsets.front();
  const std::streampos end = file.tellp();
  file.seekp(0);
  writeHeader(file, {.type = ivResultType, .offsetBase = base, .offsets = ivSampleOffsets});
  file.seekp(end);
  file << ivEmbeddedData;
}
