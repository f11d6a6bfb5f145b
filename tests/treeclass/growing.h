// A test that grows trees from records of its own.
#pragma once

#include <random>

#include "SPRINTClassifier.h"
#include "TreeOptions.h"
#include "dataIO/records.h"
#include "messaging/raised.h"

// An environment variable that is set while this lives.
struct Variable {
  explicit Variable(const char *variableName) : name(variableName) { setenv(name, "", 1); }
  ~Variable() { unsetenv(name); }
  const char *name;
};

// Each node with its prediction and its records, * when it is pruned, and its test with its children:
// "lo40 X<21.5(lo21* hi19)". Without the hidden ones, nothing below a pruned node.
inline std::string shapeOf(const QRVDTreeClassifier &model, bool withHidden = true) {
  std::ostringstream out;
  out.precision(9);
  const auto isShown = [&](const TreeNode &node) { return withHidden ? !node.isLeaf() : !node.decides(); };
  const auto enter = [&](const TreeNode &node) {
    if (node._parent && !node.isFirstChild()) out << ' ';
    if (model.classFeature().hasCategories())
      out << model.classFeature().ivHashTable.lookup(static_cast<int>(node._label));
    else
      out << node._label << '/';
    out << node._points << (node._pruned ? "*" : "");
    if (!isShown(node)) return false;
    const QRVDTreeFeature &feature = *node._test->ivFeature;
    out << ' ' << feature.name();
    if (!feature.hasCategories()) out << '<' << node._test->ivThreshold;
    for (const int id : node._test->ivSet.ids()) out << '=' << feature.ivHashTable.lookup(id);
    out << '(';
    return true;
  };
  qrvWalkTree(std::as_const(*model.ivRoot), enter,
              [&](const TreeNode &node) { out << (isShown(node) ? ")" : ""); });
  return out.str();
}

class GrowingTest : public RaisingTest {
protected:
  // Fields by their names: those that begin with X or Y are numeric. The last one is the target.
  void columns(std::initializer_list<const char *> names) {
    data = std::make_unique<Records>();
    input = data.get();
    for (const char *name : names) {
      if (*name == 'X' || *name == 'Y')
        data->add<QRVNumericField>(name, QRV_NUMERIC);
      else
        data->add<QRVCategoricalField>(name, QRV_CATEGORICAL);
    }
  }

  // 28 lo and 12 hi: hi above 20 in the groups a and c, with two exceptions.
  void fortyRecords() {
    columns({"X", "G", "C"});
    for (int i = 1; i <= 40; ++i) {
      const bool isHigh = (i > 20 && i % 2 == 0) != (i == 7 || i == 33);
      data->append({std::to_string(i), std::string(1, "abcd"[i % 4]), isHigh ? "hi" : "lo"});
    }
  }

  // With many equal values and scores, few and many categories, and much noise. The target has three classes.
  void noisyRecords(int count, const char *target = "C", unsigned seed = 1) {
    columns({"X1", "FEW", "X2", "MANY", target});
    std::minstd_rand random(seed);
    for (int i = 0; i < count; ++i) {
      const unsigned x1 = random() % 12, few = random() % 6, x2 = random() % 1000, many = random() % 40;
      const unsigned group =
          random() % 4 == 0 ? random() % 3 : (x1 / 6 + (few < 2) + (many % 5 < 2) + x2 / 800) % 3;
      data->append({std::to_string(x1), "f" + std::to_string(few), std::to_string(x2 / 7.0 - 50),
                    "m" + std::to_string(many), std::to_string(group)});
    }
  }

  // The steps of a build, each with those before it.
  void setUp(const std::string &options) {
    classifier.reset();
    global = std::make_shared<TreeGlobal>();
    global->ivWorkingDirectory = lists.path();
    global->ivParameters = {
        .data = input, .targetFieldName = input->getFields().back()->getName(), .result = &result};
    for (const QRVField *field : input->getFields())
      global->ivParameters.fieldNames.push_back(field->getName());
    setPowerAndCmdLineOptions(options, *global);
    EXPECT_EQ(SetFlags(*global), 0);
    prepare(*global);
  }
  template <class Classifier = SPRINTClassifier>
  short read(const std::string &options = "") {
    setUp(options);
    short rc = 0;
    classifier = std::make_unique<Classifier>(rc, global);
    return rc < 0 ? rc : classifier->initialize();
  }
  template <class Classifier = SPRINTClassifier>
  short grow(const std::string &options = "") {
    const short rc = read<Classifier>(options);
    return rc < 0 ? rc : classifier->build();
  }
  short build(const std::string &options = "") {
    short rc = grow(options);
    if (rc >= 0) rc = classifier->pruneTree();
    if (rc < 0) return rc;
    classifier->checkDistributionSize(global->ivCollectStatistics, global->distrSizeThreshold);
    classifier->genDistr();
    return classifier->classifyData(false);
  }

  TreeNode &root() const { return *classifier->ivRoot; }
  std::string shape(bool withHidden = true) const { return shapeOf(*classifier, withHidden); }
  long nbListFiles() const {
    return std::ranges::distance(std::filesystem::directory_iterator(lists.path()));
  }

  std::unique_ptr<Records> data;
  QRVDataInput *input = nullptr;                                    // the data, unless a test has other
  std::function<void(TreeGlobal &)> prepare = [](TreeGlobal &) {};  // sets what no option does
  const Folder lists;
  QRVDClassificationResult result{QRV_TREE_CLASSIFICATION};
  std::shared_ptr<TreeGlobal> global;
  std::unique_ptr<TreeClassifier> classifier;
};
