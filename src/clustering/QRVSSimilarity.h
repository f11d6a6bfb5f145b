// How alike two numbers are: 1 when they are equal, 0.5 when they are one distance unit apart, 1/16 at two units. The
// curve is a bell, 2^-(distance/unit)^2.
#pragma once

#include <array>
#include <cmath>

double calcSimilarity(double distance, double unit);

// Integrals of the similarity. With them a number is compared with a whole bucket of a histogram at once, without any
// exponential: the integral over the bucket is the difference of two look-ups, one for each limit.
class QRVSIntegralTable {
public:
  explicit QRVSIntegralTable(double unit);

  // The similarity to 0 of all numbers below this one, added up.
  double upTo(double number) const {
    const double z = number * ivScale, distance = std::abs(z);
    if (!(distance <= cvEnd)) return z < 0 ? 0 : ivWhole;
    const double integral = ivIntegrals[static_cast<int>(distance / cvStep + 0.5)];
    return z > 0 ? integral : ivWhole - integral;
  }

private:
  static constexpr double cvStep = 0.005, cvEnd = 3.5;  // in standard deviations of the bell

  std::array<double, 701>
      ivIntegrals;  // up to each step from 0 to the end; the lower half is its mirror image
  double ivWhole, ivScale;
};
