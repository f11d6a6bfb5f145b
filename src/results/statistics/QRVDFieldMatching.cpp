// Before a stored result is applied to new data, the fields of that data are matched with the result's by
// name. They must be of the same types, and take over values and buckets, so that a value index or a bucket
// number means the same on both sides.
#include <set>

#include "QRVCategoricalField.h"
#include "QRVDBasicDescrStatsResult.h"
#include "QRVDMessages.h"
#include "QRVMessages.h"

namespace {

// Pairs the fields of the caller with the discrete and continuous fields of the result, and hands
// values, buckets and statistics over to them. Two functions, one for each kind, check the type of
// a single pair and do the handing over; the others choose the pairs for statistics, for an
// application or for the predicted field. The adoption says how much is handed over. Fields are
// changed in place, and those already changed stay so when a later one fails.
short refuseType(const QRVField &field) {
  return QRVMsg::exception(QRV_ERROR, QRV_KERNEL, msg::fieldTypeDiffersFromResult, {field.getName()});
}

}  // namespace

short QRVDBasicDescrStatsResult::checkTypeAndSetDiscrStats(QRVField &field, const QRVField &own,
                                                           Adoption adoption) {
  // A plain numeric field is made discrete before the types are compared, as it would differ from
  // the discrete field of the result otherwise. This happens even if nothing is to be adopted.
  if (field.getFieldType() == QRV_NUMERIC && own.getFieldType() == QRV_DISCRETE_NUMERIC)
    static_cast<QRVNumericField &>(field).forceDiscrete();
  if (field.getFieldType() != own.getFieldType()) return refuseType(field);
  if (adoption == ADOPT_NOTHING) return 0;
  // Asked before the value range is set, so that a refused field keeps its own values.
  if (adoption == ADOPT_ALL && !own.getDiscrStatistics())
    return qrvRefuse(msg::discreteStatisticsNotUsable, {own.getName()});

  // The types are equal by now, so the type of the result's field decides the cast for both.
  if (own.isNumeric())
    static_cast<QRVNumericField &>(field).setValueRange(
        static_cast<const QRVNumericField &>(own).getAllRealValues());
  else
    static_cast<QRVCategoricalField &>(field).setValueRange(own.getAllStringValues());
  // Only ADOPT_ALL goes on to the statistics; without counts, the field has taken over the values
  // and nothing more.
  return adoption == ADOPT_ALL ? field.setStatistics(*own.getDiscrStatistics()) : 0;
}

short QRVDBasicDescrStatsResult::checkTypeAndSetContStats(QRVField &field, const QRVNumericField &own,
                                                          Adoption adoption) {
  // The type of the result's field need not be asked first, as it is in the discrete case, where
  // that field may also be categorical.
  if (field.getFieldType() == QRV_NUMERIC) static_cast<QRVNumericField &>(field).forceContinuous();
  if (field.getFieldType() != own.getFieldType()) return refuseType(field);
  if (adoption == ADOPT_NOTHING) return 0;
  // Statistics are needed even for an adoption without counts, because they are what is handed
  // over, if only after a reset.
  if (!own.getContStatistics()) return qrvRefuse(msg::continuousStatisticsNotUsable, {own.getName()});

  // A copy, so that the reset leaves the counts of the result itself alone.
  QRVContinuousStatistics statistics = *own.getContStatistics();
  if (adoption == ADOPT_WITHOUT_COUNTS) statistics.resetAll();
  static_cast<QRVNumericField &>(field).setStatistics(statistics);
  return 0;
}

// Goes through all fields even after an error, so that each unfit one gets its message. The lowest
// code is returned: 0, -1 and 0 give -1. As rc starts at 0, a positive code does not reach the
// caller.
short QRVDBasicDescrStatsResult::checkFieldsForStatistic(const std::vector<QRVField *> &fields) const {
  const auto check = [this](QRVField &field) {
    if (const long i = findIndexOfField(ivDiscreteFields, field.getName()); i >= 0)
      return checkTypeAndSetDiscrStats(field, *ivDiscreteFields[i].field, ADOPT_ALL);
    if (const long i = findIndexOfField(ivContinuousFields, field.getName()); i >= 0)
      return checkTypeAndSetContStats(field, *ivContinuousFields[i].field, ADOPT_ALL);
    return QRVMsg::exception(QRV_ERROR, QRV_RESULT, msg::fieldNotUsedByResult, {field.getName(), getName()});
  };
  short rc = 0;
  for (QRVField *field : fields) rc = std::min(rc, check(*field));
  return rc;
}

