/*
 * Turns the text of an argument into a field: a constant, which is made here and owned by the
 * caller's QRVConstants, or a field that the input already has. The first letter decides, as C
 * stands for a constant. The number readers at the end are strict: the whole text has to be one
 * number, with blanks around it at most.
 */
#include "QRVArguments.h"

#include <charconv>

#include "QRVMsg.h"
#include "QRVNumber.h"

namespace {

bool skipPrefix(std::string_view &text, std::string_view prefix) {
  if (!text.starts_with(prefix)) return false;
  text.remove_prefix(prefix.size());
  return true;
}

std::string_view withoutFirst(std::string_view text) {
  return text.empty() ? text : text.substr(1);
}

QRVNumericField *addNumber(std::string_view text, QRVConstants &constants) {
  int ok;
  return static_cast<QRVNumericField *>(
      constants.emplace_back(QRVNumericField::constant(qrvStringToRealC(text, ok))).get());
}

template <class Number>
std::optional<Number> asNumber(std::string_view text) {
  text.remove_prefix(std::min(text.find_first_not_of(" \t\n\v\f\r"), text.size()));
  // from_chars takes a minus but no plus, so a plus is removed first. In "+-5" it stays, or that
  // would pass as -5.
  if (!text.starts_with("+-")) skipPrefix(text, "+");
  Number number = 0;
  const auto [rest, error] = std::from_chars(text.data(), text.data() + text.size(), number);
  // A number out of range is an error too. Read as a long, "12 " gives 12, but "12x" and "1.5"
  // give nothing.
  if (error != std::errc() || !onlyBlanks(text.substr(rest - text.data()))) return std::nullopt;
  return number;
}

}  // namespace

QRVField *qrvGetArgumentField(const QRVDataInput &input, std::string_view text, QRVConstants &constants) {
  if (skipPrefix(text, "Cnum") || skipPrefix(text, "Ccont")) return addNumber(text, constants);
  // The character behind the prefix is dropped, whatever it is: "Ccat:red" is the constant "red".
  if (skipPrefix(text, "Ccat"))
    return constants.emplace_back(QRVCategoricalField::constant(withoutFirst(text))).get();
  // A field name also follows one leading character, so "Fage" looks for "age". A C that begins
  // none of the constants above gives null.
  return text.empty() || text.front() == 'C' ? nullptr : input.findField(QRVString(withoutFirst(text)));
}

QRVField *qrvResolveArgument(const QRVDataInput &input, const QRVString &text, QRVConstants &constants) {
  QRVField *field = qrvGetArgumentField(input, text.view(), constants);
  if (!field)
    QRVMsg::exception(QRV_ERROR, QRV_DATA_ACCESS, 2009, {input.getName(), withoutFirst(text.view())});
  return field;
}

// Ccont is the only constant taken here; a text with Cnum or Ccat gives null.
QRVNumericField *qrvGetNumericField(const QRVDataInput &input, std::string_view text,
                                    QRVConstants &constants) {
  if (skipPrefix(text, "Ccont")) return addNumber(text, constants);
  return text.empty() || text.front() == 'C' ? nullptr : input.findNumField(QRVString(withoutFirst(text)));
}

std::optional<long> stringToInteger(std::string_view text) {
  return asNumber<long>(text);
}

std::optional<double> stringToReal(std::string_view text) {
  return asNumber<double>(text);
}
