// The statistics elements of a document, written and read. ModelStats has one of these for each field:
//
//   <UnivariateStats field="JOB">
//    <Counts totalFreq="10" missingFreq="1"/>
//    <DiscrStats>
//     <Array>clerk nurse</Array>            only read; without it the counts go by value index
//     <Array>6 3</Array>
//   ...
//   <UnivariateStats field="AGE">
//    <Counts totalFreq="10"/>
//    <NumericInfo minimum="20" maximum="61"/>
//    <ContStats totalValuesSum="400" totalSquaresSum="17500">
//     <Interval/> ...                       one for each bucket
//     <Array/> <Array/> <Array/>            by bucket: frequencies, sums, sums of squares
//   ...
//
// PartitionFieldStats has Counts, NumericInfo and the arrays alone.
#include "QRVDStatisticsXML.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "QRVArrayXML.h"
#include "QRVDReadXML.h"
#include "QRVDResult.h"
#include "QRVMessages.h"
#include "QRVNumber.h"

// ---- Writing ----------------------------------------------------------------------------------------------

namespace {

void writeCounts(QRVUXMLostream &out, long total, long invalid, long missing) {
  out.startElem("Counts");
  out.writeAttr("totalFreq", total);
  out.writeAttr("invalidFreq", invalid);
  out.writeAttr("missingFreq", missing);
  out.endElem("Counts");
}

}  // namespace

// The out of range values go out as invalidFreq. discreteStatistics reads them back by taking
// missingFreq off the sum of both counts.
void writeAggregateXML(QRVUXMLostream &out, const QRVDiscreteStatistics &statistics) {
  writeCounts(out, statistics.totalFrequency, statistics.outOfRange, statistics.missing());
}

// Continuous statistics do not tell invalid values from missing ones, so whatever is not valid is
// written as missing: 10 records with 7 valid values give invalidFreq 0 and missingFreq 3.
void writeAggregateXML(QRVUXMLostream &out, const QRVContinuousStatistics &statistics) {
  const long total = statistics.getTotalFrequency();
  writeCounts(out, total, 0, total - statistics.getNbValidValues());
  out.startElem("NumericInfo");
  out.writeAttr("minimum", statistics.getMinimum());
  out.writeAttr("maximum", statistics.getMaximum());
  out.writeAttr("mean", statistics.getMean());
  // The document has the deviation and the statistics hold the variance, so readLostDigits squares
  // this number again.
  out.writeAttr("standardDeviation", std::sqrt(statistics.getVariance()));
  out.endElem("NumericInfo");
}

void qrvWriteValuesXML(QRVUXMLostream &out, const QRVDiscreteStatistics &statistics, long nbValues) {
  // The longer of the two lengths wins, so no stored frequency is cut off. With 3 values and the
  // frequencies 6 3, the array is 6 3 0.
  const long n = std::max(nbValues, static_cast<long>(statistics.frequencies.size()));
  qrvWriteArrayXML(out, n, [&](long index) { return statistics.getFrequency(index); });
}

void qrvWriteValuesXML(QRVUXMLostream &out, const QRVContinuousStatistics &statistics) {
  // The type of the member is deduced, so one lambda writes the counts as well as the sums. The
  // order of the three calls below is the order in which readHistogram expects the arrays.
  const auto write = [&](auto QRVContinuousStatistics::Bucket::*number) {
    const long nbBuckets = statistics.getNbBuckets() + 2;  // with the two open ones
    qrvWriteArrayXML(out, nbBuckets, [&](long i) { return statistics.getBucket(i).*number; });
  };
  write(&QRVContinuousStatistics::Bucket::frequency);
  write(&QRVContinuousStatistics::Bucket::valuesSum);
  write(&QRVContinuousStatistics::Bucket::squaresSum);
}

