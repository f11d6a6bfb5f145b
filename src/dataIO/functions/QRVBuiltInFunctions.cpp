// The functions that are always there: what each computes of a record, the rules for the width of its results, and
// at the end the two tables that put these together. Arguments are checked against the signatures there, so
// that no function has to look at their number or their types.
#include <algorithm>
#include <cmath>
#include <limits>
#include <list>
#include <memory>
#include <utility>

#include "QRVCategoricalField.h"
#include "QRVFunction.h"
#include "QRVNumber.h"

namespace {

using Fields = QRVArgumentList;

double numberOf(const QRVField *field) {
  return field->getRealValue();
}

// The cast is unchecked, so a function may call this only for arguments that its signature
// declares as Text.
std::string_view textOf(const QRVField *field) {
  return static_cast<const QRVCategoricalField *>(field)->getValue();
}

// True for an empty list, so a sum of nothing is 0, a product 1 and a concat empty, all of them
// valid.
bool allValid(Fields fields) {
  return std::ranges::all_of(fields, &QRVField::isValidValue);
}

// ---- Of numbers -------------------------------------------------------------------------------------------

bool anyNumber(double) {
  return true;
}
bool notNegative(double x) {
  return x >= 0;
}
bool positive(double x) {
  return x > 0;
}

// The range test runs before compute, so log never sees 0 or less. When it fails, result keeps the
// argument: sqrt of -4 returns false with -4 in result.
template <double compute(double), bool isDefinedFor(double) = anyNumber>
bool ofOne(Fields fields, double &result) {
  result = numberOf(fields[0]);
  if (!fields[0]->isValidValue() || !isDefinedFor(result)) return false;
  result = compute(result);
  return true;
}

double halfTowardsZero(double x) {
  return (x < 0 ? std::floor(x + 0.5) : std::ceil(x - 0.5)) + 0.0;  // the sum is never -0
}

template <class Operation>
bool ofTwo(Fields fields, double &result) {
  const bool isValid = allValid(fields);
  result = isValid ? Operation()(numberOf(fields[0]), numberOf(fields[1])) : 0;
  return isValid;
}

// A divisor of 0 makes the result missing. The factor comes after the division: the percent of 1
// and 4 is 0.25 * 100 = 25.
template <int Factor>
bool quotient(Fields fields, double &result) {
  const bool isValid = allValid(fields) && numberOf(fields[1]) != 0;
  result = isValid ? numberOf(fields[0]) / numberOf(fields[1]) * Factor : 0;
  return isValid;
}

// Missing when one of the arguments is.
template <class Operation, int Start>
bool ofAll(Fields fields, double &result) {
  result = 0;
  if (!allValid(fields)) return false;
  result = Start;
  for (const QRVField *field : fields) result = Operation()(result, numberOf(field));
  return true;
}

// This and the average leave out the arguments that are missing.
template <class IsBetter>
bool extreme(Fields fields, double &result) {
  bool isFound = false;
  result = 0;
  for (const QRVField *field : fields) {
    if (!field->isValidValue()) continue;
    // Without isFound the starting 0 would compete, and the min of 3 and 5 would be 0.
    if (!isFound || IsBetter()(numberOf(field), result)) result = numberOf(field);
    isFound = true;
  }
  return isFound;
}

bool average(Fields fields, double &result) {
  long count = 0;
  result = 0;
  for (const QRVField *field : fields) {
    if (!field->isValidValue()) continue;
    result += numberOf(field);
    ++count;
  }
  // The average of 4, a missing value and 8 is 12 / 2 = 6; with no valid argument the division is
  // left out.
  if (count > 0) result /= count;
  return count > 0;
}

// The mean of the last records that passed the record filter, the current one among them.
class MovingAverage {
public:
  // Keeps one window in scratch from the open to the close, and makes it later if a call finds
  // none. Records add to it, a rejection takes the last value back, and a rewind empties it. The
  // length is read only when the window is made, so a later change of that argument has no effect.
  static bool body(Fields fields, QRV_ComputationState state, double &result, long &width,
                   std::any &scratch) {
    if (state == QRV_COMPUTE_CLOSE) {
      scratch.reset();
      return true;
    }
    if (state == QRV_COMPUTE_OPEN || !scratch.has_value()) {
      scratch = MovingAverage(*fields[0]);
      width = fields[1]->getFieldWidth();
    }
    auto &window = std::any_cast<MovingAverage &>(scratch);
    if (state == QRV_COMPUTE_RECORD) result = window.add(numberOf(fields[1]));
    if (state == QRV_COMPUTE_REJECTED) window.takeBack();
    if (state == QRV_COMPUTE_REWIND) window.clear();
    return true;
  }

private:
  explicit MovingAverage(const QRVField &length) {
    // A missing length or one below 1 leaves the default of 10. The cap keeps the conversion to
    // size_t in range; 3.7 becomes 3.
    if (length.isValidValue() && length.getRealValue() >= 1)
      ivLength = static_cast<size_t>(std::min(length.getRealValue(), 1e18));
  }

