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
  // Nothing is written in this case; the failed stream tells the caller. A base of 37 fits and is
  // followed by 29 blanks, which makes 31 characters.
  if (text.size() > width) return out.setstate(std::ios::failbit);
  out << text << std::string(width - text.size(), ' ') << '\n';
}

// The line of the type is not filled up, so writing over an earlier header fits only with a type
// of the same length. The other two lines have a fixed length.
void writeHeader(std::ostream &out, const QRVDTextHeader &header) {
  out << cvType << "       " << std::to_string(header.type) << '\n';
  QRVDResult::writeOffsetBase(out, header.offsetBase);
  std::string offsets;
  for (const long offset : header.offsets) offsets.append(" ").append(std::to_string(offset));
  out << cvOffsets;
  // The closing 0 ends the list for readCommonHeader. The offsets 3 and 57 become " 3 57 0", 7
  // characters, and 195 blanks follow.
  writeFilled(out, offsets + " 0", cvOffsetsWidth);
}

}  // namespace

// ---- The header -------------------------------------------------------------------------------------------

void QRVDResult::writeCommonHeader(std::ostream &out) const {
  // Written without offsets, since the line of the samples is not known before the sections are
  // out. saveEmbeddedData writes the header again if there are samples.
  writeHeader(out, {.type = ivResultType});
}

void QRVDResult::writeOffsetBase(std::ostream &out, long base) {
  out << cvOffsetBase << ' ';
  writeFilled(out, std::to_string(base), cvOffsetBaseWidth);
}

short QRVDResult::readCommonHeader(QRVDTextReader &in, QRVDTextHeader &header, const QRVString &fileName) {
  if (!in.words().checkToken(cvType)) return QRV_ERROR;
  // Replaces the whole header, so offsets from an earlier use do not mix with those appended
  // below.
  header = {.type = in.code<QRV_ResultType>()};
  in.endLine();
  // The line with the base may be absent; hasOffsetBase keeps which form the file has.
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
  // The result takes over type and header only after the header and all the expected words have
  // been read. A text that is turned down before that leaves both as they were.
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
  // The search for the keyword may have run into the end of the stream, and seekg does nothing on
  // a failed stream. Clearing must therefore come first, so that the second check sees the text
  // from its start.
  stream.clear();
  stream.seekg(0);
  const bool isRegression = QRVDResTypeCheck(stream).getFamily() == QRVDResTypeCheck::LINEAR_REGRESSION;
  return isRegression ? QRV_LINEAR_REGRESSION : QRV_NO_RESULT;
}

// ---- What follows the sections ----------------------------------------------------------------------------

void QRVDResult::beginText(QRVDTextHeader header) {
  forgetTold();
  ivTextHeader = std::move(header);
  // The end of the previous text is set aside, and ivTextEnd is empty for the new one. An empty
  // end does not replace an earlier one, so several loads without an end still leave the last real
  // one for getFileEnd.
  if (!ivTextEnd.isEmpty()) ivEarlierEnd = std::exchange(ivTextEnd, {});
  ivOwnFile = ivResultFile;
}

std::ifstream QRVDResult::openOwnFile() const {
  // If the result has been given another file name since beginText, or the file is empty, the
  // stream returned is not open and reading from it yields nothing.
  const bool hasText = ivOwnFile == ivResultFile && QRVUFile::getFileSize(ivOwnFile.c_str()) > 0;
  return hasText ? std::ifstream(ivOwnFile.c_str()) : std::ifstream();  // a pipe would wait for its writer
}

const QRVDResult::FileEnd &QRVDResult::getFileEnd() const {
  // The end that was just loaded has precedence. The earlier one is used only if the file on disk
  // still finishes with exactly this rest and these samples; otherwise the empty end is returned.
  if (!ivTextEnd.isEmpty() || ivEarlierEnd.isEmpty()) return ivTextEnd;
  std::ifstream file = openOwnFile();
  const bool stays = QRVUFile::getnewUntilEOF(file).ends_with(ivEarlierEnd.rest + ivEarlierEnd.samples);
  return stays ? ivEarlierEnd : ivTextEnd;
}

bool QRVDResult::hasUnreadSamples() const {
  std::ifstream file = openOwnFile();
  // Asked as an optional word first, because readCommonHeader treats a missing keyword as an
  // error. The file is then rewound so that the header can be read from its start.
  if (!QRVBuffer(file).checkOptionalToken(cvType)) return false;
  file.seekg(0);
  QRVDTextReader in(file);
  QRVDTextHeader header;
  if (readCommonHeader(in, header, ivOwnFile) < 0 || header.offsets.empty()) return false;
  const std::string &samples = getFileEnd().samples;
  // The samples count as unread if none are in memory or if the file now ends differently, for
  // example because a sample was added after loading.
  return samples.empty() || !QRVUFile::getnewUntilEOF(file).ends_with(samples);
}

long QRVDResult::getEmbeddedDataFirstLineOffset() const {
  return ivTextHeader.offsets.empty() ? -1 : ivTextHeader.offsetBase + ivTextHeader.offsets.front();
}

void QRVDResult::loadResultRest(std::istream &in) {
  ivTextEnd.rest =
      ivTextHeader.offsets.empty()
          ? QRVUFile::getnewUntilEOF(in)
          : QRVUFile::getnewLines(in, getEmbeddedDataFirstLineOffset() - QRVUFile::tellgLine(in));
}

void QRVDResult::saveResultRest(std::ostream &out) const {
  out << getFileEnd().rest;
}

short QRVDResult::loadEmbeddedData(std::istream &in) {
  std::string &samples = ivTextEnd.samples;
  samples.clear();
  if (ivTextHeader.offsets.empty()) return 0;
  ivTextEnd.offsets = ivTextHeader.offsets;
  const long line = getEmbeddedDataFirstLineOffset();
  // A failed search gives -1, so that no size is computed from it and the empty samples lead to
  // the refusal below.
  const std::streamoff begin =
      line > 0 && QRVUFile::seekgLine(in, line) == 0 ? std::streamoff(in.tellg()) : -1;
  const std::streamoff end = in.seekg(0, std::ios::end).tellg();
  if (begin >= 0 && end > begin) samples.resize(end - begin);
  if (samples.empty() || !in.seekg(begin).read(samples.data(), std::ssize(samples)))
    return qrvRefuse(msg::resultTextNotReadable, {ivResultFile});
  // The size was measured before reading. If there is still something behind it, the file has
  // grown meanwhile; what was read remains usable, hence only a warning.
  const bool hasGrown = in.peek() != std::istream::traits_type::eof();
  return hasGrown ? qrvWarn(msg::dataBehindEmbeddedData) : 0;
}

void QRVDResult::saveEmbeddedData(std::iostream &file) const {
  const FileEnd &end = getFileEnd();
  if (end.samples.empty() || !file) return;
  const long base = QRVUFile::tellpLine(file) - end.offsets.front();
  const std::streampos place = file.tellp();
  // The header at the start of the file is replaced in place, which works because its length is
  // fixed for a given type. Then the position goes back, or the samples would overwrite the
  // sections.
  file.seekp(0);
  writeHeader(file, {.type = ivResultType, .offsetBase = base, .offsets = end.offsets});
  file.seekp(place);
  file << end.samples;
}
