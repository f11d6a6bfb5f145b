/*
 * Grows trees all the way from records to lists to nodes, and checks that the result does not
 * depend on where the lists lie or in which order the nodes are grown, and that a failing file
 * ends the run. The lists are written by read() and used up by build(), so a test that wants the
 * growth to fail brings in the fault between the two. The files go to the folder lists, where
 * nbListFiles tells whether any are left.
 */
#include "BF_GSClassifier.h"
#include "QRVMatrix2DataCursor.h"
#include "fullDisk.h"
#include "treeclass/growing.h"

using testing::ElementsAre;

namespace {

using Growth = GrowingTest;

// Its files lose their second halves before the tree grows.
class LosingClassifier : public SPRINTClassifier {
public:
  using SPRINTClassifier::SPRINTClassifier;

private:
  short growDecisionTree() override {
    for (const auto &file : std::filesystem::directory_iterator(treeGlobal.ivWorkingDirectory.c_str()))
      resize_file(file, file.file_size() / 2);
    return SPRINTClassifier::growDecisionTree();
  }
};

}  // namespace

TEST_F(Growth, GivesTheSameTreeInEveryWay) {
  for (const auto &[target, records] : {std::pair("C", 9000), {"Y", 300}}) {  // also lists of some blocks
    noisyRecords(records, target);
    const std::string limit = records > 1000 ? "-growthDepth 5 " : "";
    ASSERT_EQ(grow(limit), 0);
    const std::string tree = shape();
    EXPECT_GT(root().countLeaves(), 12);
    for (const char *options :
         {"-unified", "-depthFirst", "-onDisk -multiple", "-onDisk -unified -depthFirst"}) {
      ASSERT_EQ(grow(limit + options), 0);
      EXPECT_EQ(shape(), tree) << options;
      EXPECT_EQ(nbListFiles(), 0);
    }
    for (const char *options : {"", "-onDisk"}) {
      ASSERT_EQ(grow<BF_GSClassifier>(limit + options), 0);
      EXPECT_EQ(shape(), tree) << "with a class list " << options;
    }
  }
  EXPECT_THAT(raised(), ElementsAre());
}

TEST_F(Growth, GoesToDiskWhenTheListsExceedTheBudget) {
  fortyRecords();
  // 1920 bytes are just enough to stay in memory; with one less, two files appear.
  for (const long budget : {40 * 4 * 12, 40 * 4 * 12 - 1}) {
    prepare = [budget](TreeGlobal &settings) { settings.memoryBudget = budget; };
    ASSERT_EQ(read(), 0);
    EXPECT_EQ(nbListFiles(), budget < 40 * 4 * 12 ? 2 : 0);
  }
  EXPECT_EQ(classifier->build(), 0);  // whatever it has to report
  EXPECT_THAT(raised(), ElementsAre(8505, 8505, 8505, 8505));
}

// The counts of a column of names, with a row for each name and in it a number for each class.
TEST_F(Growth, BooksTheCountsOfManyCategoriesAndClasses) {
  columns({"NAME", "C"});
  for (int i = 0; i < 2000; ++i) data->append({"n" + std::to_string(i), std::to_string(i % 200)});
  ASSERT_EQ(grow("-buf 1 -growthDepth 2"), 0);
  EXPECT_THAT(raised(), ElementsAre(8505, 8505));
  // 140000 names by 8000 classes would need 1.12e9 counts, which read() refuses, while the tree
  // for the 2000 by 200 above still grows.
  for (int i = 2000; i < 140000; ++i) data->append({"n" + std::to_string(i), std::to_string(i % 8000)});
  EXPECT_EQ(read(), -2);
  EXPECT_THAT(raised(), ElementsAre(8505));
  EXPECT_THAT(raisedTexts, testing::HasSubstr("(NAME has too many values)"));
}

TEST_F(Growth, PredictsTheCellsOfAMatrix) {
  QRVDMatrix<double> cells(4, 4);
  for (int row = 0; row < 4; ++row)
    for (int column = 0; column < 4; ++column)
      cells.setElement(row, column, row == 1 ? 20 : column == 2 ? 8 : 2);
  short rc = 0;
  QRVMatrix2DataCursor matrix(rc, "M", {"a", "b", "c", "d"}, cells);
  input = &matrix;
  ASSERT_EQ(build("-pruning m"), 0);
  const std::string row = matrix.getFields()[0]->getName().c_str(),
                    column = matrix.getFields()[1]->getName().c_str();
  // Each node shows its mean and its number of cells: all 16 add up to 122, which gives 7.625, and
  // the 12 outside row b to 42, which gives 3.5. The leaves hold equal cells, so no error is left.
  EXPECT_EQ(shape(false), "7.625/16 " + row + "=b(20/4 3.5/12 " + column + "=c(8/3 2/9*))");
  EXPECT_EQ(root().diffSq(), 0);
  EXPECT_EQ(global->ivSquaredErrorSum, 0);
}

TEST_F(Growth, GoesAsDeepAsItHasRecords) {
  columns({"X", "C"});
  for (int i = 1; i <= 1000; ++i) data->append({std::to_string(i), i % 2 ? "a" : "b"});
  ASSERT_EQ(build("-depthFirst"), 0);
  EXPECT_EQ(root().countNodes(), 996);
  // Neighbours differ in class all along, so pruning goes back to the root. It predicts a for all,
  // which is wrong for the 500 records of b.
  EXPECT_EQ(shape(false), "a1000*");
  EXPECT_EQ(global->ivErrorRate, 50);
}

TEST_F(Growth, EndsWhenItsFilesFail) {
  noisyRecords(2000);
  EXPECT_EQ(grow("-onDisk -space " + lists / "missing"), -2);
  EXPECT_THAT(raised(), ElementsAre(8512));
  EXPECT_THAT(raisedTexts, testing::HasSubstr("(No such file or directory)"));
  EXPECT_EQ(grow<LosingClassifier>("-onDisk"), -2);
  EXPECT_THAT(raised(), ElementsAre(8509, 8416));
  EXPECT_EQ(nbListFiles(), 0);

  ASSERT_EQ(read("-onDisk"), 0);
  // A list of 2000 entries of 12 bytes takes 24000, a little more than this. It is set after
  // read(), which has to write whole lists, and stays in force for the read() below.
  const FullDisk full(23000);
  EXPECT_EQ(classifier->build(), -2);  // in the sort
  EXPECT_EQ(read("-onDisk"), -2);
  EXPECT_THAT(raised(), ElementsAre(8503, 8503));
}

TEST_F(Growth, EndsWhenTheEntriesOfChildrenCannotBeWritten) {
  // Without a numeric column there is no list to sort by value, so build() gets as far as writing
  // the children.
  columns({"G", "H", "C"});
  for (int i = 0; i < 2000; ++i) data->append({i % 2 ? "g" : "h", i % 3 ? "g" : "h", i % 7 ? "a" : "b"});
  ASSERT_EQ(read("-onDisk"), 0);
  const FullDisk full(23000);
  EXPECT_EQ(classifier->build(), -2);
  EXPECT_THAT(raised(), ElementsAre(8503, 8416, 8421));
  EXPECT_EQ(nbListFiles(), 0);
}
