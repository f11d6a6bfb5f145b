/*
 * Reads XML tasks for building and testing a classification tree into a parameters object and
 * compares its fields, messages and trace. The tests start from a good task and swap single pieces
 * of its text with replaced. The fixture's read clears old messages, constructs the object, runs
 * its checks and returns the text of the current message. The object stays in the fixture, so a
 * test can look at its fields after the read.
 */
#include "QRVTreeClassifParameters.h"

#include "messaging/messaging.h"
#include "results/pmml.h"
#include "results/tree/trees.h"

using testing::ElementsAre;

namespace {

// G and C have column names that differ from their aliases, so a result shows whether it holds
// columns (C_COL) or fields (C).
const std::string data = R"(<MiningData name="data" tableName="T">
 <Column name="X" alias="X"/><Column name="G_COL" alias="G"/><Column name="C_COL" alias="C"/></MiningData>)";
// The order C, X, G differs from that of the columns above, which shows whose order the model
// fields of a build follow.
const std::string fields = R"(<LogicalDataSpec><MiningField name="C" type="categorical"/>
 <MiningField name="X" type="numerical"/><MiningField name="G" type="categorical"/></LogicalDataSpec>)";
const std::string costs = R"(<CategoryMatrix name="costs"><MiningCategories>lo hi</MiningCategories>
 <Matrix kind="any"><MatCell row="1" col="0">5</MatCell></Matrix></CategoryMatrix>)";

const std::string buildTask = R"(<DataMining><MiningTask trainData="data">)" + data + "<MiningSettings>" +
                              fields + costs +
                              R"(<ClasSettings costMatrix="costs" costRate="40">
 <TreeClasSettings maxTreeDepth="4.0" maxPurity="95" minRecords="20"/></ClasSettings>
 <FieldUsageEntry field="X" usageType="active"/><FieldUsageEntry field="C" usageType="target"/>
</MiningSettings></MiningTask></DataMining>)";
const std::string testTask = "<DataMining><ClasTestTask>" + data + fields + "</ClasTestTask></DataMining>";

class TreeParameters : public RoutineTest {
protected:
  TreeParameters() {
    database.run("CREATE TABLE T (X INTEGER, G_COL CHAR(1), C_COL CHAR(2))");
    QRVMsg::init({.errorFile = "NONE"});
  }
  ~TreeParameters() override { QRVMsg::exit(); }

  // Reads and checks a task; the result is the last of the worst messages.
  std::string read(const std::string &task, const std::optional<std::string> &model = {}) {
    // Some tests read several times, and the message compared below must belong to this read.
    QRVMsg::getInstance()->iresetMessage();
    const std::string text = model.value_or("");
    const QRVDMemData pmml{text};
    const QRVLangContext context;
    short rc = 0;
    // The object of the preceding read is destroyed here. A task without a model passes a null
    // pointer, which is not the same as an empty text.
    parameters.emplace(rc, task, connection, model ? &pmml : nullptr, &context);
    // A failed constructor skips the checks; zero or a positive code goes on to them.
    if (rc >= 0) rc = parameters->checkParameters();
    const QRVMessage &message = QRVMsg::getInstance()->currentError();
    // A negative code and a message of negative severity must come together, so a warning may not
    // make the read fail.
    EXPECT_EQ(rc < 0, message.severity < 0) << message.text;
    return message.text.c_str();
  }

  QRVHRXDatabaseDescrCS connection{QRVHRXDatabaseDescrCS::ofCaller};
  std::optional<QRVTreeClassifParameters> parameters;
};

}  // namespace

TEST_F(TreeParameters, OfABuildComeFromItsTask) {
  ASSERT_EQ(read(buildTask), "");
  EXPECT_THAT(parameters->ivModelFieldNames, ElementsAre("C_COL", "X", "G_COL"));
  EXPECT_EQ(parameters->ivTargetFieldName, "C");
  EXPECT_EQ(parameters->ivCostMatrix->getName(), "costs");
  EXPECT_EQ(std::tuple(parameters->ivCostRate, parameters->ivMaxTreeDepth, parameters->ivMaxPurity,
                       parameters->ivMinRecords),
            std::tuple(40, 4, 95, 20));
  EXPECT_EQ(parameters->ivClassificationResult.getResultType(), QRV_TREE_CLASSIFICATION);

  // Declaring X again, now as categorical, gives no message and no second column.
  const char *end = "</LogicalDataSpec>",
             *again = "<MiningField name='X' type='categorical'/></LogicalDataSpec>";
  ASSERT_EQ(read(replaced(buildTask, end, again)), "");
  EXPECT_THAT(parameters->ivModelFieldNames, ElementsAre("C_COL", "X", "G_COL"));
}

