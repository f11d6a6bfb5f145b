// The scrambled form in which passwords stand in database descriptions, so that nobody reads them in passing.
// It is no protection: never trace or store the decoded text.
//
// The form depends on a seed, which the variable QUARROX_SCRAMBLER_SEED of the server process may set: 1 to
// 32767, else it is 101. SQL reaches only the variables that begin with QRV_, so it neither reads nor changes
// this one. Stored descriptions can be read only with the seed that they were written with.
#pragma once

#include <span>

#include "QRVString.h"
#include "export.h"

struct QRV_EXPORT QRVUNLS {
  static QRVString encodeNLS(const QRVString &text);
  static QRVString decodeNLS(const QRVString &form);  // empty for a text that encodeNLS did not write

  // The scrambling itself, which is its own inverse. Returns the last key: the seed for no bytes.
  static int encryptInPlace(std::span<char> bytes);
  static int decryptInPlace(std::span<char> bytes) { return encryptInPlace(bytes); }
};
