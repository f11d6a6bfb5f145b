/*
 * Reads a condition on itemsets from a keyword text and prints one for people. The reader stops at
 * the first line that does not fit, and the lists then hold what was read up to there.
 */
#include "QRVDItemConstraints.h"

#include <iostream>

#include "QRVBuffer.h"

namespace {

bool readConjunction(QRVBuffer &in, std::vector<QRVString> &items) {
  // Without a count, -1 skips the loop and makes the result false; a count of 0 succeeds with an
  // empty list.
  const long nbItems = in.readIntegerAfter("conjunctions").value_or(-1);
  for (long i = 0; i < nbItems; ++i) {
    const std::optional<QRVString> item =
        in.checkToken("equal") ? in.getWholeLineTail(1, false) : std::nullopt;
    if (!item) return false;
    items.push_back(*item);
  }
  return nbItems >= 0;
}

}  // namespace

QRVDItemConstraints::QRVDItemConstraints(short &rc, QRVBuffer &in) {
  enum Sign : size_t { MINUS, PLUS };
  constexpr const char *signs[] = {"-", "+"};
  const std::optional<size_t> sign = in.checkTokens(signs);
  const std::optional<long> nbConjunctions = sign ? in.readInteger() : std::nullopt;
  // Without a sign the constraint is set to including, but rc is then an error, as no count is
  // read.
  including = sign.value_or(PLUS) == PLUS;
  bool isRead = nbConjunctions.has_value();
  for (long i = 0; isRead && i < *nbConjunctions; ++i)
    isRead = readConjunction(in, conjunctions.emplace_back());
  rc = isRead ? 0 : QRV_ERROR;
}

void QRVDItemConstraints::show() const {
  std::cout << "ItemConstraints: \n" << (including ? "+ or\n" : "- or\n");
  for (const std::vector<QRVString> &items : conjunctions) {
    std::cout << "    and\n";
    for (const QRVString &item : items) std::cout << "      equal  " << item << '\n';
  }
  std::cout.flush();
}
