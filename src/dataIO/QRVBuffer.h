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

#include "QRVMsg.h"
#include "QRVString.h"
#include "export.h"

class QRV_EXPORT QRVBuffer {
public:
  explicit QRVBuffer(std::istream &stream) : ivStream(stream) {}  // which outlives the reader
  std::istream &getStream() const { return ivStream; }

  // ---- Words ----------------------------------------------------------------------------------------------
  QRVString readToken();  // empty at the end of the text
  bool checkToken(const char *keyword, short severity = QRV_ERROR);
  bool checkOptionalToken(const char *keyword);
  // Which of them it is.
  std::optional<size_t> checkTokens(std::span<const char *const> keywords, short severity = QRV_ERROR);
  std::optional<size_t> checkOptionalTokens(std::span<const char *const> keywords);
  std::optional<long> readInteger();
  std::optional<double> readReal();
  std::optional<long> readIntegerAfter(const char *keyword) {
    return checkToken(keyword) ? readInteger() : std::nullopt;
  }

  // ---- Lines ----------------------------------------------------------------------------------------------
  enum EmptyLines : bool { SKIP_EMPTY, KEEP_EMPTY };
  std::optional<QRVString> getLine(EmptyLines emptyLines = SKIP_EMPTY);  // without the blanks around it
  std::optional<QRVString> getLineAfter(const char *keyword) {
    return checkToken(keyword) ? getLine() : std::nullopt;
  }
  // These three know nothing of a word that was given back, which stays so.
  std::optional<QRVString> getWholeLine(bool trimTrailingBlanks = false);           // as it stands
  std::optional<QRVString> getWholeLineTail(size_t skip, bool trimTrailingBlanks);  // without its first bytes
  std::optional<QRVString> getPromisedLine();  // as it stands; behind the last line end there is none
  // A text of several lines, without the blanks around each. The line before it tells how many line ends the
  // text holds, or with a number below 0 that there is none.
  std::optional<QRVString> getText();
  // Lines may have any length. A size in bytes above all before it, of a line or a record, is worth a trace record.
  void extend(size_t lineSize);

private:
  std::istream &ivStream;
  QRVString ivGivenBack;  // empty: no word
  size_t ivLineSize = 1000;
};
