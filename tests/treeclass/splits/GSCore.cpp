/*
 * Compares the splits of grown trees with those of a slow search that is easy to follow.
 * PlainSearch rebuilds a node from its records, sends the records through each candidate test and
 * hands the counts of both sides to a BestSplit, which keeps the best candidate. One test walks
 * down whole trees with it; others check scores, ties and the order of categories against fixed
 * results. As the plain search scores with BestSplit too, a wrong score can go unnoticed in that
 * walk and has to show in the tests with fixed numbers. Two further tests drive GSCore directly to
 * see that long work can be cancelled.
 */
#include <numeric>
#include <thread>

#include "treeclass/growing.h"

namespace {

using Record = std::vector<float>;

// The search for the best split without any of its short cuts: every candidate is counted anew and scored,
// and every category is tried, whether the node has it or not.
class PlainSearch {
public:
  // The node begins empty and counts the last value of each record, which is its target. Records
  // and settings are held by reference and must outlive the search.
  PlainSearch(const TreeNode &node, const std::vector<Record> &records, const TreeGlobal &global)
      : ivNode(node.groups(), node.features(), &global),
        ivBest(ivNode, global),
        ivRecords(records),
        ivGlobal(global) {
    for (const Record &record : records) addVector(ivNode, record.back());
  }

  // The last feature is the target and is left out. The others compete in the same ivBest. From 15
  // categories on, all subsets would mean at least 2^14 = 16384 passes over the records, so the
  // greedy way is taken.
  const TreeNode &search(const QRVDTreeFeatures &features) {
    for (const auto &feature : std::span(features).first(features.size() - 1)) {
      if (!feature->hasCategories())
        thresholds(*feature);
      else if (feature->size() < 15)
        allSubsets(*feature, {feature->size() - 1}, 0);
      else
        greedy(*feature);
    }
    expand(ivNode, const_cast<TreeGlobal &>(ivGlobal));
    restoreCategVals(ivNode);
    return ivNode;
  }

private:
  // Side 0 gets the records for which the test holds and side 1 the rest, in the order of a node's
  // children.
  std::array<SplitSide, 2> sidesOf(const QRVDTreeTestCondition &test) const {
    std::array<SplitSide, 2> sides;
    for (SplitSide &side : sides) side.counts.resize(ivNode.groups());
    for (const Record &record : ivRecords) {
      SplitSide &side = sides[test.apply(record) ? 0 : 1];
      const double target = record.back();
      ++side.points;
      // A continuous target has no classes, so slot 0 counts all its records. Otherwise the target
      // is the class number and must lie below groups().
      ++side.counts[ivGlobal.ivClassIsContinuous ? 0 : static_cast<int>(target)];
      side.sum += target;
      side.squares += target * target;
    }
    return sides;
  }

  // The set sorts the values and drops repeated ones: 1, 1, 3, 7 give the thresholds 2 and 5. With
  // a single distinct value high is at the end at once and nothing is tried. There must be at
  // least one record, as std::next may not step past the end.
  void thresholds(const QRVDTreeFeature &feature) {
    std::set<float> values;
    for (const Record &record : ivRecords) values.insert(record[feature.ivNumber]);
    for (auto low = values.begin(), high = std::next(low); high != values.end(); low = high++) {
      const float threshold = (*low + *high) / 2;
      const auto [left, right] = sidesOf({feature, threshold});
      ivBest.evaluateSplit(feature, threshold, left, right);
    }
  }

  // A set becomes a candidate for the node only here. The greedy steps use splitCost, which leaves
  // ivBest as it is.
  void offer(const QRVDTreeFeature &feature, const std::vector<int> &ids) {
    const auto [left, right] = sidesOf({feature, QRVDTreeSet(ids)});
    ivBest.evaluateSubset(feature, ids, left, right);
  }

  // The last category is in the set from the start, so that a set and its complement are not both
  // tried. Three categories give {2}, {2,1}, {2,0} and {2,0,1}; the last of them leaves the other
  // side empty.
  void allSubsets(const QRVDTreeFeature &feature, std::vector<int> ids, int next) {
    if (next == feature.size() - 1) return offer(feature, ids);
    allSubsets(feature, ids, next + 1);
    ids.push_back(next);
    allSubsets(feature, ids, next + 1);
  }

