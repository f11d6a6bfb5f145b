/*
 * Turns fields into text and back. A declaration yields the type, by which qrvReadField picks the
 * class whose constructor calls readParFormat. That looks for optional keywords one after the
 * other, so the writers must put them out in the same order. Numeric fields write their own
 * keywords first and leave value range and name mapping to the base class. The mnb form has no
 * keywords, so a place without a meaning for the field is filled with a zero.
 */
#include "QRVFieldText.h"

#include <algorithm>
#include <ostream>

#include "QRVDMessages.h"
#include "QRVDNameMapping.h"
#include "QRVMessages.h"
#include "QRVNumber.h"

namespace {

constexpr const char *cvTypeWords[] = {"cont", "num", "cat", "discr-num", "bin"};
constexpr QRV_FieldType cvTypes[] = {QRV_CONTINUOUS, QRV_NUMERIC, QRV_CATEGORICAL, QRV_DISCRETE_NUMERIC,
                                     QRV_BINARY};  // in the order of their words
// In the order of QRV_Cardinality and of QRV_WidthUnit.
constexpr const char *cvCardinalityWords[] = {"single", "multiple"};
constexpr const char *cvUnitWords[] = {"absolute",      "stand-dev",      "range",
                                       "nice-absolute", "nice-stand-dev", "nice-range"};

// Six digits, for numbers in messages; what is read back later goes through exact.
std::string brief(double number) {
  return qrvRealToStringC(number, 6);
}

// With six digits, or with as many as it takes to read the same number again.
std::string exact(double number) {
  // 0.5 comes back from six digits, 0.1234567 only from 15. The sum of 0.1 and 0.2 needs the 17
  // digits below, which are enough to tell any two doubles apart.
  for (const unsigned int digits : {6, 15}) {
    int ok;
    if (const std::string text = qrvRealToStringC(number, digits); qrvStringToRealC(text, ok) == number)
      return text;
  }
  return qrvRealToStringC(number, 17);
}

// Leaves the number as it was when there is none to read, so a default set before survives.
bool read(QRVBuffer &in, long &number) {
  const std::optional<long> found = in.readInteger();
  number = found.value_or(number);
  return found.has_value();
}

bool read(QRVBuffer &in, double &number) {
  const std::optional<double> found = in.readReal();
  if (!found) return false;
  // A number that no numeric field can hold is refused here, so neither limits, widths nor cycles
  // can take one in.
  if (!QRVNumericField::canHold(*found)) {
    qrvRefuse(msg::unexpectedWord, {brief(*found), "number"});
    return false;
  }
  number = *found;
  return true;
}

// The lines behind the one that the count stands on. Nothing when the text ends before them.
std::optional<std::vector<QRVString>> readLines(QRVBuffer &in, long count) {
  std::vector<QRVString> lines;
  // The rest of the line with the count must be consumed first, or it would be taken for the first
  // value. With a count of 0 or less nothing is consumed and the list is empty.
  if (count > 0 && !in.getWholeLine()) return std::nullopt;
  for (long i = 0; i < count; ++i) {
    std::optional<QRVString> line = in.getPromisedLine();
    if (!line) return std::nullopt;
    lines.push_back(std::move(*line));
  }
  return lines;
}

void writeList(std::ostream &out, const std::vector<double> &numbers) {
  // The count comes first because the reader needs it to know where the list ends; an empty list
  // is just 0.
  out << numbers.size();
  for (const double number : numbers) out << ' ' << exact(number);
}

void writeBucketLayout(std::ostream &out, const QRVBucketLayout &layout) {
  // The reader accepts one of the three layouts, so only one is written: limits go before a width,
  // and a width before number and range. Limits 0, 10 and 50 give the count 3 and then the three
  // numbers.
  if (!layout.limits.empty()) {
    writeList(out << " bucket-limits  ", layout.limits);
  } else if (layout.width > 0) {
    out << " bucket-width " << exact(layout.width);
  } else {
    if (layout.nbBuckets > 0) out << " nb-buckets " << layout.nbBuckets;
    if (layout.hasRange())
      out << " lowest-highest-limits " << exact(layout.lowestLimit) << ' ' << exact(layout.highestLimit);
  }
  // The absolute unit is left out. The upper bound keeps the index within the list of words.
  if (layout.unit > QRV_ABSOLUTE && layout.unit <= QRV_NICE_RANGE)
    out << " width-unit " << cvUnitWords[layout.unit];
}

}  // namespace

void qrvWriteLine(std::ostream &out, const QRVString &text) {
  // Values are read back by counting lines, so a line end within one would shift all that follow.
  // Once failbit is set, the standard inserters write nothing until the state is cleared.
  if (text.view().find('\n') != std::string_view::npos) {
    qrvRefuse(msg::textWithControlCharacter, {text});
    out.setstate(std::ios::failbit);
  }
  out << text << '\n';
}

void qrvWriteLines(std::ostream &out, const std::vector<QRVString> &texts) {
  out << texts.size() << '\n';
  for (const QRVString &text : texts) qrvWriteLine(out, text);
}

