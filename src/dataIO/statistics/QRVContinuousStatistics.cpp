// Counting, and what comes of it.
#include "QRVContinuousStatistics.h"

#include <algorithm>
#include <cmath>
#include <ostream>

#include "QRVDMessages.h"
#include "QRVMessages.h"

namespace {

// The limits do not fit the data when a larger part of the records than this lies outside them.
constexpr double maxOutside = 0.02;

QRVString asDecimal(double value) {
  return QRVString::fromRealCDecimal(value, 6);
}

}  // namespace

QRVContinuousStatistics::QRVContinuousStatistics(const QRVBucketLayout &layout) {
  layOut(layout);
}

void QRVContinuousStatistics::layOut(const QRVBucketLayout &layout) {
  // The totals stay, and so does ivPassNeeded; only what belongs to the buckets starts anew.
  ivLayout = layout.filledIn();
  ivHistogram = {};
  ivRecords2 = 0;
  ivIsComplete = false;
  ivHasValuesSums = ivHasSquaresSums = true;
  // Limits that need no data are made at once, as update() counts into them from the first value
  // on.
  ivFreqInFirstPass = !ivLayout.dependsOnData();
  if (ivFreqInFirstPass) makeAbsoluteLimits();
}

// Drops what the buckets hold. A second pass fills them, between the limits that all the data gives.
void QRVContinuousStatistics::countAgain() {
  layOut(ivLayout);
  // layOut() sets this again for limits that need no data, but the first pass is over by now.
  ivFreqInFirstPass = false;
}

void QRVContinuousStatistics::makeAbsoluteLimits() {
  ivHistogram =
      ivLayout.makeAbsoluteLimits({ivTotals.minimum, ivTotals.maximum, getMean(), std::sqrt(getVariance())});
}

// ---- Counting ---------------------------------------------------------------------------------------------

void QRVContinuousStatistics::update(double value, bool valid, long count) {
  if (count < 1) return;
  ivTotals.records += count;
  if (!valid) return;
  // Has to come before the count goes up, as 0 marks the first valid value. That value becomes the
  // origin of all distances.
  if (ivTotals.validValues == 0) ivOrigin = ivTotals.minimum = ivTotals.maximum = value;
  ivTotals.validValues += count;
  ivTotals.minimum = std::min(ivTotals.minimum, value);
  ivTotals.maximum = std::max(ivTotals.maximum, value);
  // For 1000001 and 1000003 the distances are 0 and 2, and the sums 2 and 4. The mean is then
  // 1000001 + 1, and the variance (4 - 1 * 2) / 1 = 2, without a square of the huge numbers.
  const double distance = value - ivOrigin;
  ivTotals.valuesSum += distance * count;
  ivTotals.squaresSum += distance * distance * count;
  if (ivFreqInFirstPass) ivHistogram.count(value, count);
}

// Expects a record that update() has counted, with the same value and validity.
void QRVContinuousStatistics::updateRemove(double value, bool valid) {
  --ivTotals.records;
  if (!valid) return;
  const double distance = value - ivOrigin;
  ivTotals.valuesSum -= distance;
  ivTotals.squaresSum -= distance * distance;
  // The next valid value then sets a new origin, for which old sums would be wrong.
  if (--ivTotals.validValues == 0)
    ivTotals.valuesSum = ivTotals.squaresSum = 0;  // without a rest of rounding
  if (ivHistogram.exists()) ivHistogram.count(value, -1);
}

// There must be at least as many values as frequencies.
void QRVContinuousStatistics::startWith(std::span<const double> values, std::span<const long> frequencies) {
  for (size_t i = 0; i < frequencies.size(); ++i) update(values[i], true, frequencies[i]);
  // Buckets that were there already have been filled by update().
  if (ivHistogram.exists() || ivTotals.validValues == 0) return;
  makeAbsoluteLimits();
  ivFreqInFirstPass = true;
  // Straight into the histogram: update() would add to the totals a second time.
  for (size_t i = 0; i < frequencies.size(); ++i)
    if (frequencies[i] > 0) ivHistogram.count(values[i], frequencies[i]);
  // Should these values mislead, the buckets go by the limits of the layout, in all the data.
  if (ivLayout.hasRange()) ivLayout.width = 0;
}

bool QRVContinuousStatistics::isSecondPassNeeded() const {
  if (ivIsComplete) return false;
  if (!ivFreqInFirstPass || !ivHistogram.exists()) return true;
  // The two open buckets, below the lowest and above the highest limit.
  const long outside = ivHistogram.at(0).frequency + ivHistogram.at(getNbBuckets() + 1).frequency;
  // Given limits hold however many values miss them. Those derived from data are given up when too
  // many do: of 1000 records, 15 outside are accepted and 25 are not. Invalid records count in the
  // 1000.
  return ivLayout.dependsOnData() && outside > maxOutside * ivTotals.records;
}

