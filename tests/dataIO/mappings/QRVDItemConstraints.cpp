/*
 * Builds item constraints, an or of conjunctions of items, once from a list and once from a text,
 * and compares what was kept or shown.
 */
#include "QRVDItemConstraints.h"

#include "dataIO/texts.h"

using testing::ElementsAre;

TEST(ItemConstraints, AreMetByAnyOfTheItems) {
  const QRVDItemConstraints constraints(false, {"bread", "milk"});
  EXPECT_FALSE(constraints.including);
  EXPECT_THAT(constraints.conjunctions, ElementsAre(ElementsAre("bread"), ElementsAre("milk")));
}

TEST(ItemConstraints, AreReadFromATextAndShown) {
  short rc = -1;
  // One blank after the keyword separates; further blanks belong to the item, so "equal  milk " is
  // the item " milk ".
  Text text("+;2;conjunctions 1;equal bread;conjunctions 2;equal  milk ;equal butter");
  testing::internal::CaptureStdout();
  QRVDItemConstraints(rc, text).show();
  EXPECT_EQ(rc, 0);
  EXPECT_EQ(testing::internal::GetCapturedStdout(),
            lines("ItemConstraints: ;+ or;    and;      equal  bread;    and;      equal   milk ;      equal "
                  " butter;"));

  // No conjunctions at all is a valid description.
  Text none("- 0");
  EXPECT_FALSE(QRVDItemConstraints(rc, none).including);
  for (const char *wrong : {"* 0", "+ 1 conjunctions -1", "+ 1 conjunctions 1 less a", "+ 99999999999"}) {
    Text wrongText(wrong);
    QRVDItemConstraints(rc, wrongText);
    EXPECT_EQ(rc, -2) << wrong;
  }
}
