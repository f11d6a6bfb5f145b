// What the placeholders {0} to {8} of a message text stand for: texts in the code page of the call, and whole
// numbers.
//
//   QRVMsg::exception(QRV_ERROR, QRV_DATA_ACCESS, 2700, {fieldName, maximum});
#pragma once

#include <array>
#include <concepts>
#include <initializer_list>
#include <optional>

#include "QRVString.h"

// One insert. A null pointer leaves the place empty.
class QRVInsert {
public:
  QRVInsert(const char *text) {
    if (text) ivText = text;
  }
  QRVInsert(const QRVString &text) : ivText(text) {}
  QRVInsert(const std::string &text) : ivText(text) {}
  QRVInsert(std::integral auto number) : ivText(QRVString::fromInt(static_cast<long>(number))) {}

  const std::optional<QRVString> &text() const { return ivText; }

private:
  std::optional<QRVString> ivText;
};

class QRVInserts {
public:
  static constexpr size_t Count = 9;

  QRVInserts() = default;
  QRVInserts(std::initializer_list<QRVInsert> inserts) {  // those behind the ninth are dropped
    size_t position = 0;
    for (const QRVInsert &insert : inserts)
      if (position < Count) ivTexts[position++] = insert.text();
  }

  const std::optional<QRVString> &operator[](size_t position) const { return ivTexts[position]; }

private:
  std::array<std::optional<QRVString>, Count> ivTexts;
};
