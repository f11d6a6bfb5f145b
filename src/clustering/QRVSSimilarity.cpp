#include "QRVSSimilarity.h"

#include <algorithm>
#include <limits>
#include <numbers>

namespace {

// The distribution function of the normal distribution for z >= 0: Abramowitz and Stegun, formula 26.2.19.
double integrateExacter(double z) {
  const double p =
      z *
      (0.049867347 +
       z * (0.0211410061 + z * (0.0032776263 + z * (0.0000380036 + z * (0.0000488906 + z * 0.000005383)))));
  return 1 - 0.5 / std::pow(1 + p, 16);
}

}  // namespace

double calcSimilarity(double distance, double unit) {
  constexpr double lowestExponent = -307;  // below it, numbers are not alike at all
  const double units = distance / unit;
  const double exponent = -units * units * std::numbers::ln2;
  return exponent < lowestExponent ? 0 : std::exp(exponent);
}

QRVSIntegralTable::QRVSIntegralTable(double unit) {
  constexpr double step = 0.005;  // in standard deviations of the bell
  const double whole = unit * std::sqrt(std::numbers::pi / std::numbers::ln2);
  ivStepsPerUnit =
      std::min(std::sqrt(2 * std::numbers::ln2) / unit / step, std::numeric_limits<double>::max());
  ivIntegrals.front() = 0;
  ivIntegrals.back() = whole;
  for (int i = 0; i <= cvNbSteps; ++i) {
    const double integral = whole * integrateExacter(i * step);
    ivIntegrals[cvNbSteps + 1 + i] = integral;
    ivIntegrals[cvNbSteps + 1 - i] = whole - integral;
  }
}
