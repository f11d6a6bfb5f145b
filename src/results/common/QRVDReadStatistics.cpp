// From the statistics elements of a document to statistics:
//
//   <UnivariateStats field="JOB">
//    <Counts totalFreq="10" missingFreq="1"/>
//    <DiscrStats>
//     <Array>clerk nurse</Array>            optional; without it the counts go by value index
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
#include <algorithm>
#include <cmath>
#include <numeric>

#include "QRVDReadXML.h"
#include "QRVMsg.h"
#include "QRVNumber.h"

namespace {

constexpr int32_t messageNoHistogram = 2109, messageNoFrequencies = 2110, messageAttributeMissing = 2531,
                  messageUnknownValue = 2537, messageArraysDiffer = 2538, messageMarginsReversed = 2539,
                  messageIntervalsApart = 2540;

// Raises a warning only; the caller goes on with what it has.
void warn(int32_t message, const QRVInserts &inserts) {
  QRVMsg::exception(QRV_WARNING, QRV_DATA_ACCESS, message, inserts);
}

template <class T>
using Items = std::optional<std::vector<T>>;  // nothing: there is no such array, or it cannot be read

template <class T>
Items<T> readArray(const QRVDOMDocument &document, const DOM_NodeList &arrays, size_t position) {
  std::unique_ptr<QRVArray<T>> items;
  // A position past the end gives nothing instead of an error, so callers may ask for a third
  // array without counting them first.
  if (position >= arrays.size() || document.getContentArray(arrays[position], items, T()) < 0) return {};
  return std::vector<T>(items->begin(), items->end());
}

template <class T>
T sumOf(const std::vector<T> &items) {
  // T() as the start keeps the sum in the type of the items; a plain 0 would add doubles up as
  // int.
  return std::accumulate(items.begin(), items.end(), T());
}

// areGiven tells a missing Counts element from one with a total of 0. Only without the element
// does totalWith add up the frequencies: 6 and 3 give 9, while a given total of 10 stays 10.
struct Counts {
  bool areGiven = false;
  long total = 0, notValid = 0;
  long missing = 0;  // of those that are not valid
  long totalWith(const std::vector<long> &frequencies) const { return areGiven ? total : sumOf(frequencies); }
};

Counts readCounts(const QRVDOMDocument &document, const DOM_Element &statistics, const QRVField &field) {
  const DOM_Element element = qrvChildOf(document, statistics, "Counts");
  if (!element) return {};
  long total = 0, invalid = 0, missing = 0;
  if (document.getAttributeValue(element, "totalFreq", total) < 0)
    warn(messageAttributeMissing, {"totalFreq", "Counts", field.getName()});
  document.getAttributeValue(element, "invalidFreq", invalid);
  document.getAttributeValue(element, "missingFreq", missing);
  // Missing records are part of notValid as well: invalidFreq 2 and missingFreq 1 give notValid 3
  // and missing 1.
  return {true, total, invalid + missing, missing};
}

// ---- Discrete ---------------------------------------------------------------------------------------------

// The counts of the listed values, by the field's value index. Those of a value that is listed twice add up.
std::vector<long> byValueIndex(const std::vector<QRVString> &values, const std::vector<long> &counts,
                               const QRVField &field) {
  // Needs as many counts as values, which readFrequencies checks. If clerk has index 2 and nurse
  // index 0, the counts 6 and 3 become 3, 0, 6.
  std::vector<long> frequencies;
  for (size_t i = 0; i < values.size(); ++i) {
    const long index = field.lookupValue(values[i]);
    // The count of an unknown value is dropped with the warning, so the sum of the frequencies can
    // be smaller than that of the document.
    if (index < 0) {
      warn(messageUnknownValue, {values[i], field.getName()});
      continue;
    }
    // Grows only as far as the highest index met; the gaps are filled with zeros.
    if (index >= std::ssize(frequencies)) frequencies.resize(index + 1);
    frequencies[index] += counts[i];
  }
  return frequencies;
}

// The number of arrays decides how they are read: one holds counts by value index, two hold values
// and their counts. Any other number gives nothing, and discreteStatistics then warns.
Items<long> readFrequencies(const QRVDOMDocument &document, const DOM_Element &discrStats,
                            const QRVField &field) {
  const DOM_NodeList arrays = discrStats.getElementsByTagName(u"Array");
  if (arrays.size() == 1) return readArray<long>(document, arrays, 0);
  if (arrays.size() != 2) return {};
  const Items<QRVString> values = readArray<QRVString>(document, arrays, 0);
  const Items<long> counts = readArray<long>(document, arrays, 1);
  if (values && counts && values->size() == counts->size()) return byValueIndex(*values, *counts, field);
  warn(messageArraysDiffer, {field.getName()});
  // After the warning the counts are still handed on, now taken by value index. They are nothing
  // if that array could not be read.
  return counts;
}

QRVDiscreteStatistics discreteStatistics(const Counts &counts, const Items<long> &items,
                                         const QRVField &field, const QRVString &nameInErrors) {
  if (!items) warn(messageNoFrequencies, {field.getName()});
  const std::vector<long> frequencies = items.value_or(std::vector<long>());
  QRVDiscreteStatistics statistics;
  // The correction needs values that set has accepted, hence the test. The clamp keeps it from
  // taking off more than notValid: with 3 records not valid and 1 missing, outOfRange drops by 1.
  if (statistics.set(frequencies, counts.notValid, counts.totalWith(frequencies), nameInErrors) == 0)
    statistics.outOfRange -= std::clamp(counts.missing, 0L, counts.notValid);
  return statistics;
}

// ---- Continuous -------------------------------------------------------------------------------------------

struct Histogram {
  // Only missing frequencies are told apart from empty ones. Sums that are absent become empty
  // vectors without a warning.
  Items<long> frequencies;
  std::vector<double> valuesSums, squaresSums;
};

Histogram readHistogram(const QRVDOMDocument &document, const DOM_Element &element, const QRVField &field) {
  const DOM_NodeList arrays = element.getElementsByTagName(u"Array");
  Histogram histogram = {readArray<long>(document, arrays, 0),
                         readArray<double>(document, arrays, 1).value_or(std::vector<double>()),
                         readArray<double>(document, arrays, 2).value_or(std::vector<double>())};
  if (!histogram.frequencies) warn(messageNoHistogram, {field.getName()});
  return histogram;
}

// The limits between the buckets; none after an error. Intervals may overlap, and leave a tiny gap.
std::vector<double> readLimits(const QRVDOMDocument &document, const DOM_Element &contStats, double minimum,
                               const QRVField &field) {
  constexpr double tolerance = 1e-6;
  // Raises the error and returns an empty vector, so a caller can leave with one statement.
  const auto refuse = [&](int32_t message, const std::string &first, const std::string &second) {
    QRVMsg::exception(QRV_ERROR, QRV_DATA_ACCESS, message, {first, second, field.getName()});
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
    // With both margins given, only a reversed pair is refused; equal ones pass. With none, the
    // first interval is refused here, a later one by the test for its left margin below.
    if (hasLeft && hasRight ? left > right : i == 0 && !hasLeft && !hasRight)
      return refuse(messageMarginsReversed, text(left, "-Inf"), text(right));

    if (i == 0) {  // it is the open bucket, unless there may be values below it
      // Take a first interval from 20 to 30. With a minimum of 20 the left margin is no limit and
      // the list starts with 30; with a minimum of 18 it starts with 20, 30, which leaves a bucket
      // below 20.
      if (hasLeft && (!hasRight || (right > minimum && left != minimum))) limits.push_back(left);
    } else {
      // The gap allowed is relative to the width, or to the margin before when the interval is
      // open to the right. After 40, an interval from 40.000001 to 50 passes, but one from 40.001
      // to 50 does not. An overlap gives a negative gap and passes.
      const double width = hasRight ? right - left : std::abs(previous);
      const bool isLast = i + 1 == intervals.size();
      // Only the last interval may lack a right margin, and from the second on each needs a left
      // one.
      if (!hasLeft || (!hasRight && !isLast) || left - previous > tolerance * width)
        return refuse(messageIntervalsApart, text(previous), text(left, "-Inf"));
    }
    // Limits after the first interval come from right margins alone, so a tiny gap or an overlap
    // leaves no trace in the list.
    if (hasRight) limits.push_back(right);
    previous = right;
  }
  return limits;
}

}  // namespace