// A bucket contains its left limit but not its right one, which belongs to the next bucket. Only
// the bucket at the low end has no left margin, and it is open on both sides. A margin that is
// absent is left out, and readInterval then reports QRV_ABSENT_MARGIN for it.
void writeInterval(QRVUXMLostream &out, std::optional<double> left, std::optional<double> right) {
  out.startElem("Interval");
  out.writeAttr("closure", left ? "closedOpen" : "openOpen");
  if (left) out.writeAttr("leftMargin", *left);
  if (right) out.writeAttr("rightMargin", *right);
  out.endElem("Interval");
}

namespace {

// This takes the field, not just its statistics, because the number of values comes from there.
// The field must have discrete statistics, as the pointer is not tested. No array of values is
// written, so whoever reads the counts must have the values in the same order.
void writeStatistics(QRVUXMLostream &out, const QRVField &field) {
  const QRVDiscreteStatistics &statistics = *field.getDiscrStatistics();
  writeAggregateXML(out, statistics);
  out.startElem("DiscrStats");
  qrvWriteValuesXML(out, statistics, field.getNbValues());
  out.endElem("DiscrStats");
}

void writeStatistics(QRVUXMLostream &out, const QRVContinuousStatistics &statistics) {
  writeAggregateXML(out, statistics);
  out.startElem("ContStats");
  out.writeAttr("totalValuesSum", statistics.getValuesSum());
  out.writeAttr("totalSquaresSum", statistics.getSquaresSum());
  // The closed buckets have the indexes 1 to getNbBuckets(), between the open ones at 0 and at
  // last. With 3 closed buckets, last is 4, and there are five intervals to match the five entries
  // of each array.
  const long last = statistics.getNbBuckets() + 1;
  writeInterval(out, {}, statistics.getBucket(0).upperLimit);
  for (long number = 1; number < last; ++number) {
    const QRVContinuousStatistics::Bucket bucket = statistics.getBucket(number);
    writeInterval(out, bucket.lowerLimit, bucket.upperLimit);
  }
  writeInterval(out, statistics.getBucket(last).lowerLimit, {});
  qrvWriteValuesXML(out, statistics);
  out.endElem("ContStats");
}

}  // namespace

// The check comes before the first element, so a failure leaves nothing of ModelStats in the
// output. Discrete fields come before continuous ones, whatever their order in the model. The
// field attribute is therefore needed: without it readModelStats would go by position.
short QRVDResult::writeModelStats(QRVUXMLostream &out) const {
  if (!basicStatsComplete(true)) return QRV_ERROR;
  out.startElem("ModelStats");
  // The second argument selects the overload of writeStatistics: the field itself for discrete
  // statistics, the statistics object for continuous ones.
  const auto write = [&out](const QRVField &field, const auto &statistics) {
    out.startElem("UnivariateStats");
    out.writeAttr("field", field.getName().view());
    writeStatistics(out, statistics);
    out.endElem("UnivariateStats");
  };
  for (const auto &[field, usage] : ivDiscreteFields) write(*field, *field);
  for (const auto &[field, usage] : ivContinuousFields) write(*field, *field->getContStatistics());
  out.endElem("ModelStats");
  return 0;
}

// ---- Reading ----------------------------------------------------------------------------------------------

