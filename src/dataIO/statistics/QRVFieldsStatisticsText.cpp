// The statistics of all fields as text. Real numbers have up to 16 digits.
//
//                              an empty line
//   2                          fields
//   1                          continuous ones among them,
//    1                         and for each whether its buckets were counted in the first pass
//   COLOR                      the discrete fields come first: name,
//   0                          type,
//   2                          values, each on a line,
//   red
//   blue
//   0                          descriptions, likewise;
//   57 2 20 30                 records, values out of range, and a frequency for each value
//   AMOUNT
//   1
//   2 0 10                     buckets and their two limits; or 0 and a width; or -n and n limits. Then a unit but 0
//   0.5 9.5 51 422             minimum, maximum, sum, sum of squares
//   8 0 3 5 0 + 0 6 45 0 -     records; the frequencies of all buckets, or -1 and the number of valid values;
//                              their sums and their sums of squares, each after a + or left out with a -
#include <algorithm>
#include <sstream>

#include "QRVBuffer.h"
#include "QRVDMessages.h"
#include "QRVFieldText.h"
#include "QRVFieldsStatistics.h"
#include "QRVMessages.h"

namespace {

using Bucket = QRVContinuousStatistics::Bucket;

constexpr double cvMostRecords = 1e15;  // a larger count is no count: it would overflow in a merge

// ---- Writing ----------------------------------------------------------------------------------------------

void writeDiscrete(std::ostream &out, const QRVField &field) {
  qrvWriteLine(out, field.getName());
  out << field.getFieldType() << '\n';
  qrvWriteLines(out, field.getAllStringValues());
  qrvWriteLines(out, field.getAllDescriptionsOnly());
  const QRVDiscreteStatistics &statistics = *field.getDiscrStatistics();
  out << statistics.totalFrequency << ' ' << statistics.outOfRange << ' ';
  for (long i = 0; i < field.getNbValues(); ++i) out << statistics.getFrequency(i) << ' ';
  out << '\n';
}

void writeLayout(std::ostream &out, const QRVBucketLayout &layout) {
  if (!layout.limits.empty()) {
    out << -std::ssize(layout.limits);
    for (const double limit : layout.limits) out << ' ' << limit;
  } else if (layout.nbBuckets == 0) {
    out << "0 " << layout.width;
  } else {
    out << layout.nbBuckets << ' ' << layout.lowestLimit << ' ' << layout.highestLimit;
  }
  if (layout.unit != QRV_ABSOLUTE) out << ' ' << layout.unit;
  out << '\n';
}

void writeContinuous(std::ostream &out, const QRVNumericField &field) {
  qrvWriteLine(out, field.getName());
  out << QRV_CONTINUOUS << '\n';
  QRVContinuousStatistics statistics = *field.getContStatistics();
  // The form has no place for the cells of a grid: they have to be buckets.
  if (statistics.getNbBuckets() == 0 && statistics.getSumOfFrequencies() > 0) statistics.complete();
  writeLayout(out, statistics.getLayout());
  out << statistics.getMinimum() << ' ' << statistics.getMaximum() << ' ' << statistics.getValuesSum() << ' '
      << statistics.getSquaresSum() << '\n';

  const auto writeAll = [&](const char *sign, auto Bucket::*number) {
    out << sign;
    for (long i = 0; i <= statistics.getNbBuckets() + 1; ++i) out << statistics.getBucket(i).*number << ' ';
  };
  out << statistics.getTotalFrequency() << ' ';
  if (!statistics.isComplete() && statistics.getNbValidValues() > 0 && statistics.getSumOfFrequencies() == 0)
    out << "-1 " << statistics.getNbValidValues() << ' ';
  else
    writeAll("", &Bucket::frequency);
  if (statistics.hasValuesSums())
    writeAll("+ ", &Bucket::valuesSum);
  else
    out << "- ";
  if (statistics.hasSquaresSums())
    writeAll("+ ", &Bucket::squaresSum);
  else
    out << "- ";
  out << '\n';
}

// ---- Reading ----------------------------------------------------------------------------------------------

// Once something is missing or no number, all else reads as 0 or empty, and the next check fails. So no count
// leads beyond the end of the text.
class Reader {
public:
  explicit Reader(std::string_view text) : ivIn(std::string(text)) { ivIn.imbue(std::locale::classic()); }

