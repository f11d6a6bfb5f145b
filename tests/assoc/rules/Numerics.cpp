/*
 * Compares the approximations behind the rule measures with known values, within the tolerance
 * each one allows, and shows how they answer outside their range.
 */
#include "Numerics.h"

#include <gmock/gmock.h>

#include <cmath>

using namespace assoc;

namespace {

TEST(Numerics, TheNormalDistributionHasFourDigits) {
  EXPECT_NEAR(Stat::NormalTail(0), 0.50002, 1e-5);
  EXPECT_DOUBLE_EQ(Stat::NormalTail(3), 0.0013);
  // Past 3 a negative value says that the table has ended.
  EXPECT_LT(Stat::NormalTail(3.0001), 0);
  EXPECT_NEAR(Stat::NormalTail2(2), 0.026995, 1e-6);
  EXPECT_NEAR(Stat::findZ(0.025), 1.9608, 1e-4);
  EXPECT_NEAR(Stat::findZ(0.0005), 3, 1e-6);
  EXPECT_NEAR(Stat::findZ(0), 100, 1e-5);
  // The interval is Wilson's: with z = 1.9608 each side is 1.9608 * 0.05095 / 1.03845 = 0.0962
  // wide.
  const auto [lower, upper] = Binomial::CLT_ci(0.05, 0.5, 100);
  EXPECT_NEAR(lower, 0.40379, 1e-5);
  EXPECT_NEAR(upper, 0.59621, 1e-5);
}

TEST(Numerics, BisectionTakesTheEndsInAnyOrderAndTellsOfWrongOnes) {
  const auto square = [](double x) { return x * x; };
  double lo = 2, hi = 0;
  Search::binary(square, 2, lo, hi, 1e-9);
  EXPECT_NEAR(lo, std::sqrt(2), 1e-9);
  lo = 2;
  hi = 3;
  testing::internal::CaptureStderr();
  Search::binary(square, 2, lo, hi, 1e-9);
  // The ends take the result, but are left alone when the target does not lie between their
  // values, here 4 and 9.
  EXPECT_EQ(testing::internal::GetCapturedStderr(), "Bad starting interval!  Exiting.\n4,9\n");
  EXPECT_EQ(lo, 2);
}

TEST(Numerics, ChiSquareTellsCorrelatedProperties) {
  EXPECT_EQ(Stat::ChiSquare(100, 0, 0, 40), 0);
  // Of 100, 40 have one property, 30 the other and 24 both: 100 * (24 * 54 - 16 * 6)² / (40 * 60 *
  // 30 * 70) = 28.57. An empty property gives 0 above.
  EXPECT_DOUBLE_EQ(Stat::ChiSquare(100, 24, 40, 30), 200 / 7.0);
  EXPECT_TRUE(Stat::correlated(16));
  EXPECT_FALSE(Stat::correlated(6.63));
}

TEST(Numerics, BinomialCoefficientsAndTailsAreNearTheExactOnes) {
  EXPECT_DOUBLE_EQ(Choose::normal(10, 3), 120);
  EXPECT_NEAR(Choose::Log(10, 3), std::log(120), 1e-12);
  EXPECT_NEAR(Choose::stirling(100, 30), Choose::Log(100, 30), 0.005);
  EXPECT_EQ(Choose::stirling(7, 7), 0);
  EXPECT_NEAR(Choose::NormalApprox(10, 2), 6.931472 - 0.918939 - 8 / 12.0, 1e-5);

  // The exact tail from 61 on is 0.0176; the series overrate it a little.
  EXPECT_NEAR(Binomial::RightTail(100, 0.5, 0.205), std::log(0.0176), 0.05);
  EXPECT_NEAR(Binomial::LeftTail(100, 0.3, 0.32), std::log(0.0165), 0.05);  // that of up to 20
  EXPECT_EQ(Binomial::RightTail(100, 0.5, 1), -125);
  EXPECT_DOUBLE_EQ(Binomial::RightTail(10, 0.5, 0.9), 10 * std::log(0.5));
}

}  // namespace
