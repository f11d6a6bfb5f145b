// Fills the chi-square test and the F-test from the statistics of a result: for the fields that a caller
// names, or for all in turn.
#include "QRVDBasicDescrStatsResult.h"
#include "QRVDChiSquareResult.h"
#include "QRVDFTestResult.h"
#include "QRVMessages.h"

void QRVDBasicDescrStatsResult::initFTestChiSquareVars() {
  if (ivTestRound) return;
  TestRound round = {};
  const auto add = [&](const QRVField &field) {
    if (ivPartitions.size() > 1) round.chiSquareFields.push_back(field.getName());
    if (field.isNumeric()) round.fTestFields.push_back(field.getName());
  };
  for (const auto &[field, usage] : ivContinuousFields) add(*field);
  for (const auto &[field, usage] : ivDiscreteFields) add(*field);
  ivTestRound = std::move(round);
}

QRVDBasicDescrStatsResult::TestRound &QRVDBasicDescrStatsResult::testRound() {
  initFTestChiSquareVars();
  return *ivTestRound;
}

// ---- Chi-square -------------------------------------------------------------------------------------------

short QRVDBasicDescrStatsResult::chiSquareTest(const QRVString &fieldName, QRVDChiSquareResult &test) const {
  if (fieldName.isEmpty()) return QRVMsg::exception(QRV_ERROR, QRV_RESULT, msg::fieldNameMissing);
  const long continuous = findIndexOfField(ivContinuousFields, fieldName);
  const long discrete = findIndexOfField(ivDiscreteFields, fieldName);
  if (continuous < 0 && discrete < 0)
    return QRVMsg::exception(QRV_ERROR, QRV_RESULT, msg::fieldNotUsedByResult, {fieldName, getName()});

  test.reinit();
  test.setFieldName(fieldName);
  if (continuous < 0) {
    const QRVField &field = *ivDiscreteFields[discrete].field;
    const QRVDiscreteStatistics *all = field.getDiscrStatistics();
    if (all && !all->frequencies.empty()) test.setOccuringValues(field.getAllStringValues());
  } else if (const QRVContinuousStatistics *all = ivContinuousFields[continuous].field->getContStatistics()) {
    for (long bucket = 0; bucket < std::ssize(all->getFrequencies()); ++bucket)
      if (const auto limits = all->getBucketLimitsAsString(bucket)) test.setOccuringValue(bucket, *limits);
  }
  for (long row = 0; row < std::ssize(ivPartitions); ++row) {
    const QRVDBasicPartition &partition = *ivPartitions[row];
    const std::span<const long> counts = continuous < 0
                                             ? partition.discreteStatistics[discrete].frequencies
                                             : partition.continuousStatistics[continuous].getFrequencies();
    test.setRowOfContingencyTable(row, counts,
                                  partition.name.isEmpty() ? QRVString::fromInt(row) : partition.name);
  }
  return test.computeChiSquareTest(getName());
}

long QRVDBasicDescrStatsResult::numberOfChiSquareResults() {
  return std::ssize(testRound().chiSquareFields);
}

bool QRVDBasicDescrStatsResult::getFirstChiSquareResult(short &rc, QRVDChiSquareResult &test) {
  testRound().nextChiSquare = 0;
  return getNextChiSquareResult(rc, test);
}

bool QRVDBasicDescrStatsResult::getNextChiSquareResult(short &rc, QRVDChiSquareResult &test) {
  TestRound &round = testRound();
  if (round.nextChiSquare >= round.chiSquareFields.size()) return false;
  rc = chiSquareTest(round.chiSquareFields[round.nextChiSquare++], test);
  return true;
}

// ---- F ----------------------------------------------------------------------------------------------------

short QRVDBasicDescrStatsResult::fTest(const QRVString &firstName, const QRVString &secondName,
                                       QRVDFTestResult &test) const {
  test.reinit();
  if (firstName.isEmpty() || secondName.isEmpty())
    return QRVMsg::exception(QRV_ERROR, QRV_RESULT, msg::fieldNameMissing);
  for (const long number : {1, 2}) {
    const QRVString &name = number == 1 ? firstName : secondName;
    const long continuous = findIndexOfField(ivContinuousFields, name);
    const QRVField *field = continuous >= 0 ? ivContinuousFields[continuous].field : findFieldByName(name);
    if (!field || !field->isNumeric())
      return QRVMsg::exception(QRV_ERROR, QRV_RESULT, msg::noNumericFieldInResult, {name, getName()});
    test.setNumFieldName(number, name);
    if (const auto summary = static_cast<const QRVNumericField *>(field)->numericStats())
      test.setNumFieldStatistics(number, summary->count, summary->variance);
  }
  return test.computeFTest();
}

long QRVDBasicDescrStatsResult::numberOfFTestResults() {
  const long fields = std::ssize(testRound().fTestFields);
  return fields * (fields - 1) / 2;
}

bool QRVDBasicDescrStatsResult::getFirstFTestResult(short &rc, QRVDFTestResult &test) {
  testRound().pair = {};
  return getNextFTestResult(rc, test);
}

bool QRVDBasicDescrStatsResult::getNextFTestResult(short &rc, QRVDFTestResult &test) {
  QRVString firstName, secondName;
  if (!getNextFTestFields(firstName, secondName)) return false;
  rc = fTest(firstName, secondName, test);
  return true;
}

bool QRVDBasicDescrStatsResult::getNextFTestFields(QRVString &firstName, QRVString &secondName) {
  const std::vector<QRVString> &fields = testRound().fTestFields;
  auto &[first, second] = testRound().pair;
  if (++second >= fields.size()) {
    ++first;
    second = first + 1;
  }
  if (second >= fields.size()) return false;
  firstName = fields[first];
  secondName = fields[second];
  return true;
}