// ---- Declarations -----------------------------------------------------------------------------------------

short qrvReadFieldParams(QRVBuffer &in, QRV_FieldType &type, QRV_Cardinality &cardinality) {
  // The position of the word found is the index into cvTypes, so both lists must change together.
  // When the second word fails, type has already been set.
  const std::optional<size_t> typeWord = in.checkTokens(cvTypeWords);
  if (!typeWord) return QRV_ERROR;
  type = cvTypes[*typeWord];
  const std::optional<size_t> cardinalityWord = in.checkTokens(cvCardinalityWords);
  if (!cardinalityWord) return QRV_ERROR;
  // The position is cast directly, which holds only while the words stand in the order of the
  // enum.
  cardinality = static_cast<QRV_Cardinality>(*cardinalityWord);
  return 0;
}

std::optional<QRVFieldDeclaration> qrvReadFieldDeclaration(QRVBuffer &in) {
  const std::optional<QRVString> name = in.getLine();
  if (!name) return std::nullopt;
  QRVFieldDeclaration declaration{*name};
  if (qrvReadFieldParams(in, declaration.type, declaration.cardinality) < 0) return std::nullopt;
  return declaration;
}

short qrvReadDataFields(QRVBuffer &in, const std::function<short()> &readField) {
  const std::optional<long> nbFields = in.readIntegerAfter("datafields");
  if (!nbFields) return QRV_ERROR;
  // A negative count is refused, while 0 is valid and reads no field. The first field that fails
  // ends the loop.
  if (*nbFields < 0) return qrvRefuse(msg::recordLayoutNotValid, {*nbFields});
  for (long i = 0; i < *nbFields; ++i)
    if (readField() < 0) return QRV_ERROR;
  return 0;
}

const char *qrvFieldTypeWord(QRV_FieldType type) {
  const auto found = std::ranges::find(cvTypes, type);
  // A type outside the list gets an empty word instead of an index past the end.
  return found == std::end(cvTypes) ? "" : cvTypeWords[found - cvTypes];
}

const char *qrvCardinalityWord(QRV_Cardinality cardinality) {
  return cvCardinalityWords[cardinality];
}

// ---- Reading the par form ---------------------------------------------------------------------------------

std::unique_ptr<QRVField> qrvReadField(QRVBuffer &in, const QRVString &name, QRV_FieldType type,
                                       std::unique_ptr<QRVFieldDescr> descr) {
  // A constructor cannot return a code, so it reports through rc whether the par form could be
  // read.
  short rc = 0;
  std::unique_ptr<QRVField> field;
  if (qrvIsNumeric(type))
    field = std::make_unique<QRVNumericField>(rc, in, name, type, std::move(descr));
  else
    field = std::make_unique<QRVCategoricalField>(rc, in, name, type, std::move(descr));
  // A failed field is destroyed here, together with the descriptor it has taken over. The move is
  // needed because a conditional expression would otherwise copy.
  return rc < 0 ? nullptr : std::move(field);
}

short QRVCategoricalField::readParFormat(QRVBuffer &in) {
  long count = 0;
  if (in.checkOptionalToken("value-range") && !read(in, count)) return QRV_ERROR;
  // Without a list, or with an empty one, a binary field still gets its two values; the other
  // types keep the range they have.
  if (count <= 0) {
    if (ivFieldType == QRV_BINARY) setValueRange({"0", "1"});
    return 0;
  }
  // Checked before the lines are read, so a wrong count leaves the values untouched.
  if (ivFieldType == QRV_BINARY && count != 2)
    return qrvRefuse(msg::binaryFieldWithoutTwoValues, {ivName, count});
  const std::optional<std::vector<QRVString>> values = readLines(in, count);
  if (!values) return QRV_ERROR;
  setValueRange(*values);
  return 0;
}

short QRVNumericField::readParFormat(QRVBuffer &in) {
  if (in.checkOptionalToken("precision") && !read(in, ivPrecision)) return QRV_ERROR;
  if (in.checkOptionalToken("cycle-length")) {
    double length = 0;
    if (!read(in, length)) return QRV_ERROR;
    // A length of 0 is accepted and means no cycle. The begin is looked for only behind a length.
    if (length < 0) return qrvRefuse(msg::cycleLengthNegative, {ivName, brief(length)});
    ivCycleLength = length;
    if (in.checkOptionalToken("cycle-begin") && !read(in, ivCycleBegin)) return QRV_ERROR;
  }
  // A discrete numeric field has no buckets, so their keywords are not looked for. A continuous
  // one has no list of values and is finished after them.
  if (ivFieldType != QRV_DISCRETE_NUMERIC && readBucketLayout(in) < 0) return QRV_ERROR;
  if (isContinuous() || !in.checkOptionalToken("value-range")) return 0;

  long count = 0;
  if (!read(in, count)) return QRV_ERROR;
  const std::optional<std::vector<QRVString>> lines = readLines(in, count);
  if (!lines) return QRV_ERROR;
  std::vector<double> values;
  for (const QRVString &line : *lines) {
    int ok;
    const double value = line.asRealC(ok);
    // A number the field cannot hold is entered as 0, so it never reaches the table of values.
    values.push_back(canHold(value) ? value : 0);
  }
  // An empty list must not replace the values, so it is the same as no list.
  if (!values.empty()) setValueRange(values);
  return 0;
}

