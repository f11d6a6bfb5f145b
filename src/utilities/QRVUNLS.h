// The scrambled form in which passwords stand in database descriptions, so that nobody reads them in passing.
// It has no key and is no protection: never trace or store the decoded text.
#pragma once

#include "QRVString.h"
#include "export.h"

struct QRV_EXPORT QRVUNLS {
  static QRVString encodeNLS(const QRVString &text);
  static QRVString decodeNLS(const QRVString &form);  // empty for a text that encodeNLS did not write
};
