#include "QRVDItemConstraints.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

TEST(ItemConstraints, AreMetByAnyOfTheItems) {
  const QRVDItemConstraints constraints(false, {"bread", "milk"});
  EXPECT_FALSE(constraints.including);
  EXPECT_THAT(constraints.conjunctions, ElementsAre(ElementsAre("bread"), ElementsAre("milk")));
}
