/*
 * Reads words and lines from one stream, with room for a single word that was read too early. The
 * optional checks put such a word into ivGivenBack, and readToken and getLine take it from there
 * before they go on in the stream. The numbers and the other checks are built on readToken, and
 * all line readers on getWholeLine.
 */
#include "QRVBuffer.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <utility>

#include "QRVDMessages.h"
#include "QRVMessages.h"
#include "QRVTextValue.h"

namespace {

void raiseUnexpected(const QRVString &word, const char *expected, short severity = QRV_ERROR) {
  QRVMsg::exception(severity, QRV_DATA_ACCESS, msg::unexpectedWord, {word, expected});
}

template <class Number>
std::optional<Number> asNumber(const QRVString &word, std::optional<Number> read(std::string_view)) {
  const std::optional<Number> number = read(word.view());
  // stringToReal also accepts words such as "inf" and "nan", which are refused here. So is the
  // empty word at the end of the text.
  if (number && std::isfinite(*number)) return number;
  raiseUnexpected(word, "number");
  return std::nullopt;
}

}  // namespace

QRVString QRVBuffer::readToken() {
  // Emptied in the same step, so that the word is delivered once.
  QRVString word = std::exchange(ivGivenBack, {});
  if (word.isEmpty()) ivStream >> word;
  return word;
}

bool QRVBuffer::checkToken(const char *keyword, short severity) {
  const QRVString word = readToken();
  if (word == keyword) return true;
  raiseUnexpected(word, keyword, severity);
  return false;
}

bool QRVBuffer::checkOptionalToken(const char *keyword) {
  return checkOptionalTokens({&keyword, 1}).has_value();
}

std::optional<size_t> QRVBuffer::checkOptionalTokens(std::span<const char *const> keywords) {
  QRVString word = readToken();
  for (size_t i = 0; i < keywords.size(); ++i)
    if (word == keywords[i]) return i;
  // At the end of the text this gives back an empty word, which is the same as none.
  ivGivenBack = std::move(word);
  return std::nullopt;
}

// Unlike the optional check, this uses up the word even when it fits none of the keywords. The
// list of accepted ones grows along the way and is complete when the message needs it.
std::optional<size_t> QRVBuffer::checkTokens(std::span<const char *const> keywords, short severity) {
  const QRVString word = readToken();
  QRVString accepted;
  for (size_t i = 0; i < keywords.size(); ++i) {
    if (word == keywords[i]) return i;
    accepted += i == 0 ? "" : ", ";
    accepted += keywords[i];
  }
  QRVMsg::exception(severity, QRV_DATA_ACCESS, msg::unknownWord, {word, accepted});
  return std::nullopt;
}

std::optional<long> QRVBuffer::readInteger() {
  return asNumber(readToken(), stringToInteger);
}

std::optional<double> QRVBuffer::readReal() {
  return asNumber(readToken(), stringToReal);
}

void QRVBuffer::extend(size_t lineSize) {
  if (lineSize <= ivLineSize) return;
  ivLineSize = lineSize;
  QRVMsg::trace(QRV_DATA_ACCESS, 1, msg::lineBufferEnlarged, {lineSize});
}

// A last line without a line end is still delivered; the call after it warns. The size only
// decides about trace records: a line of 2500 bytes takes it from 1000 to 2000 and then to 4000.
std::optional<QRVString> QRVBuffer::getWholeLine(bool trimTrailingBlanks) {
  if (!ivStream.good()) {
    qrvWarn(msg::textEndedBeforeLine);
    return std::nullopt;
  }
  QRVString line;
  getline(ivStream, line, '\n');
  while (line.length() >= ivLineSize) extend(2 * ivLineSize);
  return trimTrailingBlanks ? QRVString(qrvRemoveTrailingBlanks(line.view())) : line;
}

std::optional<QRVString> QRVBuffer::getWholeLineTail(size_t skip, bool trimTrailingBlanks) {
  const std::optional<QRVString> line = getWholeLine(trimTrailingBlanks);
  if (!line) return std::nullopt;
  // substr throws when it starts behind the end, so a line shorter than skip gives an empty text.
  return QRVString(line->view().substr(std::min<size_t>(skip, line->length())));
}

std::optional<QRVString> QRVBuffer::getPromisedLine() {
  // After the last line end the stream is still good, and getWholeLine alone would deliver one
  // more empty line.
  ivStream.peek();  // which notices the end
  return getWholeLine();
}

std::optional<QRVString> QRVBuffer::getLine(EmptyLines emptyLines) {
  for (;;) {
    const QRVString word = std::exchange(ivGivenBack, {});
    // When the word given back was the last of the text, the stream has ended, but the word is
    // still a line. With "MARITAL" given back and " STATUS" left in the stream, the line is
    // "MARITAL STATUS".
    const std::optional<QRVString> rest = word.isEmpty() || ivStream.good() ? getWholeLine() : QRVString();
    if (!rest) return std::nullopt;
    const QRVString line = word + *rest;
    std::string_view text = qrvRemoveTrailingBlanks(line.view());
    text.remove_prefix(std::min(text.find_first_not_of(' '), text.size()));
    if (!text.empty() || emptyLines == KEEP_EMPTY) return QRVString(text);
  }
}

// A count of 2 means three lines, joined by two line ends. Empty lines before the count are
// skipped, but those within the text belong to it.
std::optional<QRVString> QRVBuffer::getText() {
  const std::optional<QRVString> countLine = getLine();
  const long nbLineEnds = countLine ? std::strtol(countLine->c_str(), nullptr, 10) : -1;
  if (nbLineEnds < 0) return std::nullopt;

  std::optional<QRVString> text = getLine(KEEP_EMPTY);
  for (long i = 0; text && i < nbLineEnds; ++i) {
    const std::optional<QRVString> line = getLine(KEEP_EMPTY);
    if (!line) return std::nullopt;  // the text ends before its time, whatever it says
    *text += "\n";
    *text += line->view();
  }
  return text;
}
