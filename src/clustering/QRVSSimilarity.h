// How alike two numbers are: 1 when they are equal, 0.5 when they are one distance unit apart, 1/16 at two
// units. The curve is a bell, 2^-(distance/unit)^2.
#pragma once

#include <algorithm>
#include <array>
#include <cmath>

double calcSimilarity(double distance, double unit);

// Integrals of the similarity. With them a number is compared with a whole bucket of a histogram at once,
// without any exponential: the integral over the bucket is the difference of two look-ups, one for each
// limit.
class QRVSIntegralTable {
public:
  explicit QRVSIntegralTable(double unit);

  // The similarity to 0 of all numbers below this one, added up. Without a branch: nobody can foresee which
  // numbers are out of reach.
  double upTo(double number) const {
    const double near = std::min(ivReach, std::max(-ivReach, number));
    const int place = static_cast<int>(near * ivStepsPerUnit + (cvNbSteps + 1.5));
    return ivIntegrals[place + (number > near) - (number < near)];
  }
  double whole() const { return ivIntegrals.back(); }

private:
  static constexpr int cvNbSteps = 700;  // to either side

  std::array<double, 2 * cvNbSteps + 3> ivIntegrals;  // the first and the last for what is out of reach
  double ivStepsPerUnit;
  double ivReach;  // of all steps; beyond it, nothing is similar
};
