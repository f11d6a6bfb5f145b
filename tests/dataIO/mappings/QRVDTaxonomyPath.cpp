/*
 * Checks that a taxonomy path passes on pairs of child and parent for records in which one of the
 * two is missing.
 */
#include "QRVDTaxonomyPath.h"

#include "dataIO/records.h"

TEST(TaxonomyPath, KeepsTheParentsOfRecordsWithoutACategory) {
  auto records = std::make_unique<Records>(
      std::vector<std::vector<Records::Value>>{{"shoes", "footwear"}, {{}, "apparel"}, {"hats", {}}});
  auto &child = records->add<QRVCategoricalField>("CHILD", QRV_CATEGORICAL);
  auto &parent = records->add<QRVCategoricalField>("PARENT", QRV_CATEGORICAL);
  const QRVDTaxonomyPath path(std::move(records), {{&child, 0}, {&parent, 1}}, true);

  std::vector<std::pair<QRVString, QRVString>> links;
  EXPECT_EQ(path.forEachParent([&](auto &&...texts) { links.emplace_back(texts...); }),
            QRVDataInput::Pass::COMPLETE);
  // A missing category comes as an empty text and its record is not dropped, so three records give
  // three links.
  EXPECT_THAT(links, testing::ElementsAre(testing::Pair("shoes", "footwear"), testing::Pair("", "apparel"),
                                          testing::Pair("hats", "")));
}