  // Puts the set together one category at a time, as long as the score rises, and then tries to
  // take categories back. The best score carries over from the first phase to the second.
  void greedy(const QRVDTreeFeature &feature) {
    std::vector<int> taken, rest(feature.size()), best;
    std::iota(rest.begin(), rest.end(), 0);
    double bestScore = INT32_MIN;
    const auto pass = [&] {
      int position = -1;
      // Runs from the back, and only a higher score replaces the best one, so among equal
      // categories the one furthest back in rest is taken.
      for (int i = static_cast<int>(rest.size()) - 1; i >= 0; --i) {
        std::vector<int> ids = taken;
        ids.push_back(rest[i]);
        const auto [left, right] = sidesOf({feature, QRVDTreeSet(ids)});
        if (const double score = ivBest.splitCost(left, right); score > bestScore)
          std::tie(bestScore, best, position) = std::tuple(score, ids, i);
      }
      if (position < 0) return false;
      // The last element fills the gap. This changes the order of rest and with it which of
      // several equal categories a later pass takes.
      taken.push_back(std::exchange(rest[position], rest.back()));
      rest.pop_back();
      return true;
    };
    while (pass()) continue;
    // From here on taken holds the categories that were left out, and each pass adds one of the
    // chosen to them. If such a pass succeeds, best is the complement of the improved set, which
    // divides the records in the same way.
    taken.swap(rest);
    // A single chosen category cannot be given back, as one side would then be empty.
    if (rest.size() > 1)
      while (pass()) continue;
    if (!best.empty()) offer(feature, best);
  }

  // Must be declared before ivBest, which is constructed from it: members are initialized in the
  // order of their declaration.
  TreeNode ivNode;
  BestSplit ivBest;
  const std::vector<Record> &ivRecords;
  const TreeGlobal &ivGlobal;
};

class Splits : public GrowingTest {
protected:
  // Compares the test of this node and then those below it. A failed ASSERT leaves only the
  // current call, so the subtree under it is skipped while its sibling is still compared.
  void expectPlainSplits(const TreeNode &node, const std::vector<Record> &records) {
    ASSERT_EQ(node.points(), std::ssize(records));
    if (node.isLeaf()) return;
    PlainSearch plain(node, records, *global);
    // A reference reached through the node inside plain, which is therefore a named variable and
    // lives until the children are done.
    const QRVDTreeTestCondition &expected = *plain.search(classifier->ivFeatures)._test;
    ASSERT_EQ(node._test->ivFeature, expected.ivFeature);
    ASSERT_EQ(node._test->ivThreshold, expected.ivThreshold);
    ASSERT_EQ(node._test->ivSet.ids(), expected.ivSet.ids());
    std::array<std::vector<Record>, 2> sides;
    for (const Record &record : records) sides[expected.apply(record) ? 0 : 1].push_back(record);
    for (const int side : {0, 1}) expectPlainSplits(node.child(side), sides[side]);
  }

  // Derives the number of points from the counts: {2, 1} makes a side of 3 points.
  static SplitSide side(std::vector<int32_t> counts, double sum = 0, double squares = 0) {
    return {counts, std::accumulate(counts.begin(), counts.end(), 0), 0, sum, squares};
  }
};

}  // namespace

TEST_F(Splits, AreThoseOfAPlainSearchInEveryNode) {
  const int seeds = getenv("SPLIT_SEEDS") ? atoi(getenv("SPLIT_SEEDS")) : 1;  // for a longer search by hand
  for (int seed = 1; seed <= seeds; ++seed)
    for (const auto &[target, options] : {std::pair("C", "-i g"), {"C", "-i n -growthDepth 3"}, {"Y", ""}}) {
      SCOPED_TRACE(std::string(target) + options + " seed " + std::to_string(seed));
      noisyRecords(120, target, seed);
      ASSERT_EQ(grow(options), 0);
      std::vector<Record> records;
      DataVector record;
      data->forEachRecord([&] {
        record.read(classifier->ivFeatures, global->ivFields, *global);
        records.push_back(record.values);
      });
      expectPlainSplits(root(), records);
    }
}

