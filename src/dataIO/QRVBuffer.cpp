#include "QRVBuffer.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdlib>
#include <utility>

#include "QRVMsg.h"
#include "QRVNumber.h"

namespace {

void refuse(const QRVString &word, const char *expected) {
  QRVMsg::exception(QRV_ERROR, QRV_DATA_ACCESS, 2001, {word, expected});
}

template <class Number>
std::optional<Number> asNumber(const QRVString &word) {
  const char *end = word.c_str() + word.length();
  Number number = 0;
  const auto [rest, error] = std::from_chars(word.c_str(), end, number);
  if (error == std::errc() && rest == end && std::isfinite(number)) return number;
  refuse(word, "number");
  return std::nullopt;
}

}  // namespace

QRVString QRVBuffer::readToken() {
  QRVString word = std::exchange(ivGivenBack, {});
  if (word.isEmpty()) ivStream >> word;
  return word;
}

bool QRVBuffer::checkToken(const char *keyword) {
  const QRVString word = readToken();
  if (word == keyword) return true;
  refuse(word, keyword);
  return false;
}

bool QRVBuffer::checkOptionalToken(const char *keyword) {
  QRVString word = readToken();
  if (word == keyword) return true;
  ivGivenBack = std::move(word);
  return false;
}

std::optional<size_t> QRVBuffer::checkTokens(std::span<const char *const> keywords) {
  const QRVString word = readToken();
  QRVString accepted;
  for (size_t i = 0; i < keywords.size(); ++i) {
    if (word == keywords[i]) return i;
    accepted += i == 0 ? "" : ", ";
    accepted += keywords[i];
  }
  QRVMsg::exception(QRV_ERROR, QRV_DATA_ACCESS, 2002, {word, accepted});
  return std::nullopt;
}

std::optional<long> QRVBuffer::readInteger() {
  return asNumber<long>(readToken());
}

std::optional<double> QRVBuffer::readReal() {
  return asNumber<double>(readToken());
}

std::optional<QRVString> QRVBuffer::getWholeLine() {
  if (ivGivenBack.isEmpty() && !ivStream.good()) {
    QRVMsg::exception(QRV_WARNING, QRV_DATA_ACCESS, 2006);
    return std::nullopt;
  }
  QRVString rest;
  getline(ivStream, rest, '\n');
  return std::exchange(ivGivenBack, {}) + rest;
}

std::optional<QRVString> QRVBuffer::getLine(EmptyLines emptyLines) {
  while (const std::optional<QRVString> line = getWholeLine()) {
    std::string_view text = qrvRemoveTrailingBlanks(line->view());
    text.remove_prefix(std::min(text.find_first_not_of(' '), text.size()));
    if (!text.empty() || emptyLines == KEEP_EMPTY) return QRVString(text);
  }
  return std::nullopt;
}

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
