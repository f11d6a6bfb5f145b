// The scrambled form of passwords.
#include "QRVUNLS.h"

#include <gtest/gtest.h>

namespace {

TEST(Scrambling, KeepsAnyTextAndTheFormInWhichItIsStored) {
  for (const char *text : {"", "a", "geheim", "Paßwort 日本 😀"}) {
    EXPECT_EQ(QRVUNLS::decodeNLS(QRVUNLS::encodeNLS(text)), text);
  }
  EXPECT_EQ(QRVUNLS::encodeNLS("ab"), "8 65468 65462 65516 ");  // descriptions with this form are stored
  // Input that is not a scrambled text gives an empty one instead of an error.
  EXPECT_EQ(QRVUNLS::decodeNLS("1 2 3 "), "");
  EXPECT_EQ(QRVUNLS::decodeNLS("no numbers"), "");
}

// The setting changes within the loop, so the seed must be read anew at each call. Negative or
// unreadable settings fall back to 101, which scrambles as without a setting.
TEST(Scrambling, TakesItsSeedFromTheProcess) {
  const QRVString usual = QRVUNLS::encodeNLS("ab");
  for (const auto &[setting, seed] : {std::pair{"7", 7}, {"101", 101}, {"-3", 101}, {"x", 101}}) {
    setenv("QUARROX_SCRAMBLER_SEED", setting, 1);
    EXPECT_EQ(QRVUNLS::encryptInPlace({}), seed);
    EXPECT_EQ(QRVUNLS::encodeNLS("ab") == usual, seed == 101) << setting;
    EXPECT_EQ(QRVUNLS::decodeNLS(QRVUNLS::encodeNLS("ab")), "ab");
  }
  // Later tests in this process need the usual seed again.
  unsetenv("QUARROX_SCRAMBLER_SEED");
}

}  // namespace
