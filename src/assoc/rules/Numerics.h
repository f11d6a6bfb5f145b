// The small statistics under the measures. They are quick approximations: the normal tail, for one, has four
// digits and ends at 3.
#pragma once

#include <cstdint>
#include <utility>

#include "export.h"

namespace assoc {

struct QRV_EXPORT Search {
  // Narrows the interval down to the width tol around an x with f(x) = y. When y is not between the values at
  // its ends, it stays as it is, and the standard error stream tells so.
  static void binary(double (*f)(double), double y, double &lo, double &hi, double tol);
};

// The standard normal distribution, and a table of two by two.
struct QRV_EXPORT Stat {
  static double NormalPDF(double x);
  static double NormalTail(double x);   // the probability of more than x
  static double NormalTail2(double x);  // its estimate for a large x
  static double findZ(double tail);     // the x from 0 to 100 that has this tail

  // Of n cases, nx have one property, ny another, and nxy both.
  static double ChiSquare(int32_t n, int32_t nxy, int32_t nx, int32_t ny);
  static bool correlated(double chiSquare) { return chiSquare > 6.63; }  // at the level of 99 percent
};

// The number of ways to choose k of n; all but the first give its natural logarithm.
struct QRV_EXPORT Choose {
  static double normal(int32_t n, int32_t k);
  static double Log(int32_t n, int32_t k);
  static double stirling(int32_t n, int32_t k);
  static double NormalApprox(int32_t n, int32_t k);
};

// Of n trials.
struct QRV_EXPORT Binomial {
  // The score interval of a proportion, at the level 1 - alpha or for its quantile z.
  using Interval = std::pair<double, double>;
  static Interval CLT_ci(double alpha, double proportion, int32_t n);
  static Interval scoreInterval(double z, double proportion, int32_t n);

  // The logarithm, at least -125, of the probability that the successes are more than the part x above their
  // expected number, or below it.
  static double RightTail(int32_t n, double p, double x);
  static double LeftTail(int32_t n, double p, double x);
};

}  // namespace assoc
