/*
 * Runs the building of a tree classifier, its test and the joining of both against a small
 * database table, and checks the traced steps, the rates and the failures. Settings are written as
 * a DataMining document, parsed into the fixture's parameters and handed to the build, which
 * returns a headed model. A test task is made from the bare tree of such a model and can then be
 * run on any tree for the same target. Messaging has to be set up before a build or test, since
 * without it the run counts as cancelled.
 */
#include "qrvTreeClassBuild.h"

#include "TreeRun.h"
#include "growing.h"
#include "kernelTrace.h"
#include "messaging/messaging.h"
#include "messaging/reportTables.h"
#include "qrvTreeClassTest.h"

using testing::ElementsAre;

namespace {

const std::string miningData =
    "<MiningData name='D' tableName='T'><Column name='X' alias='X'/><Column name='C' "
    "alias='class'/></MiningData>";
const std::string dataSpec =
    "<LogicalDataSpec><MiningField name='X' type='numerical'/><MiningField name='class' type='categorical'/>"
    "</LogicalDataSpec>";

// Keeps the connection, the one set of parameters and the latest model together. Making new
// parameters ends the former ones, but a model already built stays usable.
class BuildEntry : public RoutineTest {
protected:
  // Eight rows, with a for X up to 3 and b above: a single leaf predicts b and misses 3 of 8,
  // which is 37.5 percent, while one split on X misses none.
  BuildEntry() {
    database.run("CREATE TABLE T (X INTEGER, C CHAR(1))");
    database.run("INSERT INTO T VALUES (1, 'a'), (2, 'a'), (3, 'a')");
    database.run("INSERT INTO T VALUES (4, 'b'), (5, 'b'), (6, 'b'), (7, 'b'), (8, 'b')");
  }

  // The three texts go into different places: the power options into MiningSettings, the tree
  // settings into TreeClasSettings and the data into MiningTask, where validData adds a validation
  // to the build. Each call replaces the parameters, so a reference from an earlier call then
  // shows the new settings.
  QRVTreeClassifParameters &parametersWith(const std::string &powerOptions,
                                           const std::string &treeSettings = "",
                                           const std::string &data = "") {
    short rc = 0;
    parameters.emplace(
        rc,
        "<DataMining><MiningTask trainData='D' " + data + ">" + miningData +
            "<MiningSettings powerOptions='" + powerOptions + "'>" + dataSpec +
            "<ClasSettings costRate='40'><TreeClasSettings " + treeSettings +
            "/></ClasSettings><FieldUsageEntry field='class' usageType='target'/></MiningSettings>"
            "</MiningTask></DataMining>",
        connection);
    EXPECT_EQ(rc, 0);
    return *parameters;
  }

  // Replaces the parameters by those of a test task for the given tree. The model's text is
  // UTF-16BE, and the context has to say so.
  QRVTreeClassifParameters &testTaskFor(QRVHeadedModel &tree) {
    const QRVDMemData document{tree.getPMMLOfBareTree().value()};
    const QRVLangContext context{.isUTF16BE = true};
    short rc = 0;
    parameters.emplace(rc,
                       "<DataMining><ClasTestTask>" + miningData + dataSpec + "</ClasTestTask></DataMining>",
                       connection, &document, &context);
    EXPECT_EQ(rc, 0);
    return *parameters;
  }

  QRVHRXDatabaseDescrCS connection{QRVHRXDatabaseDescrCS::ofCaller};
  std::optional<QRVTreeClassifParameters> parameters;
  std::unique_ptr<QRVHeadedModel> model;
};

}  // namespace

TEST_F(BuildEntry, TracesItsStepsAndMakesAModelThatKnowsItsRates) {
  const Messages messages;
  const KernelTrace trace(QRVTRC_MOST);
  short rc = qrvTreeClassBuild(parametersWith("", "maxTreeDepth='1'"), model);
  // A depth of 1 allows the root alone, hence the 0 splits in the trace and the 3 misses below.
  ASSERT_EQ(rc, 0);
  EXPECT_THAT(trace.lines(),
              ElementsAre("qrvTreeClassBuild begin", "modelingInit called", "initialize called",
                          "build called", "0 splits with -growthDepth 1 -growthSize 5 -growthPurity 100",
                          "pruneTree called", "classifyData called", "initializeResult called",
                          "setTreeClassifier called", "QRVHeadedModel ctor called", "qrvTreeClassBuild end"));
  EXPECT_EQ(model->getErrorRate(rc), 37.5);
  // The cost rate is the one from the settings, not a result of the records.
  EXPECT_EQ(model->getCostRate(rc), 40);
  EXPECT_EQ(model->getTargetField(rc), "class");
  // The result keeps the tree, and with it the settings of the run.
  EXPECT_EQ(parameters->ivClassificationResult.getTreeClassifier()->ivRoot->nodeMisses(), 3);
}

