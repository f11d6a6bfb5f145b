/*
 * Tests by chi-square whether the values of a field are spread alike over the partitions. The
 * caller first fills the table with labels and rows of counts, then calls computeChiSquareTest.
 * This removes empty rows and columns from the table itself, which also sets the sums that the
 * expected values need, adds up the deviations and turns them into a probability. The functions at
 * the end supply the distributions for that last step. Row and column numbers used for filling may
 * therefore mean something else after the test.
 */
#include "QRVDChiSquareResult.h"

#include <cmath>
#include <numbers>
#include <ostream>

#include "QRVDiscreteStatistics.h"
#include "QRVMessages.h"
#include "QRVTrace.h"

short qrvRefuseTest(msg::Number message, const QRVInserts &inserts) {
  const QRVTRCLVL level = QRVTrace::getInstance()->getTraceLevel();
  // Without tracing the caller gets only the status, and no message is raised.
  if (level == QRVTRC_NONE) return QRV_ERROR;
  return QRVMsg::exception(QRV_ERROR, QRV_RESULT, message, inserts);
}

// ---- The table --------------------------------------------------------------------------------------------

void QRVDChiSquareResult::setOccuringValue(size_t column, const QRVString &label) {
  // Labels may come in any order; a gap is filled with empty ones. Rows grow in the same way, and
  // those never set have no counts and fall out in dropEmptyRows.
  if (column >= ivOccuringValues.size()) ivOccuringValues.resize(column + 1);
  ivOccuringValues[column] = label;
}

void QRVDChiSquareResult::setRowOfContingencyTable(size_t row, std::span<const long> counts,
                                                   const QRVString &partitionName) {
  if (row >= ivRows.size()) ivRows.resize(row + 1);
  ivRows[row] = {partitionName, {counts.begin(), counts.end()}};
}

QRVString QRVDChiSquareResult::getPartitionName(size_t row) const {
  return row < ivRows.size() ? ivRows[row].partitionName : QRVString();
}

QRVString QRVDChiSquareResult::getOccuringValue(size_t column) const {
  return column < ivOccuringValues.size() ? ivOccuringValues[column] : QRVString();
}

long QRVDChiSquareResult::getContingencyTable(size_t row, size_t column) const {
  // Rows may be of different length until the test evens them out, so a count behind the end of a
  // row reads as 0.
  return row < ivRows.size() && column < ivRows[row].counts.size() ? ivRows[row].counts[column] : 0;
}

double QRVDChiSquareResult::getExpectedValue(size_t row, size_t column) const {
  // The cast comes first so that the product is formed as a double, without overflow or integer
  // division: row sum 30, column sum 20 and total 50 give 12.
  return ivTotal == 0 ? 0 : static_cast<double>(getRowSum(row)) * getColumnSum(column) / ivTotal;
}

void QRVDChiSquareResult::dropEmptyRows() {
  for (Row &row : ivRows) row.sum = qrvSumOfCounts(row.counts);
  std::erase_if(ivRows, [](const Row &row) { return row.sum <= 0; });
}

// Moves the columns that have counts to the left, within the same table. The place written to is
// never right of the column being read, so nothing is overwritten before its turn. Column sums of
// 4, 0 and 7 leave two columns, the third having moved to place 1 along with its label.
void QRVDChiSquareResult::dropEmptyColumns() {
  // Pads short rows with zeros and cuts long ones, so the loops can index every row without a
  // test.
  for (Row &row : ivRows) row.counts.resize(getNbColumns());
  ivColumnSums.clear();
  std::vector<long> counts(getNbRows());
  for (size_t column = 0; column < getNbColumns(); ++column) {
    for (size_t row = 0; row < getNbRows(); ++row) counts[row] = ivRows[row].counts[column];
    const long sum = qrvSumOfCounts(counts);
    if (sum <= 0) continue;
    const size_t place = ivColumnSums.size();
    ivColumnSums.push_back(sum);
    ivOccuringValues[place] = ivOccuringValues[column];
    for (Row &row : ivRows) row.counts[place] = row.counts[column];
  }
  ivOccuringValues.resize(ivColumnSums.size());
  for (Row &row : ivRows) {
    row.counts.resize(getNbColumns());
    // The first resize may have cut counts off, so the sums from dropEmptyRows are not relied on.
    row.sum = qrvSumOfCounts(row.counts);
  }
  ivTotal = qrvSumOfCounts(ivColumnSums);
}

// ---- The test ---------------------------------------------------------------------------------------------