  template <class Number>
  Number number() {
    Number value = 0;
    ivIn >> value;
    if (std::is_integral_v<Number> && (value > cvMostRecords || value < -cvMostRecords))
      ivIn.setstate(std::ios::failbit);
    return ivIn ? value : 0;
  }
  template <class Number>
  std::vector<Number> numbers(long count) {
    std::vector<Number> values;
    while (std::ssize(values) < count && ivIn) values.push_back(number<Number>());
    return values;
  }
  void skipToLineEnd() { ivIn.ignore(100, '\n'); }
  QRVString trimmedLine() { return ivLines.getLine(QRVBuffer::KEEP_EMPTY).value_or(""); }

  short readDiscrete(QRVField &field);
  short readContinuous(QRVNumericField &field);

private:
  std::vector<QRVString> countedLines();
  QRVBucketLayout layout();
  std::vector<double> sums(long count) {
    return number<char>() == '+' ? numbers<double>(count) : std::vector<double>();
  }
  // The place is a number that tells in the message where the text went wrong.
  short check(const char *place) const {
    return ivIn ? 0 : qrvRefuse(msg::resultTextNotReadable, {std::string("  FieldsStatistics") + place});
  }

  std::istringstream ivIn;
  QRVBuffer ivLines{ivIn};
};

std::vector<QRVString> Reader::countedLines() {
  const long count = number<long>();
  skipToLineEnd();
  std::vector<QRVString> lines;
  while (std::ssize(lines) < count) {
    std::optional<QRVString> line = ivLines.getWholeLine();
    if (!line) break;
    lines.push_back(std::move(*line));
  }
  return lines;
}

short Reader::readDiscrete(QRVField &field) {
  long nbValues = 0;
  if (field.isNumeric()) {
    const std::vector<double> values = numbers<double>(number<long>());
    if (check("  (473)") < 0) return QRV_ERROR;
    static_cast<QRVNumericField &>(field).setValueRange(values);
    nbValues = std::ssize(values);
  } else {
    const std::vector<QRVString> values = countedLines();
    static_cast<QRVCategoricalField &>(field).setValueRange(values);
    nbValues = std::ssize(values);
  }
  field.setDescriptions(countedLines());
  const long total = number<long>();
  const long outOfRange = number<long>();
  std::vector<long> frequencies = numbers<long>(nbValues);
  if (check(field.isNumeric() ? "  (520)" : " (438)") < 0) return QRV_ERROR;
  return field.setStatistics(std::move(frequencies), outOfRange, total);
}

QRVBucketLayout Reader::layout() {
  QRVBucketLayout layout;
  const long first = number<int32_t>();
  if (first < 0) {
    layout.limits = numbers<double>(-first);
  } else if (first == 0) {
    layout.width = number<double>();
  } else {
    layout.nbBuckets = first;
    layout.lowestLimit = number<double>();
    layout.highestLimit = number<double>();
  }
  return layout;
}

short Reader::readContinuous(QRVNumericField &field) {
  QRVBucketLayout buckets = layout();
  if (check("  (565)") < 0) return QRV_ERROR;
  int isNumber;
  buckets.unit = static_cast<QRV_WidthUnit>(trimmedLine().asInteger(isNumber));
  const long nbCounts = buckets.limits.empty() ? buckets.nbBuckets + 2 : std::ssize(buckets.limits) + 1;

  QRVContinuousStatistics::Totals totals;
  for (double *real : {&totals.minimum, &totals.maximum, &totals.valuesSum, &totals.squaresSum})
    *real = number<double>();
  totals.records = number<long>();
  std::vector<long> frequencies;
  if (const long first = number<long>(); first < 0) {
    totals.validValues = number<long>();
  } else {
    frequencies = numbers<long>(nbCounts - 1);
    frequencies.insert(frequencies.begin(), first);
  }
  const std::vector<double> valuesSums = sums(nbCounts);
  const std::vector<double> squaresSums = sums(nbCounts);
  if (check("  (609)") < 0) return QRV_ERROR;

  QRVContinuousStatistics statistics(buckets);
  const short rc = statistics.set(totals, frequencies, valuesSums, squaresSums);
  if (frequencies.empty()) {  // its buckets are still to be counted
    statistics.reset();
    statistics.setFreqInFirstPass(false);
  }
  field.setStatistics(statistics);
  return rc;
}

}  // namespace

