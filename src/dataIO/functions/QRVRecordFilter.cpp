/*
 * Reads a filter from keyword text and evaluates it for the current record. Conjunctions read
 * their literals, and each literal takes its sign, predicate and arguments in that order; the
 * first negative rc ends the reading.
 */
#include "QRVRecordFilter.h"

#include <algorithm>

#include "QRVDMessages.h"
#include "QRVMessages.h"

short QRVLiteral::read(QRVBuffer &in, const QRVDataInput &input, QRVConstants &constants) {
  // checkTokens gives an index into signs, so the two must keep the same order.
  enum Sign : size_t { MINUS, PLUS };
  constexpr const char *signs[] = {"-", "+"};
  const std::optional<size_t> sign = in.checkTokens(signs);
  if (!sign) return QRV_ERROR;
  ivIsPositive = *sign == PLUS;

  const QRVString name = in.readToken();
  const QRVPredicate *predicate = QRVPredicate::get(name);
  if (!predicate) return qrvRefuse(msg::noPredicate, {name});
  ivPredicate = predicate->getFunction();

  const long nbArguments = in.readInteger().value_or(-1);
  if (nbArguments < 0) return QRV_ERROR;
  for (long i = 0; i < nbArguments; ++i)
    if (!ivArguments.emplace_back(qrvResolveArgument(input, in.getLine().value_or(""), constants)))
      return QRV_ERROR;
  // Checked last, because the check dereferences each argument and the loop has ruled out null
  // ones by then.
  return predicate->checkArguments(ivArguments);
}

QRVDisjunctiveNF::QRVDisjunctiveNF(short &rc, long nbConjunctions, QRVBuffer &in, const QRVDataInput &input,
                                   QRVConstants &constants) {
  rc = nbConjunctions > 0 ? 0 : QRV_ERROR;
  for (long i = 0; i < nbConjunctions && rc >= 0; ++i) rc = readConjunction(in, input, constants);
}

short QRVDisjunctiveNF::readConjunction(QRVBuffer &in, const QRVDataInput &input, QRVConstants &constants) {
  const long nbLiterals = in.readIntegerAfter("conjunctions").value_or(-1);
  // A conjunction of 0 literals is accepted and holds for every record, as all_of is true for an
  // empty range.
  short rc = nbLiterals >= 0 ? 0 : QRV_ERROR;
  Conjunction literals;
  for (long i = 0; i < nbLiterals && rc >= 0; ++i) literals.emplace_back(rc, in, input, constants);
  // A literal that failed to read is dropped with its whole conjunction and never reaches eval.
  if (rc >= 0) ivConjunctions.push_back(std::move(literals));
  return rc;
}

bool QRVDisjunctiveNF::eval() const {
  // In the example of the header, age 30 and status single fail the first conjunction, as 30 < 18
  // is false. The second holds: the comparison with married is false, which is what a negated
  // literal asks for.
  return std::ranges::any_of(ivConjunctions, [](const Conjunction &literals) {
    return std::ranges::all_of(literals, &QRVLiteral::eval);
  });
}
