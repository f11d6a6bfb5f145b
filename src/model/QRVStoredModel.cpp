/*
 * Turns the bytes of a stored model into its header fields and back, and unpacks the document.
 * Call checkForHeader first: read does not look at the magic words again and takes for granted
 * that the 16 bits at byte 12 are there. read copies the name but leaves data as a view into the
 * caller's bytes, which must outlive the model and its uncompressPMML calls. write builds the
 * layout from the front, so its order of appends must match the position constants.
 */
#include "QRVStoredModel.h"

#include <zlib.h>

#include <algorithm>
#include <array>
#include <concepts>
#include <cstring>
#include <ctime>

#include "QRVMessages.h"
#include "QRVModelMessages.h"
#include "QRVTrace.h"

using namespace std::string_view_literals;

namespace {

constexpr std::string_view Magic = "QRV\0"sv, DataMagic = "qrv\0"sv;
constexpr size_t KindAt = 8, DataHeaderAt = 12, NameLengthAt = 32, NameAt = 34;
// Positions within the data header.
constexpr size_t CodePageAt = 4, PMMLLengthAt = 8, DataLengthAt = 12, MethodAt = 16, AdlerAt = 18,
                 DataAt = 22;
constexpr uint32_t UTF16BE = 16;

constexpr size_t LongestName = 16366;  // units; so the data header begins before byte 32768
constexpr size_t GzipHeader = 10, GzipEnd = 8;
constexpr size_t LargestExpansion = 1032;  // no byte of compressed data stands for more

// The bytes 01 02 give 1 << 8 | 2 = 258. They are taken as unsigned char, since a negative char
// would set all the higher bits.
template <std::integral Number>
Number numberAt(std::string_view bytes, size_t position) {
  uint64_t number = 0;
  for (unsigned char byte : bytes.substr(position, sizeof(Number))) number = number << 8 | byte;
  return static_cast<Number>(number);
}

template <std::integral Number>
void append(std::string &bytes, std::initializer_list<Number> numbers) {
  for (Number number : numbers)
    for (int shift = 8 * sizeof number - 8; shift >= 0; shift -= 8)
      bytes += static_cast<char>(number >> shift);
}

}  // namespace

bool QRVStoredModel::checkForHeader(std::string_view bytes) {
  if (!bytes.starts_with(Magic) || bytes.size() < DataHeaderAt + 2) return false;
  const auto dataHeader = numberAt<uint16_t>(bytes, DataHeaderAt);
  return dataHeader < bytes.size() && bytes.substr(dataHeader).starts_with(DataMagic);
}

std::optional<QRVStoredModel> QRVStoredModel::read(std::string_view bytes) {
  const auto damaged = [] {
    qrvRefuseModel(msg::modelDamaged);
    return std::nullopt;
  };
  const size_t start = numberAt<uint16_t>(bytes, DataHeaderAt);
  // The least start is 36, as even an empty name takes two bytes. Once the whole data header fits,
  // the name length in front of it can be read too.
  if (start < NameAt + 2 || start + DataAt > bytes.size()) return damaged();
  const size_t nameLength = numberAt<uint16_t>(bytes, NameLengthAt);
  // start already lies within the bytes, so a name that ends before it can be copied without a
  // further check.
  if (NameAt + 2 * nameLength > start) return damaged();

  QRVStoredModel model;
  model.kind = QRV_ResultType(numberAt<int16_t>(bytes, KindAt));
  model.name.resize(nameLength);
  std::memcpy(model.name.data(), bytes.data() + NameAt, 2 * nameLength);

  const std::string_view header = bytes.substr(start, DataAt), rest = bytes.substr(start + DataAt);
  const auto method = numberAt<uint16_t>(header, MethodAt);
  if (method > 1) {
    QRVTRACE(QRV_MODELING, QRVTRC_BASIC, "unknown compression method " << method);
    qrvRefuseModel(msg::unknownStorageMethod);
    return std::nullopt;
  }
  if (const auto codePage = numberAt<uint32_t>(header, CodePageAt); codePage != UTF16BE)
    QRVTRACE(QRV_MODELING, QRVTRC_BASIC, "unknown codepage " << codePage);
  model.isCompressed = method == 1;
  model.pmmlLength = numberAt<uint32_t>(header, PMMLLengthAt);
  model.adler32 = numberAt<uint32_t>(header, AdlerAt);

  const size_t dataLength = model.isCompressed ? numberAt<uint32_t>(header, DataLengthAt) : model.pmmlLength;
  if (dataLength > rest.size() || model.pmmlLength > cvLongestPMML) return damaged();
  // A stated length of 1000000 needs at least 1000000 / 1032 = 968 bytes of data. Without this
  // test a few bytes could make uncompressPMML() reserve up to 2 GB.
  if (model.isCompressed &&
      (dataLength < GzipHeader + GzipEnd || model.pmmlLength / LargestExpansion > dataLength))
    return damaged();
  model.data = rest.substr(0, dataLength);
  return model;
}

