/*
 * Reads single records into a DataVector and writes them as text, to show how blanks, new names
 * and missing values come out in a build, a test and an application of a tree. Each call of readIn
 * starts with new data, settings and model, so a name learned in one call is not known in the
 * next. Checks that follow a call look at the model and global it left.
 */
#include "treeclass/growing.h"

using testing::ElementsAre;

namespace {

// A model that knows the category g and the class c.
class KernelRecord : public GrowingTest {
protected:
  // The values of a record, ? for an unknown one.
  std::string readIn(QRV_UseMode mode, std::vector<Records::Value> values) {
    columns({"X", "G", "C"});
    data->append(std::move(values));
    setUp("");
    model = std::make_unique<QRVDTreeClassifier>(global);
    model->readSettings();
    // Gives g and c the number 0, so that the next name a feature takes up gets 1.
    model->ivFeatures[1]->ivHashTable.convert("g", false);
    model->classFeature().ivHashTable.convert("c", false);
    model->createTestResult();
    global->ivMode = mode;
    global->recordTextMode = mode == QRV_APPLY_MODE;
    data->getNextRecord();

    DataVector record;
    if (record.read(model->ivFeatures, global->ivFields, *global) == DataVector::Skipped) return "skipped";
    std::ostringstream out;
    for (size_t i = 0; i < record.values.size(); ++i)
      out << record.values[i] << (record.known[i] ? " " : "? ");
    return out.str();
  }

  std::unique_ptr<QRVDTreeClassifier> model;
  const Records::Value none;
};

}  // namespace

TEST_F(KernelRecord, HasNewCategoriesOnlyInABuild) {
  EXPECT_EQ(readIn(QRV_TEST_MODE, {"1.5", "g  ", "c"}), "1.5 0 0 ");
  EXPECT_EQ(readIn(QRV_BUILD_MODE, {"1", " g", "c"}), "1 1 0 ");
  EXPECT_EQ(readIn(QRV_TEST_MODE, {"1", "new", "c"}), "1 2? 0 ");
  EXPECT_EQ(readIn(QRV_APPLY_MODE, {"1", "new", "c"}), "1 2 0 ");

  EXPECT_EQ(readIn(QRV_TEST_MODE, {"1", "g", std::string(3000, 'n')}), "1 0 1 ");
  EXPECT_THAT(global->ivTestResult->getLabels(), ElementsAre("c", QRVString(std::string(3000, 'n'))));
}

TEST_F(KernelRecord, HasMissingValuesAsItsModeTells) {
  EXPECT_EQ(readIn(QRV_BUILD_MODE, {"1", "g", none}), "skipped");
  EXPECT_EQ(readIn(QRV_TEST_MODE, {none, none, "c"}), "0? 2? 0 ");
  EXPECT_EQ(readIn(QRV_APPLY_MODE, {none, none, "c"}), "0? 2? 0 ");
  EXPECT_EQ(readIn(QRV_BUILD_MODE, {none, none, "c"}), "0 1 0 ");
  EXPECT_STREQ(model->ivFeatures[1]->ivHashTable.lookup(1), "\"\"");

  const Variable column("QRV_MISS_VAL_X_COL");
  EXPECT_EQ(readIn(QRV_BUILD_MODE, {none, "g", "c"}), "0? 0 0 ");
  const Variable row("QRV_MISS_VAL_X_ROW");
  // Both variables are set here, and the one for rows wins. Once the tree is pruned, the record is
  // kept again and its X just marked as unknown.
  EXPECT_EQ(readIn(QRV_BUILD_MODE, {none, "g", "c"}), "skipped");
  prepare = [](TreeGlobal &settings) { settings.phase = TreeGlobal::PRUNED; };
  EXPECT_EQ(readIn(QRV_BUILD_MODE, {none, "g", "c"}), "0? 0 0 ");
}
