// The F-test: do the variances of two numeric fields differ only by chance?
//
//   QRVDFTestResult test;
//   if (result.fTest("INCOME", "SPENDING", test) == 0 && test.getProbability() < 0.01) ...
#pragma once

#include <iosfwd>

#include "QRVString.h"

class QRV_EXPORT QRVDFTestResult {
public:
  struct Sample {
    QRVString fieldName = {};
    long count = 0;  // of its values
    double variance = 0;
  };

  // The fields are numbered 1 and 2; any other number changes nothing.
  void reinit() { *this = {}; }
  void setNumFieldName(long field, const QRVString &name);
  void setNumFieldStatistics(long field, long count, double variance);
  short computeFTest();  // each field needs two values that differ

  bool isValid() const { return ivValid; }
  // The field with the larger variance, or the first of equals, and the other one.
  const Sample &getNumerator() const { return isSecondLarger() ? ivSecond : ivFirst; }
  const Sample &getDenominator() const { return isSecondLarger() ? ivFirst : ivSecond; }
  double getFStatistic() const { return ivFStatistic; }  // the ratio of their variances
  // Twice the probability that chance gives a larger ratio. With a ratio near 1 it may exceed 1.
  double getProbability() const { return ivProbability; }

  // The F distribution function, with the degrees of freedom of numerator and denominator, each at least 1.
  static double fpcum(double x, long m, long n);

private:
  bool isSecondLarger() const { return ivFirst.variance < ivSecond.variance; }
  Sample *findSample(long field) {
    if (field == 1) return &ivFirst;
    return field == 2 ? &ivSecond : nullptr;
  }

  Sample ivFirst, ivSecond;
  double ivFStatistic = 0, ivProbability = 0;
  bool ivValid = false;
};

QRV_EXPORT std::ostream &operator<<(std::ostream &out, const QRVDFTestResult &test);  // for people