  // The ring holds the last ivLength values and ivSum their sum. With length 3, the values 3, 6, 9
  // and 12 give 3, 4.5, 6 and 9: the fourth goes to position 3 % 3 = 0, replaces the 3, and the
  // sum becomes 18 - 3 + 12 = 27.
  double add(double value) {
    const size_t position = ivNbAdded++ % ivLength;
    // The ring grows with the records, so a huge length takes no memory up front.
    if (position == ivRing.size()) ivRing.push_back(0);
    ivReplaced = std::exchange(ivRing[position], value);
    ivSumBefore = std::exchange(ivSum, ivSum - ivReplaced + value);
    return ivSum / std::min(ivNbAdded, ivLength);
  }
  // Undoes the last add, and only that one, as a single replaced value is kept. In the example of
  // add, rejecting the 12 puts the 3 back at position 0. The old sum of 18 is restored, not
  // recomputed, so no rounding error creeps in.
  void takeBack() {
    if (ivNbAdded == 0) return;
    ivRing[--ivNbAdded % ivLength] = ivReplaced;
    ivSum = ivSumBefore;
  }
  // ivReplaced and ivSumBefore may stay: takeBack does nothing until the next add has set them.
  void clear() {
    ivRing.clear();
    ivNbAdded = 0;
    ivSum = 0;
  }

