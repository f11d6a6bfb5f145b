/*
 * Mines small SQL tables through qrvAssocBuild and compares what comes back as a short text of two
 * counts or a status. The fixture owns the table, the connection and the parameters; build()
 * writes the task as XML around the options and settings it is given, parses it into fresh
 * parameters, runs the search and sums up its result. A test therefore first fills SALES, then
 * calls build(), and may look at result() for more, which shows the latest build. The expected
 * counts can be worked out by hand from the rows inserted.
 */
#include "qrvAssocBuild.h"

#include "assoc/shop.h"
#include "messaging/messaging.h"

namespace {

class AssocBuildTest : public MessagingTest {
protected:
  AssocBuildTest() {
    database.run("CREATE TABLE SALES (TID VARCHAR(10), ITEM VARCHAR(10))");
    start();
  }
  // Bread and milk are in 7 of the ten baskets, butter in 5, chips in 4 and beer in 3. With 3 as
  // the minimum, four pairs are frequent (bread milk 6, bread butter 4, butter milk 4, beer chips
  // 3) and one triple, bread butter milk (3). That makes 5 + 4 + 1 = 10 itemsets, the first number
  // in many of the expectations.
  void insertCornerShop() {
    for (const auto &row :
         rowsOf({"bread milk", "bread butter milk", "beer chips", "bread butter", "beer bread chips milk",
                 "bread butter milk", "beer chips", "butter milk", "bread milk", "bread butter chips milk"}))
      database.run("INSERT INTO SALES VALUES ('" + *row[0] + "', '" + *row[1] + "')");
  }
  // The SELECT makes the rows from a table N, in which I counts from 1 up to numbers.
  void insert(int numbers, const std::string &select) {
    database.run("WITH RECURSIVE N (I) AS (SELECT 1 UNION ALL SELECT I + 1 FROM N WHERE I < " +
                 std::to_string(numbers) + ") INSERT INTO SALES " + select);
  }

  // "itemsets rules", or the status, and then the number of a warning or an error.
  std::string build(const std::string &options,
                    const std::string &settings = "minSupport='30' minConfidence='60'",
                    const std::string &constraints = "") {
    short rc = 0;
    parameters.emplace(
        rc,
        "<DataMining><MiningTask trainData='D'><MiningData name='D' tableName='SALES'>"
        "<Column name='TID' alias='TID'/><Column name='ITEM' alias='ITEM'/></MiningData>"
        "<MiningSettings powerOptions='" +
            options + "'><LogicalDataSpec>" + itemSpec +
            "<MiningField name='TID' type='categorical'/></LogicalDataSpec><RuleSettings " + settings + ">" +
            constraints +
            "</RuleSettings><FieldUsageEntry field='TID' usageType='group'/>"
            "<FieldUsageEntry field='ITEM' usageType='item'/></MiningSettings></MiningTask></DataMining>",
        connection);
    EXPECT_EQ(rc, 0);
    // Clears what an earlier build left, so that the number at the end of the text belongs to this
    // one.
    QRVMsg::getInstance()->iresetMessage();
    std::unique_ptr<QRVHeadedModel> model;
    rc = qrvAssocBuild(*parameters, model);
    // A model has to be there exactly when the status is 0; a failed build must leave the pointer
    // empty.
    EXPECT_EQ(model != nullptr, rc == 0);
    const QRVMessage &message = QRVMsg::getInstance()->currentError();
    return (rc < 0 ? std::to_string(rc)
                   : std::to_string(result().getItemsets().size()) + " " +
                         std::to_string(result().getRules().size())) +
           (message.severity != 0 ? ", " + std::to_string(message.number) : "");
  }
  // Refers into the parameters, which the next build() replaces, so a reference must not be kept
  // across builds.
  const QRVDAssociationResult &result() const { return parameters->ivAssociationResult; }

