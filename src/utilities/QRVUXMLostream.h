// Writes an XML document element by element onto a stream: models, statistics, matrices. Every element begins
// on a line of its own, indented by one blank for each that is open, up to 32:
//
//   QRVUXMLostream xml(out);
//   xml.startElem("Doc");
//   xml.writeAttr("x", 1);
//   xml.startElem("Body");             <Doc x="1">
//   xml.writePCDATA("x & y");           <Body>x &amp; y</Body>
//   xml.endElem("Body");               </Doc>
//   xml.endElem("Doc");
//   xml.flushPendingStuff();
//
// The end of a tag waits for what follows it, so that an element without content can end in "/>". Whoever
// ends the document calls flushPendingStuff, or the last ">" is missing.
//
// Texts are in the thread's default code page. A control character that XML can't hold makes the stream fail,
// like any other failure to write: the owner of the stream looks at its state when the document is complete.
#pragma once

#include <array>
#include <concepts>
#include <ostream>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>
#include <vector>

#include "export.h"

class QRV_EXPORT QRVUXMLostream {
public:
  explicit QRVUXMLostream(std::ostream &out) : ivOut(out) {}  // which must outlive the writer

  bool hasFailed() const { return ivOut.fail(); }

  void writeXMLdecl();
  void writePIqrv(std::string_view name, int value);  // the system's own instruction: <?qrv name="1" ?>

  // The writer keeps no copy of the name: it must stay valid to the end of the element.
  void startElem(std::string_view name);
  // For elements that hold only data, such as Array and MatCell. They are laid out like all others.
  void startElemCompact(std::string_view name) { startElem(name); }
  void startElemPrettyCompact(std::string_view name) { startElem(name); }
  // Ends the innermost element. A name that is not its name is reported on standard error, and written.
  void endElem(std::string_view name);
  void closeElemEmpty(std::string_view name);  // the same for an element that certainly has no content

  // Attributes follow their start tag. Real numbers have the format of the stream, six digits by default.
  void writeAttr(std::string_view name, std::string_view value);
  template <typename Number>
  requires std::is_arithmetic_v<Number>
  void writeAttr(std::string_view name, Number value) { write(" ", name, "=\"", textOf(value), "\""); }

  // Character data, in one or more pieces, before any child element.
  void writePCDATA(std::string_view text);
  template <typename Number>
  requires std::is_arithmetic_v<Number>
  void writePCDATA(Number value) { write(endOfStartTag(), textOf(value)); }

  // A section that the owner of the stream fills, writing to the stream itself.
  void startCDATAsect();
  void endCDATAsect() { write("]]>"); }

  // An element named prefix.name without attributes; nothing when the name is empty.
  void beginAggregation(std::string_view prefix, std::string_view name);
  void endAggregation(std::string_view prefix, std::string_view name);

  // Writes the end of the last tag if it still waits, and then begins the next line, indented for the open
  // elements and indentDelta more.
  void flushPendingStuff(int indentDelta = 0);

private:
  using Escapes = std::array<const char *, 256>;
  static const Escapes cvCharacterEscapes, cvAttributeEscapes;

  // The stream gets in one piece what belongs together: its calls cost more than the few bytes.
  template <typename... Pieces>
  void write(const Pieces &...pieces) {
    ivPiece.clear();
    (ivPiece.append(pieces), ...);
    ivOut.write(ivPiece.data(), static_cast<std::streamsize>(ivPiece.size()));
  }
  std::string_view endOfStartTag() { return std::exchange(ivOpen, false) ? ">" : ""; }
  void beginLine();
  void endNesting(std::string_view name);

  // These results are valid until the next one is asked for.
  std::string_view escaped(std::string_view text, const Escapes &escapes);
  std::string_view textOf(std::integral auto value) { return textOfInteger(static_cast<long>(value)); }
  std::string_view textOf(std::floating_point auto value) { return textOfReal(value); }
  std::string_view textOfInteger(long value);
  std::string_view textOfReal(double value);

  std::ostream &ivOut;
  std::vector<std::string_view> ivNames;  // of the open elements, the innermost last
  std::string_view ivPendingClose;        // ">" or "/>" of the last tag, while it waits
  bool ivOpen = false;                    // the start tag can still take attributes
  bool ivNeedsIndent = false;             // at the beginning of a line
  std::string ivPiece;
  std::string ivEscaped;
  std::array<char, 64> ivNumber;
};
