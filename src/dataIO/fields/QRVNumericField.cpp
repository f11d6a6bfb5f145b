/*
 * Keeps a number as the current value of a field and gathers statistics on it. A discrete field
 * numbers its values in ivValues and counts them by index; a continuous one has them put into
 * buckets by ivContStatistics. The type decides which way the statistics calls go: init first,
 * then update for each record, then complete, and for continuous fields a second pass when
 * secondPassNeeded says so. A discrete field can turn continuous later; forceContinuous then moves
 * its counts into buckets and drops the table. ivBuckets holds the wanted layout for both.
 */
#include "QRVNumericField.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <unordered_map>
#include <utility>

#include "QRVDMessages.h"
#include "QRVMessages.h"
#include "QRVNumber.h"

namespace {

// The shortest text that reads as this number and no other.
std::string exactText(double number) {
  // The shortest form of a double takes at most 24 characters, so 32 leave room.
  std::array<char, 32> text;
  return {text.data(), std::to_chars(text.begin(), text.end(), number).ptr};
}

}  // namespace

QRVNumericField::QRVNumericField(const QRVString &name, QRV_FieldType type,
                                 std::unique_ptr<QRVFieldDescr> descr)
    : QRVField(name, type, std::move(descr)) {
  // Repeated here because the base class takes the type as it is: this call turns a type that is
  // not numeric into QRV_NUMERIC and creates the table of values.
  setFieldType(type);
}

QRVNumericField::QRVNumericField(const QRVString &name, long width, QRV_FieldType type)
    : QRVNumericField(name, type) {
  // A width below 1 keeps the default precision, which then also becomes the width of the output.
  if (width >= 1) ivPrecision = width;
  setFieldDescr(std::make_unique<QRVOutputFieldDescr>(static_cast<long>(ivPrecision)));
}

QRVNumericField::QRVNumericField(short &rc, QRVBuffer &in, const QRVString &name, QRV_FieldType type,
                                 std::unique_ptr<QRVFieldDescr> descr)
    : QRVNumericField(name, type, std::move(descr)) {
  // The type must be set by now, as readParFormat chooses the keywords by it. The object exists
  // even when rc is negative; the caller has to check.
  rc = readParFormat(in);
}

std::unique_ptr<QRVNumericField> QRVNumericField::constant(double value) {
  // The width is the length of the text with six digits: 3 for 2.5.
  auto field = std::make_unique<QRVNumericField>(
      "", QRV_NUMERIC, std::make_unique<QRVOutputFieldDescr>(qrvRealToStringC(value, 6).size()));
  // A constant needs no numbering, so the table made by the constructor is dropped.
  field->ivValues.reset();
  field->ivValue = value;  // however large: it is never counted
  field->ivValid = true;
  return field;
}

void QRVNumericField::setFieldType(QRV_FieldType type) {
  ivFieldType = qrvIsNumeric(type) ? type : QRV_NUMERIC;
  // An existing table is kept, so the indexes already given out stay valid. The cached index is
  // dropped in any case.
  if (!isContinuous() && !ivValues) ivValues = std::make_unique<QRVHashTable>(QRVHashTable::NUMBERS);
  ivIndexCached = false;
}

// ---- The current value ------------------------------------------------------------------------------------

bool QRVNumericField::updateComputedValue(QRV_ComputationState state) {
  // A computation can yield a number too large to be held, which then counts as missing and may be
  // replaced as such.
  if (compute(ivValue, state) && isComputed() && !canHold(ivValue)) setMissing();
  return ivValid;
}

long QRVNumericField::setValueByIndex(long index) {
  // An index outside the table makes the value invalid and 0, without applying the replacement for
  // missing values. The index is marked as cached in both cases, so it need not be looked up
  // again.
  ivValid = index >= 0 && index < getNbValues();
  ivValue = ivValid ? *ivValues->originalReal(index) : 0;
  ivIndex = ivValid ? index : UnknownValue;
  ivIndexCached = true;
  return ivIndex;
}

