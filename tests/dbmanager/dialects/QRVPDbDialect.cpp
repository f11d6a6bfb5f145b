/*
 * Checks how a dialect is picked from the product and release that a server reports, and what the
 * dialect then knows about names and codes of types. A dialect refers to a base and takes over
 * from it what it does not change, so one table of types can serve several versions. Unknown input
 * gives a fallback value instead of an error.
 */
#include "QRVPDbDialect.h"

#include <gtest/gtest.h>

namespace {

TEST(PDbDialect, FitsTheServer) {
  // The product must match exactly: with a trailing blank, the ZKW server is treated like any
  // other product. Release 05.02 has a dialect of its own, while 05.03 falls back to that of
  // 05.00. Empty texts lead to the newest dialect.
  const struct {
    const char *product, *release, *className;
  } cases[] = {
      {"HRX/8800 ZKW", "01.02.0000", " QRVPDbZKWVersion12"},
      {"HRX/8800 ZKW", "02.01.0000", " QRVPDbZKWVersion11"},
      {"HRX", "05.02.0000", "QRVPDbZYV"},
      {"HRX/TEST", "01.00.0000", "QRVPDbSMDVersion1"},
      {"HRX/TEST", "02.01.0000", "QRVPDbSMDVersion2"},
      {"HRX/TEST", "05.02.0000", "QRVPDbXNRVersion52"},
      {"HRX/TEST", "05.00.0000", "QRVPDbXNRVersion5"},
      {"HRX/TEST", "05.03.0000", "QRVPDbXNRVersion5"},
      {"HRX/TEST", "07.01.0000", "QRVPDbXNRVersion6"},
      {"HRX/8800 ZKW ", "02.01.0000", "QRVPDbSMDVersion2"},
      {"", "", "QRVPDbXNRVersion6"},
  };
  for (const auto &[product, release, className] : cases)
    EXPECT_STREQ(QRVPDbDialect::of(product, release).className, className) << product << " " << release;
}

TEST(PDbDialect, TakesOverWhatItDoesNotChange) {
  const QRVPDbDialect &version6 = QRVPDbDialect::of("HRX/TEST", "06.01.0000");
  EXPECT_STREQ(version6.sqlSysSchema, "SYSCAT");
  EXPECT_EQ(version6.getMaxColumnNameLen(), 30);
  EXPECT_EQ(version6.getEscapeChar(), '\0');
  EXPECT_TRUE(version6.supportsJointrex && version6.supportsFullselectOnInsert &&
              version6.supportsTablespaces);
  // The base lacks this feature, so version6 must have set it itself.
  EXPECT_FALSE(version6.base->supportsJointrex);
}

TEST(PDbDialect, NamesTheTypes) {
  const QRVPDbDialect &version1 = QRVPDbDialect::of("HRX/TEST", "01.00.0000");
  EXPECT_EQ(version1.sqlDataType("FLOAT"), QRVP_DOUBLE);  // the first of two
  EXPECT_STREQ(version1.dataType(QRVP_DOUBLE), "FLOAT");
  EXPECT_EQ(version1.sqlDataType("VARG"), QRVP_VARG);
  // Names are compared exactly, so callers must remove blanks and convert to capitals first.
  for (const char *unknown : {"", "BLOB", "REAL", "integer", "INTEGER "})
    EXPECT_EQ(version1.sqlDataType(unknown), QRVP_NONE) << unknown;

  const QRVPDbDialect &version6 = QRVPDbDialect::of("HRX/TEST", "06.01.0000");
  EXPECT_EQ(version6.sqlDataType("FLOAT"), QRVP_FLOAT);
  EXPECT_STREQ(version6.dataType(QRVP_DOUBLE), "DOUBLE");
  EXPECT_EQ(version6.sqlDataType("BIGINT"), QRVP_BIGINT);
  EXPECT_EQ(version6.base->sqlDataType("REAL"), QRVP_REAL);
  // Where the dialect has distinct types, an unknown name is taken for one of them; an empty name
  // still gives none.
  EXPECT_EQ(version6.sqlDataType("MONEY"), QRVP_DISTINCT);
  EXPECT_EQ(version6.sqlDataType(""), QRVP_NONE);
}

TEST(PDbDialect, KnowsTheCodesOfTheTypes) {
  const QRVPDbDialect &version2 = QRVPDbDialect::of("HRX/TEST", "02.01.0000");
  const QRVPDbDialect &version5 = QRVPDbDialect::of("HRX/TEST", "05.00.0000");
  const QRVPDbDialect &mainframe = QRVPDbDialect::of("HRX", "");
  // The length helps to tell floating types apart: 480 with length 8 is QRVP_FLOAT on version5,
  // and with length 4 it is QRVP_REAL on the mainframe. version2 has no REAL and gives QRVP_FLOAT
  // for 4 as well. A code that the dialect lacks gives QRVP_NONE.
  const struct {
    const QRVPDbDialect &dialect;
    int32_t code, length;
    QRVP_SQL_DATA_TYPE type;
  } cases[] = {
      {version2, 453, 1, QRVP_CHARACTER}, {version2, 480, 4, QRVP_FLOAT}, {version2, 404, 1, QRVP_BLOB},
      {version5, 481, 4, QRVP_REAL},      {version5, 480, 8, QRVP_FLOAT}, {version5, 492, 8, QRVP_NONE},
      {mainframe, 480, 4, QRVP_REAL},     {mainframe, 404, 1, QRVP_NONE}, {mainframe, 502, 2, QRVP_NONE},
  };
  for (const auto &[dialect, code, length, type] : cases)
    EXPECT_EQ(dialect.sqlDataType(code, length), type) << dialect.className << " " << code;
  // The count lies one past the last type and must give an empty name instead of reading beyond
  // the table.
  EXPECT_STREQ(mainframe.dataType(QRVP_TYPE_COUNT), "");
}

}  // namespace
