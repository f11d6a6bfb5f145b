/*
 * Gives declared column types to hrx::columnTypeOf and compares the names, SQL type, length, scale
 * and flags that come back.
 */
#include "columntype.h"

#include <gtest/gtest.h>

#include "hrxcli.h"

namespace {

// A CHAR of length 255 becomes VARCHAR, while CHAR(3) stays. Case, extra blanks and line ends do
// not matter, and the length may stand before or after FOR BIT DATA. CHARINT is an INTEGER in
// spite of how it begins. NUM(9,2) is a DECIMAL, but NUM alone is an open DOUBLE.
TEST(ColumnType, ReadsWhatTablesDeclare) {
  const struct {
    const char *declared, *catalogName, *typeName;
    int sqlType, length, scale;
    // Rows that leave these out expect false. Open are types such as BOOLEAN or a missing one, for
    // which the catalog's answer can change with the stored values.
    bool bitData = false, isOpen = false;
  } cases[] = {
      {"CHAR(3)", "CHAR", "CHARACTER", SQL_CHAR, 3, 0},
      {"CHAR(255)", "VARCHAR", "VARCHAR", SQL_VARCHAR, 255, 0},
      {"character", "CHAR", "CHARACTER", SQL_CHAR, 1, 0},
      {"CHAR FOR BIT DATA(19)", "CHAR", "CHARACTER", SQL_CHAR, 19, 0, true},
      {"VARCHAR ( 30 ) FOR BIT DATA", "VARCHAR", "VARCHAR", SQL_VARCHAR, 30, 0, true},
      {"VARCHAR(30) FOR MIXED DATA", "VARCHAR", "VARCHAR", SQL_VARCHAR, 30, 0},
      {"TEXT", "VARCHAR", "VARCHAR", SQL_VARCHAR, 1000, 0},
      {"nvarchar(30)", "VARCHAR", "VARCHAR", SQL_VARCHAR, 30, 0},
      {"NCHAR(3)", "CHAR", "CHARACTER", SQL_CHAR, 3, 0},
      {"BOOLEAN", "SMALLINT", "SMALLINT", SQL_SMALLINT, 2, 0, false, true},
      {"integer unsigned", "INTEGER", "INTEGER", SQL_INTEGER, 4, 0},
      {"CHARINT", "INTEGER", "INTEGER", SQL_INTEGER, 4, 0},
      {"LONGTEXT", "VARCHAR", "VARCHAR", SQL_VARCHAR, 1000, 0},
      {"LONGBLOB", "BLOB", "BLOB", SQL_BLOB, 2147483647, 0},
      {"", "VARCHAR", "VARCHAR", SQL_VARCHAR, 1000, 0, false, true},
      {"INTERVAL", "DOUBLE", "DOUBLE", SQL_DOUBLE, 8, 0, false, true},
      {"MULTIPOINT Z", "DOUBLE", "DOUBLE", SQL_DOUBLE, 8, 0, false, true},
      {"NUMBER(9,2)", "DOUBLE", "DOUBLE", SQL_DOUBLE, 8, 0, false, true},
      {"Long \n Varchar", "LONGVAR", "LONG VARCHAR", SQL_LONGVARCHAR, 32700, 0},
      {"DECIMAL(9, 2)", "DECIMAL", "DECIMAL", SQL_DECIMAL, 9, 2},
      {"NUMERIC", "DOUBLE", "DOUBLE", SQL_DOUBLE, 8, 0},
      {"NUM(9,2)", "DECIMAL", "DECIMAL", SQL_DECIMAL, 9, 2},
      {"NUM", "DOUBLE", "DOUBLE", SQL_DOUBLE, 8, 0, false, true},
      {"double precision", "DOUBLE", "DOUBLE", SQL_DOUBLE, 8, 0},
      {"INT", "INTEGER", "INTEGER", SQL_INTEGER, 4, 0},
      {"INTEGER(10)", "INTEGER", "INTEGER", SQL_INTEGER, 4, 0},
      {"TIMESTAMP", "TIMESTMP", "TIMESTAMP", SQL_TIMESTAMP, 10, 0},
      {"CLOB(32768)", "CLOB", "CLOB", SQL_CLOB, 32768, 0},
      {"Dm_ClusTask", "STRUCT", "DM_CLUSTASK", SQL_BLOB, 0, 0},
      {"MINING.DM_CLUSTASK", "STRUCT", "DM_CLUSTASK", SQL_BLOB, 0, 0},
      {"it's(", "DOUBLE", "DOUBLE", SQL_DOUBLE, 8, 0, false, true},
  };
  for (const auto &expected : cases) {
    // Names the declaration in the report of a failure, since the comparisons below are the same
    // for all rows.
    SCOPED_TRACE(expected.declared);
    const hrx::ColumnType type = hrx::columnTypeOf(expected.declared);
    EXPECT_EQ(type.catalogName, expected.catalogName);
    EXPECT_EQ(type.typeName, expected.typeName);
    EXPECT_EQ(type.sqlType, expected.sqlType);
    // Numbers have their size in bytes here, so INTEGER(10) gives 4 and not 10; DECIMAL(9, 2)
    // gives its 9 digits. TEXT without a length gets 1000.
    EXPECT_EQ(type.length, expected.length);
    EXPECT_EQ(type.scale, expected.scale);
    EXPECT_EQ(type.bitData, expected.bitData);
    EXPECT_EQ(type.isOpen, expected.isOpen);
  }
}

}  // namespace