long QRVNumericField::putValue(std::span<char> place, bool cLocale) const {
  if (!isValidValue()) return putText(place, {});
  // The width is kept between 0 and the size of the place, and the digits between 0 and 100,
  // before they become unsigned; a negative number would turn into a huge one.
  const auto width = static_cast<unsigned int>(std::clamp(getFieldWidth(), 0L, std::ssize(place)));
  const auto digits = static_cast<unsigned int>(std::clamp(ivPrecision, 0.0, 100.0));
  int fits;
  const QRVString text =
      cLocale ? QRVString::fromRealC(getRealValue(), fits, digits, width)
              : QRVString::fromRealNLS(getRealValue(), fits, QRVString::getDefaultLocale(), digits, width);
  const long written = putText(place, text.view());
  if (fits) return written;
  // The text is written even when it does not fit, but the result is -1. The exchange sets the
  // flag while testing it, so a field warns once and not for every record.
  if (!std::exchange(ivFormatWarningGiven, true)) qrvWarn(msg::valueWiderThanField, {ivName});
  return -1;
}

void QRVNumericField::setMissing() {
  // Stays false without a replacement, and the value is then invalid. With the replacement "5" the
  // field holds a valid 5; a text that is no number, or one too large, leaves it missing.
  int ok = false;
  ivValue = ivReplacement ? ivReplacement->asRealC(ok) : 0;
  ivValid = ok && canHold(ivValue);
  ivIndexCached = false;
}

QRVString QRVNumericField::getStringValue() const {
  return qrvRealToStringC(getRealValue());
}

double QRVNumericField::onCycle(double value) const {
  // Needs a cycle length above 0. The remainder has the sign of the dividend, so a negative one is
  // moved up by a cycle: with begin 0 and length 24, 25 becomes 1, and -1 becomes 23.
  const double position = std::fmod(value - ivCycleBegin, ivCycleLength);
  return ivCycleBegin + position + (position < 0 ? ivCycleLength : 0);
}

long QRVNumericField::findIndex() const {
  return indexOf(getRealValue());
}

std::pair<double, double> QRVNumericField::getOutlierLimits() const {
  // Limits set in absolute units go before those from the statistics. Without either the pair is 0
  // and 0, which getOutlierValueOfValue takes as no limits.
  if (hasLimits() && ivBuckets.unit == QRV_ABSOLUTE) return {getLowerLimit(), getUpperLimit()};
  if (!ivContStatistics) return {};
  return {ivContStatistics->getLowestLimit(), ivContStatistics->getHighestLimit()};
}

std::optional<double> QRVNumericField::getOutlierValueOfValue(double value) const {
  const auto [lower, upper] = getOutlierLimits();
  // The limits themselves are no outliers. With 0 and 50, a value of 60 becomes nothing when
  // treated as missing, 50 when treated as extreme, and stays 60 otherwise.
  if (!(lower < upper) || (lower <= value && value <= upper)) return value;
  if (ivOutlierTreatment == QRV_AS_MISSING) return std::nullopt;
  return ivOutlierTreatment == QRV_AS_EXTREME ? std::clamp(value, lower, upper) : value;
}

// ---- All values -------------------------------------------------------------------------------------------

QRVString QRVNumericField::getDescriptionOfValue(long value) const {
  const long index = ivValues ? ivValues->lookup(value) : UnknownValue;
  // A value without a description is shown as its own digits.
  return getDescriptionOfIndex(index).value_or(QRVString::fromInt(value));
}

std::vector<double> QRVNumericField::getAllRealValues() const {
  std::vector<double> values;
  for (long i = 0; i < getNbValues(); ++i) values.push_back(*ivValues->originalReal(i));
  return values;
}

// The texts have up to 15 digits. Values that would get the same text have as many digits as tell them apart.
std::vector<QRVString> QRVNumericField::getAllStringValues() const {
  const std::vector<double> values = getAllRealValues();
  std::vector<QRVString> texts;
  std::unordered_map<std::string, size_t> firstWith;  // the first value with each text
  for (const double value : values) {
    std::string text = qrvRealToStringC(value);
    // Both 0.3 and 0.1 + 0.2 give "0.3" with 15 digits. The second one finds the text taken, so
    // both are written anew: the first stays "0.3", the second becomes "0.30000000000000004".
    if (const auto [first, isNew] = firstWith.emplace(text, texts.size()); !isNew) {
      texts[first->second] = exactText(values[first->second]);
      text = exactText(value);
    }
    texts.emplace_back(std::move(text));
  }
  return texts;
}

void QRVNumericField::setValueRange(const std::vector<double> &values) {
  auto range = std::make_unique<QRVHashTable>(QRVHashTable::NUMBERS);
  // Duplicates share an index: 1, 2, 1 gives two values. The new table is complete before it takes
  // the place of the old one.
  for (const double value : values) range->convert(value);
  replaceValues(std::move(range));
}

