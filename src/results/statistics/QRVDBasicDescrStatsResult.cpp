/*
 * Keeps the partitions of a result and guards that their statistics line up with its fields: entry
 * i of a partition belongs to field i of the same kind. Finished statistics come in through
 * addPartition, which checks them against those of the fields before adoptPartition puts them at
 * the end of the list. The other way starts with addEmptyPartition once the fields are there, goes
 * on with updateStatistics for every record, and ends with completeStatistics. The totals and the
 * size estimate are worked out anew from fields and partitions at each call.
 */
#include "QRVDBasicDescrStatsResult.h"

#include <cmath>

#include "QRVDMessages.h"
#include "QRVMessages.h"

QRVDBasicDescrStatsResult::QRVDBasicDescrStatsResult(short &rc, const QRVString &name,
                                                     const QRVString &resultFile) {
  updateName(name);
  rc = updateResultFile(resultFile);
}

void QRVDBasicDescrStatsResult::resetMembers() {
  updateName({});
  ivPartitions.clear();
  // The round holds names of fields, which resetFields is about to drop, so it must not outlive
  // them.
  ivTestRound.reset();
  resetFields();
}

// Each field counts the same records, so the totals are compared, not added. Fields with 100 and
// 98 records and one without statistics give 100; with no statistics at all the result is 0.
long QRVDBasicDescrStatsResult::getTotalFrequency() const {
  long frequency = 0;
  for (const auto &[field, usage] : ivDiscreteFields)
    if (const auto *statistics = field->getDiscrStatistics())
      frequency = std::max(frequency, statistics->totalFrequency);
  for (const auto &[field, usage] : ivContinuousFields)
    if (const auto *statistics = field->getContStatistics())
      frequency = std::max(frequency, statistics->getTotalFrequency());
  return frequency;
}

long QRVDBasicDescrStatsResult::getResultSize() const {
  // Bytes, each with the blank or line end behind it.
  constexpr long number = 14;
  // A frequency is taken to be no longer than the total: 2500 records make 4 digits and the blank,
  // so 5 bytes.
  const long count = QRVString::fromInt(getTotalFrequency()).length() + 1;
  const auto text = [](const QRVString &line) { return line.length() + 1L; };

  const long groups = std::ssize(ivPartitions) + 1;  // all records are one more
  long size = text(getName()) + 2 * number + groups * (number + count) + std::ssize(getFields()) * number;
  for (const auto &partition : ivPartitions) size += text(partition->name);
  for (const auto &[field, usage] : ivDiscreteFields) {
    const std::vector<QRVString> values = field->getAllStringValues();
    // With 3 values, 2 partitions and 5 bytes for a count, the frequencies take 3 * (3 + 1) * 5 =
    // 60 bytes.
    size += text(field->getName()) + 2 + 2 * number + groups * (std::ssize(values) + 1) * count;
    for (const QRVString &value : values) size += text(value);
    for (const QRVString &description : field->getAllDescriptionsOnly()) size += text(description);
  }
  for (const auto &[field, usage] : ivContinuousFields) {
    // A field without statistics still gets room for two buckets.
    const long buckets = (field->getContStatistics() ? field->getContStatistics()->getNbBuckets() : 0) + 2;
    size += text(field->getName()) + 2 + 3 * number + groups * (4 * number + buckets * (count + 2 * number));
  }
  return size;
}

// ---- Partitions -------------------------------------------------------------------------------------------

short QRVDBasicDescrStatsResult::checkPartition(const QRVDBasicPartition &partition) const {
  const auto &[name, discrete, continuous] = partition;
  // Must come first, as the loops below use the statistics of the fields without testing for null.
  if (!basicStatsComplete()) return qrvRefuse(msg::statisticsIncomplete, {getName()});

  const size_t nbDiscrete = getDiscreteFields().size(), nbContinuous = getContinuousFields().size();
  if (discrete.size() != nbDiscrete)
    return qrvRefuse(msg::discreteStatisticsCountWrong, {name, discrete.size(), getName(), nbDiscrete});
  for (size_t i = 0; i < nbDiscrete; ++i) {
    const QRVField &field = *getDiscreteFields()[i].field;
    const size_t given = discrete[i].frequencies.size(), own = field.getDiscrStatistics()->frequencies.size();
    // Fewer values are accepted: against a field with 5 values, 3 frequencies pass and 6 are
    // refused.
    if (given > own)
      return qrvRefuse(msg::partitionHasTooManyValues, {field.getName(), name, given, getName(), own});
  }

  if (continuous.size() != nbContinuous)
    return qrvRefuse(msg::continuousStatisticsCountWrong, {name, continuous.size(), getName(), nbContinuous});
  for (size_t i = 0; i < nbContinuous; ++i) {
    const QRVNumericField &field = *getContinuousFields()[i].field;
    const QRVContinuousStatistics &given = continuous[i], &own = *field.getContStatistics();
    const struct {
      msg::Number number;
      double given, own;
    } messages[] = {
        {msg::bucketCountsDiffer, double(given.getNbBuckets()), double(own.getNbBuckets())},
        {msg::lowestLimitsDiffer, given.getLowestLimit(), own.getLowestLimit()},
        {msg::highestLimitsDiffer, given.getHighestLimit(), own.getHighestLimit()},
    };
    for (const auto &message : messages) {
      // The tolerance absorbs rounding in the limits, while bucket counts that differ at all
      // differ by 1 or more. A limit that is not a number fails the comparison and is refused.
      if (std::abs(message.given - message.own) <= 1e-6) continue;
      int ok;
      return qrvRefuse(message.number, {field.getName(), name, QRVString::fromRealC(message.given, ok, 6),
                                        getName(), QRVString::fromRealC(message.own, ok, 6)});
    }
  }
  return 0;
}

// The pointers stay good while more partitions are added, because the list holds each object by a
// pointer of its own. They end with resetMembers.
std::vector<const QRVDBasicPartition *> QRVDBasicDescrStatsResult::getDisjointPartitions() const {
  std::vector<const QRVDBasicPartition *> all;
  for (const auto &partition : ivPartitions) all.push_back(partition.get());
  return all;
}

void QRVDBasicDescrStatsResult::adoptPartition(QRVDBasicPartition partition) {
  ivPartitions.push_back(std::make_unique<QRVDBasicPartition>(std::move(partition)));
}

short QRVDBasicDescrStatsResult::addPartition(QRVDBasicPartition partition) {
  // A refused partition leaves the list, and so the numbers of the others, unchanged.
  if (const short rc = checkPartition(partition); rc < 0) return rc;
  adoptPartition(std::move(partition));
  return 0;
}

short QRVDBasicDescrStatsResult::addEmptyPartition(const QRVString &name) {
  if (!ivInitialized) return qrvRefuse(msg::resultHasNoFieldsYet, {getName(), name});
  // Needs no check, since the constructor takes the number of statistics and the buckets from the
  // fields of this very result.
  adoptPartition({name, *this});
  return 0;
}

short QRVDBasicDescrStatsResult::updateStatistics(long partition) {
  // Numbers start at 0, so with 3 partitions 0 to 2 are accepted.
  if (partition < 0 || partition >= std::ssize(ivPartitions))
    return qrvRefuse(msg::noPartitionWithNumber, {partition, ivPartitions.size()});
  ivPartitions[partition]->updateStatistics(*this);
  return 0;
}

void QRVDBasicDescrStatsResult::completeStatistics() {
  for (const auto &partition : ivPartitions) partition->completeStatistics();
}
