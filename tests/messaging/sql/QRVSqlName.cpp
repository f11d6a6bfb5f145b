/*
 * Checks how a name is written into SQL text, as a quoted identifier or as the inside of a
 * constant, and how a qualified name is divided.
 */
#include "QRVSqlName.h"

#include <gtest/gtest.h>

namespace {

TEST(SqlName, CannotChangeTheStatementAroundIt) {
  // Trailing white space goes and leading stays. Only the quote that would end the text is
  // doubled, and a zero byte becomes 0x1A.
  const struct {
    std::string name, identifier, constant;
  } cases[] = {{"  ", R"("")", ""},
               {" a \t\n", R"(" a")", " a"},
               {R"(A""B)", R"("A""""B")", R"(A""B)"},
               {"A'B  ", R"("A'B")", "A''B"},
               {std::string("A\0B", 3), "\"A\x1A\x42\"", "A\x1A\x42"}};
  for (const auto &[name, identifier, constant] : cases) {
    EXPECT_EQ(asSQLIdentifier(name), identifier);
    EXPECT_EQ(asSQLConstantName(name), constant);
  }
}

TEST(SqlName, IsSplitAtItsFirstPoint) {
  const struct {
    const char *name, *schema, *table;
  } cases[] = {
      {"T", "", "T"}, {"A.B.C", "A", "B.C"}, {".T", "", "T"}, {"S.", "S", ""}, {" S . T ", " S ", " T "}};
  for (const auto &expected : cases) {
    // The old values show that both results are overwritten, the schema with an empty one when
    // there is no point.
    QRVString schema = "old", table = "old";
    qrvExtractSchemaAndTableName(expected.name, schema, table);
    EXPECT_EQ(schema, expected.schema);
    EXPECT_EQ(table, expected.table);
  }
}

}  // namespace
