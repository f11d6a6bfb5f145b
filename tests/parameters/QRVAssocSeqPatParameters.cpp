/*
 * Turns mining tasks for rules, written as XML, into parameter objects and compares the outcome
 * with the text of the task. The constructor reads the task and reports through rc;
 * checkParameters() follows unless rc is negative, because a warning does not end the work. The
 * tests share one complete task, cvTask, and get variants by replacing pieces of its text, so
 * those pieces and the fixture's tables must stay in step with it.
 */
#include "QRVAssocSeqPatParameters.h"

#include "messaging/messaging.h"
#include "results/pmml.h"

using testing::ElementsAre;

namespace {

// Every kind of setting once. The cases below change a part of it.
const std::string cvTask = R"(
<DataMining type="DM_Task">
 <MiningTask trainData="sales">
  <MiningData name="sales" tableName="SALES">
   <Column name='A"B' alias="basket"/><Column name="ITEM" alias="article"/><Column name="PRICE" alias="price"/>
  </MiningData>
  <MiningSettings>
   <LogicalDataSpec>
    <NameMapping name="articles" tableName="PAIRS" valueCol="A" displayValueCol="B"/>
    <NameMapping name="kinds" tableName="PAIRS" valueCol="A" displayValueCol="B"/>
    <Taxonomy name="other"/>
    <Taxonomy name="range">
     <CategoryMap name="low" tableName="PAIRS" childCol="A" parentCol="B" mapType="non-recursive" nameMapping="articles"/>
     <CategoryMap name="high" tableName="PAIRS" childCol="B" parentCol="A" mapType="any" nameMapping="kinds"/>
    </Taxonomy>
    <MiningField name="basket" type="categorical"/>
    <MiningField name="article" type="categorical">
     <CategoricalProperties nameMapping="articles" taxonomy="range"/>
    </MiningField>
    <MiningField name="price" type="numerical"/>
   </LogicalDataSpec>
   <RuleSettings minSupport="2.5" minConfidence="100" maxRuleLength="3">
    <ItemConstraints type="excluding"><Item name="b"/><Item name="12&amp;quot; &lt;a> "/><Item name="b"/></ItemConstraints>
   </RuleSettings>
   <FieldUsageEntry field="basket" usageType="group"/>
   <FieldUsageEntry field="article" usageType="item"/>
   <FieldUsageEntry field="price"/>
  </MiningSettings>
 </MiningTask>
</DataMining>)";

class AssocParametersTest : public MessagingTest {
protected:
  AssocParametersTest() {
    // The first column is named A"B, which SQL writes with a doubled quote and the task as
    // name='A"B', so a name put into a statement without quoting would fail here.
    database.run(R"(CREATE TABLE SALES ("A""B" CHAR(2), ITEM VARCHAR(10), PRICE DOUBLE))");
    database.run("INSERT INTO SALES VALUES ('2', 'a', 1), ('1', 'b', 1), ('2', 'c', 1)");
    database.run("CREATE TABLE PAIRS (A VARCHAR(10), B VARCHAR(10))");
    start();
  }
  QRVHRXDatabaseDescrCS connection{QRVHRXDatabaseDescrCS::ofCaller};
};

TEST_F(AssocParametersTest, ATaskBecomesWhatItsEngineNeeds) {
  short rc = 0;
  QRVAssocSeqPatParameters parameters(rc, cvTask, connection);
  ASSERT_EQ(rc, 0) << contentOf(errorLog);
  EXPECT_EQ(parameters.checkParameters(), 0);
  std::string groups;
  // The fields show the cursor's current record, so the value is taken inside the callback. The
  // groups are stored as 2, 1, 2; reading 122 shows that the records arrive sorted by group.
  parameters.ivDataCursor->forEachRecord([&] { groups += parameters.ivGroupField->getValue(); });
  EXPECT_EQ(groups, "122");
  EXPECT_EQ(parameters.ivItemField->getName(), "ITEM");
  EXPECT_EQ(std::tuple(parameters.ivMinSupport, parameters.ivMinConfidence, parameters.ivMaxRuleLength),
            std::tuple(2.5, 100, 3));
  EXPECT_FALSE(parameters.ivItemConstraints->including);
  // The item b stands twice in the task and is kept once. The other text is decoded twice:
  // 12&amp;quot; becomes 12&quot; in the XML reader, then 12 with a real quote, and the blank at
  // its end is dropped.
  EXPECT_THAT(parameters.ivItemConstraints->conjunctions,
              ElementsAre(ElementsAre("b"), ElementsAre("12\" <a>")));

  std::vector<std::string> paths, names;
  for (const auto &path : parameters.ivTaxonomyPaths) {
    // Level 1 holds the parent column: B for the map low, A for high, which has child and parent
    // swapped. The map type "any" makes a path recursive, and the empty taxonomy, which no field
    // names, adds no path.
    const auto &[field, number] = path->getLevels()[1];
    paths.push_back(field->getName().c_str() + std::to_string(number) +
                    (path->isRecursive() ? " recursive" : ""));
  }
  EXPECT_THAT(paths, ElementsAre("B1", "A2 recursive"));
  // The mapping articles is named by the item field and by the map low, but is listed once, with
  // level 0. The mapping kinds has 2, the number of high's path.
  for (const auto &[mapping, level] : parameters.ivItemNameMappings)
    names.push_back(mapping->getName().c_str() + std::to_string(level));
  EXPECT_THAT(names, ElementsAre("articles0", "kinds2"));
}