short QRVFieldsStatistics::saveToBuffer(std::string &text) const {
  text.clear();
  if (!ivHasFields) return 0;
  std::ostringstream out;
  out.imbue(std::locale::classic());
  out.exceptions(std::ios::badbit);  // the end of memory is not the end of the text
  out.precision(16);
  out << '\n'
      << numberOfDiscreteFields() + numberOfContinuousFields() << '\n'
      << ivFirstPassFlags.size() << '\n';
  for (const bool flag : ivFirstPassFlags) out << ' ' << flag;
  out << '\n';
  for (const QRVField *field : ivDiscreteFields) writeDiscrete(out, *field);
  for (const QRVNumericField *field : ivContinuousFields) writeContinuous(out, *field);
  if (!out) return QRV_ERROR;
  text = std::move(out).str();
  return 0;
}

short QRVFieldsStatistics::loadFromBuffer(std::string_view text) {
  Reader in(text);
  reset_members();
  ivHasFields = true;
  const long nbFields = in.number<long>();
  const std::vector<long> flags = in.numbers<long>(in.number<long>());
  if (flags.empty()) in.skipToLineEnd();  // their line is there all the same

  for (long i = 0; i < nbFields; ++i) {
    in.skipToLineEnd();
    const QRVString name = in.trimmedLine();
    const auto type = static_cast<QRV_FieldType>(in.number<int32_t>());
    if (QRVField::fieldTypeToDataType(type) == QRV_OTHER_DATA)
      return qrvRefuse(msg::unknownFieldType, {int32_t{type}});
    if (qrvIsNumeric(type))
      ivOwnedFields.push_back(std::make_unique<QRVNumericField>(name, 0, type));
    else
      ivOwnedFields.push_back(std::make_unique<QRVCategoricalField>(name, 0, type));
    QRVField &field = *ivOwnedFields.back();
    field.initStatistics();

    short rc;
    if (type == QRV_CONTINUOUS) {
      const size_t position = ivContinuousFields.size();
      ivFirstPassFlags.push_back(position < flags.size() && flags[position] != 0);
      rc = in.readContinuous(*ivContinuousFields.emplace_back(static_cast<QRVNumericField *>(&field)));
    } else {
      rc = in.readDiscrete(*ivDiscreteFields.emplace_back(&field));
    }
    if (rc != 0) return rc;
  }
  return 0;
}

// The constants stand for the numbers and line ends of a field, whose lengths are only known when they are
// written.
long QRVFieldsStatistics::estimateSize() const {
  const auto sizeOf = [](const std::vector<QRVString> &lines) {
    long size = 0;
    for (const QRVString &line : lines) size += line.length() + 1;
    return size;
  };
  const long countSize = QRVString::fromInt(std::ranges::count(ivFirstPassFlags, true)).length() + 1;
  long size = 14 + 14 * numberOfContinuousFields();
  for (const QRVField *field : ivDiscreteFields) {
    const std::vector<QRVString> values = field->getAllStringValues();
    size += 31 + field->getName().length() + sizeOf(values) + sizeOf(field->getAllDescriptionsOnly()) +
            (std::ssize(values) + 2) * countSize;
  }
  for (const QRVNumericField *field : ivContinuousFields)
    size +=
        101 + field->getName().length() + (countSize + 28) * (field->getContStatistics()->getNbBuckets() + 2);
  return size;
}
