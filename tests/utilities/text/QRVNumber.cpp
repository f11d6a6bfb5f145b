// What counts as a number in a text, and how numbers are written.
#include "QRVNumber.h"

#include <gtest/gtest.h>

#include <cmath>

#include "QRVString.h"
#include "hostLocale.h"

namespace {

// The value and the ok flag are checked apart, because a failed conversion still yields a value:
// "12abc" gives the 12 read so far with ok 0, and 2147483648 gives the nearest limit, 2147483647,
// with ok 0. Empty or blank text counts as a valid 0.
TEST(Number, IsAWholeNumberOfThirtyTwoBitsWithNothingBehindIt) {
  const struct {
    const char *text;
    int32_t value;
    int ok;
  } cases[] = {{"12", 12, 1},
               {" +12 ", 12, 1},
               {"12.0", 12, 1},
               {"-7\t", -7, 1},
               {"", 0, 1},
               {"  ", 0, 1},
               {"12.5", 12, 0},
               {"1e3", 1, 0},
               {"12abc", 12, 0},
               {"0x10", 0, 0},
               {"+-5", 0, 0},
               {"2147483647", 2147483647, 1},
               {"2147483648", 2147483647, 0},
               {" -2147483649", -2147483647 - 1, 0},
               {"99999999999999999999999", 2147483647, 0}};
  for (const auto &[text, value, valid] : cases) {
    // Starting from -1, which no case expects, shows a conversion that leaves ok unset.
    int ok = -1;
    EXPECT_EQ(qrvStringToInteger(text, ok), value) << text;
    EXPECT_EQ(ok, valid) << text;
  }
}

// Two conversions share the table: okWithComma is the flag of qrvStringToRealAll, which takes
// "1,5" too, while qrvStringToRealC stops at the comma and returns 1 with ok 0. Numbers beyond the
// range give an infinity or 0, both with ok 0; -1.79769313486232e+308 is the lowest double rounded
// to 15 digits, which puts it just outside. The wide blank U+2003 may follow a number but not
// precede it.
TEST(Number, IsARealNumberWithAPoint) {
  const struct {
    const char *text;
    double value;
    int ok, okWithComma;
  } cases[] = {{"1.5 ", 1.5, 1, 1},
               {"1,5", 1, 0, 1},
               {"-.25e1", -2.5, 1, 1},
               {"1.000,5", 1, 0, 0},
               {"1e999", HUGE_VAL, 0, 0},
               {"-1.79769313486232e+308", -HUGE_VAL, 0, 0},
               {"1e-999", 0, 0, 0},
               {"0x10", 16, 1, 1},
               {"0xg", 0, 0, 0},
               {"abc", 0, 0, 0},
               {"\u2003"
                "1",
                0, 0, 0},
               {"1\u2003", 1, 1, 1}};
  for (const auto &[text, value, valid, validWithComma] : cases) {
    int ok = -1;
    EXPECT_EQ(qrvStringToRealC(text, ok), value) << text;
    EXPECT_EQ(ok, valid) << text;
    qrvStringToRealAll(text, ok);
    EXPECT_EQ(ok, validWithComma) << text;
  }
  int ok;
  EXPECT_EQ(qrvStringToRealAll("1,5", ok), 1.5);
}

TEST(Number, FollowsTheNumericLocaleOnlyWhereItIsAskedTo) {
  // The expected values need a decimal comma in the numeric locale for as long as host lives. The
  // functions ending in C must keep to the point even then.
  const HostNumbers host;
  int ok = 0;
  EXPECT_EQ(qrvStringToReal(" 1,5 ", ok), 1.5);
  EXPECT_EQ(ok, 1);
  EXPECT_EQ(qrvStringToReal("1.5", ok), 1);
  EXPECT_EQ(ok, 0);
  EXPECT_EQ(qrvRealToString(3.14159, 15, 4), "3,14");
  EXPECT_EQ(qrvStringToRealC("0x1.8", ok), 1.5);
  EXPECT_EQ(qrvRealToStringC(1.5), "1.5");
}

// Precision limits the digits and width the characters. 123456.789 in 8 characters is "123456.8",
// since another digit would need 9; 1e300 needs 6 characters, so width 5 gives an empty text and
// ok 0. Precision 0 still writes one digit.
TEST(Number, IsWrittenWithTheMostDigitsThatFit) {
  const struct {
    double value;
    unsigned int precision, width;
    const char *text;
  } cases[] = {{0.1, 15, 100, "0.1"},
               {1 / 3.0, 15, 100, "0.333333333333333"},
               {1e20, 15, 100, "1e+20"},
               {3.14159, 15, 4, "3.14"},
               {123456.789, 15, 8, "123456.8"},
               {1e300, 15, 5, ""},
               {0.1, 4000000000u, 100, "0.1000000000000000055511151231257827021181583404541015625"},
               {2.5, 0, 10, "2"}};
  for (const auto &[value, precision, width, text] : cases) {
    int ok = -1;
    EXPECT_EQ(QRVString::fromRealC(value, ok, precision, width), text);
    EXPECT_EQ(ok, *text != '\0') << text;
  }
  EXPECT_EQ(QRVString::fromRealCDecimal(-2.0 / 3, 4), "-0.6667");
  // 1e308 has 309 digits before the point, then come the point and 200 places; no fixed buffer may
  // cut them.
  EXPECT_EQ(QRVString::fromRealCDecimal(1e308, 200).length(), 309u + 1 + 200);
}

TEST(Number, FollowsTheLocaleWhenAskedTo) {
  const QRVLocale german(icu::Locale::getGermany());
  int ok = 0;
  EXPECT_EQ(QRVString::fromRealNLS(1.5, ok, german), "1,5");
  EXPECT_EQ(QRVString::fromRealNLSDecimal(1.5, german, 2), "1,50");
  EXPECT_EQ(QRVString("1,5").asRealNLS(ok, german), 1.5);
  EXPECT_EQ(QRVString("1.5").asDoubleC(ok), 1.5);
  EXPECT_EQ(ok, 1);
}

// The comma operator runs the conversion first and then looks at ok alone, so the value returned
// for a refused text is left open. asNumber is stricter than qrvStringToInteger, which accepts "12
// " and "".
TEST(Number, IsInvalidOutsideTheRangeOfItsType) {
  int ok;
  for (const char *text : {"32768", "-32769", "40000"})
    EXPECT_TRUE((QRVString(text).asSmallInt(ok), ok == 0)) << text;
  for (const char *text : {"-1", "4294967296", "12 ", ""})
    EXPECT_TRUE((QRVString(text).asNumber(ok), ok == 0)) << text;
  EXPECT_EQ(QRVString::fromSmallInt(-32768).asSmallInt(ok), -32768);
  EXPECT_EQ(ok, 1);
  EXPECT_EQ(QRVString("4294967295").asNumber(ok), 4294967295u);
  EXPECT_EQ(ok, 1);
}

TEST(Number, IsLookedForBehindBlanksOnly) {
  EXPECT_TRUE(qrvIsNullOrOnlyBlanks("\t \u2003"));
  EXPECT_FALSE(qrvIsNullOrOnlyBlanks("-5"));
  EXPECT_FALSE(qrvIsNullOrOnlyBlanks("\u00A0"));
  EXPECT_EQ(qrvRemoveTrailingBlanks("ab  "), "ab");
  EXPECT_EQ(qrvRemoveTrailingBlanks("  "), "");
}

}  // namespace
