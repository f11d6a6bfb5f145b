// How alike two numbers are: 1 when they are equal, 0.5 when they are one distance unit apart, 1/16 at two
// units. The curve is a bell, 2^-(distance/unit)^2.
#pragma once

#include <array>
#include <cmath>

#include "export.h"

QRV_EXPORT double calcSimilarity(double distance, double unit);

// Integrals of the similarity. With them a number is compared with a whole bucket of a histogram at once,
// without any exponential: the integral over the bucket is the difference of two look-ups, one for each
// limit.
class QRVSIntegralTable {
public:
  explicit QRVSIntegralTable(double unit);

  // The integral of the similarity to 0 over all numbers below this one. A look-up has two halves, placeOf
  // and at, so that a loop can find several places at once.
  double upTo(double number) const { return at(placeOf(number)); }
  int placeOf(double number) const {
    const double steps = number * ivStepsPerUnit, end = std::copysign(cvNbSteps + 1, steps);
    return static_cast<int>((std::abs(steps) <= cvNbSteps ? steps : end) + (cvNbSteps + 1.5));
  }
  double at(int place) const { return ivIntegrals[place]; }
  // Of a limit so far above 0 that nothing beyond it is similar.
  bool isFarAbove(int place) const { return place == std::ssize(ivIntegrals) - 1; }
  double whole() const { return ivIntegrals.back(); }
  // False for a bucket so narrow that the places of its limits say little about its width. All numbers in it are alike.
  bool canMeasure(double width) const { return width * ivStepsPerUnit >= cvFewSteps; }

private:
  static constexpr int cvFewSteps = 10;
  static constexpr int cvNbSteps = 700;  // to either side; beyond them, nothing is similar

  std::array<double, 2 * cvNbSteps + 3> ivIntegrals;
  double ivStepsPerUnit;
};
