// A stored model is read here as any other program can read it: bytes 12 and 13 tell where its data header
// begins, and 22 bytes behind that stands the document, in UTF-16BE: as a gzip member, or as it is when bytes
// 16 and 17 of the data header are 0; bytes 8 to 11 tell its length then.
#include "pmml.h"

#include <unicode/ucnv.h>
#include <unicode/unistr.h>
#include <zlib.h>

#include <memory>

#include "database.h"

using namespace std::string_view_literals;

namespace hrx {
namespace {

constexpr size_t dataHeaderAt = 12;
constexpr size_t lengthAt = 8, methodAt = 16, dataAt = 22;  // from the beginning of the data header
constexpr size_t longestDocument = 1 << 30;                 // bytes

constexpr char damaged[] = "The stored model is damaged.";

[[noreturn]] void fail(const std::string &text) {
  throw DatabaseError("22000", text);
}

size_t numberAt(std::string_view bytes, size_t position, size_t size) {
  size_t number = 0;
  for (unsigned char byte : bytes.substr(position, size)) number = number << 8 | byte;
  return number;
}

std::string unzip(std::string_view member) {
  z_stream stream{};
  stream.next_in = reinterpret_cast<Bytef *>(const_cast<char *>(member.data()));
  stream.avail_in = static_cast<uInt>(member.size());
  if (inflateInit2(&stream, MAX_WBITS + 16) != Z_OK) throw std::bad_alloc();
  const std::unique_ptr<z_stream, int (*)(z_stream *)> end(&stream, inflateEnd);
  std::string bytes;
  int code = Z_OK;
  while (code == Z_OK && bytes.size() < longestDocument) {
    char piece[65536];
    stream.next_out = reinterpret_cast<Bytef *>(piece);
    stream.avail_out = sizeof piece;
    code = inflate(&stream, Z_NO_FLUSH);
    bytes.append(piece, sizeof piece - stream.avail_out);
  }
  if (code != Z_STREAM_END) fail(damaged);
  return bytes;
}

std::string toUTF8(std::string_view bytes, const std::string &encoding) {
  const icu::UnicodeString units(bytes.data(), static_cast<int32_t>(bytes.size()), encoding.c_str());
  if (units.isBogus()) fail("The document has an unknown encoding: " + encoding);
  std::string text;
  return units.toUTF8String(text);
}

// The encoding of a plain document: by its byte order mark, which is taken away, or as it declares.
std::string takeEncoding(std::string_view &document) {
  UErrorCode error = U_ZERO_ERROR;
  int32_t markLength = 0;
  const char *marked = ucnv_detectUnicodeSignature(document.data(), static_cast<int32_t>(document.size()),
                                                   &markLength, &error);
  document.remove_prefix(static_cast<size_t>(markLength));
  if (marked) return marked;
  const std::string_view declaration = document.substr(0, document.find('>'));
  const size_t name = declaration.find("encoding=");
  if (!declaration.starts_with("<?xml") || name == declaration.npos) return "UTF-8";
  const std::string_view quoted = declaration.substr(name + "encoding="sv.size());
  const size_t end = quoted.find_first_of("\"'", 1);
  return std::string(quoted.substr(std::min<size_t>(1, quoted.size()), end - 1));
}

std::string readDocument(std::string_view model) {
  if (model.starts_with("QRV\0"sv) && model.size() > dataHeaderAt + 1) {
    const size_t dataHeader = numberAt(model, dataHeaderAt, 2);
    if (dataHeader + dataAt > model.size()) fail(damaged);
    const std::string_view header = model.substr(dataHeader), data = header.substr(dataAt);
    if (numberAt(header, methodAt, 2) != 0) return toUTF8(unzip(data), "UTF-16BE");
    const size_t length = numberAt(header, lengthAt, 4);
    if (length > data.size()) fail(damaged);
    return toUTF8(data.substr(0, length), "UTF-16BE");
  }
  const std::string encoding = takeEncoding(model);
  return toUTF8(model, encoding);
}

// ---- One element a line --------------------------------------------------------------------------------

// Of the tag that the text begins with. The value of an attribute may hold a ">".
size_t tagLength(std::string_view xml) {
  for (size_t i = 0; i < xml.size(); ++i) {
    if (xml[i] == '>') return i + 1;
    if (xml[i] == '"' || xml[i] == '\'') i = std::min(xml.find(xml[i], i + 1), xml.size());
  }
  return xml.size();
}

// Of the tag, comment or section that the text begins with, or of the characters up to the next one.
size_t pieceLength(std::string_view xml) {
  const auto through = [xml](std::string_view mark) {
    const size_t found = xml.find(mark, "<!--"sv.size());
    return found == xml.npos ? xml.size() : found + mark.size();
  };
  if (xml.starts_with("<!--")) return through("-->");
  if (xml.starts_with("<![CDATA[")) return through("]]>");
  return xml.starts_with('<') ? tagLength(xml) : std::min(xml.find('<'), xml.size());
}

std::string indented(std::string_view xml) {
  // In levels. Without it the text of a deep tree would grow with the square of its depth.
  constexpr size_t deepestIndent = 40;
  std::string text = R"(<?xml version="1.0" encoding="UTF-8"?>)";
  size_t depth = 0;
  bool followsText = false, followsStart = false;
  while (!xml.empty()) {
    const std::string_view piece = xml.substr(0, pieceLength(xml));
    xml.remove_prefix(piece.size());
    const bool isText = piece[0] != '<' || piece.starts_with("<![CDATA[");
    const bool isBlank = piece.find_first_not_of(" \t\r\n") == piece.npos;
    if (isBlank || piece.starts_with("<?xml ")) continue;

    const bool isEnd = piece.starts_with("</");
    const bool isStart = !isText && !isEnd && !piece.ends_with("/>") && piece.find_first_of("!?") != 1;
    if (isEnd && depth > 0) --depth;
    if (!isText && !followsText && !(isEnd && followsStart))
      text.append("\n").append(2 * std::min(depth, deepestIndent), ' ');
    text += piece;
    if (isStart) ++depth;
    followsText = isText;
    followsStart = isStart;
  }
  return text;
}

}  // namespace

std::string readablePMML(std::string_view model) {
  const std::string document = readDocument(model);
  if (document.find("<PMML") == document.npos)
    fail("The value is neither a stored model nor a PMML document.");
  return indented(document);
}

}  // namespace hrx