void QRVContinuousStatistics::complete() {
  ivBasicComplete = true;
  if (!isSecondPassNeeded()) {
    ivIsComplete = true;
    // The grid is closed only here, because its ends follow from the extremes of all values.
    if (ivHistogram.isGrid()) ivHistogram.closeGrid(ivTotals.minimum, ivTotals.maximum);
  } else if (ivFreqInFirstPass) {
    countAgain();  // too many values lie outside the limits that the first ones gave
  }
}

void QRVContinuousStatistics::update2(double value, bool valid, long count, double squares) {
  if (ivIsComplete || count < 1) return;
  // Made at the first record of the second pass, when the totals of the first are known.
  if (!ivHistogram.exists()) makeAbsoluteLimits();
  ivRecords2 += count;
  if (!valid) return;
  if (squares > 0)
    ivHistogram.add(ivHistogram.bucketOf(value), {count, value * count, squares});
  else
    ivHistogram.count(value, count);
}

bool QRVContinuousStatistics::complete2() {
  if (ivIsComplete) return true;
  // A change of layout has emptied buckets that were in use. The caller has to run update2() over
  // all records again, and then call this once more.
  if (ivPassNeeded) {
    countAgain();
    ivPassNeeded = false;
    return false;
  }
  // Still missing when the second pass brought no record.
  if (!ivHistogram.exists()) makeAbsoluteLimits();
  if (ivHistogram.isGrid()) ivHistogram.closeGrid(ivTotals.minimum, ivTotals.maximum);
  ivTotals.records = std::max(ivTotals.records, ivRecords2);
  ivBasicComplete = ivIsComplete = true;
  return true;
}

// ---- Other buckets ----------------------------------------------------------------------------------------

void QRVContinuousStatistics::reset() {
  // getLayout() gives the present limits where there are any, so the emptied buckets keep their
  // places.
  changeLayout(getLayout());
}

void QRVContinuousStatistics::resetAll() {
  *this = QRVContinuousStatistics(getLayout());
}

void QRVContinuousStatistics::changeLayout(const QRVBucketLayout &layout) {
  // Must be asked before layOut() empties the histogram.
  if (getSumOfFrequencies() != 0) ivPassNeeded = true;
  layOut(layout);
  // Values counted before the change would be missing from the new buckets, so these wait for the
  // second pass.
  if (ivTotals.validValues > 0)
    ivFreqInFirstPass = false;  // the first pass has gone by without these buckets
}

short QRVContinuousStatistics::updateLimits(double lowest, double highest) {
  // Written as a negation to refuse NaN as well.
  if (!(lowest < highest))
    return qrvRefuse(msg::lowestLimitNotBelowHighest, {asDecimal(lowest), asDecimal(highest)});
  const QRVBucketLayout old = getLayout();
  if (lowest == old.lowestLimit && highest == old.highestLimit) return 0;
  // The number of buckets stays, or the width where there is no number.
  changeLayout({old.unit, old.nbBuckets, lowest, highest, {}, old.nbBuckets > 0 ? 0 : old.width});
  return 0;
}

void QRVContinuousStatistics::updateBucketLimits(std::vector<double> limits) {
  const QRVBucketLayout old = getLayout();
  // The 10 matters only for an empty list. Otherwise filledIn() takes the number from the limits.
  changeLayout({old.unit, 10, old.lowestLimit, old.highestLimit, std::move(limits)});
}

void QRVContinuousStatistics::updateBucketWidth(double width) {
  // The present width leaves the buckets and their content alone.
  if (!(width > 0) || width == getBucketWidth()) return;
  const QRVBucketLayout old = getLayout();
  // With a number of 0, filledIn() derives it from the width: from 0 to 10, a width of 2.5 gives 4
  // buckets.
  changeLayout({old.unit, 0, old.lowestLimit, old.highestLimit, {}, width});
}

void QRVContinuousStatistics::updateNumberOfHistoBuckets(long number) {
  if (number < 1 || number == getNbBuckets()) return;
  const QRVBucketLayout old = getLayout();
  changeLayout({old.unit, number, old.lowestLimit, old.highestLimit});
}

// ---- Results ----------------------------------------------------------------------------------------------

