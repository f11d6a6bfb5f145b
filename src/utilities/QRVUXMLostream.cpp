#include "QRVUXMLostream.h"

#include <algorithm>
#include <charconv>
#include <iostream>
#include <sstream>

#include "QRVString.h"

// ---- Texts and numbers ------------------------------------------------------------------------------------

// What is written in the place of a byte: null for one that is written as it is, empty for one that XML can't
// hold.
constexpr QRVUXMLostream::Escapes QRVUXMLostream::cvCharacterEscapes = [] {
  Escapes escapes = {};
  std::fill_n(escapes.begin(), ' ', "");
  escapes['\t'] = escapes['\n'] = escapes['\r'] = nullptr;
  escapes['&'] = "&amp;";
  escapes['<'] = "&lt;";
  escapes['>'] = "&gt;";  // only in "]]>", which is no text but the end of a section
  return escapes;
}();

// A reader of XML makes blanks of the tabs and line ends in an attribute, unless they are written as
// references.
constexpr QRVUXMLostream::Escapes QRVUXMLostream::cvAttributeEscapes = [] {
  Escapes escapes = cvCharacterEscapes;
  escapes['\t'] = "&#9;";
  escapes['\n'] = "&#10;";
  escapes['\r'] = "&#13;";
  escapes['"'] = "&quot;";
  escapes['>'] = nullptr;
  return escapes;
}();

std::string_view QRVUXMLostream::escaped(std::string_view text, const Escapes &escapes) {
  ivEscaped.clear();
  std::size_t done = 0;
  for (std::size_t i = 0; i < text.size(); ++i) {
    const char *escape = escapes[static_cast<unsigned char>(text[i])];
    if (!escape || (text[i] == '>' && !text.substr(0, i).ends_with("]]"))) continue;
    if (!*escape) ivOut.setstate(std::ios::failbit);
    ivEscaped.append(text, done, i - done).append(escape);
    done = i + 1;
  }
  if (done == 0) return text;
  return ivEscaped.append(text, done);
}

std::string_view QRVUXMLostream::textOfInteger(long value) {
  return {ivNumber.data(), std::to_chars(ivNumber.begin(), ivNumber.end(), value).ptr};
}

std::string_view QRVUXMLostream::textOfReal(double value) {
  constexpr auto formatFlags =
      std::ios::floatfield | std::ios::showpoint | std::ios::showpos | std::ios::uppercase;
  if (ivOut.flags() & formatFlags) {  // rare, and a stream is slow
    std::ostringstream text;
    text.exceptions(std::ios::badbit);
    text.imbue(std::locale::classic());
    text.flags(ivOut.flags());
    text.precision(ivOut.precision());
    text << value;
    return ivEscaped = text.str();
  }
  const int precision = static_cast<int>(std::min<std::streamsize>(ivOut.precision(), 40));
  const auto end =
      std::to_chars(ivNumber.begin(), ivNumber.end(), value, std::chars_format::general, precision);
  return {ivNumber.data(), end.ptr};
}

void QRVUXMLostream::writeAttr(std::string_view name, std::string_view value) {
  write(" ", name, "=\"", escaped(value, cvAttributeEscapes), "\"");
}

void QRVUXMLostream::writePCDATA(std::string_view text) {
  write(endOfStartTag(), escaped(text, cvCharacterEscapes));
}

// ---- Elements ---------------------------------------------------------------------------------------------

void QRVUXMLostream::flushPendingStuff(int indentDelta) {
  const bool newLine = !ivPendingClose.empty();
  if (!newLine && !ivNeedsIndent) return;
  // There is an end to the indentation, or the text of a deep tree would grow with the square of its depth.
  constexpr std::string_view deepest = "                                ";
  const int blanks = std::max(0, static_cast<int>(ivNames.size()) + indentDelta);
  write(ivPendingClose, newLine ? "\n" : "", deepest.substr(0, blanks));
  ivPendingClose = {};
  ivNeedsIndent = false;
}

// Begins whatever stands inside the innermost element, whose start tag may still be open.
void QRVUXMLostream::beginLine() {
  if (ivOpen) ivPendingClose = endOfStartTag();
  flushPendingStuff();
}

void QRVUXMLostream::startElem(std::string_view name) {
  beginLine();
  write("<", name);
  ivNames.push_back(name);
  ivOpen = true;
}

void QRVUXMLostream::endElem(std::string_view name) {
  if (ivOpen) return closeElemEmpty(name);
  flushPendingStuff(-1);
  write("</", name);
  ivPendingClose = ">";
  endNesting(name);
}

void QRVUXMLostream::closeElemEmpty(std::string_view name) {
  ivPendingClose = "/>";
  ivOpen = false;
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
  write("<", prefix, ".", name, ">\n");
  ivNeedsIndent = true;
  ivNames.push_back(name);
}

void QRVUXMLostream::endAggregation(std::string_view prefix, std::string_view name) {
  if (name.empty()) return;
  flushPendingStuff(-1);
  write("</", prefix, ".", name, ">\n");
  ivNeedsIndent = true;
  endNesting(name);
}

// ---- What is no element -----------------------------------------------------------------------------------

void QRVUXMLostream::writeXMLdecl() {
  write("<?xml version=\"1.0\" encoding=\"", QRVString::getConverterName().view(), "\" ?>\n");
  ivNeedsIndent = true;
}

void QRVUXMLostream::writePIqrv(std::string_view name, int value) {
  flushPendingStuff();
  write("<?qrv ", name, "=\"", textOf(value), "\" ?>\n");
}

void QRVUXMLostream::startCDATAsect() {
  beginLine();
  write("<![CDATA[");
}
