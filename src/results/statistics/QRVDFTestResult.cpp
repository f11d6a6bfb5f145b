#include "QRVDFTestResult.h"

#include <cmath>
#include <ostream>

#include "QRVDChiSquareResult.h"
#include "QRVMessages.h"

void QRVDFTestResult::setNumFieldName(long field, const QRVString &name) {
  if (Sample *sample = findSample(field)) sample->fieldName = name;
}

void QRVDFTestResult::setNumFieldStatistics(long field, long count, double variance) {
  if (Sample *sample = findSample(field)) *sample = {sample->fieldName, count, variance};
}

short QRVDFTestResult::computeFTest() {
  ivValid = false;
  for (const Sample *sample : {&ivFirst, &ivSecond})
    if (sample->count < 2) return qrvRefuseTest(msg::tooFewValuesToTest, {sample->fieldName});
  for (const Sample *sample : {&ivFirst, &ivSecond})
    if (sample->variance <= 0 || !std::isfinite(sample->variance))
      return qrvRefuseTest(msg::noVarianceToTest, {sample->fieldName});

  ivFStatistic = getNumerator().variance / getDenominator().variance;
  ivProbability = 2 * (1 - fpcum(ivFStatistic, getNumerator().count - 1, getDenominator().count - 1));
  ivValid = true;
  return 0;
}

std::ostream &operator<<(std::ostream &out, const QRVDFTestResult &test) {
  if (!test.isValid()) return out << "The F-Test result is not valid.\n";
  const auto write = [&out](const char *label, const QRVDFTestResult::Sample &sample) {
    out << label << sample.fieldName << '\n';
    out << "      Variance:           " << sample.variance << '\n';
    out << "      Degree of freedom:  " << sample.count - 1 << '\n';
  };
  write("Numerator field:          ", test.getNumerator());
  write("Denominator field:        ", test.getDenominator());
  out << "FStatistic:               " << test.getFStatistic() << '\n';
  return out << "Probability > F:          " << test.getProbability() << '\n';
}

// ---- The distribution -------------------------------------------------------------------------------------

namespace {

constexpr double QRVS_MIN_SQRT_DBL = 0x1p-511;  // the root of the smallest normal number

double logGamma(double x) {
  long error;
  return QRVDChiSquareResult::loggamma(x, error);
}

// The beta distribution function as a continued fraction, 1 / (1 + t1 / (1 + t2 / ...)). The method of Lentz
// adds term after term until the fraction no longer changes. Below the mean that takes fewer steps than the
// root of a and b.
double betaBelowMean(double x, double a, double b) {
  constexpr int mostSteps = 100'000;
  const auto notZero = [](double value) {
    return std::abs(value) < QRVS_MIN_SQRT_DBL ? QRVS_MIN_SQRT_DBL : value;
  };
  double fraction = 1, numerators = 1, denominators = 0;  // these two as the ratios of two steps
  for (int step = 1; step <= mostSteps; ++step) {
    const double k = step / 2;  // whole: two steps have the same k
    const double term = x * (step % 2 ? -(a + k) * (a + b + k) : k * (b - k)) / ((a + step - 1) * (a + step));
    numerators = notZero(1 + term / numerators);
    denominators = 1 / notZero(1 + term * denominators);
    fraction *= numerators * denominators;
    if (std::abs(numerators * denominators - 1) < 1e-15) break;
  }
  const double logBeta = logGamma(a) + logGamma(b) - logGamma(a + b);
  return std::exp(a * std::log(x) + b * std::log1p(-x) - logBeta) / (a * fraction);
}

}  // namespace

double QRVDFTestResult::fpcum(double x, long m, long n) {
  if (x < 1e-7) return 0;
  if (x > 10 && ((m > 24 && n > 24) || x * n > 640'000)) return 1;  // far out in the tail
  const double a = m / 2.0, b = n / 2.0, share = a * x / (a * x + b);
  if (share < (a + 1) / (a + b + 2)) return betaBelowMean(share, a, b);
  return 1 - betaBelowMean(b / (a * x + b), b, a);
}