// Sets both margins in any case, before it looks at the closure; readLimits relies on that and
// ignores the return code. An absent margin and one that is not finite both become
// QRV_ABSENT_MARGIN.
short readInterval(const QRVDOMDocument &document, const DOM_Element &interval, double &left, double &right) {
  const auto read = [&](const char *name) {
    double margin = 0;
    const bool isNumber = document.getAttributeValue(interval, name, margin) == 0 && std::isfinite(margin);
    return isNumber ? margin : QRV_ABSENT_MARGIN;
  };
  left = read("leftMargin");
  right = read("rightMargin");
  if (interval.getAttributeNode(u"closure")) return 0;
  warn(messageAttributeMissing, {"closure", "Interval"});
  return -2;
}

QRVDiscreteStatistics readUnivariateStatsDiscr(const QRVDOMDocument &document, const DOM_Element &element,
                                               const QRVField &field) {
  const Counts counts = readCounts(document, element, field);
  const Items<long> frequencies =
      readFrequencies(document, qrvChildOf(document, element, "DiscrStats"), field);
  return discreteStatistics(counts, frequencies, field, {});
}

QRVDiscreteStatistics readPartitionStatsDiscr(const QRVDOMDocument &document, const DOM_Element &element,
                                              const QRVField &field) {
  const Counts counts = readCounts(document, element, field);
  // The first array is taken by value index. Unlike in DiscrStats, no list of values is looked
  // for.
  const Items<long> frequencies = readArray<long>(document, element.getElementsByTagName(u"Array"), 0);
  return discreteStatistics(counts, frequencies, field, field.getName());
}

