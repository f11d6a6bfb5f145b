/*
 * Turns a table into a function from argument values to a value. initialize reads the source
 * twice: the first pass makes the values of the argument fields known, the second stores the index
 * of each value under the number of its combination. A lookup computes that number from the
 * caller's fields, finds the index and translates it back through the hash table of the value
 * field. forEachPair needs no initialize and reads the source directly.
 */
#include "QRVDValueMapping.h"

#include <algorithm>

#include "QRVDMessages.h"
#include "QRVMessages.h"
#include "QRVNumber.h"
#include "QRVRegistry.h"

namespace {

// Nothing for a text that is not wholly a number, as a column of texts may hold it.
std::optional<double> asNumber(std::string_view text) {
  int isNumber;
  const double number = qrvStringToRealC(text, isNumber);
  // Blanks are refused whatever the conversion says of them, and so is a number that a numeric
  // field cannot hold.
  const bool isWhole = isNumber && !qrvIsNullOrOnlyBlanks(text) && QRVNumericField::canHold(number);
  return isWhole ? std::optional(number) : std::nullopt;
}

}  // namespace

QRVDValueMapping::QRVDValueMapping(short &rc, std::unique_ptr<QRVDataSourceInput> source,
                                   QRVDataInput::Names argumentNames, const QRVString &valueName)
    : ivSource(std::move(source)) {
  // The value name goes last, so that one call binds all fields; the value field is then taken
  // from the end, which leaves the arguments in their given order.
  argumentNames.push_back(valueName);
  ivArgumentFields = ivSource->bindFields(argumentNames);
  rc = std::ranges::count(ivArgumentFields, nullptr) == 0 ? 0 : QRV_ERROR;
  // Stays null when any of the fields is lacking, by which initialize knows that the mapping is
  // not usable.
  if (rc >= 0) ivValueField = ivArgumentFields.back();
  ivArgumentFields.pop_back();
}

void QRVDValueMapping::declare() {
  QRVRegistry<QRVDValueMapping>::add(getName(), *this, QRVRegistry<QRVDValueMapping>::HIDE);
}

QRVDValueMapping::~QRVDValueMapping() {
  QRVRegistry<QRVDValueMapping>::remove(*this);
}

QRVDValueMapping *QRVDValueMapping::get(const QRVString &name) {
  return QRVRegistry<QRVDValueMapping>::find(name);
}

short QRVDValueMapping::forEachPair(const TakePair &take) const {
  if (ivArgumentFields.size() != 2) return QRV_ERROR;
  const QRVField &row = *ivArgumentFields[0], &column = *ivArgumentFields[1], &value = *ivValueField;
  short rc = 0;
  const short rcOfSource = ivSource->forEachRecord([&] {
    // After a value that is no number, the remaining records are still read but passed over, since
    // the callback returns nothing that could end the loop. The pairs before it have been taken
    // already.
    if (rc < 0 || !row.isValidValue() || !column.isValidValue() || !value.isValidValue()) return;
    const std::optional<double> number =
        value.isNumeric() ? value.getRealValue() : asNumber(value.getStringValue().view());
    if (number)
      take(row.getStringValue(), column.getStringValue(), *number);
    else
      rc = qrvRefuse(msg::valueNotANumber, {value.getStringValue(), value.getName()});
  });
  // Failures are negative, so the smaller code reports one from either side.
  return std::min(rc, rcOfSource);
}

// ---- As a function ----------------------------------------------------------------------------------------

short QRVDValueMapping::initialize(const QRVString &name) {
  if (ivIsInitialized) return 1;
  if (!ivValueField) return qrvRefuse(msg::valueMappingNotUsable, {name});
  ivSource->allValuesAreValid(false);
  const short rc = readTable(name);
  ivSource->close();
  // readTable sets the flag early. After a failure in its second pass it goes back to false here,
  // so that lookups find nothing and a later call reads the table again.
  ivIsInitialized = rc >= 0;
  return rc;
}