  std::string itemSpec = "<MiningField name='ITEM' type='categorical'/>";
  QRVHRXDatabaseDescrCS connection{QRVHRXDatabaseDescrCS::ofCaller};
  // Made anew by each build(). As it is declared after the connection it was built with, it is
  // destroyed first.
  std::optional<QRVAssocSeqPatParameters> parameters;
};

TEST_F(AssocBuildTest, OptionsChangeWhatTheyAreFor) {
  insertCornerShop();
  // At a confidence of 60% eight rules hold: both of bread milk (6/7), butter to bread and butter
  // to milk (4/5), both of beer chips (3/3 and 3/4) and two of the triple (3/4). So "10 8" says
  // that the options left the result alone. With -lift 1.1 the rules of the triple go, since 0.75
  // / 0.7 is only 1.07. With -buf 0.2 the triple itself is missing along with its two rules, hence
  // 9 and 6 and a warning.
  const std::pair<const char *, const char *> cases[] = {
      {"-merge 0 -filter 0 -buf 1 -cust -hashfilter 1 -maxpasses 50 -supcnt 3", "10 8"},
      {"-par 1 -hrx 1 2 -data d -names n -items i -space /nowhere -time -out o -stdout -lit -seq -maxgap 1 "
       "-mingap 1 -slide 0 -nogrp -prgrp -itemid -freq 1 -trace -stat -convert c -rulekind -multi "
       "-newResultFormat -noanc -dateFormat yymmdd -conf_level 95 -timer 2",
       "10 8"},
      {"-hashfilter 2147483647 -maxpasses 2147483647 -timer 2147483647 -merge 2147483647 -buf 9e99 -demo -1 "
       "-filter 1e300 -interest 0 -hashfilter -2147483647",
       "10 8"},
      {"-hashfilter 2147483647 -buf 1", "10 8"},
      {"-timer -1", "10 8, 8092"},
      {"-tax file", "10 8, 8111"},
      {"-maxpasses -5", "5 0"},
      {"-demo 2", "7 6"},
      {"-conf -100", "10 11"},
      {"-sup 150", "0 0"},
      {"-sup -1", "0 0"},
      {"-lift 1.1", "10 6"},
      {"-interest 1.2", "10 6"},
      {"-interests 2 2 1.2", "10 6"},
      {"-interests 0", "10 0"},
      {"-pvalue 1", "10 0"},
      {"-neg -supcnt 1", "24 0"},
      {"-exact -supcnt 2", "3 0"},
      {"-buf 0", "-2, 8010"},
      {"-buf 0.2", "9 6, 8012"}};
  for (const auto &[options, expected] : cases) EXPECT_EQ(build(options), expected) << options;
  // The result is still that of the last case, whose search gave up before the triple.
  EXPECT_EQ(result().ivMaxItemsetLength, 2);

  // Without the extra pass, a rule whose body is not known is left out.
  const std::string butter = "<ItemConstraints><Item name='butter'/></ItemConstraints>";
  // Five single items, the two pairs with butter and the triple make 8. The pairs give four rules
  // and the triple two, because its body bread milk lacks butter and so was never counted.
  EXPECT_EQ(build("-conf -100 -items file", "minSupport='30'", butter), "8 6");
  EXPECT_EQ(build("-neg -supcnt 1", "", butter), "16 0");
}

TEST_F(AssocBuildTest, SettingsHaveDefaultsAndLimits) {
  insertCornerShop();
  EXPECT_EQ(build("", "minSupport='30'"), "10 11");
  EXPECT_EQ(result().ivMinConfidence, 0.25);
  // Without a minimum support an itemset has to be in all the transactions, and nothing is in all
  // ten baskets.
  EXPECT_EQ(build("", ""), "0 0");
  EXPECT_EQ(result().ivMinSupport, 1);
  // Both notes have to be looked up in the log, as build() reported no number for them.
  EXPECT_THAT(contentOf(errorLog),
              testing::AllOf(testing::HasSubstr("I 8112"), testing::HasSubstr("I 8113")));
  EXPECT_EQ(build("", "minSupport='100.5'"), "-2, 8028");
  EXPECT_EQ(build("", "minConfidence='101'"), "-2, 8029");

  QRVMsg::exit();
  // Calls qrvAssocBuild directly, because build() itself works with the message instance that has
  // just been ended.
  std::unique_ptr<QRVHeadedModel> model;
  EXPECT_EQ(qrvAssocBuild(*parameters, model), -2);
}

TEST_F(AssocBuildTest, TracesItsSettingsAndWhatMeasuresPrune) {
  insertCornerShop();
  // The options win over the settings, yet the trace shows the 5% of the settings as 0.05, and the
  // confidence, given nowhere, as its default 0.25.
  const Texts lines = traced([&] {
    build("-interest 1.1 -pvalue 6 -lift 2 -interests 1 3 -exact -supcnt 2",
          "minSupport='5' maxRuleLength='4'");
  });
  EXPECT_THAT(lines,
              testing::IsSupersetOf(
                  {"Minimum support (between 0 and 1) = 0.05", "Minimum confidence (between 0 and 1) = 0.25",
                   "MaxItemsetLength = 4", "Taxonomy **not** present", "Name mapping **not** present",
                   "Item constraint **not** present", "Interest measure: 1.100000 pruned 6 rules.",
                   "P-value measure: 6.000000 pruned 5 rules.", "Lift measure pruned 1 sets.",
                   "Number of Exact Large Itemsets = 3", "Interest Level[0] = 3.000000"}));

  const std::string butter = "<ItemConstraints><Item name='butter'/></ItemConstraints>";
  EXPECT_THAT(traced([&] { build("", "minSupport='30'", butter); }),
              testing::IsSupersetOf(
                  {"MaxItemsetLength **not** set", "Item constraints present", "No power options present"}));
  EXPECT_THAT(traced([&] { build("-tax file"); }),
              testing::IsSupersetOf({"Power options present: -tax file", "Taxonomy Information:"}));
}

TEST_F(AssocBuildTest, TakesTheTaxonomyAndTheNamesOfTheItemField) {
  insertCornerShop();
  database.run("CREATE TABLE GOODS (ITEM VARCHAR(10), KIND VARCHAR(10), NAME VARCHAR(10))");
  database.run("INSERT INTO GOODS VALUES ('milk', 'dairy', 'Milk'), ('butter', 'dairy', 'Butter')");
  itemSpec = R"(
      <NameMapping name='N' tableName='GOODS' valueCol='ITEM' displayValueCol='NAME'/>
      <Taxonomy name='T'>
        <CategoryMap name='M' tableName='GOODS' childCol='ITEM' parentCol='KIND' mapType='non-recursive'/>
      </Taxonomy>
      <MiningField name='ITEM' type='categorical'>
        <CategoricalProperties nameMapping='N' taxonomy='T'/>
      </MiningField>)";
  // Bread, milk and dairy, and bread with each of the two; both pairs give two rules.
  const Texts lines = traced([&] { EXPECT_EQ(build("", "minSupport='55' minConfidence='60'"), "5 4"); });
  EXPECT_THAT(lines, testing::IsSupersetOf({"Taxonomy present", "Name mapping present"}));
  EXPECT_THAT(result().getMappedItems(), testing::Contains("Milk"));
  // With -itemid the key of the item stands before its name.
  build("-itemid", "minSupport='55'");
  EXPECT_THAT(result().getMappedItems(), testing::Contains("0@milk Milk"));
}

