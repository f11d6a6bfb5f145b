#include "QRVTaskElement.h"

#include <gtest/gtest.h>

TEST(TaskElement, NamesLoseEntitiesOnceAndTrailingBlanks) {
  const struct {
    const char *text, *name;
  } cases[] = {
      {"SALES  ", "SALES"}, {"  SALES", "  SALES"},
      {"   ", ""},          {"A&amp;B", "A&B"},
      {"&lt;T&gt;", "<T>"}, {"&quot;a b&quot;&apos;", "\"a b\"'"},
      {"&amp;lt;", "&lt;"}, {"&AMP;&nbsp;&", "&AMP;&nbsp;&"},
  };
  for (const auto &[text, name] : cases) EXPECT_EQ(processSQLNameXML(text), name);
}
