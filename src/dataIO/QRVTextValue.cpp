/*
 * Reads a whole text as one number, or gives nullopt.
 */
#include "QRVTextValue.h"

#include <charconv>

namespace {

template <class Number>
std::optional<Number> asNumber(std::string_view text) {
  text = qrvSkipToNumber(text);
  Number number = 0;
  const auto [rest, error] = std::from_chars(text.data(), text.data() + text.size(), number);
  // from_chars stops at the first character that does not fit: as long, "12  " is taken, but
  // "12.5" leaves ".5" and is refused, as is a number out of range.
  if (error != std::errc() || !onlyBlanks(text.substr(rest - text.data()))) return std::nullopt;
  return number;
}

}  // namespace

std::optional<long> stringToInteger(std::string_view text) {
  return asNumber<long>(text);
}

std::optional<double> stringToReal(std::string_view text) {
  return asNumber<double>(text);
}