// Each row swaps one piece of the good task and names the start of the expected message. The
// number nan is outside every range and is treated like a value beyond the limits. A second
// declaration of C as numerical makes the target not categorical, so there the later type counts.
TEST_F(TreeParameters, OfABuildAreRefusedOrMended) {
  const struct {
    std::string piece, other, message;
  } cases[] = {
      {fields, "", "E 2612"},
      {R"("target")", R"("system")", "E 2665"},
      {R"("active")", R"("supplementary")", "E 2646"},
      {R"("active")", R"("target")", "E 2664: The target field is not categorical: X"},
      {"</LogicalDataSpec>", R"(<MiningField name="C" type="numerical"/></LogicalDataSpec>)", "E 2664"},
      {R"("X" usageType="active")", R"("C" usageType="target")", "E 2663"},
      {R"(costMatrix="costs")", R"(costMatrix="costs ")", "E 2660"},
      {costs, costs + costs, "E 2608"},
      {R"("4.0")", R"("-1")", "E 2669: The maximum tree depth is negative: -1"},
      {R"("95")", R"("100.5")", "E 2670: The maximum purity is not between 0 and 100: 100.5"},
      {R"("95")", R"("nan")", "E 2670"},
      {R"("20")", R"("-1")", "E 2671"},
      {R"("40")", R"("150")", "W 2693: The cost rate 150"},
      {R"("40")", R"("nan")", "W 2693"},
      {R"("active")", R"("active" weight="2")", "W 2667"},
      {R"("active")", R"("active" outlierTreatment="asMissing")", "W 2668"},
  };
  for (const auto &[piece, other, message] : cases) {
    EXPECT_THAT(read(replaced(buildTask, piece, other)), testing::StartsWith(message)) << other;
    if (message[0] != 'W') continue;
    // Here the code must be exactly 0, while read would also accept a positive one.
    EXPECT_EQ(parameters->checkParameters(), 0) << other;  // it is mended
  }
  // Zero is the lower end of the range for the purity and still allowed.
  EXPECT_EQ(read(replaced(buildTask, R"("95")", R"("0")")), "");
  // Only the tags go: the settings themselves remain, now directly below the task.
  EXPECT_THAT(read(replaced(replaced(buildTask, "<MiningSettings>", ""), "</MiningSettings>", "")),
              testing::StartsWith("E 2613"));
  EXPECT_THAT(read(buildTask, ownTree), testing::StartsWith("E 2661"));
}

TEST_F(TreeParameters, OfATestComeFromItsModel) {
  // With its statistics under another name the model must still be usable; a warning is allowed,
  // an error is not.
  const std::string model = replaced(replaced(ownTree, "<ModelStats>", "<X>"), "</ModelStats>", "</X>");
  ASSERT_THAT(read(testTask, model), Not(testing::StartsWith("E")));
  // This order is neither that of the task's fields (C, X, G) nor that of its columns (X, G, C).
  EXPECT_THAT(parameters->ivModelFieldNames, ElementsAre("G_COL", "C_COL", "X"));
  EXPECT_EQ(parameters->ivTargetFieldName, "C");
  EXPECT_EQ(parameters->ivClassificationResult.getResultType(), QRV_TREE_CLASSIFICATION_TEST);
  EXPECT_TRUE(parameters->ivInputModel.getDOMDocumentElement());

  EXPECT_THAT(read(testTask), testing::StartsWith("E 2662"));
  EXPECT_THAT(read(testTask, "<PMML"), testing::StartsWith("E 2662"));
  // Once the supplementary field S is active it is needed, and the task's data has no such column.
  EXPECT_THAT(read(testTask, replaced(model, "supplementary", "active")), testing::EndsWith("needs: S"));
  EXPECT_THAT(read(testTask, replaced(model, "predicted", "active")), testing::StartsWith("E 2665"));
}

// The base levels report before the derived ones. The second read ends in the constructor with -2.
TEST_F(TreeParameters, TraceTheirWayThroughTheLevels) {
  const TraceFile trace(folder);
  read(buildTask);
  read(testTask, "<PMML");
  expectInOrder(trace.text(), {"Entering QRVTreeClassifParameters ctor with XML settings",
                               "QRVMiningParameters::readParameterXML returned 0",
                               "QRVClassificationParameters::readParameterXML returned 0",
                               "QRVTreeClassifParameters::readParameterXML returned 0",
                               "Leaving QRVTreeClassifParameters ctor with rc=0",
                               "QRVMiningParameters::checkParameters returned 0",
                               "QRVClassificationParameters::checkParameters returned 0",
                               "Leaving QRVTreeClassifParameters::checkParameters with rc=0",
                               "QRVTreeClassifParameters ctor: parse input model returned -2",
                               "Leaving QRVTreeClassifParameters ctor with rc=-2"});
}
