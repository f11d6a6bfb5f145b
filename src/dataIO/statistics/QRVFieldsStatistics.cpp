/*
 * Brings together what several readers counted for the same fields and copies the outcome into the
 * fields of an input. A merge after the first pass makes both sides agree on which fields are
 * continuous, then merges these and the discrete ones; a second pass adds only buckets that were
 * still to be counted. Fields are matched by name. ivFirstPassFlags runs parallel to
 * ivContinuousFields, so whatever changes one list has to change the other.
 */
#include "QRVFieldsStatistics.h"

#include <algorithm>

#include "QRVDMessages.h"
#include "QRVMessages.h"

namespace {

QRVNumericField &asNumeric(QRVField &field) {
  return static_cast<QRVNumericField &>(field);
}

// The other's field that belongs to the own one at this position. Fields turn continuous in any order, so it may
// stand elsewhere. Without one of that name it is the one at the position, which the merge refuses.
template <class Field>
const Field &counterpart(const Field &own, size_t position, const std::vector<Field *> &others) {
  // Reads the others at this position, so both lists must be equally long; mergeWith compares
  // their lengths before it gets here.
  if (others[position]->getName() == own.getName()) return *others[position];
  const auto found = std::ranges::find(others, own.getName(), &QRVField::getName);
  return found == others.end() ? *others[position] : **found;
}

// Takes the first field of that name out of the list; null when there is none.
QRVField *take(std::vector<QRVField *> &fields, const QRVString &name) {
  const auto found = std::ranges::find(fields, name, &QRVField::getName);
  if (found == fields.end()) return nullptr;
  // Kept before the erase, which invalidates the iterator. As the field leaves the list, a later
  // call with the same name finds the next one so named.
  QRVField *field = *found;
  fields.erase(found);
  return field;
}

short copyContinuous(const QRVNumericField &from, QRVField &to) {
  if (!to.isNumeric()) return qrvRefuse(msg::continuousFieldNotNumeric, {to.getName()});
  if (to.getFieldType() != QRV_CONTINUOUS) asNumeric(to).forceContinuous();
  asNumeric(to).setStatistics(*from.getContStatistics());
  return 0;
}

// Frequencies go by value index, so the hash table, where there is one, is handed over before
// them.
short copyDiscrete(const QRVField &from, QRVField &to) {
  if (from.getHashTable()) to.updateHashTable(*from.getHashTable());
  return to.setStatistics(*from.getDiscrStatistics());
}

}  // namespace

QRVFieldsStatistics::QRVFieldsStatistics(std::vector<QRVNumericField *> continuous,
                                         std::vector<QRVField *> discrete)
    : ivHasFields(true), ivDiscreteFields(std::move(discrete)), ivContinuousFields(std::move(continuous)) {
  for (QRVField *field : ivDiscreteFields)
    if (!field->getDiscrStatistics()) field->initDiscrStatistics();
  for (QRVNumericField *field : ivContinuousFields) {
    if (!field->getContStatistics()) field->initContStatistics();
    ivFirstPassFlags.push_back(field->getContStatistics()->freqInFirstPass());
  }
}

QRVFieldsStatistics::QRVFieldsStatistics(short &rc, std::string_view text) {
  rc = loadFromBuffer(text);
  // loadFromBuffer keeps the flags only in ivFirstPassFlags. The loop also runs after a failed
  // load, for the fields read so far: a flag is added along with its field, so the index fits both
  // lists.
  for (size_t i = 0; i < ivContinuousFields.size(); ++i)
    ivContinuousFields[i]->getContStatistics()->setFreqInFirstPass(ivFirstPassFlags[i]);
}

// ---- Merging ----------------------------------------------------------------------------------------------

// Moves a discrete numeric field to this position among the continuous ones, or to their end.
void QRVFieldsStatistics::makeContinuous(QRVField &field, size_t position) {
  QRVNumericField &numeric = asNumeric(field);
  numeric.forceContinuous();
  std::erase(ivDiscreteFields, &field);
  position = std::min(position, ivContinuousFields.size());
  ivContinuousFields.insert(ivContinuousFields.begin() + position, &numeric);
  // The flag goes in where the field did; otherwise the flags behind it would belong to the wrong
  // fields.
  ivFirstPassFlags.insert(ivFirstPassFlags.begin() + position,
                          numeric.getContStatistics()->freqInFirstPass());
}

void QRVFieldsStatistics::moveToContinuous(const QRVFieldsStatistics &other) {
  const std::vector<QRVNumericField *> &continuous = other.ivContinuousFields;
  // Goes through a copy, as makeContinuous erases from ivDiscreteFields. With B, A discrete and
  // none continuous here, but A, B continuous there, B asks for position 1 and gets 0, then A goes
  // in before it: the order is A, B, as in the other.
  for (QRVField *field : std::vector(ivDiscreteFields)) {
    const auto found = std::ranges::find(continuous, field->getName(), &QRVField::getName);
    if (!field->isNumeric() || found == continuous.end()) continue;
    makeContinuous(*field, found - continuous.begin());
    QRVMsg::exception(QRV_INFORMATION, QRV_DATA_ACCESS, msg::fieldBecameContinuous, {field->getName()});
  }
}

