/*
 * Converts the statistics of a field to numbers in a text and back. Both directions depend on the
 * same order: for a continuous field the layout once, then totals and buckets for each group, and
 * for a discrete field one line of counts for each group. The reader keeps the layout and the
 * latest totals between calls, since readBuckets needs both to build its object. Unreadable text
 * is marked in the shared text reader and the operation returns 0, so callers must ask the reader
 * as well as look at the return code.
 */
#include "QRVDStatisticsText.h"

#include <algorithm>
#include <cmath>

namespace QRVDStatisticsText {

// ---- Writing ----------------------------------------------------------------------------------------------

namespace {

using Bucket = QRVContinuousStatistics::Bucket;

// Writes one number of each bucket, chosen by the member pointer. The two extra entries are the
// open buckets at the ends, so 3 buckets give 5 numbers.
template <class Number>
void saveBuckets(std::ostream &out, const QRVContinuousStatistics &statistics, long nbBuckets,
                 Number Bucket::*number) {
  for (long i = 0; i < nbBuckets + 2; ++i) out << statistics.getBucket(i).*number << ' ';
}

}  // namespace

void saveFrequencies(std::ostream &out, std::span<const long> frequencies) {
  for (const long frequency : frequencies) out << frequency << ' ';
}

void saveDiscrField(std::ostream &out, long nbValues,
                    std::span<const QRVDiscreteStatistics *const> statistics) {
  for (const QRVDiscreteStatistics *group : statistics) {
    out << group->totalFrequency << ' ' << group->outOfRange << ' ';
    // Writes as many counts as the field has values, whatever the group itself holds, since the
    // reader expects that number for each group.
    for (long value = 0; value < nbValues; ++value) out << group->getFrequency(value) << ' ';
    out << '\n';
  }
}

void saveLayout(std::ostream &out, const QRVBucketLayout &layout) {
  // The sign of the first number tells the kind: negative for a list of limits, positive for equal
  // buckets, 0 for a width. Four limits start with -4.
  if (!layout.limits.empty()) {
    out << -std::ssize(layout.limits);
    for (const double limit : layout.limits) out << ' ' << limit;
  } else if (layout.nbBuckets != 0) {
    out << layout.nbBuckets << ' ' << layout.lowestLimit << ' ' << layout.highestLimit;
  } else {
    out << "0 " << layout.width;
  }
  // The absolute unit is left out; the reader takes a line that ends here to mean just that.
  if (layout.unit != QRV_ABSOLUTE) out << ' ' << layout.unit;
  out << '\n';
}

void saveContField(std::ostream &out, long nbBuckets,
                   std::span<const QRVContinuousStatistics *const> statistics) {
  for (const QRVContinuousStatistics *group : statistics) {
    out << group->getMinimum() << ' ' << group->getMaximum() << ' ' << group->getValuesSum() << ' '
        << group->getSquaresSum() << '\n';
    out << group->getTotalFrequency() << ' ';
    // If there are valid values but no frequencies, zeros would claim empty buckets, so -1 and the
    // number of valid values are written. A group without valid values has correct zeros and keeps
    // the normal form.
    if (group->getSumOfFrequencies() > 0 || group->getNbValidValues() == 0)
      saveBuckets(out, *group, nbBuckets, &Bucket::frequency);
    else
      out << "-1 " << group->getNbValidValues() << ' ';
    out << (group->hasValuesSums() ? "+ " : "- ");
    if (group->hasValuesSums()) saveBuckets(out, *group, nbBuckets, &Bucket::valuesSum);
    out << (group->hasSquaresSums() ? "+ " : "- ");
    if (group->hasSquaresSums()) saveBuckets(out, *group, nbBuckets, &Bucket::squaresSum);
    out << '\n';
  }
}

// ---- Reading ----------------------------------------------------------------------------------------------

// A value, a limit or a sum of values. Those that a field can hold stay far below this, and so their squares
// stay finite.
double Reader::readValue() {
  const double value = ivIn.real();
  // The square of 1e153 is 1e306, still below the largest double of about 1.8e308. A value that is
  // not a number fails the comparison too and is refused.
  ivIn.require(std::abs(value) <= 1e153);
  return value;
}

short Reader::readDiscrete(long nbValues, long records, QRVDiscreteStatistics &statistics) {
  // Version 1.0 keeps the number passed in from the head; later ones have their own number here
  // and replace it.
  if (ivVersion != Version::V1_0) records = ivIn.integer();
  const long invalid = ivVersion == Version::CURRENT ? ivIn.integer() : 0;
  std::vector<long> frequencies = ivIn.integers(nbValues);
  return ivIn.hasFailed() ? 0 : statistics.set(std::move(frequencies), invalid, records, ivFieldName);
}

void Reader::readLayout() {
  const long number = ivIn.integer();
  ivIn.require(number > 0 || ivVersion == Version::CURRENT);
  // Limits enclose one bucket less than there are limits: -3 with 6, 12 and 18 gives the 2 buckets
  // from 6 to 12 and from 12 to 18.
  ivLayout = {.nbBuckets = number < 0 ? -number - 1 : number};
  if (number < 0) {
    ivLayout.limits = ivIn.reals(-number);
    // Equal neighbours pass this check; only a descending limit is refused.
    ivIn.require(std::ranges::is_sorted(ivLayout.limits));
  } else if (number == 0) {
    ivLayout.width = readValue();
  } else {
    ivLayout.lowestLimit = readValue();
    ivLayout.highestLimit = readValue();
  }
  // The unit is optional, so the end of the line has to be tested before anything more is read;
  // otherwise the minimum in the next line would be taken for it.
  if (ivVersion != Version::CURRENT || ivIn.isAtLineEnd()) return;
  ivLayout.unit = ivIn.code<QRV_WidthUnit>();
  ivIn.require(ivLayout.unit >= QRV_ABSOLUTE && ivLayout.unit <= QRV_NICE_RANGE);
}

void Reader::readTotals(long records) {
  ivTotals = {};
  ivTotals.minimum = readValue();
  ivTotals.maximum = readValue();
  ivTotals.valuesSum = readValue();
  // Read without the bound of readValue, because a sum of squares may well exceed it.
  ivTotals.squaresSum = ivIn.real();
  ivTotals.records = ivVersion == Version::V1_0 ? records : ivIn.integer();
}

std::vector<double> Reader::readSums() {
  char sign = 0;
  ivIn.stream() >> sign;
  // Without a plus sign no numbers follow, and the empty list tells that the sums are not known.
  return ivIn.reals(sign == '+' ? ivLayout.nbBuckets + 2 : 0);
}

short Reader::readBuckets(QRVContinuousStatistics &statistics) {
  if (ivVersion != Version::CURRENT) return readOldBuckets(statistics);
  std::vector<long> frequencies;
  // The first number decides what follows. If it is not negative, it is itself the first
  // frequency, so for 3 buckets 4 more are read and the first is put in front to make 5.
  if (const long first = ivIn.integer(); first >= 0) {
    frequencies = ivIn.integers(ivLayout.nbBuckets + 1);
    frequencies.insert(frequencies.begin(), first);
  } else {
    ivTotals.validValues = ivIn.count();
  }
  // The sums of values stand before the sums of squares in the text, and the declarators are
  // evaluated in that order.
  const std::vector<double> valuesSums = readSums(), squaresSums = readSums();

  // Buckets take memory. A file that has no counts for them could ask for any number in a few bytes.
  constexpr long maxUncountedBuckets = 1000;
  // Counted buckets are limited by the numbers actually read: 5000 buckets with 5002 frequencies
  // pass, while 5000 without any are refused.
  ivIn.require(ivLayout.nbBuckets <= std::max(maxUncountedBuckets, std::ssize(frequencies)));
  // With a width the number of buckets follows from the range of values: 0 to 600 with a width of
  // 0.5 would need 1200 and is refused.
  if (ivLayout.width > 0)
    ivIn.require((ivTotals.maximum - ivTotals.minimum) / ivLayout.width <= maxUncountedBuckets);
  if (ivIn.hasFailed()) return 0;

  // Buckets that were counted lie where the file says; their unit only tells how they were found.
  if (!frequencies.empty()) ivLayout.unit = QRV_ABSOLUTE;
  statistics = QRVContinuousStatistics(ivLayout);
  return statistics.set(ivTotals, frequencies, valuesSums, squaresSums);
}

short Reader::readOldBuckets(QRVContinuousStatistics &statistics) {
  std::vector<long> frequencies = ivIn.integers(ivLayout.nbBuckets);
  if (ivIn.hasFailed()) return 0;
  // Version 1 has no open buckets, so an empty one is added at each end to get the present form: 4
  // 5 6 becomes 0 4 5 6 0.
  frequencies.insert(frequencies.begin(), 0);
  frequencies.push_back(0);
  // Filled in by the constructor below, which reports through it whether the numbers fit together.
  short rc;
  statistics = QRVContinuousStatistics(rc,
                                       {.totals = ivTotals,
                                        .lowestLimit = ivLayout.lowestLimit,
                                        .highestLimit = ivLayout.highestLimit,
                                        .frequencies = std::move(frequencies)},
                                       ivFieldName);
  return rc;
}

}  // namespace QRVDStatisticsText