// With a taxonomy the items are numbered in a pass of their own, and without memory the next reads the table
// again.
TEST_F(AssocBuildTest, ItemsThatVanishBeforeTheyAreCountedAreAnError) {
  int asked = 0;
  // True for the first call only, so the row with bread is seen by the first reading of the view
  // and by no later one.
  database.defineFunction("FIRST_TIME", 1, [&](auto) { return hrx::Value(int64_t{++asked == 1}); });
  database.run("ALTER TABLE SALES RENAME TO STOCK");
  database.run("INSERT INTO STOCK VALUES ('1', 'bread'), ('2', NULL)");
  // The row without an item stays in the view, so the second reading still finds a row. The table
  // had to be renamed because build() always mines SALES.
  database.run("CREATE VIEW SALES AS SELECT * FROM STOCK WHERE ITEM IS NULL OR FIRST_TIME(ITEM)");
  EXPECT_EQ(build("-tax file -buf 0"), "-2, 8049");
}

// Item k is in transaction t when it divides t.
TEST_F(AssocBuildTest, FindsTheItemsetsOfDivisors) {
  insert(600, "SELECT T.I, K.I FROM N T, N K WHERE K.I <= 60 AND T.I % K.I = 0");
  // An itemset is in the multiples of its least common multiple, so it reaches 20 of the 600
  // transactions just when that is at most 30. The option overrides the 30% of the default
  // settings.
  EXPECT_EQ(build("-supcnt 20 -conf 60"), "713 2096");
  // 360 has 19 divisors up to 60.
  EXPECT_EQ(result().ivMaxItemsPerTrans, 19);
  // The longest itemsets are the eight divisors of 24 and those of 30; at() would throw on a
  // longer one.
  std::vector<int> byLength(8);
  for (const QRVDAssocItemset &itemset : result().getItemsets()) ++byLength.at(itemset.ivItems.size() - 1);
  EXPECT_THAT(byLength, ElementsAre(30, 105, 180, 190, 131, 59, 16, 2));
}

TEST_F(AssocBuildTest, PairsThatDoNotFitAreCountedInSeveralPasses) {
  // There are 500 + 501 + 10 = 1011 items with a support of 3 or 4. An a and a b meet at most
  // once, as 500 and 501 have no common divisor, so the only frequent pairs are the ten of an a
  // with its c. They give 20 rules and bring the itemsets to 1021.
  insert(1503,
         "SELECT I, 'a' || (I % 500) FROM N UNION ALL SELECT I, 'b' || (I % 501) FROM N "
         "UNION ALL SELECT I, 'c' || (I % 500) FROM N WHERE I % 500 < 10");
  const Texts lines = traced([&] { EXPECT_EQ(build("-supcnt 3 -conf 60 -buf 0.6"), "1021 20"); });
  EXPECT_THAT(lines, testing::Contains(testing::ContainsRegex("^ 5  .{22}   \\.")));
}

TEST_F(AssocBuildTest, ASearchThatExplodesEndsAtItsBudget) {
  // One transaction of 40 items makes each combination frequent at a count of 1. The 40 items and
  // 780 pairs with their 1560 rules are kept, but the 9880 triples no longer fit, which ends the
  // search with a warning.
  insert(40, "SELECT 'all', I FROM N");
  EXPECT_EQ(build("-supcnt 1 -buf 0.6"), "820 1560, 8012");
}

}  // namespace
