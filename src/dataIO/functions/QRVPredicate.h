// The predicates that record filters call by name. Always there, each with two arguments:
//
//   equal lessp            of numbers
//   = <> < <= > >=         of numbers; byte by byte when an argument is a text
//
// Nothing is equal to a missing value or less than it, and it is less than nothing. <>, > and >= are the opposites
// of =, <= and <: a missing value meets them.
#pragma once

#include "QRVExtendedFieldType.h"

class QRV_EXPORT QRVPredicate {
public:
  using Function = bool (*)(QRVArgumentList arguments);

  // Declares the predicate for as long as this object lives. rc is -2 without a name or a signature, and when the
  // name is taken; nothing is raised.
  QRVPredicate(short &rc, const QRVString &name, Function function, QRVSignature signature, long nbArguments);
  QRVPredicate(const QRVPredicate &) = delete;
  QRVPredicate &operator=(const QRVPredicate &) = delete;
  ~QRVPredicate();

  static const QRVPredicate *get(const QRVString &name);  // null: none
  static std::vector<QRVString> getPredicateNames();      // in the order of their declarations
  static void predicateDeclarations();                    // of the built-in ones, once

  Function getFunction() const { return ivFunction; }
  short checkArguments(QRVArgumentList arguments) const {
    return QRVExtendedFieldType::checkSignature(ivName, arguments, ivSignature, ivNbArguments);
  }

private:
  QRVString ivName;
  Function ivFunction;
  QRVSignature ivSignature;
  long ivNbArguments;
};
