/*
 * Builds the terms that compute a field, and evaluates them record by record. readTerm picks the
 * class by the first keyword, and its constructor reads the rest, resolves the arguments and
 * checks them against the function, mapping or discretization that it finds by name. After that,
 * eval works on the stored argument fields, whose current values change with the record. It
 * returns whether there is a value, so a missing result is no error.
 */
#include "QRVTerm.h"

#include <algorithm>
#include <utility>

#include "QRVDDiscretization.h"
#include "QRVDMessages.h"
#include "QRVDValueMapping.h"
#include "QRVMessages.h"
#include "QRVTextValue.h"

namespace {

QRV_FieldDataType dataTypeOf(const QRVField &field) {
  return QRVField::fieldTypeToDataType(field.getFieldType());
}

template <class T>
std::optional<T> valueOf(const QRVField &field) {
  // The value is copied out of the field, so an interval can keep it after the source has moved on
  // to the next record.
  if (!field.isValidValue()) return std::nullopt;
  if constexpr (std::is_same_v<T, double>)
    return field.getRealValue();
  else
    return T(field.getStringValue().view());
}

// Puts a value that may be missing into the result of eval, and returns whether there is one.
template <class T>
bool deliver(const std::optional<T> &value, T &result) {
  // A missing value overwrites the result too, so that nothing from an earlier record stays in it.
  if (value)
    result = *value;
  else
    result = QRVTerm<T>::invalidValue();
  return value.has_value();
}

}  // namespace

template <class T>
short QRVTerm<T>::readTerm(QRVBuffer &in, const QRVFieldDeclaration &field, const QRVDataInput &input,
                           std::unique_ptr<QRVTerm> &term) {
  // The order must be that of kinds, because checkTokens returns an index into it.
  enum Kind : size_t { FUNCTION, RULES, DISCR, VALUE };
  constexpr const char *kinds[] = {"function", "rules", "discr", "value"};
  const std::optional<size_t> kind = in.checkTokens(kinds);
  short rc = kind ? 0 : QRV_ERROR;
  // Without a known keyword kind is empty and equals none of the four, so no term is built and rc
  // stays negative.
  if (kind == FUNCTION) term = std::make_unique<QRVFunctionTerm<T>>(rc, in, input);
  if (kind == RULES) term = std::make_unique<QRVRulesTerm<T>>();
  if (kind == DISCR) term = std::make_unique<QRVDiscrTerm<T>>(rc, in, field, input);
  if (kind == VALUE) term = std::make_unique<QRVValueMappingTerm<T>>(rc, in, field, input);
  // The constructors report a failure through rc and still leave an object, which may be half
  // read. It is destroyed here so that the caller gets null.
  if (rc < 0) term.reset();
  return rc;
}

// ---- Functions --------------------------------------------------------------------------------------------

template <class T>
short QRVFunctionTerm<T>::read(QRVBuffer &in, const QRVDataInput &input) {
  const QRVString name = in.readToken();
  const std::optional<long> count = in.readInteger();
  if (!count) return QRV_ERROR;
  if (*count < 0) return qrvRefuse(msg::argumentCountNegative, {name, *count});
  std::vector<QRVField *> arguments;
  for (long i = 0; i < *count; ++i)
    if (!arguments.emplace_back(qrvResolveArgument(input, in.getLine().value_or(""), this->ivConstants)))
      return QRV_ERROR;
  // The arguments stay in a local list until initialize has accepted them.
  return initialize(name, std::move(arguments));
}

template <class T>
short QRVFunctionTerm<T>::initialize(const QRVString &functionName, std::vector<QRVField *> arguments) {
  const QRVFunction<T> *function = QRVFunction<T>::get(functionName);
  if (!function) return qrvRefuse(msg::noFunction, {functionName, this->returnType()});
  // Nothing in the term has been changed up to here, so a refused function leaves it as it was.
  if (function->checkArguments(arguments) < 0) return QRV_ERROR;
  this->ivArguments = std::move(arguments);
  // The body is copied, so eval does not need the declared function object any more.
  ivBody = function->getBody();
  ivIsNonLocal = !function->isLocal();
  return 0;
}

