// The text of a number, the same wherever the server writes one, but for the decimals of a DECIMAL column: a category
// that a model has learned from a column is found again by the value that qrv_record writes.
#pragma once

#include <charconv>
#include <iterator>
#include <string>
#include <string_view>

namespace hrx {

constexpr size_t longestNumber = std::string_view("-2.2250738585072014e-308").size();

// As many digits as it takes to read the number back unchanged.
template <class Number>
void appendNumber(std::string &text, Number number) {
  if (number == 0) number = 0;  // without a sign
  char digits[longestNumber];
  text.append(digits, std::to_chars(digits, std::end(digits), number).ptr);
}

}  // namespace hrx
