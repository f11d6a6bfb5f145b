// The form holds one decimal number and a blank for each byte of the text in big-endian UTF-16. Each byte is
// XORed with a key that follows from the seed, its position and the number of bytes; it is written widened from a
// signed byte, so that 0x80 to 0xFF stand as 65408 to 65535.
#include "QRVUNLS.h"

#include <cstdlib>
#include <cstring>

namespace {

// Stored descriptions depend on these three: they never change.
constexpr int defaultSeed = 101, addend = 37, modulus = 251;

int seed() {
  int ok = 0;
  const int configured = QRVString(std::getenv("QUARROX_SCRAMBLER_SEED")).asSmallInt(ok);
  return ok && configured > 0 ? configured : defaultSeed;
}

}  // namespace

int QRVUNLS::encryptInPlace(std::span<char> bytes) {
  int key = seed();
  for (size_t position = bytes.size(); position-- > 0;) {
    key = (position + addend + key) % modulus + 1;
    bytes[position] ^= key;
  }
  return key;
}

QRVString QRVUNLS::encodeNLS(const QRVString &text) {
  const std::u16string units = text.asUTF16BE();
  std::string bytes(reinterpret_cast<const char *>(units.data()), 2 * units.size());
  encryptInPlace(bytes);
  std::string form;
  for (signed char byte : bytes) form += std::to_string(static_cast<uint16_t>(byte)) + ' ';
  return form;
}

QRVString QRVUNLS::decodeNLS(const QRVString &form) {
  std::string bytes;
  for (const QRVString &word : form.words()) {
    int ok;
    bytes += static_cast<char>(word.asNumber(ok));
    if (!ok) return {};
  }
  if (bytes.size() % 2 != 0) return {};
  decryptInPlace(bytes);
  std::u16string units(bytes.size() / 2, u'\0');
  std::memcpy(units.data(), bytes.data(), bytes.size());
  return QRVString(QRVUTF16BEptr{units});
}
