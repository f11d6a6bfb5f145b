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

constexpr size_t DataHeaderAt = 12;
constexpr size_t LengthAt = 8, MethodAt = 16, DataAt = 22;  // from the beginning of the data header
constexpr size_t LongestDocument = 1 << 30;                 // bytes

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
  while (code == Z_OK && bytes.size() < LongestDocument) {
    char piece[65536];
    stream.next_out = reinterpret_cast<Bytef *>(piece);
    stream.avail_out = sizeof piece;
    code = inflate(&stream, Z_NO_FLUSH);
    bytes.append(piece, sizeof piece - stream.avail_out);
  }
  if (code != Z_STREAM_END) fail("The stored model is damaged.");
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
  if (model.starts_with("QRV\0"sv) && model.size() > DataHeaderAt + 1) {
    const size_t dataHeader = numberAt(model, DataHeaderAt, 2);
    if (dataHeader + DataAt > model.size()) fail("The stored model is damaged.");
    const std::string_view header = model.substr(dataHeader), data = header.substr(DataAt);
    if (numberAt(header, MethodAt, 2) != 0) return toUTF8(unzip(data), "UTF-16BE");
    const size_t length = numberAt(header, LengthAt, 4);
    if (length > data.size()) fail("The stored model is damaged.");
    return toUTF8(data.substr(0, length), "UTF-16BE");
  }
  const std::string encoding = takeEncoding(model);
  return toUTF8(model, encoding);
}

// ---- One element a line --------------------------------------------------------------------------------

// Takes the tag, comment or section that the text begins with, or the characters up to the next one.
std::string_view takePiece(std::string_view &xml) {
  size_t end = 0;
  if (xml[0] != '<') {
    end = xml.find('<');
  } else if (xml.starts_with("<!--") || xml.starts_with("<![CDATA[")) {
    const size_t mark = xml.find(xml[2] == '-' ? "-->" : "]]>", 4);
    end = mark == xml.npos ? mark : mark + 3;
  } else {
    char quote = 0;  // around the value of an attribute, which may hold a ">"
    while (end < xml.size() && (quote || xml[end] != '>')) {
      const char character = xml[end++];
      if (quote ? character == quote : character == '"' || character == '\'') quote = quote ? 0 : character;
    }
    ++end;
  }
  const std::string_view piece = xml.substr(0, end);
  xml.remove_prefix(piece.size());
  return piece;
}

std::string indented(std::string_view xml) {
  constexpr size_t DeepestIndent =
      40;  // levels; or the text of a deep tree grows with the square of its depth
  std::string text = R"(<?xml version="1.0" encoding="UTF-8"?>)";
  size_t depth = 0;
  bool followsText = false, followsStart = false;
  while (!xml.empty()) {
    const std::string_view piece = takePiece(xml);
    const bool isText = piece[0] != '<' || piece.starts_with("<![CDATA[");
    const bool isBlank = piece.find_first_not_of(" \t\r\n") == piece.npos;
    if (isBlank || piece.starts_with("<?xml ")) continue;

    const bool isEnd = piece.starts_with("</");
    const bool isStart = !isText && !isEnd && !piece.ends_with("/>") && piece.find_first_of("!?") != 1;
    if (isEnd && depth > 0) --depth;
    if (!isText && !followsText && !(isEnd && followsStart))
      text.append("\n").append(2 * std::min(depth, DeepestIndent), ' ');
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