short QRVDBasicDescrStatsResult::checkFieldsForApplication(const std::vector<QRVField *> &fields,
                                                           MatchedFields &matched, Adoption adoption) const {
  if (!ivInitialized) return qrvRefuse(msg::resultHasNoFieldsYet, {getName(), ""});
  // Emptied first, so nothing of an earlier match remains. After an error the lists hold just the
  // fields that did fit. Their pointers are those of the caller, who keeps the fields alive.
  matched = {};
  short rc = 0;
  // Walks the fields of the result, not of the data, so that missing ones are noticed and the
  // lists follow the result's order. If the result has A and B active and the data brings B and C,
  // then A is an error, B is listed, and C is left to warnOfUnusedFields.
  const auto match = [&]<class Field>(const auto &ownFields, auto check, std::vector<Field *> &list) {
    for (const auto &[own, usage] : ownFields) {
      if (!qrvIsActive(usage)) continue;
      // Of several fields with the same name, the first is taken.
      const auto found = std::ranges::find(fields, own->getName(), &QRVField::getName);
      if (found == fields.end())
        rc = QRVMsg::exception(QRV_ERROR, QRV_KERNEL, msg::dataLacksFieldOfResult, {own->getName()});
      else if (check(**found, *own, adoption) < 0)
        rc = QRV_ERROR;
      else
        list.push_back(static_cast<Field *>(*found));
    }
  };
  match(ivDiscreteFields, checkTypeAndSetDiscrStats, matched.discrete);
  match(ivContinuousFields, checkTypeAndSetContStats, matched.continuous);
  // Called after errors too, so that its messages appear in the same run; an error still outranks
  // the warning in the code returned.
  const short warning = warnOfUnusedFields(fields);
  return rc < 0 ? rc : warning;
}

short QRVDBasicDescrStatsResult::warnOfUnusedFields(const std::vector<QRVField *> &fields) const {
  short rc = 0;
  std::set<QRVString> seen;
  for (const QRVField *field : fields) {
    const QRVString &name = field->getName();
    const long discrete = findIndexOfField(ivDiscreteFields, name);
    const long continuous = findIndexOfField(ivContinuousFields, name);
    // Repetition is tested first, so a second field of the same name gets this warning alone,
    // whatever its use in the result.
    if (!seen.insert(name).second)
      rc = QRVMsg::exception(QRV_WARNING, QRV_KERNEL, msg::fieldGivenTwice, {name});
    else if (discrete >= 0 && qrvIsActive(ivDiscreteFields[discrete].usage))
      continue;
    else if (continuous < 0)
      rc = QRVMsg::exception(QRV_WARNING, QRV_RESULT, msg::fieldNotUsedByResult, {name, getName()});
    else if (!qrvIsActive(ivContinuousFields[continuous].usage))
      rc = QRVMsg::exception(QRV_WARNING, QRV_RESULT, msg::fieldNotActiveInResult, {name});
  }
  return rc;
}

// The usage decides, not the name alone: a field that the result knows but does not predict is
// refused just like an unknown one.
short QRVDBasicDescrStatsResult::checkPredictedField(QRVField &field, Adoption adoption) const {
  const long discrete = findIndexOfField(ivDiscreteFields, field.getName());
  if (discrete >= 0 && qrvIsPredicted(ivDiscreteFields[discrete].usage))
    return checkTypeAndSetDiscrStats(field, *ivDiscreteFields[discrete].field, adoption);
  const long continuous = findIndexOfField(ivContinuousFields, field.getName());
  if (continuous >= 0 && qrvIsPredicted(ivContinuousFields[continuous].usage))
    return checkTypeAndSetContStats(field, *ivContinuousFields[continuous].field, adoption);
  return QRVMsg::exception(QRV_ERROR, QRV_RESULT, msg::notThePredictedField, {field.getName()});
}