  size_t ivLength = 10, ivNbAdded = 0;
  std::vector<double> ivRing;
  double ivSum = 0;
  double ivReplaced = 0, ivSumBefore = 0;  // by the last value
};

// ---- Choices ----------------------------------------------------------------------------------------------

// Null stands for a missing value.
bool take(const QRVField *chosen, double &result) {
  result = chosen ? numberOf(chosen) : 0;
  return chosen && chosen->isValidValue();
}

bool take(const QRVField *chosen, std::string &result) {
  const bool isValid = chosen && chosen->isValidValue();
  result = isValid ? textOf(chosen) : "";
  return isValid;
}

// Only the chosen argument has to be valid: for 0, 5 and 7 the result is 7, even if the 5 were
// missing. A missing condition makes the result missing.
template <class T>
bool ifNotZero(Fields fields, T &result) {
  if (!fields[0]->isValidValue()) return take(nullptr, result);
  return take(fields[numberOf(fields[0]) == 0 ? 2 : 1], result);
}

template <class T>
bool ifValid(Fields fields, T &result) {
  return take(fields[fields[0]->isValidValue() ? 1 : 2], result);
}

// ---- Of texts ---------------------------------------------------------------------------------------------

constexpr long NumberWidth = 10, TruthWidth = 3;

bool toNumber(Fields fields, double &result) {
  int ok = false;
  result = allValid(fields) ? qrvStringToReal(textOf(fields[0]), ok) : 0;
  return ok;
}

bool toText(Fields fields, std::string &result) {
  if (!allValid(fields)) return false;
  result = qrvRealToString(numberOf(fields[0]), NumberWidth, NumberWidth);
  return !result.empty();
}

bool sameText(Fields fields, double &result) {
  result = allValid(fields) && textOf(fields[0]) == textOf(fields[1]);
  return allValid(fields);
}

template <void change(std::string &)>
bool changed(Fields fields, std::string &result) {
  const bool isValid = take(fields[0], result);
  change(result);
  return isValid;
}

bool concat(Fields fields, std::string &result) {
  result.clear();
  if (!allValid(fields)) return false;
  for (const QRVField *field : fields) result += textOf(field);
  return true;
}

// The arguments are the text, the first byte (from 1) and the number of bytes. A part that is not in the text
// is empty.
bool subString(Fields fields, std::string &result) {
  result.clear();
  // This test comes first: a missing start or length gives a valid empty text, even when the text
  // is missing too.
  if (!allValid(fields.subspan(1))) return true;
  if (!fields[0]->isValidValue()) return false;
  const std::string_view text = textOf(fields[0]);
  const double start = std::trunc(numberOf(fields[1])), length = numberOf(fields[2]), size = text.size();
  // Start 2 and length 3 take ell from hello. The tests keep substr from throwing for a start
  // beyond the end, and the smaller of length and size keeps the cast in range.
  if (start >= 1 && start <= size && length >= 0)
    result = text.substr(static_cast<size_t>(start) - 1, static_cast<size_t>(std::min(length, size)));
  return true;
}

// ---- Widths; each rule is handed the width that the term has so far ---------------------------------------

template <long Width>
long fixed(Fields, long) {
  return Width;
}

template <long More = 0>
long ofFirst(Fields fields, long) {
  return fields[0]->getFieldWidth() + More;
}

long widest(Fields fields, long width) {
  for (const QRVField *field : fields) width = std::max(width, field->getFieldWidth());
  return width;
}

long widestChoice(Fields fields, long) {
  return widest(fields.subspan(1), 0);
}

// Room for the carries of a sum: 12 arguments of width 3 give 3 + 2 = 5, enough for 12 * 999 =
// 11988.
long withCarry(Fields fields, long width) {
  return widest(fields, width) + (fields.empty() ? 0 : std::ssize(std::to_string(fields.size())));
}

long added(Fields fields, long width) {
  for (const QRVField *field : fields) width += field->getFieldWidth();
  return width;
}

// Two factors of width 2 give 4, enough for 99 * 99 = 9801. It starts from 0, not from the width
// so far.
long ofAllDigits(Fields fields, long) {
  return added(fields, 0);
}

// ---- The tables -------------------------------------------------------------------------------------------

constexpr QRVExtendedFieldType Real(QRV_SINGLE, QRV_REAL_DATA), Text(QRV_SINGLE, QRV_TEXT_DATA),
    Any(QRV_SINGLE);
constexpr long Many = QRVExtendedFieldType::AnyCount;
constexpr bool ValidBetweenRecords = true;
constexpr long MaxWidth = std::numeric_limits<int32_t>::max();  // terms on terms can double it each time

// A function of the current record alone.
template <class T>
struct Local {
  const char *name;
  QRVSignature signature;
  long nbArguments;
  bool (*compute)(Fields, T &);
  long (*width)(Fields, long);
  bool isValidBetweenRecords = false;
};

// The functions are never destroyed: calls may use them while the process ends.
template <class T>
const std::list<QRVFunction<T>> &declareAll(std::initializer_list<Local<T>> table) {
  auto functions = std::make_unique<std::list<QRVFunction<T>>>();
  for (const Local<T> &row : table) {
    // The row is captured by copy, because the table ends with the call while the functions live
    // on.
    const auto body = [row](Fields fields, QRV_ComputationState state, T &result, long &width, std::any &) {
      if (state == QRV_COMPUTE_OPEN) width = std::min(row.width(fields, width), MaxWidth);
      return state == QRV_COMPUTE_RECORD ? row.compute(fields, result) : row.isValidBetweenRecords;
    };
    short rc = 0;  // a name that is taken stays with the first
    functions->emplace_back(rc, row.name, body, row.signature, row.nbArguments, true);
  }
  return *functions.release();
}

}  // namespace

