/*
 * Builds trees from small sets of records worked out by hand, and checks shape, confusion counts,
 * error rate, distributions, reports and the codes of raised messages. A test sets up its columns
 * and records first, then lets build() read, grow, prune and classify, or stops earlier with
 * read() or grow(). Each of these calls makes a new global and classifier, so settings needed from
 * the start go through prepare, and changes made to global afterwards last until the next call.
 */
#include "DataArray.h"
#include "QRVDValueMapping.h"
#include "growing.h"

using testing::ElementsAre;

namespace {

class TreeBuild : public GrowingTest {
protected:
  // Row by row, with the actual class outside: lo taken as lo, lo as hi, then hi as lo and hi as
  // hi.
  std::vector<long> confusions() const {
    std::vector<long> counts;
    const long labels = std::ssize(global->ivTestResult->getLabels());
    for (long actual = 0; actual < labels; ++actual)
      for (long predicted = 0; predicted < labels; ++predicted)
        counts.push_back(global->ivTestResult->getCount(actual, predicted));
    return counts;
  }
};

// Fails in one of its passes, after ten records.
class BrokenInput : public QRVInputFilter {
public:
  // The number counts down at each open, so with 2 it is 1 in the first pass and 0 in the second,
  // the one that breaks.
  BrokenInput(QRVDataInput &input, int pass) : QRVInputFilter(input), ivPassesLeft(pass) {}
  short open() override {
    --ivPassesLeft;
    return ivInput.open();
  }
  bool getNextRecord() override { return getState() != FAILED && ivInput.getNextRecord(); }
  State getState() const override {
    // FAILED shows once the tenth record has been read, which ends getNextRecord before it asks
    // for the eleventh.
    return ivPassesLeft == 0 && getRecordNumber() == 10 ? FAILED : ivInput.getState();
  }
  long getInputSize() override { return -1; }

private:
  int ivPassesLeft;
};

}  // namespace

TEST_F(TreeBuild, ClassifiesItsTrainingRecords) {
  fortyRecords();
  ASSERT_EQ(build(), 0);
  EXPECT_EQ(shape(false), "lo40 X<21.5(lo21* hi19 G=a=c(hi10* lo9*))");
  // The two errors are the exceptions 7 and 33, both hi: 7 lies below 21.5 and 33 in group b,
  // where lo prevails. 2 of 40 make the error rate of 5.
  EXPECT_THAT(confusions(), ElementsAre(28, 0, 2, 10));
  EXPECT_EQ(global->ivErrorRate, 5);
  EXPECT_EQ(std::pair(global->leafCount, global->nodeCount), std::pair(6, 5));
  EXPECT_THAT(root().child(1)._distr[0][1]->ivCounts, ElementsAre(4, 5, 5, 5));  // b, c, d, a
  // Row 0 counts all classes and row 2 the second one, hi. Its X values are 7, 22, 24 and so on to
  // 40, and ten equal ranges from 1 to 40 are 3.9 wide, so 7 falls into the second and 40 into the
  // last.
  EXPECT_THAT(root()._distr[2][0]->ivCounts, ElementsAre(0, 1, 0, 0, 0, 2, 2, 2, 3, 2));
  EXPECT_EQ(data->getState(), QRVDataInput::CLOSED);
  EXPECT_EQ(data->getFields()[0]->getFieldType(), QRV_CONTINUOUS);
  EXPECT_EQ(classifier->initializeResult(), 0);
  EXPECT_THAT(raised(), ElementsAre());

  // With one class named, all records are predicted as that class and fill its column alone; a
  // name that is no class leaves the predictions as they were.
  ASSERT_EQ(build("-gains hi"), 0);
  EXPECT_THAT(confusions(), ElementsAre(0, 28, 0, 12));
  ASSERT_EQ(build("-confidenceOnlyforClass lo"), 0);
  EXPECT_THAT(confusions(), ElementsAre(28, 0, 12, 0));
  ASSERT_EQ(build("-gains other"), 0);
  EXPECT_EQ(global->ivErrorRate, 5);
}

TEST_F(TreeBuild, ReportsItsTreeUnderTheLabelOfItsState) {
  fortyRecords();
  std::stringstream report;
  prepare = [&report](TreeGlobal &settings) { settings.ivOut = &report; };
  ASSERT_EQ(read(), 0);
  classifier->ReportCurrentState();
  EXPECT_EQ(report.str(), "");
  ASSERT_EQ(classifier->build(), 0);
  const std::string grown = shape();
  classifier->ReportCurrentState();
  EXPECT_THAT(report.str(), testing::StartsWith("\nQRVSLIQLABEL___ unpruned.tree\nCommand Line: \n"));
  ASSERT_EQ(classifier->pruneTree(), 0);
  classifier->ReportCurrentState();

  QRVDTreeClassifier reader(std::make_shared<QRVDTreeGlobal>());
  ASSERT_EQ(reader.readTree("QRVSLIQLABEL___  pruned.tree", report, false), 0);
  EXPECT_EQ(shapeOf(reader), grown);  // the text has the pruned nodes too, and no marks
}

