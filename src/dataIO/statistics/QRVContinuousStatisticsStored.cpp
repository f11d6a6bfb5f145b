// Statistics that were counted elsewhere: loading them, and adding them to these.
#include <algorithm>
#include <cmath>
#include <limits>

#include "QRVContinuousStatistics.h"
#include "QRVDMessages.h"
#include "QRVDiscreteStatistics.h"
#include "QRVMessages.h"

namespace {

short refuse(const QRVString &fieldName, msg::Number message, const QRVInserts &inserts) {
  if (!fieldName.isEmpty()) qrvRefuse(msg::continuousStatisticsNotUsable, {fieldName});
  return qrvRefuse(message, inserts);
}

short check(const QRVContinuousStatistics::Stored &stored, const QRVString &fieldName) {
  const auto refuseOrder = [&](msg::Number message, double first, double second) {
    return refuse(fieldName, message,
                  {QRVString::fromRealCDecimal(first, 6), QRVString::fromRealCDecimal(second, 6)});
  };
  const QRVContinuousStatistics::Totals &totals = stored.totals;
  if (totals.records < 0) return refuse(fieldName, msg::frequencyNegative, {totals.records});
  if (!stored.isComplete) {
    if (totals.validValues < 0) return refuse(fieldName, msg::validValueCountNegative, {totals.validValues});
    if (totals.validValues > totals.records)
      return refuse(fieldName, msg::moreValidValuesThanRecords, {totals.validValues, totals.records});
  }
  if (stored.limits.empty() && !(stored.lowestLimit < stored.highestLimit))
    return refuseOrder(msg::lowestLimitNotBelowHighest, stored.lowestLimit, stored.highestLimit);
  if (totals.minimum > totals.maximum)
    return refuseOrder(msg::minimumAboveMaximum, totals.minimum, totals.maximum);
  return 0;
}

template <class Number>
Number entry(std::span<const Number> list, size_t number) {
  return number < list.size() ? list[number] : 0;
}

}  // namespace

// ---- Loading ----------------------------------------------------------------------------------------------

QRVContinuousStatistics::QRVContinuousStatistics(short &rc, const Stored &stored, const QRVString &fieldName)
    : QRVContinuousStatistics() {
  rc = check(stored, fieldName);
  if (rc < 0) return;
  const long nbBuckets = std::ssize(stored.frequencies) - 2;  // without the open ones
  layOut({QRV_ABSOLUTE, nbBuckets, stored.lowestLimit, stored.highestLimit, stored.limits});
  ivFreqInFirstPass = false;
  ivBasicComplete = true;
  ivTotals = stored.totals;
  if (stored.isComplete && !stored.frequencies.empty())
    ivTotals.validValues = qrvSumOfCounts(stored.frequencies);
  if (stored.limits.empty() ? nbBuckets < 1 : stored.frequencies.empty()) return;
  rc = set2(stored.frequencies, stored.valuesSums, stored.squaresSums, fieldName);
  ivIsComplete = rc >= 0 && stored.isComplete;
}

short QRVContinuousStatistics::set(const Totals &totals, std::span<const long> frequencies,
                                   std::span<const double> valuesSums, std::span<const double> squaresSums) {
  resetAll();
  ivTotals = totals;
  if (ivHistogram.isGrid() && totals.minimum <= totals.maximum)
    ivHistogram.closeGrid(totals.minimum, totals.maximum);
  if (const short rc = set2(frequencies, valuesSums, squaresSums, {}); rc < 0) return rc;
  complete();
  return 0;
}

short QRVContinuousStatistics::set2(std::span<const long> frequencies, std::span<const double> valuesSums,
                                    std::span<const double> squaresSums, const QRVString &fieldName) {
  frequencies = frequencies.first(std::min<size_t>(frequencies.size(), getNbBuckets() + 2));
  for (const long frequency : frequencies)
    if (frequency < 0) return refuse(fieldName, msg::frequencyNegative, {frequency});
  const long sum = qrvSumOfCounts(frequencies);
  if (sum > 0 && sum > ivTotals.records)
    return refuse(fieldName, msg::bucketFrequenciesAboveTotal, {sum, ivTotals.records});
  if (ivTotals.validValues == 0) ivTotals.validValues = sum;
  if (sum > 0) setBuckets(ivTotals.records, frequencies, valuesSums, squaresSums);
  return 0;
}

void QRVContinuousStatistics::setBuckets(long records, std::span<const long> frequencies,
                                         std::span<const double> valuesSums,
                                         std::span<const double> squaresSums) {
  ivTotals.records = records;
  ivHasValuesSums = !valuesSums.empty();
  ivHasSquaresSums = !squaresSums.empty();
  ivHistogram.clear();
  const size_t given = std::max({frequencies.size(), valuesSums.size(), squaresSums.size()});
  for (size_t i = 0; i < std::min<size_t>(given, getNbBuckets() + 2); ++i)
    ivHistogram.add(i, {entry(frequencies, i), entry(valuesSums, i), entry(squaresSums, i)});
}

// ---- Merging ----------------------------------------------------------------------------------------------

void QRVContinuousStatistics::mergeWith(const QRVContinuousStatistics &other, bool secondPass) {
  if (secondPass)
    mergeSecondPass(other);
  else
    mergeFirstPass(other);
}

