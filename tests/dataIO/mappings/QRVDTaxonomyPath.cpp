#include "QRVDTaxonomyPath.h"

#include "dataIO/records.h"

TEST(TaxonomyPath, KeepsTheParentsOfRecordsWithoutACategory) {
  auto records = std::make_unique<Records>(
      std::vector<std::vector<Records::Value>>{{"shoes", "footwear"}, {{}, "apparel"}, {"hats", {}}});
  records->add<QRVCategoricalField>("CHILD", QRV_CATEGORICAL);
  records->add<QRVCategoricalField>("PARENT", QRV_CATEGORICAL);
  const QRVDTaxonomyPath path(std::move(records), 0, 1, true);

  std::vector<std::pair<QRVString, QRVString>> links;
  EXPECT_EQ(path.forEachParent([&](auto &&...texts) { links.emplace_back(texts...); }), 0);
  EXPECT_THAT(links, testing::ElementsAre(testing::Pair("shoes", "footwear"), testing::Pair("", "apparel"),
                                          testing::Pair("hats", "")));
}
