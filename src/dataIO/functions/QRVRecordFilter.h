// A record filter is a condition on the fields of a data source: at least one of some conjunctions holds, which is
// when all its literals do. Those who are under 18, or not married:
//
//   conjunctions 1         this many literals
//   + < 2                  plain; the predicate (QRVPredicate.h); this many arguments (QRVArguments.h)
//   FAGE
//   Cnum18
//   conjunctions 1
//   - = 2                  negated
//   FSTATUS
//   Ccat:married
//
// A negative rc has been raised, unless it is for a count below 0.
#pragma once

#include "QRVArguments.h"
#include "QRVBuffer.h"
#include "QRVPredicate.h"

class QRV_EXPORT QRVLiteral {
public:
  QRVLiteral(bool isPositive, QRVPredicate::Function predicate, std::vector<QRVField *> arguments)
      : ivIsPositive(isPositive), ivPredicate(predicate), ivArguments(std::move(arguments)) {}
  QRVLiteral(short &rc, QRVBuffer &in, const QRVDataInput &input, QRVConstants &constants) {
    rc = read(in, input, constants);
  }

  bool eval() const { return ivPredicate(ivArguments) == ivIsPositive; }

private:
  short read(QRVBuffer &in, const QRVDataInput &input, QRVConstants &constants);

  bool ivIsPositive = true;
  QRVPredicate::Function ivPredicate = nullptr;
  std::vector<QRVField *> ivArguments;
};

class QRV_EXPORT QRVDisjunctiveNF {
public:
  using Conjunction = std::vector<QRVLiteral>;

  explicit QRVDisjunctiveNF(std::vector<Conjunction> conjunctions)
      : ivConjunctions(std::move(conjunctions)) {}
  QRVDisjunctiveNF(short &rc, long nbConjunctions, QRVBuffer &in, const QRVDataInput &input,
                   QRVConstants &constants);

  bool eval() const;  // ends at the first conjunction that holds

private:
  short readConjunction(QRVBuffer &in, const QRVDataInput &input, QRVConstants &constants);

  std::vector<Conjunction> ivConjunctions;
};

class QRV_EXPORT QRVRecordFilter : public QRVRecordCondition {
public:
  QRVRecordFilter(short &rc, long nbConjunctions, QRVBuffer &in, const QRVDataInput &input)
      : ivCondition(rc, nbConjunctions, in, input, ivConstants) {}

  bool eval() const override { return ivCondition.eval(); }

private:
  QRVConstants ivConstants;
  QRVDisjunctiveNF ivCondition;
};