template <class T>
bool QRVFunctionTerm<T>::eval(T &result, QRV_ComputationState state) {
  long width = this->getWidth();
  // A term that was never initialized has an empty body, and calling that would throw; it gives a
  // missing value instead. The width goes in and out because the body may set it at the open.
  const bool isValid = ivBody && ivBody(this->ivArguments, state, result, width, ivScratch);
  this->setWidth(width);
  return isValid;
}

// ---- Value mappings ---------------------------------------------------------------------------------------

template <class T>
short QRVValueMappingTerm<T>::read(QRVBuffer &in, const QRVFieldDeclaration &field,
                                   const QRVDataInput &input) {
  const QRVString name = in.getLine().value_or("");
  ivMapping = QRVDValueMapping::get(name);
  if (!ivMapping) return qrvRefuse(msg::noValueMapping, {name});
  const QRVString defaultText = in.checkOptionalToken("default-value") ? in.getLine().value_or("") : "";
  setDefaultValue(defaultText.view());
  const QRVField &values = ivMapping->getValueField();
  // The default must fit as well: with a value field of width 4 and the default "unknown", the
  // width is 7.
  this->setWidth(std::max<long>(values.getFieldWidth(), defaultText.length()));

  // The text must give the arguments in the order of the mapping's own fields, since they are
  // paired by position here and handed to the mapping in that order.
  for (const QRVField *ofMapping : ivMapping->getArgumentFields())
    if (readArgument(in, field, input, *ofMapping) < 0) return QRV_ERROR;
  if (dataTypeOf(values) != QRVField::fieldTypeToDataType(field.type))
    return qrvRefuse(msg::mappedFieldOfWrongType, {field.name, name, values.getName()});
  // Only a term that has passed all checks initializes the mapping.
  return ivMapping->initialize(name);
}

template <class T>
short QRVValueMappingTerm<T>::readArgument(QRVBuffer &in, const QRVFieldDeclaration &field,
                                           const QRVDataInput &input, const QRVField &ofMapping) {
  const QRVString line = in.getLine().value_or("");
  QRVField *argument = qrvResolveArgument(input, line, this->ivConstants);
  if (!argument) return QRV_ERROR;
  // The type has to agree with the mapping's field, but the cardinality below with the field that
  // is computed.
  if (dataTypeOf(*argument) != dataTypeOf(ofMapping))
    return qrvRefuse(msg::mappingArgumentOfWrongType,
                     {input.getName(), line, ivMapping->getName(), ofMapping.getName()});
  if (argument->getCardinality() != field.cardinality)
    return qrvRefuse(msg::mappingArgumentOfWrongCardinality, {field.name, line});
  this->ivArguments.push_back(argument);
  return 0;
}

template <class T>
bool QRVValueMappingTerm<T>::setDefaultValue(std::string_view text) {
  // Blanks take away a default that was set before. A text loses its trailing blanks, so "low  "
  // is stored as "low".
  if (onlyBlanks(text))
    ivDefault.reset();
  else if constexpr (std::is_same_v<T, double>)
    ivDefault = stringToReal(text);
  else
    ivDefault = qrvRemoveTrailingBlanks(text);
  return ivDefault.has_value();
}

template <class T>
bool QRVValueMappingTerm<T>::eval(T &result, QRV_ComputationState) {
  const long index = ivMapping->evalCurrentRecord(this->ivArguments, result);
  if (index >= 0) return true;
  // The default is only for arguments without a record. With another negative index the value is
  // missing, even if there is a default.
  return index == QRVDValueMapping::NoRecord ? deliver(ivDefault, result) : deliver<T>(std::nullopt, result);
}

// ---- Discretizations --------------------------------------------------------------------------------------