TEST_F(BuildEntry, TracesItsValidationAndKeepsTheRatesOfTheTraining) {
  const Messages messages;
  const KernelTrace trace(QRVTRC_MOST);
  short rc = qrvTreeClassBuild(parametersWith("", "maxTreeDepth='1'", "validData='D'"), model);
  ASSERT_EQ(rc, 0);
  const std::vector<std::string> lines = trace.lines();
  // Only the part from the test onwards is compared. If the first line were absent, find would
  // return the end and the comparison would fail on an empty list.
  EXPECT_THAT(
      std::vector(std::ranges::find(lines, "qrvTreeClassTest called"), lines.end()),
      ElementsAre("qrvTreeClassTest called", "qrvTreeClassTest begin",
                  "modelingInit(pTreeSettings, GlobalObj) called", "classifier->initialize() called",
                  "getPMMLUTF16BEInBuffer called", "parseDocument called", "readTreeXML called",
                  "prepareTree4Classify called", "classifyData called", "initializeResult called",
                  "setTreeClassifier called", "QRVHeadedModel ctor called", "qrvTreeClassTest end",
                  "qrvTreeClassCombineTrainingAndTest called", "qrvTreeClassCombineTrainingAndTest begin",
                  "qrvTreeClassCombineTrainingAndTest end", "qrvTreeClassBuild end"));
  EXPECT_EQ(model->getErrorRate(rc), 37.5);
  EXPECT_EQ(model->getType(), QRV_TREE_CLASSIFICATION);
}

TEST_F(BuildEntry, ATestParsesItsModelOnceAndWithoutWhatNoRecordNeeds) {
  const Messages messages;
  // Rows with X above 50 get a. Of the others four in ten do, by the last digit of I * 7919: I = 7
  // gives 55433 and so a, I = 1 gives 7919 and so b. This noise makes the tree grow nodes that
  // pruning takes away again, which the prunedNodes piece below needs.
  database.run(
      "INSERT INTO T WITH RECURSIVE S (I) AS (SELECT 1 UNION ALL SELECT I + 1 FROM S WHERE I < 400) "
      "SELECT I % 97, iif(I * 7919 % 10 < 4 OR I % 97 > 50, 'a', 'b') FROM S");
  ASSERT_EQ(qrvTreeClassBuild(parametersWith("", "", "validData='D'"), model), 0);
  const std::string_view bare = model->getPMMLOfBareTree().value();
  // Models hold UTF-16BE, in which a search for plain text would find nothing, so they are
  // converted first.
  const auto text = [](std::string_view pmml) {
    int ok;
    return std::string(QRVHeadedModel::convertToCodepage(pmml, "UTF-8", ok).view());
  };
  for (const char *piece : {"<Partition ", "prunedNodes\"><Node ", "x-type=\"validation\""}) {
    EXPECT_THAT(text(model->getPMMLUTF16BEInBuffer().value()), testing::HasSubstr(piece));
    EXPECT_THAT(text(bare), Not(testing::HasSubstr(piece)));
  }

  QRVTreeClassifParameters &task = testTaskFor(*model);
  std::unique_ptr<QRVHeadedModel> test;
  EXPECT_EQ(qrvTreeClassTest(task, test, *model), 0);
  short rc = 0;
  EXPECT_EQ(test->getErrorRate(rc), model->getErrorRate(rc));
  // The task's own input model is left without a parsed document, as the test worked from the
  // model passed to it.
  EXPECT_FALSE(task.ivInputModel.getDOMDocumentElement());
}

TEST_F(BuildEntry, ATestTakesTheTreeThatItIsGivenWhicheverItsTaskWasMadeFor) {
  const Messages messages;
  std::unique_ptr<QRVHeadedModel> leaf, test;
  ASSERT_EQ(qrvTreeClassBuild(parametersWith("", "maxTreeDepth='1'"), leaf), 0);
  ASSERT_EQ(qrvTreeClassBuild(parametersWith("-pruneFactor 0"), model), 0);
  QRVTreeClassifParameters &task = testTaskFor(*model);
  // The task was made for the split tree but gets the leaf first, and then its own tree twice, so
  // anything kept from an earlier run would spoil a later rate.
  const std::pair<QRVHeadedModel *, double> cases[] = {
      {leaf.get(), 37.5}, {model.get(), 0}, {model.get(), 0}};
  for (const auto &[tree, errorRate] : cases) {
    short rc = qrvTreeClassTest(task, test, *tree);
    ASSERT_EQ(rc, 0);
    EXPECT_EQ(test->getErrorRate(rc), errorRate);
  }
}

TEST_F(BuildEntry, ATestTakesNoTreeThatPredictsAnotherField) {
  Messages messages;
  ASSERT_EQ(qrvTreeClassBuild(parametersWith(""), model), 0);
  QRVTreeClassifParameters &task = testTaskFor(*model);
  // The target of the task is called class. Field C carries that as its display name and is
  // accepted, while OTHER is refused with 8664.
  const std::string fields =
      "<DataField name='C' displayName='class' optype='categorical'><Value value='a'/></DataField>"
      "<DataField name='OTHER' optype='categorical'><Value value='a'/></DataField>";
  for (const auto &[predicted, status] : {std::pair("C", 0), {"OTHER", -2}}) {
    const auto tree = QRVHeadedModel::fromBuffer(
        "<PMML version='2.0'><Header copyright='" + std::string(QRVDResult::cvCopyright) +
        "'/><DataDictionary>" + fields + "</DataDictionary><TreeModel><MiningSchema><MiningField name='" +
        predicted + "' usageType='predicted'/></MiningSchema><Node score='a'/></TreeModel></PMML>");
    std::unique_ptr<QRVHeadedModel> test;
    EXPECT_EQ(qrvTreeClassTest(task, test, *tree), status) << predicted;
  }
  EXPECT_EQ(messages.take(), 8664);
}