short QRVDChiSquareResult::computeChiSquareTest(const QRVString &resultName) {
  // Stays false on every early return, and becomes true only after the probability has been
  // computed.
  ivValid = false;
  ivChiSquare = ivProbability = 0;
  ivNbExpectedBelow1 = ivNbExpectedBelow5 = 0;
  // Empty rows and columns have to go first: their expected values would be 0, and the quotient
  // below 0 / 0.
  dropEmptyRows();
  if (getNbRows() < 2)
    return qrvRefuseTest(msg::tooFewPartitionsToTest, {ivFieldName, resultName, getNbRows()});
  dropEmptyColumns();
  if (getNbColumns() < 2)
    return qrvRefuseTest(msg::tooFewDifferentValuesToTest, {ivFieldName, resultName, getNbColumns()});

  for (size_t row = 0; row < getNbRows(); ++row) {
    for (size_t column = 0; column < getNbColumns(); ++column) {
      const double expected = getExpectedValue(row, column);
      const double difference = getContingencyTable(row, column) - expected;
      if (expected < 1) ++ivNbExpectedBelow1;
      if (expected < 5) ++ivNbExpectedBelow5;
      // For the rows 10, 20 and 20, 10 every expected value is 15, so each of the four cells adds
      // 25 / 15 and the sum is about 6.67. With one degree of freedom the probability becomes
      // about 0.01.
      ivChiSquare += difference * difference / expected;
    }
  }
  ivDegreesOfFreedom = (std::ssize(ivRows) - 1) * (std::ssize(ivColumnSums) - 1);
  long error = 0;
  // chipcum gives the probability of a value up to this one; the test wants that of a larger one.
  ivProbability = 1 - chipcum(ivChiSquare, ivDegreesOfFreedom, error);
  if (error != 0)
    return QRVMsg::exception(QRV_ERROR, QRV_RESULT, msg::chiSquareTestFailed, {ivFieldName, resultName});
  ivValid = true;
  return 0;
}

std::ostream &operator<<(std::ostream &out, const QRVDChiSquareResult &test) {
  out << "Field name:                " << test.getFieldName() << '\n';
  out << "Is valid result:           " << int{test.isValid()} << '\n';
  out << "Is reliable result:        " << int{test.isReliable()} << '\n';
  out << "Degree of freedom:         " << test.getDegreesOfFreedom() << '\n';
  out << "Chi Square Stat:           " << test.getChiSquare() << '\n';
  out << "Probability > C:           " << test.getProbability() << '\n';
  out << "Expected values  < 1:      " << test.getNbExpectedBelow1() << '\n';
  out << "Expected values  < 5:      " << test.getNbExpectedBelow5() << '\n';
  // A test refused for too few rows or columns has counted no expected values, so when it is not
  // reliable either, the table is left out.
  if (!test.isReliable() && test.getNbExpectedBelow5() == 0) return out;

  const size_t nbColumns = test.getNbColumns();
  out.precision(15);
  out << "Contingency table with expected values: \n     ";
  for (size_t column = 0; column < nbColumns; ++column) out << test.getOccuringValue(column) << "  ";
  out << ": \n";
  for (size_t row = 0; row < test.getNbRows(); ++row) {
    out << test.getPartitionName(row) << ": ";
    for (size_t column = 0; column < nbColumns; ++column)
      out << test.getContingencyTable(row, column) << '(' << test.getExpectedValue(row, column) << ") ";
    out << ": " << test.getRowSum(row) << '\n';
  }
  for (size_t column = 0; column < nbColumns; ++column) out << "--------";
  out << '\n';
  for (size_t column = 0; column < nbColumns; ++column) out << "  " << test.getColumnSum(column) << "  ";
  return out << ": " << test.getTotal() << '\n';
}

// ---- Functions --------------------------------------------------------------------------------------------

double QRVDChiSquareResult::chipcum(double x, long degreesOfFreedom, long &error) {
  error = std::isnan(x) ? 8 : 0;
  // Written as a negation so that NaN ends here as well, with error 8. It also keeps zero and
  // negative values from the logarithm below.
  if (!(x > 1e-6)) return 0;
  if (x > 1e6) return 1;
  if (degreesOfFreedom > 1000) {  // after Wilson and Hilferty, the cube root is nearly normal
    const double variance = 2 / (9.0 * degreesOfFreedom);
    // With x = 2000 and 2000 degrees the cube root is 1 and the variance 0.00011, so norpcum gets
    // 0.0105 and returns about 0.504.
    return norpcum((std::cbrt(x / degreesOfFreedom) + variance - 1) / std::sqrt(variance));
  }

  // The probability of a larger x is known for no degree and for one, and grows by a term for every two more.
  const bool isOdd = degreesOfFreedom % 2 != 0;
  const double half = x / 2;
  double larger = isOdd ? erff(std::sqrt(half)) : 0;
  // Each term is formed from logarithms, because the power and the gamma function would overflow
  // for many degrees. For x = 4 and two degrees the only term is exp(-2) = 0.135, so the function
  // returns 0.865.
  for (long degrees = isOdd ? 1 : 0; degrees < degreesOfFreedom; degrees += 2)
    larger += std::exp(degrees / 2.0 * std::log(half) - half - loggamma(degrees / 2.0 + 1, error));

  constexpr double resolution = 1e-9;
  if (larger < resolution) return 1;
  return 1 - larger <= resolution ? 0 : 1 - larger;
}

double QRVDChiSquareResult::loggamma(double x, long &error) {
  constexpr double largest = 1.28e305;
  error = 0;
  if (x <= 0) error = 1;
  // The negated comparison catches NaN too, so that lgamma_r gets only positive finite numbers.
  if (!(x <= largest)) error = 2;
  int sign;  // std::lgamma would leave it in a variable that all threads share
  return error != 0 ? 0 : lgamma_r(x, &sign);
}

double QRVDChiSquareResult::norpcum(double z) {
  // Gives the share of the standard normal distribution below z: 0.5 for 0, and about 0.975 for
  // 1.96.
  return erff(-z / std::numbers::sqrt2) / 2;
}

// Computes the complement 1 - erf(x), unlike the C function of the same name. From 13 on the value
// is below 1e-70 and is returned as 0, as it is for NaN.
double QRVDChiSquareResult::erff(double x) {
  return x < 13 ? std::erfc(x) : 0;
}
