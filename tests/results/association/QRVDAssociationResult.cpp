/*
 * Writes association results as PMML and compares the text, either from the model element on or by
 * pieces. Items, weights, itemsets and rules are imported one after the other, and itemsets refer
 * to items by position. Counts become shares of the number of transactions when they are written.
 * Further tests check that characters outside XML are refused, that figures nobody set are left
 * out and that the stream loaders read nothing.
 */
#include "QRVDAssociationResult.h"

#include "results/customers.h"

namespace {

// From the model element on.
std::string modelOf(const QRVDAssociationResult &result) {
  const std::string document = documentOf(result);
  return document.substr(document.find(" <AssociationModel"));
}

TEST(AssociationResult, IsWrittenAsAnAssociationModel) {
  const QRVCategoricalField item("ITEM"), group("TID");
  QRVDAssociationResult result;
  result.setFields(item, group);
  result.updateName("shop");
  result.ivNbOfTransactions = 3;
  result.ivNumberOfItemsInDb = 9;
  // A zero that was set is written, as lengthLimit shows. The last test leaves these figures
  // unset, and then their attributes are missing.
  result.ivMaxItemsPerTrans = result.ivMaxItemsetLength = 0;
  result.ivAvgItemsPerTrans = 12.5;
  result.ivMinSupport = 1e-6;
  // Position 0 gets no Item element. Item 1 is mapped to its own name, so no mappedValue appears;
  // item 3 lies beyond the end of the mapped names and has none either.
  result.importItems({"", "a&b", "c", "d"}, {"none", "a&b", "sea"});
  EXPECT_EQ(result.getItemWeight(1), 1);
  EXPECT_EQ(result.getItems().size(), 4);
  EXPECT_EQ(result.getMappedItems().back(), "sea");
  EXPECT_FALSE(result.getItemWeights());
  // Weights go by position too: item 1 gets 2, item 2 gets 0.5, and item 3, beyond the end, is
  // written with 0. Without any weights, item 1 counted as 1.
  result.importItemWeights({{1, 2, 0.5}});
  result.importItemsets({{{1}, 3}, {{1, 2}, 1}});
  // The count 2 is divided by the 3 transactions and gives the support 0.6666666666666666, while
  // the confidence 0.75 is written as it is.
  result.importRules({{0, 1, 1, 2, 0.75}});
  EXPECT_EQ(result.getKeyFigures().numberOfRules, 1);
  EXPECT_EQ(modelOf(result),
            R"( <AssociationModel modelName="shop" functionName="associationRules" algorithmName="apriori")"
            R"( numberOfTransactions="3" maxNumberOfItemsPerTA="0" avgNumberOfItemsPerTA="12.5")"
            R"( minimumSupport="1e-06" minimumConfidence="0" lengthLimit="0" numberOfItems="9")"
            R"( numberOfItemsets="2" numberOfRules="1">
  <MiningSchema>
   <MiningField name="ITEM"/>
   <MiningField name="TID"/>
  </MiningSchema>
  <Item id="1" value="a&amp;b" weight="2"/>
  <Item id="2" value="c" mappedValue="sea" weight="0.5"/>
  <Item id="3" value="d" weight="0"/>
  <Itemset id="0" support="1" numberOfItems="1">
   <ItemRef itemRef="1"/>
  </Itemset>
  <Itemset id="1" support="0.3333333333333333" numberOfItems="2">
   <ItemRef itemRef="1"/>
   <ItemRef itemRef="2"/>
  </Itemset>
  <AssociationRule antecedent="0" consequent="1" support="0.6666666666666666" confidence="0.75"/>
 </AssociationModel>
</PMML>
)");
  EXPECT_THAT(documentOf(result), testing::HasSubstr(R"(version="8.1"/>)"));
  result.setVersionNumber(7.5);
  EXPECT_THAT(documentOf(result), testing::HasSubstr(R"(version="7.5"/>)"));
}

TEST(AssociationResult, RefusesAnItemThatXMLCannotHold) {
  // XML 1.0 allows a line feed but none of the three characters below. Each is tried as an item
  // and as a mapped name, and the last write shows that a refusal does not stick to the result.
  const std::vector<QRVString> good = {"a\nb"};
  for (const char *bad : {"\uFFFE", "a\uFFFF", "\x01"}) {
    QRVDAssociationResult result;
    result.importItems({bad}, good);
    documentOf(result, -2);
    result.importItems(good, {bad});
    documentOf(result, -2);
    result.importItems(good, good);
    documentOf(result);
  }
}

TEST(AssociationResult, LeavesOutWhatIsNotKnownAndIsNeverRead) {
  QRVDAssociationResult result;
  // Without transactions the count 5 has no share, so the support is written as 0.
  result.importItemsets({{{}, 5}});
  EXPECT_THAT(modelOf(result), testing::AllOf(testing::StartsWith(" <AssociationModel functionName"),
                                              testing::HasSubstr(R"(Transactions="0" minimumSupport)"),
                                              testing::HasSubstr(R"(Confidence="0" numberOfItems="0")"),
                                              testing::HasSubstr(R"(<Itemset id="0" support="0")")));
  EXPECT_EQ(result.loadResults({}, nullptr), -2);
  std::istringstream text("1 2 3");
  // The combined code is 0 only if both loaders return 0, and the position afterwards shows that
  // neither has consumed a character.
  EXPECT_EQ(result.loadResults(text) | result.loadResultsV6(text), 0);
  EXPECT_EQ(text.tellg(), 0);
}

}  // namespace
