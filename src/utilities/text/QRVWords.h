// Words are what blanks separate, and a blank is every white space of Unicode. These work on UTF-16 units, and on
// the bytes of plain texts.
#pragma once

#include <unicode/uchar.h>

#include <algorithm>
#include <string_view>

// A single unit will do: no white space takes two.
inline bool qrvIsBlank(char16_t unit) {
  const bool isPrintable = unit > u' ' && unit < 0x7F;  // nearly always
  return !isPrintable && (unit == u' ' || u_isWhitespace(unit));
}

// The text without the blanks around it.
template <class Unit>
std::basic_string_view<Unit> qrvStrip(std::basic_string_view<Unit> text) {
  while (!text.empty() && qrvIsBlank(text.front())) text.remove_prefix(1);
  while (!text.empty() && qrvIsBlank(text.back())) text.remove_suffix(1);
  return text;
}

// Calls add(word) for each word, as long as it answers true. The result tells whether it always did.
template <class Unit, class Add>
bool qrvForEachWord(std::basic_string_view<Unit> text, Add add) {
  for (text = qrvStrip(text); !text.empty();) {
    const auto end = std::ranges::find_if(text, qrvIsBlank);
    if (!add(std::basic_string_view<Unit>(text.begin(), end))) return false;
    text = qrvStrip(std::basic_string_view<Unit>(end, text.end()));
  }
  return true;
}
