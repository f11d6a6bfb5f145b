/*
 * Checks how numbers are read from text: a tab or blanks may precede the number, but only blanks
 * may follow it.
 */
#include "QRVTextValue.h"

#include <gtest/gtest.h>

TEST(TextValue, NumbersHaveOnlyBlanksBehindThem) {
  EXPECT_EQ(stringToInteger("\t+42  "), 42);
  EXPECT_EQ(stringToReal(" -2.5e1 "), -25);
  EXPECT_EQ(stringToInteger("4.5"), std::nullopt);
  for (const char *text : {"", "  ", "42x", "4 2", "42\t", "+-1"}) {
    EXPECT_EQ(stringToInteger(text), std::nullopt) << text;
    EXPECT_EQ(stringToReal(text), std::nullopt) << text;
  }
}