TEST_F(AssocParametersTest, TracesItsWayThroughTheLevels) {
  const TraceFile trace(folder);
  short rc = 0;
  QRVAssocSeqPatParameters(rc, cvTask, connection).checkParameters();
  // The base class ends its reading before the taxonomy paths are made, and its check before the
  // derived check returns.
  expectInOrder(trace.text(), {"Entering QRVAssocSeqPatParameters ctor with XML settings",
                               "QRVMiningParameters::readParameterXML returned 0",
                               "Entering QRVAssocSeqPatParameters::newTaxonomyPathXML", "name=low",
                               "QRVAssocSeqPatParameters::readParameterXML returned 0",
                               "Leaving QRVAssocSeqPatParameters ctor with rc=0",
                               "QRVMiningParameters::checkParameters returned 0",
                               "Leaving QRVAssocSeqPatParameters::checkParameters with rc=0"});
}

TEST_F(AssocParametersTest, FaultsAreToldByTheirMessages) {
  struct Case {
    std::string_view piece, replacement, message;
  };
  const std::string_view price = R"(<FieldUsageEntry field="price"/>)";
  // A blank at the end does not make a name different, so "low " clashes with low. The row with
  // 100.5 lacks the confidence and has a negative rule length too, yet the support is reported. A
  // nan needs a case of its own because it compares false with both limits, so asking for too
  // small or too large would not find it.
  const Case cases[] = {
      {R"(usageType="group")", "", "E 2682"},
      {R"(usageType="item")", "", "E 2685"},
      {R"(usageType="item")", R"(usageType="active")",
       "E 2647: The usage type is not valid for rules: active, field article"},
      {R"(field="article" )", R"(field="price" )", "E 2684: The item field is not categorical: price"},
      {R"(field="basket" )", R"(field="price" )", "E 2681"},
      {R"(field="price")", R"(field="price" usageType="item")",
       "E 2683: There is more than one item field: article and price"},
      {R"(field="price")", R"(field="basket" usageType="group")", "E 2680"},
      {R"(taxonomy="range")", R"(taxonomy="x")", "E 2686: There is no taxonomy x for the field article"},
      {R"(taxonomy="range")", R"(taxonomy="other")", "E 2676"},
      {R"(<Taxonomy name="other"/>)", "<Taxonomy/>", "E 2676"},
      {R"(mapType="any")", "", "E 2675: A category map lacks a required attribute: high"},
      {R"(childCol="B")", R"(childCol="C")",
       "E 2677: The table of a category map is not usable: .PAIRS, columns C and A, map high"},
      {R"(name="high")", R"(name="low ")", "E 2678: A category map is defined twice: low"},
      {R"(nameMapping="kinds")", R"(nameMapping="x")",
       "E 2679: There is no name mapping x for the category map high"},
      {R"(type="excluding")", R"(type="Excluding")", "E 2687"},
      {R"(<Item name="b"/>)", "<Item/>", "E 2687"},
      {"<ItemConstraints", "<ItemConstraints/><ItemConstraints", "E 2687"},
      {R"("2.5" minConfidence="100" maxRuleLength="3")", R"("100.5" maxRuleLength="-1")",
       "E 2688: The minimum support is not between 0 and 100: 100.5"},
      {R"("2.5")", R"("nan")", "E 2688"},
      {R"("100")", R"("-1")", "E 2689"},
      {R"("3")", R"("-1")", "E 2690: The maximum rule length is negative: -1"},
      {price, R"(<FieldUsageEntry field="price" weight="2"/>)", "W 2691"},
      {price, R"(<FieldUsageEntry field="price" outlierTreatment="asMissing"/>)", "W 2692"}};
  const auto messageOf = [&](const std::string &task) {
    QRVMsg::getInstance()->iresetMessage();
    short rc = 0;
    QRVAssocSeqPatParameters parameters(rc, task, connection);
    // A warning from the constructor is positive and lets the check run, whose result then
    // replaces it. The reset above keeps the message of an earlier case from being taken for this
    // one's.
    if (rc >= 0) rc = parameters.checkParameters();
    EXPECT_EQ(rc, QRVMsg::getInstance()->currentError().severity);
    return std::string(QRVMsg::getInstance()->currentError().text.view());
  };
  for (const Case &each : cases)
    EXPECT_THAT(messageOf(replaced(cvTask, each.piece, each.replacement)),
                testing::StartsWith(std::string(each.message)));
  // Both tags are renamed, so the document stays well-formed and the missing rule settings are
  // what is reported.
  EXPECT_THAT(messageOf(replaced(replaced(cvTask, "<RuleSettings", "<X"), "</RuleSettings", "</X")),
              testing::StartsWith("E 2616"));
  // Without the tags of the mining settings, the logical data specification stands directly in the
  // test task, which is refused for its kind.
  const std::string test =
      replaced(replaced(cvTask, "<MiningTask", "<ClasTestTask"), "</MiningTask", "</ClasTestTask");
  EXPECT_THAT(messageOf(replaced(replaced(test, "<MiningSettings>", ""), "</MiningSettings>", "")),
              testing::StartsWith("E 2613"));
}

}  // namespace
