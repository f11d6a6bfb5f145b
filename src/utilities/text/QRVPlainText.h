// Plain text: printable ASCII and its white space. In nearly every code page such a text has the same bytes
// as in ASCII and one byte for each UTF-16 unit, so that text operations and conversions can work on the
// bytes as they are. What code pages like EBCDIC hold is never plain.
#pragma once

#include <string_view>

// Whether the text is plain in the thread's default code page.
bool qrvIsPlain(std::string_view text);