void QRVNumericField::setLimits(double lower, double upper) {
  if (lower > upper) {
    qrvRefuse(msg::lowerLimitAboveUpper, {ivName, qrvRealToStringC(lower, 6), qrvRealToStringC(upper, 6)});
    // Refused limits do not leave the old ones in force: both become 0.
    lower = upper = 0;
  }
  ivBuckets.lowestLimit = lower;
  ivBuckets.highestLimit = upper;
}

short QRVNumericField::setCycle(double begin, double length) {
  // Written this way round so that NaN is refused as well as 0 and negative lengths. The old cycle
  // then stays.
  if (!(length > 0)) return QRV_ERROR;
  ivCycleBegin = begin;
  ivCycleLength = length;
  return 0;
}

// ---- Statistics -------------------------------------------------------------------------------------------

void QRVNumericField::initStatistics() {
  if (isContinuous())
    initContStatistics();
  else
    initDiscrStatistics();
}

void QRVNumericField::updateStatistics() {
  if (isContinuous())
    updateContStatistics();
  else
    updateDiscrStatistics();
}

void QRVNumericField::completeStatistics() {
  if (isContinuous())
    completeContStatistics();
  else
    completeDiscrStatistics();
}

void QRVNumericField::initContStatistics() {
  // Starts from nothing with the current buckets; what was counted before is lost. The update and
  // complete calls below rely on this object.
  ivContStatistics = std::make_unique<QRVContinuousStatistics>(ivBuckets);
}

void QRVNumericField::updateContStatistics() {
  // Missing values are passed on too, marked as invalid, so that they can be counted.
  ivContStatistics->update(getRealValue(), isValidValue());
}

void QRVNumericField::completeContStatistics() {
  ivContStatistics->complete();
}

bool QRVNumericField::secondPassNeeded() const {
  // Without statistics a continuous field still has everything ahead of it, so the answer is yes.
  // Discrete fields never need the second pass.
  return isContinuous() && (!ivContStatistics || ivContStatistics->isSecondPassNeeded());
}

void QRVNumericField::updateContStatistics2() {
  ivContStatistics->update2(getRealValue(), isValidValue());
}

bool QRVNumericField::completeContStatistics2() {
  return ivContStatistics->complete2();
}

void QRVNumericField::setStatistics(const QRVContinuousStatistics &statistics) {
  ivContStatistics = std::make_unique<QRVContinuousStatistics>(statistics);
}

short QRVNumericField::setStatistics(const QRVContinuousStatistics::Stored &stored) {
  short rc = 0;
  ivContStatistics = std::make_unique<QRVContinuousStatistics>(rc, stored, ivName);
  // The field takes over number and width of the stored buckets, so statistics started later from
  // ivBuckets use them too.
  ivBuckets.nbBuckets = ivContStatistics->getNbBuckets();
  ivBuckets.width = ivContStatistics->getBucketWidth();
  return rc;
}

short QRVNumericField::mergeWith(const QRVNumericField &other, bool secondPass) {
  // Fields of different names are turned away before anything changes. If the other one has no
  // statistics, there is nothing to add.
  if (const short rc = checkSameName(other); rc < 0) return rc;
  if (!ivContStatistics) initContStatistics();
  if (other.ivContStatistics) ivContStatistics->mergeWith(*other.ivContStatistics, secondPass);
  return 0;
}

// Three standard deviations around the mean hold nearly all values.
QRVBucketLayout QRVNumericField::layoutByData() const {
  // The limits -3 and 3 count in deviations, not in units of the data; the number of buckets is
  // the field's own.
  return {QRV_NICE_STAND_DEV, ivBuckets.nbBuckets, -3, 3};
}

// The regular buckets hold all numbers, the largest one too. Only those further out than ten deviations share the open
// buckets, or there could be thousands.
void QRVNumericField::initBucketsFor(const Summary &numbers) {
  // With mean 100 and deviation 10, farthest is 100. Numbers from 60 to 5000 then get limits built
  // from 60 and 200. A hundredth of a deviation is added to the maximum, as the largest number
  // would otherwise lie right on the upper limit.
  const double deviation = std::sqrt(numbers.variance), farthest = 10 * deviation;
  const QRVHistogram buckets = layoutByData().filledIn().makeAbsoluteLimits(
      {.minimum = std::max(numbers.minimum, numbers.mean - farthest),
       .maximum = std::min(numbers.maximum + deviation / 100, numbers.mean + farthest),
       .mean = numbers.mean,
       .deviation = deviation});
  // The limits worked out above are passed on as fixed numbers, so they do not shift with the
  // records that follow.
  ivContStatistics =
      std::make_unique<QRVContinuousStatistics>(QRVBucketLayout{.nbBuckets = buckets.getNbBuckets(),
                                                                .lowestLimit = buckets.getLowestLimit(),
                                                                .highestLimit = buckets.getHighestLimit()});
}