void QRVContinuousStatistics::mergeFirstPass(const QRVContinuousStatistics &other) {
  const long records = ivTotals.records + other.ivTotals.records;
  const auto hasBuckets = [](const QRVContinuousStatistics &each) {
    return each.ivHistogram.exists() && (each.ivIsComplete || each.ivFreqInFirstPass);
  };
  if (ivTotals.validValues == 0) {
    *this = other;
  } else if (other.ivTotals.validValues == 0) {
    // The other one has no values, only records without one.
  } else {
    mergeTotals(other);
    if (hasBuckets(*this) && hasBuckets(other)) {
      QRVHistogram others = other.ivHistogram;
      if (others.isGrid()) others.closeGrid(other.getMinimum(), other.getMaximum());  // gives it limits
      widenTo(others);
      addBucketsOf(other);
      ivIsComplete = ivIsComplete && other.ivIsComplete;
      ivFreqInFirstPass = true;
    } else {
      countAgain();
    }
  }
  ivTotals.records = records;
}

void QRVContinuousStatistics::mergeSecondPass(const QRVContinuousStatistics &other) {
  const long records = ivRecords2 + other.ivRecords2;
  if (ivTotals.validValues == 0) {
    *this = other;
  } else if (other.ivTotals.validValues == 0) {
    // The other one has no values, only records without one.
  } else if (ivIsComplete && other.ivIsComplete) {
    addBucketsOf(other);
    // The buckets may have fewer values than the first pass saw: other readers are still to come. They have more when
    // records were added since, which the totals do not know yet.
    if (const long validValues = getSumOfFrequencies(); validValues > ivTotals.validValues) {
      ivTotals = {ivTotals.records, validValues, getMinimum(), getMaximum(), getValuesSum(), getSquaresSum()};
      ivOrigin = 0;
    }
  } else {
    return countAgain();  // a reader has not been through its second pass
  }
  ivRecords2 = records;
  ivTotals.records = std::max(ivTotals.records, records);
}

void QRVContinuousStatistics::mergeTotals(const QRVContinuousStatistics &other) {
  const Totals added = other.ivTotals;
  const double shift = other.ivOrigin - ivOrigin;
  ivTotals.validValues += added.validValues;
  ivTotals.minimum = std::min(ivTotals.minimum, added.minimum);
  ivTotals.maximum = std::max(ivTotals.maximum, added.maximum);
  ivTotals.valuesSum += added.valuesSum + added.validValues * shift;
  ivTotals.squaresSum += added.squaresSum + shift * (2 * added.valuesSum + added.validValues * shift);
  ivBasicComplete = true;
}

// Adds buckets of the same width on both sides, until the histogram covers the other one. A reader that has
// seen hardly more than one value has very narrow buckets, and would need too many of them: then all buckets
// are laid out anew, unless their width was asked for.
void QRVContinuousStatistics::widenTo(const QRVHistogram &other) {
  const double width = ivHistogram.getWidth(), lowest = other.getLowestLimit(),
               highest = other.getHighestLimit();
  if (!(width > 0) || ivHistogram.isGrid() || !(lowest < highest)) return;
  const double below = std::max(0.0, std::ceil((getLowestLimit() - lowest) / width - 0.5));
  const double above = std::max(0.0, std::ceil((highest - getHighestLimit()) / width - 0.5));
  if (below + above == 0) return;

  const long nbBuckets = getNbBuckets(), nbOthers = other.getNbBuckets();
  const bool isWidthGiven = ivLayout.unit == QRV_ABSOLUTE && ivLayout.nbBuckets == 0;
  const double most =
      isWidthGiven ? std::numeric_limits<int32_t>::max() : std::max(1000L, 2 * (nbBuckets + nbOthers));
  const bool keepsWidth = below + nbBuckets + above <= most;
  QRVHistogram wider =
      keepsWidth ? QRVHistogram(getLowestLimit() - below * width, getHighestLimit() + above * width,
                                static_cast<long>(below + nbBuckets + above))
                 : QRVHistogram(std::min(getLowestLimit(), lowest), std::max(getHighestLimit(), highest),
                                std::max({10L, nbBuckets, nbOthers}));
  for (const long number : ivHistogram.getFilledBuckets()) {
    const QRVHistogram::Counts counts = countsOf(number);
    const bool staysWhole = keepsWidth && number > 0 && number <= nbBuckets;
    wider.add(
        staysWhole ? number + static_cast<long>(below) : wider.bucketOf(counts.valuesSum / counts.frequency),
        counts);
  }
  ivHistogram = std::move(wider);
}

// What a bucket holds that is not empty. Without stored sums, its values count as if they all lay in its
// middle.
QRVHistogram::Counts QRVContinuousStatistics::countsOf(long number) const {
  const Bucket bucket = getBucket(number);
  const double sum =
      ivHasValuesSums ? bucket.valuesSum : (bucket.lowerLimit + bucket.upperLimit) / 2 * bucket.frequency;
  return {bucket.frequency, sum, ivHasSquaresSums ? bucket.squaresSum : sum * sum / bucket.frequency};
}

// Adds each bucket of the other histogram as a whole to the own bucket in which its mean lies. So their
// widths need not agree.
void QRVContinuousStatistics::addBucketsOf(const QRVContinuousStatistics &other) {
  for (const long number : other.ivHistogram.getFilledBuckets()) {
    const QRVHistogram::Counts counts = other.countsOf(number);
    ivHistogram.add(ivHistogram.bucketOf(counts.valuesSum / counts.frequency), counts);
  }
}
