/*
 * Turns the text of an argument into a field: a constant is created and handed to the caller's
 * list, which owns it, while other texts are looked up in the input. The prefixes are tried first,
 * then the leading letter is dropped.
 */
#include "QRVArguments.h"

#include "QRVDMessages.h"
#include "QRVMessages.h"
#include "QRVNumber.h"

namespace {

bool skipPrefix(std::string_view &text, std::string_view prefix) {
  if (!text.starts_with(prefix)) return false;
  text.remove_prefix(prefix.size());
  return true;
}

// Without the test, substr(1) would throw for an empty text.
std::string_view withoutFirst(std::string_view text) {
  return text.empty() ? text : text.substr(1);
}

QRVNumericField *addNumber(std::string_view text, QRVConstants &constants) {
  int ok;
  return static_cast<QRVNumericField *>(
      constants.emplace_back(QRVNumericField::constant(qrvStringToRealC(text, ok))).get());
}

}  // namespace

QRVField *qrvGetArgumentField(const QRVDataInput &input, std::string_view text, QRVConstants &constants) {
  if (skipPrefix(text, "Cnum") || skipPrefix(text, "Ccont")) return addNumber(text, constants);
  if (skipPrefix(text, "Ccat"))
    return constants.emplace_back(QRVCategoricalField::constant(withoutFirst(text))).get();
  // With AGE in the input, FAGE finds it, but CAGE gives null.
  return text.empty() || text.front() == 'C' ? nullptr : input.findField(QRVString(withoutFirst(text)));
}

QRVField *qrvResolveArgument(const QRVDataInput &input, const QRVString &text, QRVConstants &constants) {
  QRVField *field = qrvGetArgumentField(input, text.view(), constants);
  if (!field) qrvRefuse(msg::noFieldInDataSource, {input.getName(), withoutFirst(text.view())});
  return field;
}

QRVNumericField *qrvGetNumericField(const QRVDataInput &input, std::string_view text,
                                    QRVConstants &constants) {
  // Cnum2.5 gives null here, as it starts with C and only Ccont is tried.
  if (skipPrefix(text, "Ccont")) return addNumber(text, constants);
  return text.empty() || text.front() == 'C' ? nullptr : input.findNumField(QRVString(withoutFirst(text)));
}