QRVContinuousStatistics QRVNumericField::countInBuckets(const QRVBucketLayout &layout, double lowest,
                                                        double highest) const {
  // Needs discrete statistics. They are copied because frequencies are changed below, while the
  // field's own must stay as they are.
  QRVDiscreteStatistics counted = *ivDiscrStatistics;
  const std::vector<double> values = getAllRealValues();
  // The table can hold values that were not counted yet; they get the frequency 0, so that both
  // lists have the same length.
  counted.frequencies.resize(values.size());
  for (size_t i = 0; i < values.size(); ++i)
    if (values[i] < lowest || values[i] > highest) counted.frequencies[i] = 0;
  QRVContinuousStatistics statistics(layout);
  statistics.startWith(values, counted.frequencies);
  // Of values out of range only the number is known, so they enter as invalid records together
  // with the missing ones.
  statistics.update(0, false, counted.outOfRange + counted.missing());
  return statistics;
}

void QRVNumericField::forceContinuous() {
  ivFieldType = QRV_CONTINUOUS;
  ivIndexCached = false;
  if (ivDiscrStatistics) {
    // Must come before the table and the discrete statistics are dropped, since the counts are
    // taken from both. The field's own buckets are preferred; otherwise the data decide.
    ivContStatistics = std::make_unique<QRVContinuousStatistics>(
        countInBuckets(hasOwnBuckets() ? ivBuckets : layoutByData()));
    if (const long lost = ivDiscrStatistics->outOfRange; lost > 0)
      qrvWarn(msg::fieldBecameContinuousWithLoss, {ivName, lost});
    if (ivDiscrStatistics->complete) ivContStatistics->complete2();  // no other values will come
    ivDiscrStatistics.reset();
  }
  ivValues.reset();
}

std::optional<QRVNumericField::Summary> QRVNumericField::numericStats() const {
  if (const QRVContinuousStatistics *statistics = ivContStatistics.get()) {
    // On a cycle the summary is worked out only from single values, as summarize does it, and
    // buckets no longer have these.
    if (ivCycleLength > 0) return std::nullopt;
    return Summary{statistics->getNbValidValues(), statistics->getMean(), statistics->getVariance(),
                   statistics->getMinimum(), statistics->getMaximum()};
  }
  if (!ivValues || !ivDiscrStatistics) return std::nullopt;
  return summarize(getAllRealValues(), ivDiscrStatistics->frequencies);
}

QRVNumericField::Summary QRVNumericField::summarize(std::span<const double> values,
                                                    std::span<const long> frequencies) const {
  const size_t nbValues = std::min(values.size(), frequencies.size());
  // The first of the most frequent values wins a tie. With no frequencies the result is 0.
  const size_t mode = std::ranges::max_element(frequencies) - frequencies.begin();
  const double origin = mode < values.size() ? values[mode] : 0;
  Summary summary;
  double sum = 0, squares = 0;  // of the distances from the most frequent value
  for (size_t i = 0; i < nbValues; ++i) {
    const long frequency = frequencies[i];
    const double value = values[i];
    summary.minimum = i == 0 ? value : std::min(summary.minimum, value);
    summary.maximum = i == 0 ? value : std::max(summary.maximum, value);
    // Distances are small even when the values are large, which keeps the squares precise.
    double distance = value - origin;
    // Takes the shorter way round the cycle. With length 24 and origin 23, the value 1 is at -22,
    // which becomes 2. If 23 occurs three times and 1 once, the mean is 23 + 2 / 4 = 23.5.
    if (ivCycleLength > 0 && std::abs(distance) > ivCycleLength / 2)
      distance -= std::copysign(ivCycleLength, distance);
    summary.count += frequency;
    sum += distance * frequency;
    squares += distance * distance * frequency;
  }
  if (summary.count > 0) summary.mean = origin + sum / summary.count;
  // Divides by one less than the count, so a single value keeps the variance it started with.
  // Rounding can push the difference slightly below 0, and the square root taken in initBucketsFor
  // would then be NaN.
  if (summary.count > 1)
    summary.variance = std::max(0.0, (squares - sum / summary.count * sum) / (summary.count - 1));
  return summary;
}
