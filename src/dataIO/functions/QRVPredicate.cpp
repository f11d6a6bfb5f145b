/*
 * Compares two fields for record filters, as numbers when both are numeric and as texts otherwise.
 * Each built-in predicate is a relation put into holds, or into fails for its negation, which
 * gives plain functions that a literal can store and call. The objects enter themselves in a
 * registry, and both lookups declare the built-in ones first.
 */
#include "QRVPredicate.h"

#include <functional>

#include "QRVCategoricalField.h"
#include "QRVRegistry.h"
#include "QRVSeverity.h"

namespace {

// The text of a number is put into the room.
std::string_view textOf(const QRVField &field, QRVString &room) {
  if (!field.isNumeric()) return static_cast<const QRVCategoricalField &>(field).getValue();
  room = field.getStringValue();
  // The view points into room, so the caller must keep room alive and unchanged while it uses the
  // view.
  return room.view();
}

template <class Relation>
bool holds(QRVArgumentList arguments) {
  if (arguments.size() != 2) return false;
  const QRVField &a = *arguments[0], &b = *arguments[1];
  if (!a.isValidValue() || !b.isValidValue()) return false;
  // Two numbers must not be compared as texts: 9 is less than 10, but the text "10" comes before
  // "9".
  if (a.isNumeric() && b.isNumeric()) return Relation()(a.getRealValue(), b.getRealValue());
  QRVString room;  // at most one of the two needs it
  return Relation()(textOf(a, room), textOf(b, room));
}

template <class Relation>
bool fails(QRVArgumentList arguments) {
  // Negates the whole answer of holds, including its false for a missing value. So 5 > 5 fails
  // because 5 <= 5 holds, while 5 > missing is met.
  return !holds<Relation>(arguments);
}

}  // namespace

void QRVPredicate::predicateDeclarations() {
  // One element is enough for two arguments, since the last element of a signature also covers
  // those after it.
  constexpr QRVExtendedFieldType Real(QRV_SINGLE, QRV_REAL_DATA), Any(QRV_SINGLE);
  short rc = 0;  // a name that is taken stays with the first
  // Never destroyed: calls may use them while the process ends.
  [[maybe_unused]] static const QRVPredicate *const predicates = new QRVPredicate[8]{
      {rc, "equal", holds<std::equal_to<>>, {Real}, 2}, {rc, "lessp", holds<std::less<>>, {Real}, 2},
      {rc, "=", holds<std::equal_to<>>, {Any}, 2},      {rc, "<>", fails<std::equal_to<>>, {Any}, 2},
      {rc, "<", holds<std::less<>>, {Any}, 2},          {rc, "<=", holds<std::less_equal<>>, {Any}, 2},
      {rc, ">", fails<std::less_equal<>>, {Any}, 2},    {rc, ">=", fails<std::less<>>, {Any}, 2},
  };
}

QRVPredicate::QRVPredicate(short &rc, const QRVString &name, Function function, QRVSignature signature,
                           long nbArguments)
    : ivName(name), ivFunction(function), ivSignature(std::move(signature)), ivNbArguments(nbArguments) {
  rc = !name.isEmpty() && !ivSignature.empty() && QRVRegistry<QRVPredicate>::add(name, *this) ? 0 : QRV_ERROR;
}

QRVPredicate::~QRVPredicate() {
  QRVRegistry<QRVPredicate>::remove(*this);
}

const QRVPredicate *QRVPredicate::get(const QRVString &name) {
  predicateDeclarations();
  return QRVRegistry<QRVPredicate>::find(name);
}

std::vector<QRVString> QRVPredicate::getPredicateNames() {
  predicateDeclarations();
  return QRVRegistry<QRVPredicate>::names();
}