TEST_F(TreeBuild, ReportsATreeThatCanBeReadAgainHoweverItWasPruned) {
  for (const char *options : {"-pruning m", "-pruning M", "-pruning B"}) {
    noisyRecords(100);
    std::stringstream report;
    prepare = [&report](TreeGlobal &settings) { settings.ivOut = &report; };
    ASSERT_EQ(build(options), 0);
    classifier->ReportCurrentState();
    QRVDTreeClassifier reader(std::make_shared<QRVDTreeGlobal>());
    ASSERT_EQ(reader.readTree("QRVSLIQLABEL___  pruned.tree", report, false), 0) << options;
    EXPECT_EQ(reader.ivRoot->countNodes(), root().countNodes()) << options;
  }
}

TEST_F(TreeBuild, NeedsRecordsOfTwoClassesButNoOtherField) {
  columns({"C"});
  data->append({std::nullopt});
  EXPECT_EQ(read(), -2);
  data->append({"a"});
  EXPECT_EQ(read(), -2);
  EXPECT_THAT(raised(), ElementsAre(8454, 8452));
  for (int i = 0; i < 2; ++i) data->append({"b"});
  ASSERT_EQ(build(), 0);
  EXPECT_EQ(shape(), "b3");

  columns({"C"});
  data->append({std::nullopt});
  // The classifier built above stays and only its input is exchanged: read() would make a new one
  // and fail before classifyData is reached.
  global->ivDataInput = data.get();
  global->ivFields = data->getFields();
  global->ivClassField = global->ivFields.back();
  EXPECT_EQ(classifier->classifyData(false), -2);
  EXPECT_THAT(raised(), ElementsAre(8451));
}

TEST_F(TreeBuild, EndsWithDataThatCannotBeReadToItsEnd) {
  for (const int pass : {1, 2}) {
    fortyRecords();
    BrokenInput broken(*data, pass);
    input = &broken;
    EXPECT_EQ(build(), -2) << pass;
    EXPECT_TRUE(global->onDisk);  // as it cannot tell its size
    EXPECT_EQ(global->phase, pass == 1 ? TreeGlobal::NOT_GROWN : TreeGlobal::PRUNED);
  }
}

TEST_F(TreeBuild, GrowsFromASampleAndClassifiesAll) {
  columns({"X", "C"});
  for (int row = 1; row <= 100; ++row)
    data->append({std::to_string(row), row == 100 ? "rare" : row < 50 ? "a" : "b"});
  DataArray::_rand = 1;
  ASSERT_EQ(build("-S"), 0);
  // The split lies midway between the sampled values 44 and 52. So of the 49 records of class a,
  // 48 and 49 come out as b, and the one rare record, which is not in the sample, still gets a row
  // of its own.
  EXPECT_EQ(shape(false), "b14 X<48(a6 b8*)");
  EXPECT_EQ(classifier->ivFeatures[0]->sum(),
            2 + 6 + 10 + 11 + 22 + 44 + 52 + 57 + 60 + 64 + 75 + 76 + 79 + 88);
  EXPECT_THAT(confusions(), ElementsAre(47, 2, 0, 0, 50, 0, 0, 1, 0));
  EXPECT_THAT(raised(), ElementsAre());
}

TEST_F(TreeBuild, MakesErrorsOnRareClassesDearWhenAsked) {
  columns({"C"});
  for (int i = 0; i < 10; ++i) data->append({i < 9 ? "often" : "rare"});
  const Variable skewed("QRV_SKEWED_DATA");
  ASSERT_EQ(grow(), 0);
  EXPECT_TRUE(global->ivCostMatrixGiven && global->ivCostMatrixAdjusted);
  // Rows are actual and columns predicted classes: taking the rare record for often costs 9, as
  // there are 9 of those to 1. Divided by the root of their product, 3, the costs 9 and 1 become 3
  // and 1/3.
  EXPECT_EQ(std::pair(global->ivGivenCostMatrix[1][0], global->ivGivenCostMatrix[0][1]), std::pair(9.0, 1.0));
  EXPECT_DOUBLE_EQ(global->ivCostMatrix[1][0], 3);
  EXPECT_DOUBLE_EQ(global->ivCostMatrix[0][1], 1 / 3.0);
}