// The minimum has to be known before the limits, since readLimits uses it to judge the first
// interval, and the limits before the statistics, which are built on them.
QRVContinuousStatistics readUnivariateStatsCont(const QRVDOMDocument &document, const DOM_Element &element,
                                                const QRVField &field) {
  const Counts counts = readCounts(document, element, field);
  const DOM_Element info = qrvChildOf(document, element, "NumericInfo");
  const DOM_Element contStats = qrvChildOf(document, element, "ContStats");
  QRVContinuousStatistics::Totals totals = {.records = counts.total};
  document.getAttributeValue(info, "minimum", totals.minimum);
  document.getAttributeValue(info, "maximum", totals.maximum);
  document.getAttributeValue(contStats, "totalValuesSum", totals.valuesSum);
  document.getAttributeValue(contStats, "totalSquaresSum", totals.squaresSum);
  QRVContinuousStatistics statistics({.limits = readLimits(document, contStats, totals.minimum, field)});

  const auto [frequencies, valuesSums, squaresSums] = readHistogram(document, contStats, field);
  if (frequencies) {
    // Replaces the total from Counts, which is 0 without that element, by the sum of the
    // frequencies in that case.
    totals.records = counts.totalWith(*frequencies);
    // Without NumericInfo the outermost limits serve as minimum and maximum, but only if there are
    // frequencies.
    if (!info) {
      totals.minimum = statistics.getLowestLimit();
      totals.maximum = statistics.getHighestLimit();
    }
    // The sums of the buckets stand in for a total that is not given.
    if (!contStats.getAttributeNode(u"totalValuesSum") || !valuesSums.empty())
      totals.valuesSum = std::max(totals.valuesSum, sumOf(valuesSums));
    // Needs no test like the one above: squares are not negative, so the 0 of an empty array
    // cannot displace a given total. A sum of values may be negative, and there the 0 would win.
    totals.squaresSum = std::max(totals.squaresSum, sumOf(squaresSums));
  }
  // A total of 10 with 1 missing record leaves 9 valid values. Without Counts notValid is 0, and
  // all records count as valid.
  totals.validValues = totals.records - counts.notValid;
  statistics.set(totals, frequencies.value_or(std::vector<long>()), valuesSums, squaresSums);
  return statistics;
}

// The buckets follow the layout of the whole field, so the arrays have to be in the order of its
// buckets; no intervals are read here.
QRVContinuousStatistics readPartitionStatsCont(const QRVDOMDocument &document, const DOM_Element &element,
                                               const QRVField &field, const QRVContinuousStatistics &whole) {
  const Counts counts = readCounts(document, element, field);
  const Histogram histogram = readHistogram(document, element, field);
  const std::vector<long> frequencies = histogram.frequencies.value_or(std::vector<long>());
  QRVContinuousStatistics statistics(whole.getLayout());
  if (const DOM_Element info = qrvChildOf(document, element, "NumericInfo")) {
    // The totals of a partition come from its own buckets, not from Counts or attributes; only
    // minimum and maximum are read.
    QRVContinuousStatistics::Totals totals = {.validValues = sumOf(frequencies),
                                              .valuesSum = sumOf(histogram.valuesSums),
                                              .squaresSum = sumOf(histogram.squaresSums)};
    document.getAttributeValue(info, "minimum", totals.minimum);
    document.getAttributeValue(info, "maximum", totals.maximum);
    // The vectors are empty because setBuckets supplies the buckets next. That call is made even
    // without NumericInfo, when no totals are set.
    statistics.set(totals, {}, {}, {});
  }
  statistics.setBuckets(counts.totalWith(frequencies), frequencies, histogram.valuesSums,
                        histogram.squaresSums);
  return statistics;
}
