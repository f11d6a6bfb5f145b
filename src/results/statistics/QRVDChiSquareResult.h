// The chi-square test: do the values of a field spread over the partitions of a result only by chance? Its
// table has a row for each partition and a column for each value or bucket, and counts their records.
//
//   QRVDChiSquareResult test;
//   if (result.chiSquareTest("JOB", test) == 0 && test.isReliable() && test.getProbability() < 0.01) ...
#pragma once

#include <iosfwd>
#include <span>
#include <vector>

#include "QRVMsg.h"

class QRV_EXPORT QRVDChiSquareResult {
public:
  // ---- Filling the table ----------------------------------------------------------------------------------
  void reinit() { *this = {}; }
  void setFieldName(const QRVString &name) { ivFieldName = name; }
  // There are as many columns as labels. A row that is shorter goes on with 0.
  void setOccuringValue(size_t column, const QRVString &label);
  void setOccuringValues(std::vector<QRVString> labels) { ivOccuringValues = std::move(labels); }
  void setRowOfContingencyTable(size_t row, std::span<const long> counts, const QRVString &partitionName);

  // Drops the rows and columns without records; two of each must be left. The name is for messages.
  short computeChiSquareTest(const QRVString &resultName);

  // ---- The outcome ----------------------------------------------------------------------------------------
  const QRVString &getFieldName() const { return ivFieldName; }
  bool isValid() const { return ivValid; }
  bool isReliable() const { return ivValid && ivNbExpectedBelow1 == 0; }
  double getChiSquare() const { return ivChiSquare; }
  double getProbability() const { return ivProbability; }  // that chance gives a larger statistic
  long getDegreesOfFreedom() const { return ivDegreesOfFreedom; }
  long getNbExpectedBelow1() const { return ivNbExpectedBelow1; }  // cells
  long getNbExpectedBelow5() const { return ivNbExpectedBelow5; }  // with those below 1

  // The table that is left. Outside of it numbers are 0 and labels are empty.
  size_t getNbRows() const { return ivRows.size(); }
  size_t getNbColumns() const { return ivOccuringValues.size(); }
  QRVString getPartitionName(size_t row) const;
  QRVString getOccuringValue(size_t column) const;
  long getContingencyTable(size_t row, size_t column) const;
  double getExpectedValue(size_t row, size_t column) const;  // if chance alone decided
  long getRowSum(size_t row) const { return row < ivRows.size() ? ivRows[row].sum : 0; }
  long getColumnSum(size_t column) const { return column < ivColumnSums.size() ? ivColumnSums[column] : 0; }
  long getTotal() const { return ivTotal; }

  // ---- Functions ------------------------------------------------------------------------------------------
  // Each gives 0 together with an error other than 0.

  // The chi-square distribution function; within 1e-9 of 0 or 1 it is that. Error 8: x is no number.
  static double chipcum(double x, long degreesOfFreedom, long &error);
  static double loggamma(double x, long &error);  // error 1: x is not above 0; 2: it is too large
  static double norpcum(double z);                // the standard normal distribution function
  static double erff(double x);                   // the complementary error function

private:
  struct Row {
    QRVString partitionName;
    std::vector<long> counts;
    long sum = 0;
  };
  void dropEmptyRows();
  void dropEmptyColumns();

  QRVString ivFieldName;
  std::vector<QRVString> ivOccuringValues;
  std::vector<Row> ivRows;
  std::vector<long> ivColumnSums;
  long ivTotal = 0, ivDegreesOfFreedom = 0, ivNbExpectedBelow1 = 0, ivNbExpectedBelow5 = 0;
  double ivChiSquare = 0, ivProbability = 0;
  bool ivValid = false;
};

// Writes the outcome for people to read. When it writes the table too, the stream keeps a precision of 15
// digits.
QRV_EXPORT std::ostream &operator<<(std::ostream &out, const QRVDChiSquareResult &test);

// Ends a test, of any kind, that the data is too poor for, with -2. That is common when all fields are tested
// in turn, so the message is raised only while there is a trace.
short qrvRefuseTest(msg::Number message, const QRVInserts &inserts);
