#include "QRVModelPacker.h"

#include <algorithm>

#include "QRVMessages.h"
#include "QRVModelMessages.h"
#include "QRVStoredModel.h"
#include "QRVTrace.h"

namespace {

constexpr size_t PieceSize = 32768;

// The highest level that skips over long repeats, of which a document mostly consists. For a large rule model
// it takes half the time of the levels above, and an eighth more bytes.
constexpr int CompressionLevel = 3;
constexpr double ExpectedRatio = 0.2;  // of packed to plain bytes; the trace sets the real one beside it

constexpr char16_t bigEndian(char16_t unit) {
  return static_cast<char16_t>(unit << 8 | unit >> 8);
}
constexpr char16_t Blank = bigEndian(u' '), Tab = bigEndian(u'\t'), CR = bigEndian(u'\r'),
                   LF = bigEndian(u'\n');
constexpr char16_t WhiteSpace[] = {Blank, Tab, CR, LF, 0};

bool isBlank(char16_t unit) {
  return unit == Blank || unit == Tab;
}

// A tag, or a bracket that older documents have in its place.
bool opensTag(char16_t unit) {
  return unit == bigEndian(u'<') || unit == bigEndian(0x2039) || unit == bigEndian(0x2329) ||
         unit == bigEndian(0x3008);
}

}  // namespace

// Every stored model has the same gzip header, wherever and whenever it is made: without a time stamp, and with
// 11 as the number of the operating system.
QRVModelPacker::QRVModelPacker(UConverter &encoding) : ivEncoding(encoding) {
  ivGzipHeader.os = 11;
  ivStartCode = deflateInit2(&ivStream, CompressionLevel, Z_DEFLATED, MAX_WBITS + 16, 8, Z_DEFAULT_STRATEGY);
  deflateSetHeader(&ivStream, &ivGzipHeader);
  QRVTRACE(QRV_MODELING, QRVTRC_ALL, "Allocated memory for PMML");
}

std::streamsize QRVModelPacker::xsputn(const char *text, std::streamsize size) {
  ivText.append(text, size);
  if (ivText.size() >= PieceSize) convert();
  return isTooLong() ? 0 : size;
}

int QRVModelPacker::overflow(int character) {
  ivText += static_cast<char>(character);
  return character;
}

void QRVModelPacker::appendUTF16BE(std::u16string_view units) {
  convert();
  ivUnits += units;
}

void QRVModelPacker::convert() {
  ivUnits += QRVString(std::move(ivText)).asUTF16BE(ivEncoding);
  ivText.clear();
  // White space at the end waits: the next piece may go on with it.
  stripAndCompress(ivUnits.find_last_not_of(WhiteSpace) + 1);
}

// A line break goes with the blanks around it; a text that it divided gets one blank instead. A CR without LF
// is a character like others.
void QRVModelPacker::stripAndCompress(size_t end) {
  size_t written = 0;
  for (size_t next = 0; next < end;) {
    const size_t lineBreak = std::min(ivUnits.find(LF, next), end);
    size_t lineEnd = lineBreak;
    if (lineBreak < end) {
      if (lineEnd > next && ivUnits[lineEnd - 1] == CR) --lineEnd;
      while (lineEnd > next && isBlank(ivUnits[lineEnd - 1])) --lineEnd;
    }
    std::copy(&ivUnits[next], &ivUnits[lineEnd], &ivUnits[written]);
    written += lineEnd - next;
    for (next = lineBreak; next < end && (isBlank(ivUnits[next]) || isLineBreak(next));) ++next;
    if (next < end && !opensTag(ivUnits[next])) ivUnits[written++] = Blank;
  }
  compressPMML(std::u16string_view(ivUnits).substr(0, written), Z_NO_FLUSH);
  ivUnits.erase(0, end);
}

bool QRVModelPacker::isLineBreak(size_t at) const {
  return ivUnits[at] == LF || (ivUnits[at] == CR && ivUnits[at + 1] == LF);
}

bool QRVModelPacker::isTooLong() const {
  return ivStream.total_in > QRVStoredModel::cvLongestPMML;
}

void QRVModelPacker::compressPMML(std::u16string_view pmml, int flush) {
  if (isTooLong()) return;
  ivStream.next_in = reinterpret_cast<Bytef *>(const_cast<char16_t *>(pmml.data()));
  ivStream.avail_in = static_cast<uInt>(2 * pmml.size());
  if (!pmml.empty()) ivAdler32 = adler32(ivAdler32, ivStream.next_in, ivStream.avail_in);
  do {
    char piece[16384];
    ivStream.next_out = reinterpret_cast<Bytef *>(piece);
    ivStream.avail_out = sizeof piece;
    deflate(&ivStream, flush);
    ivData.append(piece, sizeof piece - ivStream.avail_out);
  } while (ivStream.avail_out == 0);
}

std::string QRVModelPacker::finish(QRV_ResultType kind, const QRVString &name) {
  convert();
  stripAndCompress(ivUnits.size());
  compressPMML({}, Z_FINISH);
  if (isTooLong())
    qrvRefuseModel(msg::modelTooLarge, {QRVStoredModel::cvLongestPMML});
  else if (ivStartCode == Z_MEM_ERROR)
    qrvRefuseModel(msg::noMemoryToCompress);
  else if (ivStartCode != Z_OK)
    qrvRefuseModel(msg::modelNotCompressed, {ivStartCode});
  if (isTooLong() || ivStartCode != Z_OK) return {};
  QRVTRACE(
      QRV_MODELING, QRVTRC_ALL,
      "compress PMML, ratio=" << ExpectedRatio << ", actual=" << 1.0 * ivData.size() / ivStream.total_in);
  return QRVStoredModel{.kind = kind,
                        .name = name.asUTF16BE(),
                        .pmmlLength = ivStream.total_in,
                        .adler32 = ivAdler32,
                        .data = ivData}
      .write();
}
