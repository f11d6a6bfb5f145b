// A stored model is read here as any other program can read it: bytes 12 and 13 tell where its data header
// begins, and 22 bytes behind that stands the document, in UTF-16BE: as a gzip member, or as it is when bytes
// 16 and 17 of the data header are 0; bytes 8 to 11 tell its length then.
//
// A document can be far larger than its model. It is unpacked, converted and laid out piece by piece, so that
// only its text takes memory.
#include "pmml.h"

#include <unicode/ucnv.h>
#include <zlib.h>

#include <memory>

#include "database.h"

using namespace std::string_view_literals;

namespace hrx {
namespace {

constexpr size_t dataHeaderAt = 12;
constexpr size_t lengthAt = 8, methodAt = 16, dataAt = 22;  // from the beginning of the data header
constexpr size_t pieceSize = 65536;                         // bytes

constexpr char damaged[] = "The stored model is damaged.";

[[noreturn]] void fail(const std::string &text) {
  throw DatabaseError("22000", text);
}

size_t numberAt(std::string_view bytes, size_t position, size_t size) {
  size_t number = 0;
  for (unsigned char byte : bytes.substr(position, size)) number = number << 8 | byte;
  return number;
}

// ---- One element a line --------------------------------------------------------------------------------

constexpr size_t endless = std::string_view::npos;  // a length: the end has not come yet

// The length of the text up to the end of the mark.
size_t lengthThrough(std::string_view mark, std::string_view xml, size_t from) {
  const size_t found = xml.find(mark, from);
  return found == xml.npos ? endless : found + mark.size();
}

// The length of the tag that the text begins with. The value of an attribute may hold a ">".
size_t tagLength(std::string_view xml) {
  for (size_t i = 0; i < xml.size(); ++i) {
    if (xml[i] == '>') return i + 1;
    if (xml[i] == '"' || xml[i] == '\'') i = std::min(xml.find(xml[i], i + 1), xml.size());
  }
  return endless;
}

// The length of the tag, comment or section that the text begins with, or of the characters up to the next one.
size_t markupLength(std::string_view xml) {
  constexpr std::string_view comment = "<!--", section = "<![CDATA[";
  if (!xml.starts_with('<')) return xml.find('<');
  if (xml.starts_with(comment)) return lengthThrough("-->", xml, comment.size());
  if (xml.starts_with(section)) return lengthThrough("]]>", xml, section.size());
  const bool mayBecomeSection = xml.size() < section.size() && xml.starts_with("<!");
  return mayBecomeSection ? endless : tagLength(xml);
}

// Lays out a document that comes in pieces, which may end anywhere.
class Layout {
public:
  explicit Layout(size_t longestText) : ivLongestText(longestText) {}

  void add(std::string_view piece) {
    ivRest += piece;
    if (ivRest.size() >= ivEnough) write(false);
  }
  std::string finish() {
    write(true);
    if (!ivHasModel) fail("The value is neither a stored model nor a PMML document.");
    return std::move(ivText);
  }

private:
  void write(bool isLast) {
    std::string_view xml = ivRest;
    while (!xml.empty()) {
      size_t length = markupLength(xml);
      if (length == endless && !isLast) break;
      length = std::min(length, xml.size());
      writeMarkup(xml.substr(0, length));
      xml.remove_prefix(length);
    }
    ivRest.erase(0, ivRest.size() - xml.size());
    ivEnough = 2 * ivRest.size();  // so that long markup is not searched for its end with each piece
    if (ivText.size() + ivRest.size() > ivLongestText) fail("The model is too large to show.");
  }

  void writeMarkup(std::string_view markup) {
    // In levels. Without it the text of a deep tree would grow with the square of its depth.
    constexpr size_t deepestIndent = 40;
    const bool isText = markup[0] != '<' || markup.starts_with("<![CDATA[");
    const bool isBlank = markup.find_first_not_of(" \t\r\n") == markup.npos;
    if (isBlank || markup.starts_with("<?xml ")) return;

    const bool isEnd = markup.starts_with("</");
    const bool isStart = !isText && !isEnd && !markup.ends_with("/>") && markup.find_first_of("!?") != 1;
    if (isEnd && ivDepth > 0) --ivDepth;
    if (!isText && !ivFollowsText && !(isEnd && ivFollowsStart))
      ivText.append("\n").append(2 * std::min(ivDepth, deepestIndent), ' ');
    ivText += markup;
    if (isStart) ++ivDepth;
    ivFollowsText = isText;
    ivFollowsStart = isStart;
    ivHasModel = ivHasModel || markup.starts_with("<PMML");
  }

