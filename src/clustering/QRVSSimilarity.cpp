#include "QRVSSimilarity.h"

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
  const double units = distance / unit;
  const double exponent = -units * units * std::numbers::ln2;
  return exponent < -307 ? 0 : std::exp(exponent);
}

QRVSIntegralTable::QRVSIntegralTable(double unit)
    : ivWhole(unit * std::sqrt(std::numbers::pi / std::numbers::ln2)),
      ivScale(std::sqrt(2 * std::numbers::ln2) / unit) {
  for (size_t i = 0; i < ivIntegrals.size(); ++i) ivIntegrals[i] = ivWhole * integrateExacter(i * cvStep);
}
