// The identity of one mining call: 19 bytes that the caller chose, or no id at all. It keys the rows that the
// call writes into the error table and the progress table; a cancel request finds the running task by it.
#pragma once

#include <algorithm>
#include <array>
#include <string>

class QRVCallId {
public:
  static constexpr int Length = 19;

  QRVCallId() = default;  // no id
  // Takes exactly 19 bytes, whatever their values; a null pointer gives no id.
  explicit QRVCallId(const unsigned char *id) : ivIsNull(!id) {
    if (id) std::copy_n(id, Length, ivBytes.begin());
  }

  // The 19 bytes, or null when there is no id. An id of 19 zero bytes is an id.
  const unsigned char *getCallId() const { return ivIsNull ? nullptr : ivBytes.data(); }
  // Two digits for each byte; empty when there is no id.
  std::string asHexadecimal() const {
    constexpr char digits[] = "0123456789ABCDEF";
    std::string text;
    if (ivIsNull) return text;
    for (const unsigned char byte : ivBytes) text += {digits[byte / 16], digits[byte % 16]};
    return text;
  }

  friend bool operator==(const QRVCallId &, const QRVCallId &) = default;

private:
  std::array<unsigned char, Length> ivBytes{};
  bool ivIsNull = true;
};
