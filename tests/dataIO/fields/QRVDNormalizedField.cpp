/*
 * Maps numbers along straight lines between given points, and categories to 1 or 0. Both mappings
 * return -2 until they have what they need: two points or a category.
 */
#include "QRVDNormalizedField.h"

#include <gtest/gtest.h>

TEST(NormalizedField, MapsNumbersAlongItsLinesAndBack) {
  QRVDNormalizedField field;
  double result = 0;
  field.setNumMap(20, 3);
  EXPECT_EQ(field.normNum(1, result), -2);
  EXPECT_EQ(field.normNumInvert(result, 1), -2);
  field.setNumMap(0, 0);
  field.setNumMap(10, 1);

  const struct {
    double value, normalized;
    short rc;
  } cases[] = {{5, 0.5, 0}, {10, 1, 0}, {15, 2, 0}, {20, 3, 0}, {-3, 0, 1}, {21, 3, 1}};
  for (const auto &[value, normalized, rc] : cases) {
    EXPECT_EQ(field.normNum(value, result), rc) << value;
    EXPECT_EQ(result, normalized) << value;
  }
  // Outside the points normNum stops at the end values and returns 1, but the inverse extends the
  // last line: 4 gives 20 + 1 / 0.2 = 25.
  for (const auto &[normalized, value] : {std::pair{0.25, 2.5}, {2, 15}, {-0.5, -5}, {4, 25}}) {
    EXPECT_EQ(field.normNumInvert(result, normalized), 0);
    EXPECT_EQ(result, value);
  }
}

TEST(NormalizedField, IndicatesItsCategory) {
  QRVDNormalizedField field;
  double result = -1;
  EXPECT_EQ(field.normCat("red", result), -2);
  field.category = "red";
  for (const auto &[value, expected] : {std::pair{"red", 1}, {"Red", 0}}) {
    EXPECT_EQ(field.normCat(value, result), 0);
    EXPECT_EQ(result, expected);
  }
}
