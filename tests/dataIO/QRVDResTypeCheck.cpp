/*
 * Checks that the family of a result is told from how its text begins, with 0 for an unknown or
 * incomplete beginning. Each text is given both as a string and as a stream, and the two must
 * agree.
 */
#include "QRVDResTypeCheck.h"

#include <gtest/gtest.h>

#include <sstream>

TEST(ResTypeCheck, TellsTheFamilyFromTheBeginning) {
  const std::pair<std::string, int> cases[] = {
      {" \n QRV-RESULT-TYPE 10\nQRV-CLUSTERING-RESULTS", 2},
      {"QRV-RESULT-TYPE\n24 x", 8},
      {"QRV-RESULT-TYPE 1", 9},
      {"QRV-RESULT-TYPE 27", 1},
      {"QRV-RESULT-TYPE 30", 0},
      {"QRV-RESULT-TYPE", 0},
      {"STAT Statistic result,string,STAT Linear regression result,", 8},
      {"STAT Statistic result,string,", 0},
      {"\n<?xml" + std::string(5000, ' '), 10},
      {"", 0},
  };
  for (const auto &[text, family] : cases) {
    EXPECT_EQ(QRVDResTypeCheck(text).getFamily(), family) << text;
    std::istringstream stream(text);
    EXPECT_EQ(QRVDResTypeCheck(stream).getFamily(), family) << text;
  }
}