// The node has 3 and 5 records of its classes, divided into (2, 1) and (1, 4). For GINI the sides
// weigh 3/8 * 4/9 + 5/8 * 8/25 = 0.3666667, negated so that a higher score is better. The settings
// change after best was built, and its scores must follow them.
TEST_F(Splits, AreScoredByTheMeasureOfTheSettings) {
  TreeGlobal settings;
  TreeNode node(2, 1, &settings);
  for (int i = 0; i < 8; ++i) addVector(node, i < 3 ? 0 : 1);
  const BestSplit best(node, settings);
  const std::pair<TreeGlobal::ImpurityMeasure, double> cases[] = {
      {TreeGlobal::GINI, -0.3666667}, {TreeGlobal::TWOING, 0.0510417},     {TreeGlobal::NO_MEASURE, 0},
      {TreeGlobal::DISTANCE, 0.4375}, {TreeGlobal::GAIN_RATIO, 0.1664526},
  };
  for (const auto &[measure, score] : cases) {
    settings.impurityMeasure = measure;
    EXPECT_NEAR(best.splitCost(side({2, 1}), side({1, 4})), score, 1e-6) << measure;
    EXPECT_EQ(best.splitCost(side({0, 0}), side({3, 5})), BestSplit::Unusable);
  }
  settings.ivClassIsContinuous = true;
  // Left: 10 - 4 * 4 / 2 = 2 squares remain around the mean; right: 200 - 20 * 20 / 2 = 0. Over 4
  // points that gives -0.5.
  EXPECT_EQ(best.splitCost(side({2}, 4, 10), side({2}, 20, 200)), -0.5);
}

// Each call depends on what the calls before it have left in best. With equal scores the lower
// ivOrder wins, and within one feature the earlier candidate stays; a higher weight overrides
// both.
TEST_F(Splits, GoToTheFirstFeatureAndItsFirstCandidateWhenEqual) {
  TreeGlobal settings;
  TreeNode node(2, 2, &settings);
  BestSplit best(node, settings);
  QRVDTreeFeature first("A", QRV_FTR_CONTINUOUS), second("B", QRV_FTR_CONTINUOUS);
  first.ivOrder = 0;
  second.ivOrder = 1;
  const SplitSide left = side({3, 1}), right = side({0, 4});
  second.ivWeight = 0;
  EXPECT_TRUE(best.evaluateSplit(second, 1, left, right));
  EXPECT_EQ(best.score(), BestSplit::Unusable);
  second.ivWeight = 1;
  EXPECT_TRUE(best.evaluateSplit(second, 2, left, right));
  EXPECT_TRUE(best.evaluateSplit(first, 3, left, right));
  EXPECT_FALSE(best.evaluateSplit(first, 4, left, right));
  EXPECT_FALSE(best.evaluateSplit(second, 5, left, right));
  second.ivWeight = 2;
  EXPECT_TRUE(best.evaluateSplit(second, 6, left, right));
}

// The two values are adjacent floats. Their middle, computed in float, rounds to 1, and X<1 would
// leave the left side empty, so the threshold has to be the upper value.
TEST_F(Splits, SeparateNeighbouringFloats) {
  columns({"X", "C"});
  for (int i = 0; i < 6; ++i) data->append({i % 2 ? "1.0000001192092896" : "1", i % 2 ? "b" : "a"});
  ASSERT_EQ(grow(), 0);
  EXPECT_EQ(shape(), "a6 X<1.00000012(a3 b3)");
}

// The letters b, g and l have class y. The greedy search tries from the back and so names them l,
// g, b, whereas the search through all subsets names them in ascending order. In the last run each
// record has a category of its own, and the column is skipped as a key.
TEST_F(Splits, TryAllSubsetsOfManyCategoriesWhenAsked) {
  columns({"G", "C"});
  for (int i = 0; i < 15; ++i)
    data->append({std::string(1, static_cast<char>('a' + i)), i % 5 == 1 ? "y" : "n"});
  ASSERT_EQ(grow(), 0);
  EXPECT_EQ(shape(), "n15 G=l=g=b(y3 n12)");
  ASSERT_EQ(grow("-sub e"), 0);
  EXPECT_EQ(shape(), "n15 G=b=g=l(y3 n12)");
  prepare = [](TreeGlobal &settings) { settings.skipCategKeyFields = true; };
  ASSERT_EQ(grow(), 0);
  EXPECT_EQ(shape(), "n15");
}