template <class T>
short QRVDiscrTerm<T>::read(QRVBuffer &in, const QRVFieldDeclaration &field, const QRVDataInput &input) {
  const QRVString name = in.getLine().value_or("");
  const QRVDDiscretization *discretization = QRVDDiscretization::get(name);
  if (!discretization) return qrvRefuse(msg::noDiscretization, {name});
  const QRVField &values = discretization->getValueField();
  this->setWidth(values.getFieldWidth());

  const QRVString line = in.getLine().value_or("");
  QRVField *argument = qrvGetNumericField(input, line.view(), this->ivConstants);
  if (!argument) return qrvRefuse(msg::noNumericFieldInDataSource, {input.getName(), line.substr(1)});
  // eval takes the front of this list unchecked, so a term that was read successfully must have
  // its one argument.
  this->ivArguments = {argument};
  if (argument->getCardinality() != field.cardinality)
    return qrvRefuse(msg::discretizedArgumentOfWrongCardinality, {field.name, line});
  if (dataTypeOf(values) != QRVField::fieldTypeToDataType(field.type))
    return qrvRefuse(msg::discretizedFieldOfWrongType, {field.name, name, values.getName()});
  return readIntervals(*discretization);
}

// Of several records with the same boundary the first one counts; likewise of several without a boundary.
template <class T>
short QRVDiscrTerm<T>::readIntervals(const QRVDDiscretization &discretization) {
  const QRVField &boundary = discretization.getBoundaryField(), &value = discretization.getValueField();
  const QRVCategoricalField &flag = discretization.getIntervalFlagField();
  bool hasValueAbove = false;
  discretization.getSource().allValuesAreValid(false);
  const short rc = discretization.getSource().forEachRecord([&] {
    // An interval whose value is missing is kept. Numbers in it then give a missing value and do
    // not fall through to the next interval.
    if (boundary.isValidValue())
      ivIntervals.push_back({boundary.getRealValue(), flag.getValue() == "<", valueOf<T>(value)});
    else if (!std::exchange(hasValueAbove, true))
      ivValueAbove = valueOf<T>(value);
  });
  if (rc < 0)
    return qrvRefuse(msg::discretizationSourceNotOpened,
                     {discretization.getName(), discretization.getName()});

  // The sort must be stable, as unique keeps the first of equal boundaries and that has to be the
  // first in the source. Boundaries 30, 18 (a), 18 (b) become 18 (a), 30.
  std::ranges::stable_sort(ivIntervals, {}, &Interval::boundary);
  ivIntervals.erase(std::ranges::unique(ivIntervals, {}, &Interval::boundary).begin(), ivIntervals.end());
  return 0;
}

template <class T>
bool QRVDiscrTerm<T>::eval(T &result, QRV_ComputationState) {
  const double x = this->ivArguments.front()->getRealValue();
  // Binary search for the first interval that x does not lie above; it relies on ascending
  // boundaries without duplicates. With 18 strict and 65 not strict, 18 passes the first interval
  // and lands in the second, 65 is still in the second, and 70 reaches the end and gets the value
  // above.
  const auto found = std::ranges::partition_point(ivIntervals, [x](const Interval &interval) {
    return !(interval.isStrict ? x < interval.boundary : x <= interval.boundary);
  });
  return deliver(found == ivIntervals.end() ? ivValueAbove : found->value, result);
}

// ---- Rules ------------------------------------------------------------------------------------------------

template <class T>
bool QRVRulesTerm<T>::eval(T &result, QRV_ComputationState) {
  // Rules are tried in the order in which they were added, and the conditions after the first that
  // holds are not evaluated.
  for (const auto &[condition, body] : ivRules)
    if (condition.eval()) return body(this->ivArguments, result, this->getWidth());
  // The result is left untouched here; only the return value tells that it is missing.
  return false;
}

// The member functions are defined in this file, so other files can link only to the types
// instantiated here.
template class QRVTerm<double>;
template class QRVTerm<std::string>;
template class QRVFunctionTerm<double>;
template class QRVFunctionTerm<std::string>;
template class QRVValueMappingTerm<double>;
template class QRVValueMappingTerm<std::string>;
template class QRVDiscrTerm<double>;
template class QRVDiscrTerm<std::string>;
template class QRVRulesTerm<double>;
template class QRVRulesTerm<std::string>;