short QRVFieldsStatistics::merge(std::span<QRVFieldsStatistics *const> others, bool secondPass) {
  if (!ivHasFields) return qrvRefuse(msg::fieldStatisticsEmpty);
  for (QRVFieldsStatistics *other : others)
    if (const short rc = mergeWith(other, secondPass); rc < 0) return rc;
  return 0;
}

short QRVFieldsStatistics::mergeWith(QRVFieldsStatistics *other, bool secondPass) {
  if (!ivHasFields) return qrvRefuse(msg::fieldStatisticsEmpty);
  if (!other) return 0;
  // Each side takes over what is continuous in the other. A second pass skips this and expects the
  // continuous lists to agree already.
  if (!secondPass) {
    moveToContinuous(*other);
    other->moveToContinuous(*this);
    if (numberOfDiscreteFields() != other->numberOfDiscreteFields())
      return qrvRefuse(msg::discreteFieldCountsDiffer,
                       {numberOfDiscreteFields(), other->numberOfDiscreteFields()});
  }
  if (numberOfContinuousFields() != other->numberOfContinuousFields())
    return qrvRefuse(msg::continuousFieldCountsDiffer,
                     {numberOfContinuousFields(), other->numberOfContinuousFields()});

  for (size_t i = 0; i < ivContinuousFields.size(); ++i) {
    // These buckets were merged after the first pass; adding them again would count their values
    // twice. For the same reason the discrete fields are left out of a second pass below.
    if (secondPass && ivFirstPassFlags[i]) continue;
    QRVNumericField &field = *ivContinuousFields[i];
    const short rc = field.mergeWith(counterpart(field, i, other->ivContinuousFields), secondPass);
    if (rc < 0) return rc;
    // The buckets wait for a second pass as soon as those of one reader do. Else none may count them again.
    if (!secondPass) ivFirstPassFlags[i] = !field.secondPassNeeded();
  }
  return secondPass ? 0 : mergeDiscreteFields(*other);
}

short QRVFieldsStatistics::mergeDiscreteFields(const QRVFieldsStatistics &other) {
  const std::vector<QRVField *> own = ivDiscreteFields, others = other.ivDiscreteFields;
  for (size_t i = 0; i < own.size(); ++i) {
    QRVField &field = *own[i];
    if (const short rc = field.mergeWith(counterpart(field, i, others)); rc < 0) return rc;
    // Looks at the number of values after the merge: if the maximum were 100, a field with 100
    // would stay discrete and one with 101 become continuous. Only this side changes;
    // moveToContinuous evens that out at the next first-pass merge.
    if (field.getFieldType() == QRV_NUMERIC && field.getNbValues() > field.getMaxNbOfDiscreteValues())
      makeContinuous(field, ivContinuousFields.size());
  }
  return 0;
}

// ---- Back into the fields ---------------------------------------------------------------------------------

short QRVFieldsStatistics::updateFields(std::span<QRVNumericField *const> continuous,
                                        std::span<QRVField *const> discrete) {
  // One list serves both kinds, because a field may be continuous on one side and discrete on the
  // other.
  std::vector<QRVField *> fields(continuous.begin(), continuous.end());
  fields.insert(fields.end(), discrete.begin(), discrete.end());
  return updateFields(std::move(fields));
}

short QRVFieldsStatistics::updateFields(std::vector<QRVField *> fields) {
  if (!ivHasFields) return qrvRefuse(msg::fieldStatisticsEmpty);
  const long nbFields = numberOfContinuousFields() + numberOfDiscreteFields();
  if (nbFields != std::ssize(fields))
    qrvRefuse(msg::fieldCountDiffers,
              {nbFields, fields.size()});  // goes on: only a field that is not found ends the update

  for (size_t i = 0; i < ivContinuousFields.size(); ++i) {
    QRVNumericField &own = *ivContinuousFields[i];
    // Set before the copy, so that the statistics handed to the given field carry the flag.
    own.getContStatistics()->setFreqInFirstPass(ivFirstPassFlags[i]);
    QRVField *given = take(fields, own.getName());
    if (!given) return qrvRefuse(msg::inputLacksFieldOfStatistics, {own.getName()});
    if (const short rc = copyContinuous(own, *given); rc < 0) return rc;
  }
  for (QRVField *own : std::vector(ivDiscreteFields)) {
    QRVField *given = take(fields, own->getName());
    if (!given) return qrvRefuse(msg::inputLacksFieldOfStatistics, {own->getName()});
    // The given field decides here: if it is continuous, the own one is made so before its
    // statistics are copied. The reverse case, continuous only here, is settled by copyContinuous
    // in the loop above.
    const bool isContinuous = given->getFieldType() == QRV_CONTINUOUS;
    if (isContinuous && !own->isNumeric()) return qrvRefuse(msg::statisticsOfOtherKind, {own->getName()});
    if (isContinuous) makeContinuous(*own, ivContinuousFields.size());
    const short rc = isContinuous ? copyContinuous(asNumeric(*own), *given) : copyDiscrete(*own, *given);
    if (rc < 0) return rc;
  }
  return 0;
}

short QRVFieldsStatistics::exceptionMessageMPI(int first, int second) {
  return qrvRefuse(msg::processCommunicationFailed, {first, second});
}