TEST_F(BuildEntry, ADamagedModelIsNeitherTestedNorCombined) {
  Messages messages;
  ASSERT_EQ(qrvTreeClassBuild(parametersWith(""), model), 0);
  // The bytes are a copy, so model itself stays intact and can serve as the sound half of the
  // combination below.
  std::string bytes(model->getHeadedModelInBuffer());
  ++bytes[model->getHeaderLength() - 1];  // of the check value
  std::unique_ptr<QRVHeadedModel> damaged = QRVHeadedModel::fromBuffer(bytes), test;

  const KernelTrace trace(QRVTRC_MOST);
  EXPECT_EQ(qrvTreeClassTest(parametersWith("", "", "validData='D'"), test, *damaged), -2);
  EXPECT_EQ(test, nullptr);
  EXPECT_EQ(messages.take(), 1811);
  // Here the damaged model stands in the place of the training, after it stood in the place of the
  // tree to test above.
  EXPECT_EQ(qrvTreeClassCombineTrainingAndTest(*model, damaged), -2);
  EXPECT_EQ(trace.lines().back(), "qrvTreeClassCombineTrainingAndTest end (1)");
}

// With -unified the second level is evaluated already, so that its first read is that for the distribution.
TEST_F(BuildEntry, EndsWhenItsListsAreLostBetweenTwoLevels) {
  const Folder lists;
  // Cuts each list file down to nothing but leaves it in place, so that opening it still works and
  // reading it finds no data.
  database.defineFunction("LOSE_LISTS", 0, [&](auto) {
    for (const auto &file : std::filesystem::directory_iterator(lists.path())) resize_file(file, 0);
    return hrx::Value();
  });
  // With a on both sides of b, one split can't separate the classes, so growth has to go on to a
  // second level.
  database.run("INSERT INTO T VALUES (9, 'a'), (10, 'a')");
  database.run(createProgressTable);
  // The progress reports are written to a table of the same database. The row for message 8632
  // sets off the trigger and so the loss of the lists, while the build is still running.
  database.run(
      "CREATE TEMP TRIGGER LEVEL AFTER INSERT ON PROGRESS WHEN NEW.MESSAGEID = 8632 "
      "BEGIN SELECT LOSE_LISTS(); END");
  const std::string log = folder / "error.log";
  Connection toTables;
  QRVMsg::init({.errorFile = log.c_str(), .connection = &toTables});
  EXPECT_EQ(QRVMsg::getInstance()->iinitStatus("PROGRESS", true), 0) << contentOf(log);
  EXPECT_EQ(qrvTreeClassBuild(parametersWith("-onDisk -unified -space " + lists / ""), model), -2);
  QRVMsg::exit();
  expectInOrder(contentOf(log), {"E 8509", "E 8416", "trial splitting", "E 8421"});
  // The failed build has to remove its list files as well.
  EXPECT_TRUE(std::filesystem::is_empty(lists.path()));
}

TEST_F(BuildEntry, LetsPowerOptionsWinOverTheSettings) {
  const Messages messages;
  const Variable skip("QRV_TREE_SKIP_CATEG_KEY_FIELDS");
  TreeGlobal global;
  parametersWith("-QRV_WORKING_DIRECTORY /work -growthSize 7",
                 "maxTreeDepth='8' maxPurity='95' minRecords='20'");
  ASSERT_EQ(modelingInit(*parameters, global), 0);
  // The size of 7 comes from the power options and beats minRecords, while depth and purity, which
  // they don't name, come from the settings, with 95 percent held as 0.95.
  EXPECT_EQ(std::tuple(global.growthDepth, global.growthPurity, global.growthSize), std::tuple(8, 0.95F, 7));
  EXPECT_EQ(global.ivWorkingDirectory, "/work");
  EXPECT_TRUE(global.skipCategKeyFields);

  TreeGlobal other;
  ASSERT_EQ(modelingInit(parametersWith("", "maxTreeDepth='0' maxPurity='0' minRecords='0'"), other), 0);
  // A setting of 0 sets no limit of its own: the depth becomes INT_MAX, the purity 1 and the size
  // 5.
  EXPECT_EQ(std::tuple(other.growthDepth, other.growthPurity, other.growthSize), std::tuple(INT_MAX, 1, 5));
}

TEST_F(BuildEntry, CountsAsCancelledWithoutMessaging) {
  EXPECT_EQ(qrvTreeClassBuild(parametersWith(""), model), -2);
  EXPECT_EQ(model, nullptr);
  // The cancelled build leaves no tree behind in the parameters either.
  EXPECT_EQ(parameters->ivClassificationResult.getTreeClassifier(), nullptr);
}
