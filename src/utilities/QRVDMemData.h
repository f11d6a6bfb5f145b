// A block of bytes on its way between layers: a PMML document, a large object. The record owns nothing;
// whoever fills it keeps the bytes.
#pragma once

#include <string_view>

struct QRVDMemData {
  std::string_view bytes;
  const char *bufferId = nullptr;  // names the bytes in messages about them; may be null
};