// The set that the greedy search has put together gets better when some categories are taken back.
TEST_F(Splits, TakeBackCategoriesFromAGreedySet) {
  columns({"G", "C"});
  // Fifteen different letters, the number from which PlainSearch goes greedy as well, and nine
  // repeated ones. The class of a record stands at the same position as its letter.
  const std::string categories = "abcdefghijklmnoholhchicl", classes = "321212020133003023211131";
  for (size_t i = 0; i < categories.size(); ++i)
    data->append({std::string(1, categories[i]), std::string(1, classes[i])});
  ASSERT_EQ(grow("-growthDepth 2"), 0);
  EXPECT_THAT(shape(), testing::HasSubstr(" G=a=c=e=j=k=l("));
}

// A search that tried each name in each pass would take minutes.
TEST_F(Splits, DivideAColumnOfNamesAtOnce) {
  // Every name is a category of its own, and 10000 of the 30000 belong to class b. Two leaves
  // without a miss mean that exactly these were separated.
  columns({"NAME", "C"});
  for (int i = 0; i < 30000; ++i) data->append({"n" + std::to_string(i), i % 3 ? "a" : "b"});
  ASSERT_EQ(grow(), 0);
  EXPECT_EQ(root().countLeaves(), 2);
  EXPECT_EQ(root().misses(), 0);
}

// Category numbers are stored as floats, which hold whole numbers exactly up to 2^24; 2^24 + 1
// would become 2^24 and fall together with its neighbour.
TEST(SplitSearch, TakesNoMoreCategoriesThanAFloatTellsApart) {
  constexpr long Most = 1 << 24;
  EXPECT_TRUE(SubsetSearch::canTake(Most, 2));
  EXPECT_FALSE(SubsetSearch::canTake(Most + 1, 2));
}

// It has no messaging, so that every look for a cancel request finds one.
TEST(SplitSearch, LooksForACancelRequestWhileItScoresManyClasses) {
  constexpr int Classes = 1000;
  std::vector<SprintAtt> entries;
  for (int i = 0; i < AttArray::BlockSize; ++i)
    entries.push_back({static_cast<float>(i), i, static_cast<float>(i % Classes)});
  const QRVDTreeFeature feature("X", QRV_FTR_CONTINUOUS);
  for (const auto measure : {TreeGlobal::TWOING, TreeGlobal::DISTANCE, TreeGlobal::GAIN_RATIO}) {
    TreeGlobal global;
    global.impurityMeasure = measure;
    TreeNode node(Classes, 1, &global);
    for (const SprintAtt &entry : entries) addVector(node, entry.classValue);
    BestSplit best(node, global);
    GSCore search(global);
    search.initializeEvaluation(best, feature);
    // Lets enough time pass after the initialization for a look to be due; the evaluation must
    // then stop with -2 for each of the measures.
    std::this_thread::sleep_for(std::chrono::milliseconds(410));
    EXPECT_EQ(search.evaluate(entries), -2) << measure;
  }
}

// Every entry brings a category of its own. Evaluating them succeeds, and the pause comes only
// afterwards, so the -2 has to arise in finalizeEvaluation, where the categories are compared.
TEST(SplitSearch, LooksForACancelRequestWhileItComparesManyCategories) {
  TreeGlobal global;
  TreeNode node(1000, 1, &global);
  QRVDTreeFeature feature("NAME", QRV_FTR_CATEGORICAL);
  std::vector<SprintAtt> entries;
  for (int i = 0; i < AttArray::BlockSize; ++i) {
    const int id = feature.ivHashTable.convert(std::to_string(i), false);
    entries.push_back({static_cast<float>(id), i, 0});
    addVector(node, 0);
  }
  BestSplit best(node, global);
  GSCore search(global);
  search.initializeEvaluation(best, feature);
  EXPECT_EQ(search.evaluate(entries), 0);
  std::this_thread::sleep_for(std::chrono::milliseconds(410));
  EXPECT_EQ(search.finalizeEvaluation(), -2);
}