double QRVContinuousStatistics::getMean() const {
  if (ivTotals.validValues < 1) return 0;
  // Stated values hold while the totals equal those they were given for. One more counted record,
  // and the sums decide again.
  if (ivTotals == ivStated.totals) return ivStated.mean;
  return ivOrigin + ivTotals.valuesSum / ivTotals.validValues;
}

double QRVContinuousStatistics::getVariance() const {
  if (ivTotals.validValues < 2) return 0;
  if (ivTotals == ivStated.totals) return ivStated.variance;
  const double meanDistance = ivTotals.valuesSum / ivTotals.validValues;
  // The origin drops out of a variance, so the distances suffice. Rounding can push the difference
  // slightly below 0, and its square root would then be NaN.
  return std::max(0.0,
                  (ivTotals.squaresSum - meanDistance * ivTotals.valuesSum) / (ivTotals.validValues - 1));
}

QRVBucketLayout QRVContinuousStatistics::getLayout() const {
  // There are no fixed limits to pass on yet, so the layout goes out as it is.
  if (!ivHistogram.exists() || ivHistogram.isGrid()) return ivLayout;
  // The unit stays absolute: whoever gets this layout can build the same buckets without knowing
  // the data.
  QRVBucketLayout layout = {
      .nbBuckets = getNbBuckets(), .lowestLimit = getLowestLimit(), .highestLimit = getHighestLimit()};
  if (ivHistogram.hasOwnLimits() || !layout.hasRange())
    layout.limits.assign(getListedLimits().begin(), getListedLimits().end());
  return layout;
}

QRVContinuousStatistics::Bucket QRVContinuousStatistics::getBucket(long number) const {
  const QRVHistogram::Counts counts = ivHistogram.at(number);
  // The extremes stand in as limits, and remain for a number that has no bucket.
  Bucket bucket = {ivTotals.minimum, ivTotals.maximum, counts.frequency, counts.valuesSum, counts.squaresSum};
  if (!ivHistogram.exists() || number < 0 || number > getNbBuckets() + 1) return bucket;
  // Bucket n lies between limits n - 1 and n. Bucket 0 has none below and begins at the minimum:
  // with a lowest limit of 5 and a minimum of 3 it goes from 3 to 5. If no value is that low, it
  // shrinks to the lowest limit.
  bucket.lowerLimit =
      number == 0 ? std::min(ivTotals.minimum, getLowestLimit()) : ivHistogram.getLimit(number - 1);
  bucket.upperLimit =
      number > getNbBuckets() ? std::max(ivTotals.maximum, getHighestLimit()) : ivHistogram.getLimit(number);
  return bucket;
}

std::optional<QRVString> QRVContinuousStatistics::getBucketLimitsAsString(long number) const {
  if (number < 0 || number > getNbBuckets() + 1) return std::nullopt;
  const Bucket bucket = getBucket(number);
  return QRVString("[") + asDecimal(bucket.lowerLimit) + ", " + asDecimal(bucket.upperLimit) + ")";
}

std::ostream &operator<<(std::ostream &out, const QRVContinuousStatistics &statistics) {
  const QRVBucketLayout layout = statistics.getLayout();
  const auto line = [&out](const char *label, auto value) { out << label << value << '\n'; };
  line("Total frequency:    ", statistics.getTotalFrequency());
  line("Sum of frequencies: ", statistics.getSumOfFrequencies());
  line("Nb of valid values: ", statistics.getNbValidValues());
  line("Mean value:         ", statistics.getMean());
  line("Values sum:         ", statistics.getValuesSum());
  line("Minimum value:      ", statistics.getMinimum());
  line("Maximum value:      ", statistics.getMaximum());
  line("Lowest limit:       ", layout.lowestLimit);
  line("Highest limit:      ", layout.highestLimit);
  line("Variance:           ", statistics.getVariance());
  line("Standard deviation: ", std::sqrt(statistics.getVariance()));
  line("Squares sum:        ", statistics.getSquaresSum());
  line("Basic statistics:   ", statistics.ivBasicComplete);
  line("Complete:           ", statistics.isComplete());
  line("Number of buckets: ", statistics.getNbBuckets());
  line("Bucket width:      ", statistics.getBucketWidth());
  // From 0 to one past the number of buckets, to show both open ones.
  for (long number = 0; number <= statistics.getNbBuckets() + 1; ++number) {
    const auto [lower, upper, frequency, valuesSum, squaresSum] = statistics.getBucket(number);
    out << number << ' ' << lower << ' ' << upper << ' ' << frequency << ' ' << valuesSum << ' ' << squaresSum
        << '\n';
  }
  return out;
}
