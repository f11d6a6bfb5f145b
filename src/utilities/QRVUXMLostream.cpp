#include "QRVUXMLostream.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <iostream>

#include "QRVString.h"

namespace {

// What is written for a byte that cannot stand for itself: null for all others, empty for what XML cannot
// hold.
using Escapes = std::array<const char *, 256>;

constexpr Escapes characterEscapes = [] {
  Escapes escapes = {};
  std::fill_n(escapes.begin(), ' ', "");
  escapes['\t'] = escapes['\n'] = escapes['\r'] = nullptr;
  escapes['&'] = "&amp;";
  escapes['<'] = "&lt;";
  escapes['>'] = "&gt;";  // only in "]]>", which would end a section
  return escapes;
}();

// Whoever reads an attribute gets blanks for its tabs and line ends, unless they are references.
constexpr Escapes attributeEscapes = [] {
  Escapes escapes = characterEscapes;
  escapes['\t'] = "&#9;";
  escapes['\n'] = "&#10;";
  escapes['\r'] = "&#13;";
  escapes['"'] = "&quot;";
  escapes['>'] = nullptr;
  return escapes;
}();

}  // namespace

void QRVUXMLostream::writeEscaped(std::string_view text, Text kind) {
  const Escapes &escapes = kind == ATTRIBUTE ? attributeEscapes : characterEscapes;
  std::size_t written = 0;
  for (std::size_t i = 0; i < text.size(); ++i) {
    const char *escape = escapes[static_cast<unsigned char>(text[i])];
    if (!escape || (text[i] == '>' && !text.substr(0, i).ends_with("]]"))) continue;
    if (!*escape) ivOut.setstate(std::ios::failbit);
    write(text.substr(written, i - written));
    write(escape);
    written = i + 1;
  }
  write(text.substr(written));
}

void QRVUXMLostream::writeInteger(long value) {
  char text[24];
  write({text, std::to_chars(text, std::end(text), value).ptr});
}

void QRVUXMLostream::writeReal(double value) {
  char text[64];
  const int precision = static_cast<int>(std::min<std::streamsize>(ivOut.precision(), 40));
  write({text, std::to_chars(text, std::end(text), value, std::chars_format::general, precision).ptr});
}

// ---- Tags
// -----------------------------------------------------------------------------------------------------------

void QRVUXMLostream::flushPendingStuff(int indentDelta) {
  if (!ivPendingClose.empty()) {
    write(ivPendingClose);
    write("\n");
    ivPendingClose = {};
    ivNeedsIndent = true;
  }
  if (!ivNeedsIndent) return;
  ivNeedsIndent = false;
  for (int blanks = static_cast<int>(ivNames.size()) + indentDelta; blanks > 0; --blanks) ivOut.put(' ');
}

// Ends the start tag of the element that gets content, and begins the next line.
void QRVUXMLostream::beginLine() {
  if (ivOpen) ivPendingClose = ">";
  ivOpen = false;
  flushPendingStuff();
}

void QRVUXMLostream::startElem(std::string_view name) {
  beginLine();
  write("<");
  write(name);
  ivNames.push_back(name);
  ivOpen = true;
}

void QRVUXMLostream::closeElemEmpty(std::string_view name) {
  endNesting(name);
  ivPendingClose = "/>";
  ivOpen = false;
}

void QRVUXMLostream::endElem(std::string_view name) {
  if (ivOpen) return closeElemEmpty(name);
  flushPendingStuff(-1);
  write("</");
  write(name);
  ivPendingClose = ">";
  endNesting(name);
}

void QRVUXMLostream::endNesting(std::string_view name) {
  if (ivNames.empty()) return;
  const std::string_view open = ivNames.back();
  ivNames.pop_back();
  if (open != name) std::cerr << "NestTable[" << ivNames.size() << "]=" << open << "!=" << name << std::endl;
}

void QRVUXMLostream::beginAggregation(std::string_view prefix, std::string_view name) {
  beginLine();
  if (name.empty()) return;
  write("<");
  write(prefix);
  write(".");
  write(name);
  write(">\n");
  ivNeedsIndent = true;
  ivNames.push_back(name);
}

void QRVUXMLostream::endAggregation(std::string_view prefix, std::string_view name) {
  if (name.empty()) return;
  flushPendingStuff(-1);
  write("</");
  write(prefix);
  write(".");
  write(name);
  write(">\n");
  ivNeedsIndent = true;
  endNesting(name);
}

// ---- What stands in and between the tags
// ------------------------------------------------------------------------------

void QRVUXMLostream::writeXMLdecl() {
  write("<?xml version=\"1.0\" encoding=\"");
  write(QRVString::getConverterName(QRVString::getDefaultConverter()).view());
  write("\" ?>\n");
  ivNeedsIndent = true;
}

void QRVUXMLostream::writePIqrv(std::string_view name, int value) {
  flushPendingStuff();
  write("<?qrv");
  writeAttr(name, value);
  write(" ?>\n");
}

void QRVUXMLostream::beginAttr(std::string_view name) {
  write(" ");
  write(name);
  write("=\"");
}

void QRVUXMLostream::writeAttr(std::string_view name, std::string_view value) {
  beginAttr(name);
  writeEscaped(value, ATTRIBUTE);
  write("\"");
}

void QRVUXMLostream::endStartTag() {
  if (ivOpen) write(">");
  ivOpen = false;
}

void QRVUXMLostream::writePCDATA(std::string_view text) {
  endStartTag();
  writeEscaped(text, CHARACTERS);
}

void QRVUXMLostream::startCDATAsect() {
  beginLine();
  write("<![CDATA[");
}

void QRVUXMLostream::endCDATAsect() {
  write("]]>");
}