namespace {

template <class T>
using Items = std::optional<std::vector<T>>;  // nothing: there is no such array, or it cannot be read

template <class T>
Items<T> readArray(const QRVDOMDocument &document, const DOM_NodeList &arrays, size_t position) {
  // A position past the end hands on a null element, so a missing array and an unreadable one both
  // come back as nothing.
  return qrvReadArray<T>(document, position < arrays.size() ? arrays[position] : DOM_Element());
}

template <class T>
T sumOf(const std::vector<T> &items) {
  // The start value T() fixes the type of the sum. A plain 0 would add up doubles in an int and
  // lose their fractions. An empty list gives 0.
  return std::accumulate(items.begin(), items.end(), T());
}

// areGiven separates a document without Counts from one that counts 0 records. Only without the
// element does totalWith fall back on the frequencies: 6 3 then stands for 9 records.
struct Counts {
  bool areGiven = false;
  long total = 0, notValid = 0;
  long missing = 0;  // of those that are not valid
  long totalWith(const std::vector<long> &frequencies) const { return areGiven ? total : sumOf(frequencies); }
};

Counts readCounts(const QRVDOMDocument &document, const DOM_Element &statistics, const QRVField &field) {
  const DOM_Element element = getFirstElementChildNamed(u"Counts", statistics);
  if (!element) return {};
  long total = 0, invalid = 0, missing = 0;
  if (document.getAttributeValue(element, "totalFreq", total) < 0)
    qrvWarn(msg::attributeMissing, {"totalFreq", "Counts", field.getName()});
  document.getAttributeValue(element, "invalidFreq", invalid);
  document.getAttributeValue(element, "missingFreq", missing);
  // Invalid and missing values are added up, as the continuous statistics need only their sum;
  // missing is kept beside it for discreteStatistics. With invalidFreq 2 and missingFreq 1,
  // notValid is 3.
  return {true, total, invalid + missing, missing};
}

// The counts of the listed values, by the field's value index. Those of a value that is listed twice add up.
std::vector<long> byValueIndex(const std::vector<QRVString> &values, const std::vector<long> &counts,
                               const QRVField &field) {
  std::vector<long> frequencies;
  for (size_t i = 0; i < values.size(); ++i) {
    const long index = field.lookupValue(values[i]);
    // A value that the field does not know is dropped with its count, and the others are still
    // used. If there is no Counts element, the total lacks that count too.
    if (index < 0) {
      qrvWarn(msg::valueMissing, {values[i], field.getName()});
      continue;
    }
    // The list grows only as far as the highest index met, and new places start at 0. If nurse
    // (index 1) is listed first with 3, the list becomes 0 3; clerk (index 0) with 6 then makes it
    // 6 3.
    if (index >= std::ssize(frequencies)) frequencies.resize(index + 1);
    frequencies[index] += counts[i];
  }
  return frequencies;
}

// The number of arrays decides how they are read: a single one has counts by value index, two are
// values and their counts. Any other number gives nothing, which discreteStatistics reports.
Items<long> readFrequencies(const QRVDOMDocument &document, const DOM_Element &discrStats,
                            const QRVField &field) {
  const DOM_NodeList arrays = discrStats.getElementsByTagName(u"Array");
  if (arrays.size() == 1) return readArray<long>(document, arrays, 0);
  if (arrays.size() != 2) return {};
  const Items<QRVString> values = readArray<QRVString>(document, arrays, 0);
  const Items<long> counts = readArray<long>(document, arrays, 1);
  if (values && counts && values->size() == counts->size()) return byValueIndex(*values, *counts, field);
  qrvWarn(msg::valuesAndCountsDoNotMatch, {field.getName()});
  // Without a usable list of values the counts are taken by value index, as if they stood alone.
  // They may be nothing themselves if the second array could not be read.
  return counts;
}

// Without frequencies the statistics are still set, with an empty list and the numbers from
// Counts, so the totals survive an unreadable array.
QRVDiscreteStatistics discreteStatistics(const Counts &counts, const Items<long> &items,
                                         const QRVField &field, const QRVString &nameInErrors) {
  if (!items) qrvWarn(msg::discreteStatisticsNotUsable, {field.getName()});
  const std::vector<long> frequencies = items.value_or(std::vector<long>());
  QRVDiscreteStatistics statistics;
  // The missing values are taken off only after set has succeeded. With invalidFreq 2 and
  // missingFreq 1, set is given 3 and 1 is then subtracted from outOfRange. The clamp makes a
  // negative missingFreq subtract nothing.
  if (statistics.set(frequencies, counts.notValid, counts.totalWith(frequencies), nameInErrors) == 0)
    statistics.outOfRange -= std::clamp(counts.missing, 0L, counts.notValid);
  return statistics;
}

// Only the frequencies can be nothing, because without them there is no histogram. Sums that
// cannot be read are just empty, and no warning is raised for them here.
struct Histogram {
  Items<long> frequencies;
  std::vector<double> valuesSums, squaresSums;
};

Histogram readHistogram(const QRVDOMDocument &document, const DOM_Element &element, const QRVField &field) {
  const DOM_NodeList arrays = element.getElementsByTagName(u"Array");
  Histogram histogram = {readArray<long>(document, arrays, 0),
                         readArray<double>(document, arrays, 1).value_or(std::vector<double>()),
                         readArray<double>(document, arrays, 2).value_or(std::vector<double>())};
  if (!histogram.frequencies) qrvWarn(msg::continuousStatisticsNotUsable, {field.getName()});
  return histogram;
}

// Sums of the same values, added up in another order, agree up to this share of their size.
constexpr double cvRounding = 1e-9;

// The sums of the buckets stand in for a total that is smaller, or not given. All are 0 when none were kept.
double totalOrSum(double total, const std::vector<double> &sums) {
  // The tolerance is measured by the absolute values, since sums of opposite sign may cancel: for
  // -1000 and 1000.5 it is about 2e-6, not a share of 0.5. With the sums 100 and 300, a total of 0
  // is replaced by 400, while one of 400 or 500 stays.
  double size = 0;
  for (const double sum : sums) size += std::abs(sum);
  return size > 0 && sumOf(sums) - total > cvRounding * size ? sumOf(sums) : total;
}

// Mean and deviation follow from the sums. Those that NumericInfo tells only bring back the digits that the
// sums have lost: so a document is written again as it was.
void readLostDigits(const QRVDOMDocument &document, const DOM_Element &info,
                    QRVContinuousStatistics &statistics) {
  double mean = 0, deviation = 0;
  if (document.getAttributeValue(info, "mean", mean) < 0) return;
  if (document.getAttributeValue(info, "standardDeviation", deviation) < 0) return;
  // The mean of the squares gives the scale for both comparisons: its root for the mean, itself
  // for the variance. The 1 avoids a division by zero when there are no valid values.
  const double meanSquare = statistics.getSquaresSum() / std::max(statistics.getNbValidValues(), 1L);
  const double variance = deviation * deviation;
  // Both numbers must agree with the sums, or neither is taken. With 10 values and a squares sum
  // of 17500, meanSquare is 1750, so the mean may differ by about 4e-8 and the variance by
  // 1.75e-6. A mean that is off by 0.5 is ignored, and the one from the sums stays.
  if (std::abs(mean - statistics.getMean()) < cvRounding * std::sqrt(meanSquare) &&
      std::abs(variance - statistics.getVariance()) < cvRounding * meanSquare)
    statistics.setMeanAndVariance(mean, variance);
}

// The limits between the buckets; none after an error. Intervals may overlap, and leave a tiny gap.
std::vector<double> readLimits(const QRVDOMDocument &document, const DOM_Element &contStats, double minimum,
                               const QRVField &field) {
  constexpr double tolerance = 1e-6;
  // Raises the message and gives the empty list, so that one bad interval discards all limits
  // gathered so far.
  const auto refuse = [&](msg::Number message, const std::string &first, const std::string &second) {
    qrvRefuse(message, {first, second, field.getName()});
    return std::vector<double>();
  };
  const auto text = [](double margin, const char *absent = "+Inf") {
    return margin == QRV_ABSENT_MARGIN ? absent : qrvRealToStringC(margin);
  };

  const DOM_NodeList intervals = contStats.getElementsByTagName(u"Interval");
  std::vector<double> limits;
  double previous = QRV_ABSENT_MARGIN;  // the right margin of the interval before
  for (size_t i = 0; i < intervals.size(); ++i) {
    double left, right;
    readInterval(document, intervals[i], left, right);
    const bool hasLeft = left != QRV_ABSENT_MARGIN, hasRight = right != QRV_ABSENT_MARGIN;
    const bool isReversed = hasLeft && hasRight && left > right;
    // Only the first interval needs this test. A later one without a left margin is refused below
    // as a gap.
    const bool beginsWithoutMargins = i == 0 && !hasLeft && !hasRight;
    if (isReversed || beginsWithoutMargins)
      return refuse(msg::intervalNotValid, text(left, "-Inf"), text(right));

    if (i == 0) {  // it is the open bucket at the low end, unless there may be values below it
      // With a minimum of 20, the interval from 20 to 30 adds only 30 and becomes the open low
      // bucket. With a minimum of 10 it adds 20 as well, which leaves a bucket for the values
      // below 20. An interval without a right margin has only its left one to give.
      if (hasLeft && (!hasRight || (right > minimum && left != minimum))) limits.push_back(left);
    } else {
      // The gap is judged by the width of the interval, or by the size of the margin before if the
      // interval is open at the high end. After a right margin of 20, an interval from 20.00001 to
      // 40 passes, as about 0.00002 is allowed; one from 21 to 40 is refused. An overlap makes the
      // difference negative and passes.
      const double width = hasRight ? right - left : std::abs(previous);
      const bool isLast = i + 1 == intervals.size();
      if (!hasLeft || (!hasRight && !isLast) || left - previous > tolerance * width)
        return refuse(msg::gapBetweenIntervals, text(previous), text(left, "-Inf"));
    }
    // Past the first interval only right margins become limits; left ones are just checked. Open
    // to 20, 20 to 40 and 40 to open give the limits 20 and 40.
    if (hasRight) limits.push_back(right);
    previous = right;
  }
  return limits;
}

}  // namespace