// Two passes: in the first one the argument fields learn their values, without which the combinations of the
// second have no numbers.
short QRVDValueMapping::readTable(const QRVString &name) {
  const auto fail = [&](msg::Number message) { return qrvRefuse(message, {getName(), name}); };
  if (ivSource->open() < 0) return fail(msg::valueMappingSourceNotOpened);
  while (ivSource->getNextRecord())
    for (const QRVField *field : ivArgumentFields) field->getIndexValue();
  if (ivSource->getState() != QRVDataInput::END_OF_DATA) return fail(msg::valueMappingSourceNotOpened);
  if (!setRadices()) return qrvRefuse(msg::valueMappingNotUsable, {name});

  if (ivSource->rewind() < 0) return fail(msg::valueMappingSourceNotRewound);
  // indexOfAllArgValues answers -1 while the flag is false, so it has to be set before the second
  // pass.
  ivIsInitialized = true;
  ivValueIndexes.clear();
  while (ivSource->getNextRecord())
    if (const long combination = indexOfAllArgValues(ivArgumentFields); combination >= 0)
      ivValueIndexes[combination] = ivValueField->getIndexValue();
  return ivSource->getState() == QRVDataInput::END_OF_DATA ? 0 : fail(msg::valueMappingSourceNotOpened);
}

// False when there are more combinations than numbers: two of them would be the same.
bool QRVDValueMapping::setRadices() {
  ivRadices.clear();
  long nbCombinations = 1;
  for (QRVField *field : ivArgumentFields) {
    field->closeValueRange();
    // One digit more than there are values: the highest stands for a missing or unknown one.
    // Fields with 3 and 2 values get the radices 4 and 3, which makes 12 combinations.
    ivRadices.push_back(field->getNbValues() + 1);
    if (__builtin_mul_overflow(nbCombinations, ivRadices.back(), &nbCombinations)) return false;
  }
  return true;
}

long QRVDValueMapping::indexOfAllArgValues(Arguments arguments) const {
  if (!ivIsInitialized || arguments.size() != ivRadices.size()) return -1;
  long combination = 0;
  for (size_t i = 0; i < arguments.size(); ++i) {
    // The radix is 0 if getNbValues gave -1. Such a place has no digits, and without it there is
    // no combination.
    if (ivRadices[i] == 0) return -1;
    const long index = ivArgumentFields[i]->getIndexValue(*arguments[i]);
    // With radices 4 and 3, the indexes 2 and 1 give 2 * 3 + 1 = 7; with the second value missing
    // it is 2 * 3 + 2 = 8.
    combination = combination * ivRadices[i] + (index < 0 ? ivRadices[i] - 1 : index);
  }
  return combination;
}

long QRVDValueMapping::findValue(Arguments arguments) const {
  // The number -1 is never stored, so arguments without a combination end as NoRecord too.
  const auto found = ivValueIndexes.find(indexOfAllArgValues(arguments));
  return found == ivValueIndexes.end() ? NoRecord : found->second;
}

long QRVDValueMapping::evalCurrentRecord(Arguments arguments, double &result) const {
  const long index = findValue(arguments);
  if (index < 0) return index;
  const QRVHashTable &values = *ivValueField->getHashTable();
  const std::optional<double> number =
      ivValueField->isNumeric() ? *values.originalReal(index) : asNumber(*values.original(index));
  // A category whose text is no number counts as missing here, while the overload for texts
  // returns it.
  if (!number) return QRVField::MissingValue;
  result = *number;
  return index;
}

long QRVDValueMapping::evalCurrentRecord(Arguments arguments, std::string &result) const {
  const long index = findValue(arguments);
  if (index < 0) return index;
  const QRVHashTable &values = *ivValueField->getHashTable();
  if (ivValueField->isNumeric())
    result = qrvRealToStringC(*values.originalReal(index));
  else
    result = *values.original(index);
  return index;
}
