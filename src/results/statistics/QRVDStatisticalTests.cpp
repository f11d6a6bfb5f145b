// Fills the chi-square test and the F-test from the statistics of a result: for the fields that a caller
// names, or for all in turn.
#include <set>

#include "QRVDBasicDescrStatsResult.h"
#include "QRVDChiSquareResult.h"
#include "QRVDFTestResult.h"
#include "QRVMessages.h"

// As long as ivTestRound holds a value the call does nothing, so the fields are collected once and
// a round that is under way keeps its positions. Continuous fields come before discrete ones,
// which settles the order of the results and, in each F-test pair, which field is the first.
void QRVDBasicDescrStatsResult::initFTestChiSquareVars() {
  if (ivTestRound) return;
  TestRound round = {};
  // With fewer than two disjoint partitions there is nothing to compare: the chi-square list stays
  // empty and numberOfChiSquareResults gives 0. The F-test compares fields, not partitions, and
  // does not depend on this.
  const bool canCompare = getDisjointPartitions().size() > 1;
  const auto add = [&](const QRVField &field) {
    if (canCompare) round.chiSquareFields.push_back(field.getName());
    // A discrete field can be numeric too and then stands in both lists.
    if (field.isNumeric()) round.fTestFields.push_back(field.getName());
  };
  for (const auto &[field, usage] : ivContinuousFields) add(*field);
  for (const auto &[field, usage] : ivDiscreteFields) add(*field);
  // Set last, from a finished local object, so a filled ivTestRound has complete lists.
  ivTestRound = std::move(round);
}

// The dereference relies on the call before it, which leaves ivTestRound filled in either of its
// two ways out.
QRVDBasicDescrStatsResult::TestRound &QRVDBasicDescrStatsResult::testRound() {
  initFTestChiSquareVars();
  return *ivTestRound;
}

// ---- Chi-square -------------------------------------------------------------------------------------------

namespace {

using Disjoint = std::vector<const QRVDBasicPartition *>;

struct Table {
  std::vector<QRVString> labels = {};        // of the columns
  std::vector<std::vector<long>> rows = {};  // by partition
};

// The place is the index of the field among the discrete fields of the result. Each partition
// keeps its statistics in the same order, so one index serves for all of them.
Table countValues(const QRVField &field, const Disjoint &partitions, size_t place) {
  Table table;
  const QRVDiscreteStatistics *all = field.getDiscrStatistics();
  if (all && !all->frequencies.empty()) table.labels = field.getAllStringValues();
  for (const QRVDBasicPartition *partition : partitions)
    table.rows.push_back(partition->discreteStatistics[place].frequencies);
  return table;
}

// Only the buckets in which any partition has records: a histogram may have millions of others.
Table countBuckets(const QRVNumericField &field, const Disjoint &partitions, size_t place) {
  // One empty row for each partition, even on the early return below, because chiSquareTest reads
  // a row for each partition.
  Table table = {.rows = std::vector<std::vector<long>>(partitions.size())};
  const QRVContinuousStatistics *all = field.getContStatistics();
  if (!all) return table;
  // The set merges and sorts: if one partition fills the buckets 2 and 5 and another 3 and 5, the
  // columns are 2, 3 and 5.
  std::set<long> buckets;
  for (const QRVDBasicPartition *partition : partitions)
    for (const long bucket : partition->continuousStatistics[place].getFilledBuckets())
      buckets.insert(bucket);
  for (const long bucket : buckets) {
    // A bucket without limits gets an empty label instead of being left out, so labels and columns
    // stay aligned.
    table.labels.push_back(all->getBucketLimitsAsString(bucket).value_or(QRVString()));
    // Each partition gets an entry for the bucket, also where it has no records in it; otherwise
    // the rows would differ in length.
    for (size_t i = 0; i < partitions.size(); ++i)
      table.rows[i].push_back(partitions[i]->continuousStatistics[place].getBucket(bucket).frequency);
  }
  return table;
}

}  // namespace

short QRVDBasicDescrStatsResult::chiSquareTest(const QRVString &fieldName, QRVDChiSquareResult &test) const {
  if (fieldName.isEmpty()) return QRVMsg::exception(QRV_ERROR, QRV_RESULT, msg::fieldNameMissing);
  // A negative index means that the name is not in that list. If both lists had the name, the
  // continuous field would be taken.
  const long continuous = findIndexOfField(ivContinuousFields, fieldName);
  const long discrete = findIndexOfField(ivDiscreteFields, fieldName);
  if (continuous < 0 && discrete < 0)
    return QRVMsg::exception(QRV_ERROR, QRV_RESULT, msg::fieldNotUsedByResult, {fieldName, getName()});

  const Disjoint partitions = getDisjointPartitions();
  Table table = continuous < 0 ? countValues(*ivDiscreteFields[discrete].field, partitions, discrete)
                               : countBuckets(*ivContinuousFields[continuous].field, partitions, continuous);
  // Cleared only after the checks, so a refused name leaves the former content of the test in
  // place.
  test.reinit();
  test.setFieldName(fieldName);
  test.setOccuringValues(std::move(table.labels));
  for (size_t row = 0; row < partitions.size(); ++row) {
    // A partition without a name is shown by its row number, counted from 0.
    const QRVString &name = partitions[row]->name;
    test.setRowOfContingencyTable(row, table.rows[row], name.isEmpty() ? QRVString::fromInt(row) : name);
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

// The return value tells only whether a field was left; whether its test succeeded is in rc, which
// stays untouched at the end. The position moves on before the test runs, so a failed test does
// not stop the round.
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
  // The test numbers its two fields from 1.
  for (const long number : {1, 2}) {
    const QRVString &name = number == 1 ? firstName : secondName;
    const long continuous = findIndexOfField(ivContinuousFields, name);
    // A name that is not continuous is looked up among the other fields, so numeric discrete
    // fields are accepted as well.
    const QRVField *field = continuous >= 0 ? ivContinuousFields[continuous].field : findFieldByName(name);
    if (!field || !field->isNumeric())
      return QRVMsg::exception(QRV_ERROR, QRV_RESULT, msg::noNumericFieldInResult, {name, getName()});
    test.setNumFieldName(number, name);
    // The cast is valid because of the check for a numeric field above. Without a summary only the
    // name is set, and computeFTest has to deal with the missing numbers.
    if (const auto summary = static_cast<const QRVNumericField *>(field)->numericStats())
      test.setNumFieldStatistics(number, summary->count, summary->variance);
  }
  return test.computeFTest();
}

long QRVDBasicDescrStatsResult::numberOfFTestResults() {
  const long fields = std::ssize(testRound().fTestFields);
  // Each unordered pair counts once: 4 fields give 4 * 3 / 2 = 6 tests, and 0 or 1 field gives
  // none.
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
  // Bound by reference, so that the steps below are kept in the round for the next call.
  auto &[first, second] = testRound().pair;
  // Steps before it reads. With 3 fields and a start at (0, 0) the pairs are (0, 1), (0, 2) and
  // (1, 2); then first becomes 2 and second 3, which ends the round. Further calls only increase
  // both and keep returning false.
  if (++second >= fields.size()) {
    ++first;
    second = first + 1;
  }
  if (second >= fields.size()) return false;
  firstName = fields[first];
  secondName = fields[second];
  return true;
}