short readInterval(const QRVDOMDocument &document, const DOM_Element &interval, double &left, double &right) {
  // Both margins start as absent, so an attribute that is not there can be recognised afterwards
  // by comparing with QRV_ABSENT_MARGIN.
  left = right = QRV_ABSENT_MARGIN;
  qrvReadReal(document, interval, "leftMargin", left);
  qrvReadReal(document, interval, "rightMargin", right);
  // Only the presence of closure is checked, not its value. readLimits ignores the return code, so
  // an interval without closure still counts after the warning.
  if (interval.getAttributeNode(u"closure")) return 0;
  qrvWarn(msg::attributeMissing, {"closure", "Interval"});
  return QRV_ERROR;
}

QRVDiscreteStatistics readUnivariateStatsDiscr(const QRVDOMDocument &document, const DOM_Element &element,
                                               const QRVField &field) {
  const Counts counts = readCounts(document, element, field);
  const Items<long> frequencies =
      readFrequencies(document, getFirstElementChildNamed(u"DiscrStats", element), field);
  return discreteStatistics(counts, frequencies, field, {});
}

QRVDiscreteStatistics readPartitionStatsDiscr(const QRVDOMDocument &document, const DOM_Element &element,
                                              const QRVField &field) {
  const Counts counts = readCounts(document, element, field);
  // Here the first array is always the counts by value index; a list of values is not looked for,
  // unlike in readFrequencies.
  const Items<long> frequencies = readArray<long>(document, element.getElementsByTagName(u"Array"), 0);
  return discreteStatistics(counts, frequencies, field, field.getName());
}