short QRVNumericField::readBucketLayout(QRVBuffer &in) {
  // Filled apart and moved into the field at the end, so a failure halfway leaves the old buckets
  // in place. Without any keyword the field ends up with a default layout.
  QRVBucketLayout layout;
  if (in.checkOptionalToken("bucket-limits")) {
    long count = 0;
    if (!read(in, count)) return QRV_ERROR;
    for (long i = 0; i < count; ++i)
      if (!read(in, layout.limits.emplace_back())) return QRV_ERROR;
  } else if (in.checkOptionalToken("bucket-width")) {
    if (!read(in, layout.width)) return QRV_ERROR;
    if (layout.width < 0) return qrvRefuse(msg::bucketWidthNegative, {ivName, brief(layout.width)});
  } else {
    if (in.checkOptionalToken("nb-buckets") && !read(in, layout.nbBuckets)) return QRV_ERROR;
    if (layout.nbBuckets < 0) return qrvRefuse(msg::bucketCountNegative, {ivName, layout.nbBuckets});
    if (in.checkOptionalToken("lowest-highest-limits") &&
        !(read(in, layout.lowestLimit) && read(in, layout.highestLimit)))
      return QRV_ERROR;
    // Equal limits pass; 50 and 0 are refused.
    if (layout.lowestLimit > layout.highestLimit)
      return qrvRefuse(msg::lowerLimitAboveUpper,
                       {ivName, brief(layout.lowestLimit), brief(layout.highestLimit)});
  }
  // The unit may follow any of the three layouts.
  if (in.checkOptionalToken("width-unit")) {
    const std::optional<size_t> unit = in.checkTokens(cvUnitWords);
    if (!unit) return QRV_ERROR;
    layout.unit = static_cast<QRV_WidthUnit>(*unit);
  }
  ivBuckets = std::move(layout);
  return 0;
}

// ---- Writing ----------------------------------------------------------------------------------------------

void QRVField::writeFieldParFormat(std::ostream &out, bool noNameMapping) const {
  // Ends the line on which the numeric override has put its keywords. The values need lines of
  // their own, since they may contain spaces.
  out << '\n';
  if (ivFieldType == QRV_CONTINUOUS) return;
  // Only a closed range is written: an open one may still grow with the data.
  if (ivValueRangeClosed) qrvWriteLines(out << "value-range ", getAllStringValues());
  if (ivNameMapping && !noNameMapping) qrvWriteLine(out << "name-mapping ", ivNameMapping->getName());
}

void QRVNumericField::writeFieldParFormat(std::ostream &out, bool noNameMapping) const {
  // What equals the default is left out. The begin of a cycle goes with a length above 0, as the
  // reader expects it.
  if (ivPrecision != DefaultPrecision) out << " precision " << exact(ivPrecision);
  if (ivCycleLength > 0)
    out << " cycle-length " << exact(ivCycleLength) << " cycle-begin " << exact(ivCycleBegin);
  if (ivFieldType != QRV_DISCRETE_NUMERIC) writeBucketLayout(out, ivBuckets);
  QRVField::writeFieldParFormat(out, noNameMapping);
}

void QRVField::writeFieldMnbFormat(std::ostream &out) const {
  out << ivFieldType << ' ';
  // Each class fills the places between the type and the values; the rest is common to all fields.
  writeSpecificMnbFormat(out);
  qrvWriteLines(out, ivValueRangeClosed ? getAllStringValues() : std::vector<QRVString>());
  qrvWriteLines(out, ivNameMapping ? std::vector{ivNameMapping->getName()} : std::vector<QRVString>());
}

void QRVCategoricalField::writeSpecificMnbFormat(std::ostream &out) const {
  // The eight zeros stand for cycle length to highest limit, which only numbers have; the last
  // line says that there are no bucket limits.
  out << "0 0 0 0 0 0 0 0 " << getCardinality() << "\n0\n";
}

void QRVNumericField::writeSpecificMnbFormat(std::ostream &out) const {
  // The places are told apart by position alone, so none may be skipped or moved.
  out << exact(ivCycleLength) << ' ' << exact(ivCycleBegin) << ' ' << ivBuckets.nbBuckets << ' '
      << exact(ivBuckets.width) << ' ' << ivBuckets.unit << ' ' << exact(ivPrecision) << ' '
      << exact(getLowerLimit()) << ' ' << exact(getUpperLimit()) << ' ' << getCardinality() << '\n';
  writeList(out, ivBuckets.limits);
  out << '\n';
}
