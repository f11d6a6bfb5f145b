/*
 * Writes and reads the tag text that holds a record: columns are appended with their values
 * escaped, row tags are stripped, and a lexer takes the text apart one symbol at a time.
 */
#include "QRVRecordText.h"

#include <gtest/gtest.h>

using enum QRVRecordSymbol;

TEST(RecordText, ColumnsAreWrittenWithEscapesAndReadBack) {
  std::string record = qrvRecordData("", "A&B", "<'x\">");
  // The sum is slightly less than 0.8 as a double, and the digits written show it.
  record = qrvRecordData(record, "N", 0.1 + 0.7);
  record = qrvRecordDataNum0(record, "Z");
  EXPECT_EQ(record,
            "<column name=\"A&amp;B\">&lt;&apos;x&quot;&gt;</column>"
            "<column name=\"N\">0.7999999999999999</column><column name=\"Z\" null=\"true\"/>");
  EXPECT_EQ(qrvParseEscapedString(qrvEscapeString("&lt; <\xE4> &")), "&lt; <\xE4> &");
  // What is not one of the known escapes stays as it is, such as &amp without its semicolon.
  EXPECT_EQ(qrvParseEscapedString("a & b &#38; &amp"), "a & b &#38; &amp");
}

TEST(RecordText, RowTagsArePrunedWithTheSpaceInside) {
  // Blanks next to the row tags go along with them, but a text without a row tag keeps its own. A
  // missing end tag is tolerated, and <rows> is not taken for a row.
  const std::pair<const char *, const char *> cases[] = {
      {"  <row> <column name=\"A\"/>  </row> ", "<column name=\"A\"/>"},
      {" <column name=\"A\"/> ", " <column name=\"A\"/> "},
      {"<row>\n</row>", ""},
      {"<row> ", ""},
      {"<rows>x</rows>", "<rows>x</rows>"},
      {"  ", "  "}};
  for (const auto &[text, pruned] : cases) EXPECT_EQ(qrvRecordPruneRowTags(text), pruned) << text;
}

TEST(RecordText, LexerTakesOneSymbolOrNothing) {
  const struct {
    std::string_view text;
    QRVRecordSymbol symbol;
    std::string_view rest;
  } cases[] = {{" \t\r\n", END_OF_TEXT, ""},
               {" > x", TAG_END, " x"},
               {"\" x", QUOTE, " x"},
               {"<column  name", COLUMN_START, "name"},
               {"<column >", COLUMN_START, ">"},
               {"<column/>", COLUMN_START, "/>"},
               {"name = \"", NAME, " \""},
               {"null=", IS_NULL, ""},
               {"/>", EMPTY_TAG_END, ""},
               {"</column\n>", COLUMN_END, ""},
               {"<row >", ROW_START, ""},
               {"</row>", ROW_END, ""},
               {"<row />", EMPTY_ROW, ""}};
  // The text is a copy, as the lexer moves its start past what it has taken.
  for (auto [text, symbol, rest] : cases) {
    EXPECT_EQ(qrvParseNextID(text), symbol) << rest;
    EXPECT_EQ(text, rest);
  }
  for (const std::string_view bad :
       {"<columns>", "<column", "<column =", "< row>", "<row a=", " names=", "/ >", "<ROW>"}) {
    // If no symbol fits, the text must stay as it was, even when its beginning looked right, as in
    // "<column =".
    std::string_view text = bad;
    EXPECT_EQ(qrvParseNextID(text), NONE) << bad;
    EXPECT_EQ(text, bad);
  }
}