std::optional<std::u16string> QRVStoredModel::uncompressPMML() const {
  std::u16string pmml;
  pmml.reserve((pmmlLength + 1) / 2);
  const short rc = uncompressPMML([&pmml](std::u16string_view piece) {
    pmml += piece;
    return true;
  });
  return rc < 0 ? std::nullopt : std::optional(std::move(pmml));
}

namespace {

struct Inflation : z_stream {
  Inflation() : z_stream{} {}
  ~Inflation() { inflateEnd(this); }
};

}  // namespace

// The pieces reach take before the check value is compared, so a caller must discard them when the
// status is negative.
short QRVStoredModel::uncompressPMML(const Take &take) const {
  if (!isCompressed) {
    // Copied, as the view may begin at an odd address; an odd last byte is filled up with zero.
    std::u16string pmml((data.size() + 1) / 2, u'\0');
    std::memcpy(pmml.data(), data.data(), data.size());
    return take(pmml) ? 0 : 1;
  }
  // The header and the end of the gzip member are passed over: the check value in the data header decides.
  Inflation stream;
  stream.next_in = reinterpret_cast<Bytef *>(const_cast<char *>(data.data() + GzipHeader));
  stream.avail_in = static_cast<uInt>(data.size() - GzipHeader - GzipEnd);
  std::array<char16_t, 32768> piece;
  auto *const bytes = reinterpret_cast<Bytef *>(piece.data());
  uLong adler = 1;
  // Negative window bits mean bare deflate data, which is what remains without the gzip header and
  // end.
  int code = inflateInit2(&stream, -MAX_WBITS);
  while (code == Z_OK) {
    // Room is never given beyond the stated length: for 70000 bytes it is 65536, then 4464, then 0
    // if the end has not been seen yet. With no room inflate can still reach the end of the
    // stream, but not put out another byte.
    const size_t room = std::min(sizeof piece, pmmlLength - stream.total_out);
    stream.next_out = bytes;
    stream.avail_out = static_cast<uInt>(room);
    code = inflate(&stream, Z_NO_FLUSH);
    const size_t length = room - stream.avail_out;
    adler = ::adler32(adler, bytes, static_cast<uInt>(length));
    if (length > 1 && !take({piece.data(), length / 2})) return 1;
  }

  const size_t length = stream.total_out;
  QRVTRACE(QRV_MODELING, QRVTRC_ALL,
           "uncompress PMML, estimated length=" << pmmlLength << ", actual=" << length);
  if (code == Z_MEM_ERROR) return qrvRefuseModel(msg::noMemoryToDecompress);
  // No room is left, yet more would come. With room left the same code means that the data stopped
  // early, which counts as damaged below.
  if (code == Z_BUF_ERROR && stream.avail_out == 0) return qrvRefuseModel(msg::modelLongerThanStated);
  if (code == Z_VERSION_ERROR || code == Z_STREAM_ERROR)  // no fault of the data
    return qrvRefuseModel(msg::modelNotDecompressed, {code});
  if (code != Z_STREAM_END || adler != adler32) return qrvRefuseModel(msg::modelDamaged);
  if (length != pmmlLength)
    QRVTRACE(QRV_MODELING, QRVTRC_BASIC, "WARNING: uncompressed with faulty length from header!");
  return 0;
}

std::string QRVStoredModel::write() const {
  const std::u16string_view shortName = std::u16string_view(name).substr(0, LongestName);
  const std::string_view nameBytes =
      name.empty() ? "\0\0"sv
                   : std::string_view(reinterpret_cast<const char *>(shortName.data()), 2 * shortName.size());
  std::string bytes(Magic);
  bytes.reserve(NameAt + nameBytes.size() + DataAt + data.size());
  // These eight numbers end at 4 + 8 * 2 = 20, and the next three at 20 + 3 * 4 = 32, where the
  // name length belongs. A name of three units puts the data header at 34 + 6 = 40, an empty one
  // at 36.
  append<uint16_t>(bytes, {1, 1, uint16_t(kind), 1, uint16_t(NameAt + nameBytes.size()), 0, 0, 0});
  append<uint32_t>(bytes, {uint32_t(std::time(nullptr)), 0, 0});
  append<uint16_t>(bytes, {uint16_t(shortName.size())});
  bytes += nameBytes;
  bytes += DataMagic;
  append<uint32_t>(bytes, {UTF16BE, uint32_t(pmmlLength), uint32_t(data.size())});
  append<uint16_t>(bytes, {isCompressed});
  append<uint32_t>(bytes, {adler32});
  return bytes += data;
}
