// QRVBuffer reads texts of keywords and values: descriptions of data sources and fields, text result files.
//
//   datafields 2
//   MARITAL STATUS
//   cat single
//
// Words end at blanks and line ends. A value that may hold blanks has a line, or the rest of one, to itself.
//
//   if (!in.checkToken("datafields")) return QRV_ERROR;
//   const std::optional<long> count = in.readInteger();
//   if (!count) return QRV_ERROR;
//
// A word that is not the optional keyword is given back: the next read begins with it. Nothing else is read
// ahead, so that lists and matrices can be read from the stream in between. A check or a read that fails has
// been raised.
#pragma once

#include <istream>
#include <optional>
#include <span>

#include "QRVString.h"
#include "export.h"

class QRV_EXPORT QRVBuffer {
public:
  explicit QRVBuffer(std::istream &stream) : ivStream(stream) {}  // which outlives the reader

  // ---- Words ----------------------------------------------------------------------------------------------
  QRVString readToken();  // empty at the end of the text
  bool checkToken(const char *keyword);
  bool checkOptionalToken(const char *keyword);
  std::optional<size_t> checkTokens(std::span<const char *const> keywords);  // which of them it is
  std::optional<long> readInteger();
  std::optional<double> readReal();

  // ---- Lines ----------------------------------------------------------------------------------------------
  enum EmptyLines : bool { SKIP_EMPTY, KEEP_EMPTY };
  std::optional<QRVString> getLine(EmptyLines emptyLines = SKIP_EMPTY);  // without the blanks around it
  std::optional<QRVString> getWholeLine();                               // as it stands
  // A text of several lines, without the blanks around each. The line before it tells how many line ends the
  // text holds, or with a number below 0 that there is none.
  std::optional<QRVString> getText();

private:
  std::istream &ivStream;
  QRVString ivGivenBack;  // empty: no word
};
