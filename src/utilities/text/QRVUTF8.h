// Texts in UTF-8, as the trace and the error log hold them whatever the code page of the call.
#pragma once

#include <unicode/utf8.h>

#include <string_view>

// At most this many bytes of the text, cut back to a character border.
inline std::string_view qrvCutUTF8(std::string_view text, size_t bytes) {
  while (bytes > 0 && bytes < text.size() && U8_IS_TRAIL(text[bytes])) --bytes;
  return text.substr(0, bytes);
}