// The steps build on each other: the minimum must be read before readLimits uses it, the limits
// before the histogram is set, and the sums before readLostDigits compares with them.
QRVContinuousStatistics readUnivariateStatsCont(const QRVDOMDocument &document, const DOM_Element &element,
                                                const QRVField &field) {
  const Counts counts = readCounts(document, element, field);
  const DOM_Element info = getFirstElementChildNamed(u"NumericInfo", element);
  const DOM_Element contStats = getFirstElementChildNamed(u"ContStats", element);
  QRVContinuousStatistics::Totals totals = {.records = counts.total};
  qrvReadReal(document, info, "minimum", totals.minimum);
  qrvReadReal(document, info, "maximum", totals.maximum);
  qrvReadReal(document, contStats, "totalValuesSum", totals.valuesSum);
  qrvReadReal(document, contStats, "totalSquaresSum", totals.squaresSum);
  QRVContinuousStatistics statistics({.limits = readLimits(document, contStats, totals.minimum, field)});

  const auto [frequencies, valuesSums, squaresSums] = readHistogram(document, contStats, field);
  if (frequencies) {
    totals.records = counts.totalWith(*frequencies);
    // Without NumericInfo the outermost limits of the buckets stand in for the extremes. This is
    // done only if there are frequencies.
    if (!info) {
      totals.minimum = statistics.getLowestLimit();
      totals.maximum = statistics.getHighestLimit();
    }
    totals.valuesSum = totalOrSum(totals.valuesSum, valuesSums);
    totals.squaresSum = totalOrSum(totals.squaresSum, squaresSums);
  }
  // This must follow the histogram, which may have changed records. A totalFreq of 10 with
  // missingFreq 1 leaves 9 valid values; without Counts, the frequencies 1 4 4 give 9 records, all
  // of them valid.
  totals.validValues = totals.records - counts.notValid;
  statistics.set(totals, frequencies.value_or(std::vector<long>()), valuesSums, squaresSums);
  readLostDigits(document, info, statistics);
  return statistics;
}

