// What the placeholders {0} to {8} of a message text stand for: texts in the code page of the call, and whole
// numbers.
//
//   QRVMsg::exception(QRV_ERROR, QRV_DATA_ACCESS, msg::tooManyDifferentValues, {fieldName, maximum});
#pragma once

#include <array>
#include <concepts>
#include <initializer_list>
#include <optional>

#include "QRVString.h"

// One insert on its way into a call. It only refers to the text, so that a trace record that is switched off
// copies nothing. A null pointer leaves the place empty.
class QRVInsert {
public:
  QRVInsert(const char *text) : ivIsNull(!text), ivText(text ? text : "") {}
  QRVInsert(const QRVString &text) : ivText(text.view()) {}
  QRVInsert(const std::string &text) : ivText(text) {}
  QRVInsert(std::string_view text) : ivText(text) {}
  QRVInsert(std::integral auto number) : ivIsNumber(true), ivNumber(static_cast<long>(number)) {}

  std::optional<QRVString> text() const {
    if (ivIsNull) return std::nullopt;
    return ivIsNumber ? QRVString::fromInt(ivNumber) : QRVString(ivText);
  }

private:
  bool ivIsNull = false, ivIsNumber = false;
  long ivNumber = 0;
  std::string_view ivText;
};

// The nine places of a message, with texts of their own.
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
  auto begin() const { return ivTexts.begin(); }
  auto end() const { return ivTexts.end(); }

private:
  std::array<std::optional<QRVString>, Count> ivTexts;
};
