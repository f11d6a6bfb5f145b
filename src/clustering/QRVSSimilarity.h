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

  // The similarity to 0 of all numbers below this one, added up.
  double upTo(double number) const {
    const double steps = number * ivStepsPerUnit, end = steps < 0 ? -cvNbSteps - 1 : cvNbSteps + 1;
    const double position = std::abs(steps) <= cvNbSteps ? steps : end;
    return ivIntegrals[static_cast<int>(position + cvNbSteps + 1.5)];
  }

private:
  static constexpr int cvNbSteps = 700;  // to either side; beyond them, nothing is similar

  std::array<double, 2 * cvNbSteps + 3> ivIntegrals;
  double ivStepsPerUnit;
};
