/*
 * Checks how names in a task's XML are cleaned and how a table locator is divided, by giving short
 * texts to processSQLNameXML and to an element parsed from one line of XML.
 */
#include "QRVTaskElement.h"

#include "results/pmml.h"

// A decoded ampersand is not read again: &amp;lt; ends as &lt; and not as <.
TEST(TaskElement, NamesLoseEntitiesOnceAndTrailingBlanks) {
  const struct {
    const char *text, *name;
  } cases[] = {
      {"SALES  ", "SALES"}, {"  SALES", "  SALES"},
      {"   ", ""},          {"A&amp;B", "A&B"},
      {"&lt;T&gt;", "<T>"}, {"&quot;a b&quot;&apos;", "\"a b\"'"},
      {"&amp;lt;", "&lt;"}, {"&AMP;&nbsp;&", "&AMP;&nbsp;&"},
      {"A \t\n", "A"},      {"A\u3000 ", "A\u3000"},  // a wide blank is a letter like others
  };
  for (const auto &[text, name] : cases) EXPECT_EQ(processSQLNameXML(text), name);
}

// The position counts in the decoded name: A&amp;B becomes A&B, so the stop is at 3 and not at 7.
// Without a full stop the caller's 99 stays as it was.
TEST(TaskElement, ANameTellsWhereItsFirstFullStopIs) {
  unsigned int position = 99;
  processSQLNameXML("ST", &position);
  EXPECT_EQ(position, 99u);
  processSQLNameXML("A&amp;B.T.U", &position);
  EXPECT_EQ(position, 3u);
}

TEST(TaskElement, ATableIsSplitAtTheFirstFullStop) {
  const struct {
    std::string locator;
    const char *schema, *table;
  } cases[] = {
      {"S.T  ", "S", "T"}, {"T", "", "T"}, {"A.B.C", "A", "B.C"}, {"S.", "S", ""}, {"S . T", "S ", " T"}};
  for (const auto &[locator, schema, table] : cases) {
    const QRVDOMDocument document = parsed("<Data tableName='" + locator + "'/>");
    const QRVTaskElement element(document, document.getUniqueElementByTagName("Data"));
    EXPECT_EQ(element.table("tableName")->schema, schema) << locator;
    EXPECT_EQ(element.table("tableName")->table, table) << locator;
  }
}