  const size_t ivLongestText;
  std::string ivText = R"(<?xml version="1.0" encoding="UTF-8"?>)";
  std::string ivRest;   // what has no end yet
  size_t ivEnough = 0;  // the size of ivRest from which on it is read again
  size_t ivDepth = 0;
  bool ivFollowsText = false, ivFollowsStart = false, ivHasModel = false;
};

// ---- The document --------------------------------------------------------------------------------------

// Converts a document that comes in pieces, which may end within a character.
class Decoder {
public:
  Decoder(const std::string &encoding, Layout &layout)
      : ivFrom(open(encoding)), ivTo(open("UTF-8")), ivLayout(layout) {}

  void add(std::string_view bytes, bool isLast) {
    const char *source = bytes.data();
    UErrorCode error;
    do {
      char *target = ivText;
      error = U_ZERO_ERROR;
      ucnv_convertEx(ivTo.get(), ivFrom.get(), &target, std::end(ivText), &source,
                     bytes.data() + bytes.size(), ivUnits, &ivUnitsRead, &ivUnitsWritten, std::end(ivUnits),
                     false, isLast, &error);
      ivLayout.add({ivText, target});
    } while (error == U_BUFFER_OVERFLOW_ERROR);
    if (error == U_MEMORY_ALLOCATION_ERROR) throw std::bad_alloc();
    if (U_FAILURE(error)) fail(damaged);
  }

private:
  using Converter = std::unique_ptr<UConverter, void (*)(UConverter *)>;

  static Converter open(const std::string &encoding) {
    UErrorCode error = U_ZERO_ERROR;
    Converter converter(ucnv_open(encoding.c_str(), &error), ucnv_close);
    if (error == U_MEMORY_ALLOCATION_ERROR) throw std::bad_alloc();
    if (U_FAILURE(error)) fail("The document has an unknown encoding: " + encoding);
    return converter;
  }

  const Converter ivFrom, ivTo;
  Layout &ivLayout;
  char ivText[pieceSize];
  UChar ivUnits[1024];  // on their way from the one encoding to the other
  UChar *ivUnitsRead = ivUnits, *ivUnitsWritten = ivUnits;
};

void unzip(std::string_view member, Decoder &decoder) {
  z_stream stream{};
  stream.next_in = reinterpret_cast<Bytef *>(const_cast<char *>(member.data()));
  stream.avail_in = static_cast<uInt>(member.size());
  if (inflateInit2(&stream, MAX_WBITS + 16) != Z_OK) throw std::bad_alloc();
  const std::unique_ptr<z_stream, int (*)(z_stream *)> end(&stream, inflateEnd);
  int code = Z_OK;
  while (code == Z_OK) {
    char piece[pieceSize];
    stream.next_out = reinterpret_cast<Bytef *>(piece);
    stream.avail_out = sizeof piece;
    code = inflate(&stream, Z_NO_FLUSH);
    decoder.add({piece, sizeof piece - stream.avail_out}, code == Z_STREAM_END);
  }
  if (code == Z_MEM_ERROR) throw std::bad_alloc();
  if (code != Z_STREAM_END) fail(damaged);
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

void readStoredModel(std::string_view model, Layout &layout) {
  const size_t dataHeader = numberAt(model, dataHeaderAt, 2);
  if (dataHeader + dataAt > model.size()) fail(damaged);
  const std::string_view header = model.substr(dataHeader), data = header.substr(dataAt);
  Decoder decoder("UTF-16BE", layout);
  if (numberAt(header, methodAt, 2) != 0) return unzip(data, decoder);
  const size_t length = numberAt(header, lengthAt, 4);
  if (length > data.size()) fail(damaged);
  decoder.add(data.substr(0, length), true);
}

}  // namespace

std::string readablePMML(std::string_view model, size_t longestText) {
  Layout layout(longestText);
  if (model.starts_with("QRV\0"sv) && model.size() > dataHeaderAt + 1) {
    readStoredModel(model, layout);
  } else {
    const std::string encoding = takeEncoding(model);
    Decoder(encoding, layout).add(model, true);
  }
  return layout.finish();
}

}  // namespace hrx