TEST_F(TreeBuild, KnowsTheClassesOfACostMatrixWithBlanksBehindThem) {
  fortyRecords();
  auto table = std::make_unique<Records>();
  for (const char *name : {"ACTUAL", "PREDICTED", "COST"})
    table->add<QRVCategoricalField>(name, QRV_CATEGORICAL);
  table->append({"hi ", "lo", "5"});
  table->append({"lo", "hi  ", "3"});
  short rc = 0;
  const QRVDValueMapping costs(rc, std::move(table), {"ACTUAL", "PREDICTED"}, "COST");
  prepare = [&costs](TreeGlobal &settings) { settings.costMatrixSource = &costs; };
  ASSERT_EQ(grow(), 0);
  EXPECT_EQ(std::pair(global->ivGivenCostMatrix[1][0], global->ivGivenCostMatrix[0][1]), std::pair(5.0, 3.0));
}

TEST_F(TreeBuild, NormalizesCostsWhoseProductIsNoNumber) {
  fortyRecords();
  ASSERT_EQ(read(), 0);
  QRVDTreeMatrix &costs = global->ivCostMatrix;
  // The costs c and 4c have 2c as the root of their product, which gives 0.5 and 2. The product
  // itself would be 4e400, infinite as a double, or 4e-640, which is zero.
  for (const double cost : {1e200, 1e-320}) {
    costs[0][1] = cost;
    costs[1][0] = 4 * cost;
    classifier->normalizeCostMatrix();
    EXPECT_NEAR(costs[0][1], 0.5, 1e-9);
    EXPECT_NEAR(costs[1][0], 2, 1e-9);
  }
}

TEST_F(TreeBuild, GivesUpDistributionsThatAreTooLarge) {
  fortyRecords();
  ASSERT_EQ(build("-distrSizeThreshold 132"), 0);  // 3 rows, 11 nodes, 4 categories
  EXPECT_FALSE(root()._distr.empty());
  ASSERT_EQ(build("-distrSizeThreshold 131"), 0);
  EXPECT_TRUE(root()._distr.empty());
  EXPECT_THAT(raised(), ElementsAre(8455));

  ASSERT_EQ(grow(), 0);
  EXPECT_EQ(global->memoryInUse, 11 * (116 + 5 * 2) + 5 * 8);
  global->memoryBudget = global->memoryInUse + 100;  // for those of two nodes
  classifier->genDistr();
  // Child 0 still gets its distributions and child 1 finds no room for them. That is reported, but
  // the tree classifies without them.
  EXPECT_TRUE(!root().child(0)._distr.empty() && root().child(1)._distr.empty());
  EXPECT_THAT(raised(), ElementsAre(8601));
  EXPECT_EQ(classifier->classifyData(false), 0);
}

TEST_F(TreeBuild, KeepsNumbersBeyondTheFloatsFinite) {
  columns({"X", "C"});
  for (int i = 0; i < 20; ++i) data->append({i % 2 ? "1e100" : "-1e100", i % 2 ? "a" : "b"});
  ASSERT_EQ(build(), 0);
  // Both numbers are beyond the largest float, about 3.4e38. As infinities they would have no
  // midpoint, since their sum is no number; the threshold 0 shows that they were kept finite.
  EXPECT_EQ(shape(), "b20 X<0(b10* a10)");
  std::ostringstream text;
  QRVUXMLostream out(text);
  root().writeModelStatsXML(out, *classifier);
  EXPECT_THAT(text.str(), Not(testing::ContainsRegex("\"-?(inf|nan)")));
}

TEST_F(TreeBuild, TellsManyClassesApartAlsoWhereAValueIsMissing) {
  columns({"X", "C"});
  for (int i = 0; i < 120; ++i) data->append({std::to_string(i), "c" + std::to_string(i / 10)});
  for (int i = 0; i < 3; ++i) data->append({"200", "c11"});
  data->append({std::nullopt, "c11"});  // it goes to all leaves, and gets the most frequent class
  ASSERT_EQ(build(), 0);
  EXPECT_EQ(global->ivErrorRate, 0);
}

TEST_F(TreeBuild, RefusesATargetThatIsAKeyAlsoInOtherData) {
  columns({"C"});
  for (const char *label : {"a", "b"}) data->append({label});
  ASSERT_EQ(build(), 0);
  // With a and b that makes cvMaxClasses + 1 labels, one too many both for the finished tree and
  // for a new one.
  for (int i = 2; i <= QRVDTreeClassifier::cvMaxClasses; ++i) data->append({std::to_string(i)});
  EXPECT_EQ(classifier->classifyData(true), -2);
  EXPECT_EQ(read(), -2);
  EXPECT_THAT(raised(), ElementsAre(8505, 8505));
}
