/*
 * Approximates normal and binomial tails, numbers of combinations and a chi-square value, without
 * any state between calls. For an interval, CLT_ci has findZ invert NormalTail by the bisection in
 * Search::binary, and passes the quantile to scoreInterval. RightTail adds up probabilities as
 * logarithms, with Choose::stirling for the coefficients, and LeftTail is the same sum with
 * success and failure exchanged.
 */
#include "Numerics.h"

#include <algorithm>
#include <cfloat>
#include <cmath>
#include <iostream>

namespace assoc {

void Search::binary(double (*f)(double), double y, double &lo, double &hi, double tol) {
  if (lo > hi) std::swap(lo, hi);
  const double atLo = f(lo);
  double atHi = f(hi);
  // Positive when both ends lie on the same side of y. An end that hits y exactly gives 0 and is
  // accepted.
  if ((atHi - y) * (atLo - y) > 0) {
    std::cerr << "Bad starting interval!  Exiting.\n" << atLo << "," << atHi << "\n";
    return;
  }
  // The tolerance has to be wider than the gap between neighbouring doubles there, or the halving
  // comes to a standstill.
  while (hi - lo > tol) {
    const double middle = (lo + hi) * 0.5, atMiddle = f(middle);
    // The middle replaces the end on its own side of y, so f may rise or fall.
    if ((atMiddle - y) * (atHi - y) > 0) {
      hi = middle;
      atHi = atMiddle;
    } else {
      lo = middle;
    }
  }
}

// ---- Stat -------------------------------------------------------------------------------------------------

double Stat::NormalPDF(double x) {
  return std::exp(-x * x * 0.5) * 0.3989422804;
}

// The tail at the next point of a table, and two trapezoids up to there.
double Stat::NormalTail(double x) {
  struct Point {
    double x, tail;
  };
  static constexpr Point table[] = {{0.1, 0.4602}, {0.2, 0.4207}, {0.3, 0.3821}, {0.5, 0.3085},
                                    {0.8, 0.2119}, {1.0, 0.1587}, {2.0, 0.0228}, {3.0, 0.0013}};
  const Point *const found = std::ranges::lower_bound(table, x, {}, &Point::x);
  // Beyond 3 the result drops to about 0, so findZ gives about 3 for a tail between 0 and 0.0013.
  const Point next = found != std::end(table) ? *found : Point{x - 0.002, 0};
  // For x = 1.5 the next point is 2: 0.0228 + 0.5 * (0.1295 + 2 * 0.0863 + 0.0540) * 0.25 is about
  // 0.067.
  return next.tail +
         (next.x - x) * (NormalPDF(x) + 2 * NormalPDF((x + next.x) * 0.5) + NormalPDF(next.x)) * 0.25;
}

double Stat::NormalTail2(double x) {
  return NormalPDF(x) / x;
}

double Stat::findZ(double tail) {
  // The tail at 0 is about 0.5, so a larger one is not found: the interval stays as it is and the
  // result is 0.
  double lo = 0, hi = 100;
  Search::binary(NormalTail, tail, lo, hi, 1e-06);
  return lo;
}

double Stat::ChiSquare(int32_t n, int32_t nxy, int32_t nx, int32_t ny) {
  const auto cell = [n](double observed, double row, double column) {
    const double expected = row * column / n;
    // An empty row or column expects 0 and observes 0; the comparison keeps that from becoming 0 /
    // 0. With n = 100, nx = 50, ny = 40 and nxy = 30, the first cell expects 20 and adds 100 / 20
    // = 5.
    return observed == expected ? 0 : (observed - expected) * (observed - expected) / expected;
  };
  return cell(nxy, nx, ny) + cell(nx - nxy, nx, n - ny) + cell(ny - nxy, n - nx, ny) +
         cell(n - nx - ny + nxy, n - nx, n - ny);
}

// ---- Choose -----------------------------------------------------------------------------------------------

namespace {

const double LogOfRootOfTwoPi = 0.5 * std::log(6.28318512);

}  // namespace

double Choose::normal(int32_t n, int32_t k) {
  double product = 1;
  // For 5 and 2 the product goes 5 / 2 = 2.5, then 2.5 * 4 / 1 = 10.
  for (int32_t i = 0; i < k; ++i) product = product * (n - i) / (k - i);
  return product;
}

double Choose::Log(int32_t n, int32_t k) {
  double sum = std::log(n);
  for (int32_t i = 1; i < k; ++i) sum += std::log(n - i) - std::log(i + 1);
  return sum;
}

double Choose::stirling(int32_t n, int32_t k) {
  if (k == 0 || k == n) return 0;
  const auto term = [](double m) { return (m + 0.5) * std::log(m); };
  // Stirling's formula for three factorials. Their linear parts cancel, because k and n - k add up
  // to n, and one of the constants is left.
  const double result = term(n) - term(k) - term(n - k) - LogOfRootOfTwoPi;
  return std::abs(result) <= FLT_MIN ? 0 : result;
}

double Choose::NormalApprox(int32_t n, int32_t k) {
  return n * std::log(2.0) - LogOfRootOfTwoPi - 0.5 * (4.0 * k * k) / (2.0 * n - 4.0 * k);
}

// ---- Binomial ---------------------------------------------------------------------------------------------

Binomial::Interval Binomial::CLT_ci(double alpha, double proportion, int32_t n) {
  return scoreInterval(Stat::findZ(alpha * 0.5), proportion, n);
}

// The roots of u t^2 + v t + w.
Binomial::Interval Binomial::scoreInterval(double z, double proportion, int32_t n) {
  // With z = 2, n = 100 and a proportion of 0.5, u is 1.04, v is -1.04 and w is 0.25, which gives
  // about 0.402 to 0.598.
  const double u = 1 + z * z / n, v = -(2 * proportion + z * z / n), w = proportion * proportion;
  const double root = std::sqrt(v * v - 4 * u * w);
  return {(-v - root) / (2 * u), (-v + root) / (2 * u)};
}

// The probabilities from the first count on are added in blocks of 1, 2, 4 ..., each as a geometric series.
double Binomial::RightTail(int32_t n, double p, double x) {
  constexpr double Lowest = -125, Negligible = -307;
  // The first count above the limit: n = 100, p = 0.1 and x = 0.5 give 15 + 1 = 16.
  const double first = std::floor(n * p * (1 + x)) + 1;
  // Written as a negation so that a NaN ends here too.
  if (!(first <= n)) return Lowest;
  if (first == n) return std::max(n * std::log(p), Lowest);

  double sum = Negligible;
  int64_t k = static_cast<int64_t>(std::max(first, 0.0)), step = 1;
  while (k < n) {
    double block = Choose::stirling(n, k) + k * std::log(p) + (n - k) * std::log(1 - p);
    // How much smaller the next probability is than the one at k; the block takes this ratio for
    // all its terms.
    const double ratio = (n - k) / (k + 1.0) * p / (1 - p);
    // The last block is closed with the sum of the endless series.
    if (k + step >= n) {
      block += std::log(1 / (1 - ratio));
    } else if (ratio > 0 && step * std::log10(ratio) > -306) {
      block += std::log((1 - std::pow(ratio, step)) / (1 - ratio));
    }
    if (block > Negligible) sum = sum > Negligible ? std::log(std::exp(sum) + std::exp(block)) : block;
    k += step;
    step *= 2;
  }
  return std::max(sum, Lowest);
}

double Binomial::LeftTail(int32_t n, double p, double x) {
  // Fewer successes are more failures: for n = 100, p = 0.2 and x = 0.5, below 10 successes means
  // above 90 failures, which is 0.5 * 20 / 80 = 0.125 above the expected 80.
  return RightTail(n, 1 - p, x * n * p / (n - n * p));
}

}  // namespace assoc