QRVContinuousStatistics readPartitionStatsCont(const QRVDOMDocument &document, const DOM_Element &element,
                                               const QRVField &field, const QRVContinuousStatistics &whole) {
  const Counts counts = readCounts(document, element, field);
  const Histogram histogram = readHistogram(document, element, field);
  const std::vector<long> frequencies = histogram.frequencies.value_or(std::vector<long>());
  // The group takes over the buckets of the whole, so its arrays must follow the intervals of that
  // one; no Interval is read here.
  QRVContinuousStatistics statistics(whole.getLayout());
  const DOM_Element info = getFirstElementChildNamed(u"NumericInfo", element);
  if (info) {
    // A partition has no attributes for the total sums, so they are added up from the arrays. The
    // valid values are the sum of the frequencies, and records is left out because setBuckets gets
    // the total below.
    QRVContinuousStatistics::Totals totals = {.validValues = sumOf(frequencies),
                                              .valuesSum = sumOf(histogram.valuesSums),
                                              .squaresSum = sumOf(histogram.squaresSums)};
    qrvReadReal(document, info, "minimum", totals.minimum);
    qrvReadReal(document, info, "maximum", totals.maximum);
    statistics.set(totals, {}, {}, {});
  }
  statistics.setBuckets(counts.totalWith(frequencies), frequencies, histogram.valuesSums,
                        histogram.squaresSums);
  readLostDigits(document, info, statistics);
  return statistics;
}

// An element is matched to its field by name, or by position if it has no name. A refusal ends the
// reading at once, but fields that were handled before it keep their new statistics.
short QRVDResult::readModelStats(const QRVDOMDocument &document, const DOM_Element &statistics) {
  if (!document.elementHasTagName(statistics, "ModelStats"))
    return XWrongType(QRV_ERROR, statistics, "ModelStats");
  size_t position = 0;  // of the field that an element without a name describes
  for (const DOM_Element &element : qrvElementChildren(statistics)) {
    if (!document.elementHasTagName(element, "UnivariateStats")) {
      if (!document.elementHasTagName(element, "Extension"))
        XWrongType(QRV_WARNING, element, "UnivariateStats");
      continue;
    }
    QRVField *field = position < ivOwnedFields.size() ? ivOwnedFields[position].get() : nullptr;
    // A name takes precedence over the position. A name that no field has is refused and does not
    // fall back on the position.
    if (QRVString name; document.getAttributeValue(element, "field", name) == 0) {
      field = findOwnedField(name);
      if (!field) return qrvRefuse(msg::noFieldInModel, {name});
    }
    if (!field) return qrvRefuse(msg::noModelFieldAtPosition, {position});
    // Named elements count too, while extensions and other elements do not. An element without a
    // name that comes third among the UnivariateStats thus describes the third owned field.
    ++position;

    // The cast is not checked at run time; it relies on a field of this type being a
    // QRVNumericField.
    if (field->getFieldType() == QRV_CONTINUOUS)
      static_cast<QRVNumericField *>(field)->setStatistics(
          readUnivariateStatsCont(document, element, *field));
    else
      field->setStatistics(readUnivariateStatsDiscr(document, element, *field));
  }
  return 0;
}