// The static makes the table on the first call only, while the search for user functions runs at
// each call, after the built-in names are declared.
template <>
void QRVFunction<double>::functionDeclarations() {
  [[maybe_unused]] static const auto &functions = declareAll<double>({
      {"abs", {Real}, 1, ofOne<::fabs>, ofFirst<>},
      {"round", {Real}, 1, ofOne<halfTowardsZero>, ofFirst<>},
      {"sqrt", {Real}, 1, ofOne<::sqrt, notNegative>, fixed<NumberWidth>},
      {"log", {Real}, 1, ofOne<::log, positive>, fixed<NumberWidth>},
      {"log10", {Real}, 1, ofOne<::log10, positive>, fixed<NumberWidth>},
      {"exp", {Real}, 1, ofOne<::exp>, fixed<NumberWidth>},
      {"sin", {Real}, 1, ofOne<::sin>, ofFirst<3>},
      {"cos", {Real}, 1, ofOne<::cos>, ofFirst<3>},
      {"tan", {Real}, 1, ofOne<::tan>, ofFirst<3>},
      {"equal", {Real}, 2, ofTwo<std::equal_to<>>, fixed<TruthWidth>},
      {"notEqual", {Real}, 2, ofTwo<std::not_equal_to<>>, fixed<TruthWidth>},
      {"lessOrEqual", {Real}, 2, ofTwo<std::less_equal<>>, fixed<TruthWidth>},
      {"lessThan", {Real}, 2, ofTwo<std::less<>>, fixed<TruthWidth>},
      {"subtract", {Real}, 2, ofTwo<std::minus<>>, widest},
      {"divide", {Real}, 2, quotient<1>, widest},
      {"percent", {Real}, 2, quotient<100>, widest},
      {"min", {Real}, Many, extreme<std::less<>>, widest},
      {"max", {Real}, Many, extreme<std::greater<>>, widest},
      {"sum", {Real}, Many, ofAll<std::plus<>, 0>, withCarry, ValidBetweenRecords},
      {"average", {Real}, Many, average, widest},
      {"product", {Real}, Many, ofAll<std::multiplies<>, 1>, ofAllDigits, ValidBetweenRecords},
      {"ifr", {Real}, 3, ifNotZero, widestChoice},
      {"ifrValid", {Any, Real, Real}, 3, ifValid, widestChoice},
      {"stringToReal", {Text}, 1, toNumber, fixed<NumberWidth>},
      {"stringEqual", {Text}, 2, sameText, fixed<TruthWidth>},
  });
  short rc = 0;
  // Not a row of the table, because it needs the scratch and every state, which the body made from
  // a Local does not pass on.
  [[maybe_unused]] static const auto &movingAverage =
      *new QRVFunction(rc, "movingAverage", MovingAverage::body, {Real}, 2, false);
  qrvLookForUserFunctions();
}

// Shares ifNotZero and ifValid with the table of numbers; the type of the result selects the text
// version of take.
template <>
void QRVFunction<std::string>::functionDeclarations() {
  [[maybe_unused]] static const auto &functions = declareAll<std::string>({
      {"stringToUpper", {Text}, 1, changed<qrvStrToUpper>, ofFirst<>},
      {"stringToLower", {Text}, 1, changed<qrvStrToLower>, ofFirst<>},
      {"realToString", {Real}, 1, toText, fixed<NumberWidth>},
      {"ifs", {Real, Text, Text}, 3, ifNotZero, widestChoice},
      {"ifsValid", {Any, Text, Text}, 3, ifValid, widestChoice},
      {"concat", {Text}, Many, concat, added, ValidBetweenRecords},
      {"subString", {Text, Real, Real}, 3, subString, ofFirst<>, ValidBetweenRecords},
  });
  qrvLookForUserFunctions();
}
