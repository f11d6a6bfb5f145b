/*
 * Opens a tree model from PMML text, fetches predictions for single records and compares the class
 * and its confidence. Trees of the product's own kind and trees of other makers differ in how they
 * treat a missing value, so each kind has its own model text, which the tests vary by replacing
 * pieces of it. A scratchpad comes from open, serves any number of fetches and is closed before
 * the next open or at the end. The result pointer is set by fetch, so it may be read only after
 * one.
 */
#include "qrvTreeClassApply.h"

#include "QRVRecordText.h"
#include "messaging/raised.h"
#include "results/pmml.h"
#include "results/tree/trees.h"

using testing::ElementsAre;

namespace {

// Holds one scratchpad at a time, so that a test can open many models in a loop without closing
// them itself.
class TreeApply : public RaisingTest {
protected:
  ~TreeApply() override { qrvTreeClassApply_close(pad); }
  int open(std::string pmml, const QRVLangContext *context = nullptr) {
    // The member is null before the new open starts, so a failed open can't leave the closed
    // scratchpad behind to be closed again.
    qrvTreeClassApply_close(std::exchange(pad, nullptr));
    return qrvTreeClassApply_openL({pmml}, context, &pad);
  }
  // "lo 0.5", or the status.
  std::string fetch(const std::string &record) {
    const int rc = qrvTreeClassApply_fetch(pad, record.c_str(), &result);
    // A status of 0 without a class gives "0", which differs from a failure, "-2".
    if (rc != 0 || !result->predictedClass) return std::to_string(rc);
    std::ostringstream out;
    out << result->predictedClass << ' ' << result->confidence;
    return out.str();
  }
  std::string own(QRVRecordValue x, QRVRecordValue g) {
    return fetch(qrvRecordDataPair("X", x) + qrvRecordDataPair("G", g));
  }
  std::string foreign(QRVRecordValue sky, QRVRecordValue wind) {
    return fetch(qrvRecordDataPair("SKY", sky) + qrvRecordDataPair("WIND", wind));
  }

  QRVTreeClassApply_ScratchPad *pad = nullptr;
  QRVModelPredictedClass *result = nullptr;
};

constexpr std::nullopt_t null = std::nullopt;

}  // namespace

TEST_F(TreeApply, AnOwnTreeSendsAMissingValueDownBothSides) {
  ASSERT_EQ(open(ownTree), 0);
  EXPECT_EQ(own("25", "a"), "hi 1");
  EXPECT_EQ(own("33", "b"), "lo 0.888889");
  EXPECT_EQ(own("7", "d"), "lo 0.952381");
  // An unknown category isn't a missing value: it takes the same branch as b instead of both.
  EXPECT_EQ(own("25", "unknown"), "lo 0.888889");
  // Without X both sides of the root count. The left has 20 lo of 21 and the branch for a has none
  // of 10, which makes 20 / 31 or 0.645161.
  EXPECT_EQ(own(null, "a"), "lo 0.645161");
  EXPECT_EQ(own("25,5", "a  "), "hi 1");
  // A blank value counts as missing, just like the field left out in the next check: 10 hi of 10
  // and 1 of 9 make 11 / 19 or 0.578947.
  EXPECT_EQ(own("25", " "), "hi 0.578947");
  EXPECT_EQ(fetch(qrvRecordDataPair("X", "25")), "hi 0.578947");
  EXPECT_EQ(fetch("<row/>"), "lo 0.7");
  EXPECT_EQ(result->distributionFlag, 1);
  EXPECT_THAT(raised(), ElementsAre());
}

TEST_F(TreeApply, TheCostsOfTheModelDecide) {
  const std::string costs =
      "<X-CostMatrix><Matrix><Array>0 1</Array><Array>9 0</Array></Matrix></X-CostMatrix>";
  ASSERT_EQ(open(replaced(ownTree, "<X-ConfusionMatrix/>", costs)), 0);
  // Taking hi for lo costs 9. With shares of 8/9 lo and 1/9 hi, predicting lo costs 1 and
  // predicting hi 8/9, so hi wins, but the confidence remains its plain share of 1/9.
  EXPECT_EQ(own("33", "b"), "hi 0.111111");
  EXPECT_EQ(own("7", "d"), "lo 0.952381");
}

// As when a sample left them all out. The dictionary names such a class, and the cost matrix has no row for it.
TEST_F(TreeApply, AClassThatTheGrowthHadNoRecordsOfIsNeverPredicted) {
  const std::string costs =
      "<X-CostMatrix><Matrix><Array>0 4</Array><Array>36 0</Array></Matrix></X-CostMatrix>";
  const std::string pmml = replaced(ownTree, "<X-ConfusionMatrix/>", costs);
  ASSERT_EQ(open(replaced(pmml, "<Value value=\"hi\"/>", "<Value value=\"hi\"/><Value value=\"rare\"/>")), 0);
  EXPECT_EQ(own("33", "b"), "hi 0.111111");
  EXPECT_EQ(own("7", "d"), "lo 0.952381");
  // With 28 lo and 12 hi of 40, lo would cost 0.3 * 36 = 10.8 and hi 0.7 * 4 = 2.8. The class rare
  // would win at no cost if its absent row were read as zeros.
  EXPECT_EQ(own(null, null), "hi 0.3");
}

TEST_F(TreeApply, AnotherMakersTreeStopsWhereAPredicateIsUnknown) {
  const std::u16string units = QRVString(foreignTree).asUTF16BE();
  const QRVLangContext context = {.isUTF16BE = true};
  // The size is doubled because it counts units of two bytes, and the context has to name the
  // encoding of these bytes.
  ASSERT_EQ(open(std::string(reinterpret_cast<const char *>(units.data()), 2 * units.size()), &context), 0);
  EXPECT_EQ(foreign("sunny", null), "yes 0.6");
  EXPECT_EQ(foreign("cloudy", "3"), "maybe 1");
  EXPECT_EQ(foreign("cloudy", "3.5"), "no 1");
  EXPECT_EQ(foreign("rain", null), "no 1");
  // The sunny child is ruled out and its records are taken off the parent's counts, which leaves 6
  // no and 4 maybe.
  EXPECT_EQ(foreign("cloudy", null), "no 0.6");  // among the second and the third child
  EXPECT_EQ(foreign(null, "1"), "no 0.5");
  EXPECT_EQ(result->distributionFlag, 0);
}

TEST_F(TreeApply, ANumberEqualsItsLimitInAnotherMakersTree) {
  const std::pair<std::string, const char *> answers[] = {
      {"equal", "maybe 1"},       {"notEqual", "no 1"},    {"lessThan", "no 1"},
      {"lessOrEqual", "maybe 1"}, {"greaterThan", "no 1"}, {"greaterOrEqual", "maybe 1"}};
  // 0.6 and -4.67 have no exact binary form, 16777217 is 2^24 + 1 and doesn't fit a float, and
  // -1e39 lies beyond its range. A limit and a record's value that were rounded differently would
  // not compare as equal here.
  for (const auto &[word, expected] : answers)
    for (const std::string limit : {"0.6", "-4.67", "16777217", "-1e39"}) {
      const std::string predicate = "operator='" + word + "' value='" + limit + "'";
      ASSERT_EQ(open(replaced(foreignTree, "operator=\"lessOrEqual\" value=\"3\"", predicate)), 0);
      // The answer maybe shows that the predicate held, and no that the record went on to the next
      // child.
      EXPECT_EQ(foreign("cloudy", limit), expected) << predicate;
    }
}

TEST_F(TreeApply, ACategoryOfAnotherMakerLosesTheBlanksThatARecordLoses) {
  ASSERT_EQ(open(replaced(foreignTree, "value=\"sunny\"", "value=\"sunny  \"")), 0);
  EXPECT_EQ(foreign("sunny", null), "yes 0.6");
  EXPECT_EQ(foreign("sunny   ", null), "yes 0.6");
  // Blanks are dropped at the end only, so a leading one makes another category.
  EXPECT_EQ(foreign(" sunny", "5"), "no 1");
}

TEST_F(TreeApply, AnotherMakersCountsAreRealNumbersAndOfEqualOnesTheScoreWins) {
  const struct {
    const char *yes, *no, *expected;  // where the score is yes, and no comes first among the classes
  } cases[] = {{"1e+05", "99", "yes 0.999011"}, {"2.9", "2.1", "yes 0.58"},
               {"2.1", "2.9", "no 0.58"},       {"0.2", "0.6", "no 0.75"},
               {"3", "3", "yes 0.5"},           {"2", "3", "no 0.6"},
               {"3e8", "3.5", "yes 1"},         {"1e300", "0.5", "yes 1"},
               {"5e9", "3e9", "yes 0.625"},     {"2147483648.5", "6442450944", "no 0.75"},
               {"INF", "1e400", "yes 0.5"},     {"NaN", "2", "no 1"},
               {"-1e300", "abc", "yes 1"}};
  // NaN, a negative number and a text add nothing: NaN against 2 leaves all to no, and when
  // neither count is usable the score stands with confidence 1. INF and 1e400 weigh the same,
  // which gives 0.5 and the score.
  for (const auto &[yes, no, expected] : cases) {
    const std::string counts =
        std::string("recordCount=\"") + yes + "\"/><ScoreDistribution value=\"no\" recordCount=\"" + no;
    ASSERT_EQ(open(replaced(foreignTree, "recordCount=\"6\"/><ScoreDistribution value=\"no\" recordCount=\"4",
                            counts)),
              0);
    EXPECT_EQ(foreign("sunny", null), expected) << yes << ' ' << no;
  }
}

// As where no record of the training went. Shares in the place of counts do not tell what is left for later children.
TEST_F(TreeApply, ANodeOfAnotherMakerWithoutCountsPredictsItsScore) {
  // The counts are those of the classes a, b and c, or none.
  const auto node = [](const std::string &score, const std::string &predicate, const std::string &counts,
                       const std::string &children = "") {
    std::string text = "<Node score='" + score + "'>" + predicate;
    // An empty string writes no distribution at all, whereas a 0 is written as a count, so the
    // cases can tell a node without counts from one with zeros.
    std::istringstream in(counts);
    std::string count;
    for (const char *name : {"a", "b", "c"})
      if (in >> count)
        text.append("<ScoreDistribution value='").append(name).append("' recordCount='" + count + "'/>");
    return text + children + "</Node>";
  };
  const std::string isCalm = "<SimplePredicate field='WIND' operator='lessThan' value='1'/>",
                    isSunny = "<SimplePredicate field='SKY' operator='equal' value='sunny'/>";
  const struct {
    std::string parent, calm, sunny, other;
    // Where a record ends that lacks its WIND, which is in the parent; or its SKY, between the last two; and in each.
    std::vector<std::string> expected;
  } cases[] = {{"0 3 2", "0 0 0", "0 0 2", "0 3 0", {"b 0.6", "b 0.6", "b ?", "c 1", "b 1"}},
               {"0 0.6 0.4", "0 1 0", "0 0.2 0.8", "0 0.7 0.3", {"b 0.6", "b ?", "b 1", "c 0.8", "b 0.7"}},
               {"0 3.5 2.5", "0 0.5 0.5", "0 0 2", "0 3 0", {"b 0.583333", "b 0.6", "b 0.5", "c 1", "b 1"}},
               {"", "0 50 3", "0 2 7", "0 9 1", {"b ?", "b ?", "b ?", "c ?", "b ?"}},
               {"0 5.5 5", "", "0 0 2", "0 3 0", {"b ?", "c ?", "b ?", "c ?", "b ?"}},
               {"0 5000000003 2", "0 5e9 0", "0 3 2", "INF 1 0", {"b 1", "b 0.6", "b 1", "b 0.6", "a 1"}},
               {"0 3 2", "0 6 4", "0 0 2", "0 3 0", {"b 0.6", "b ?", "b 0.6", "c 1", "b 1"}}};
  const std::pair<QRVRecordValue, QRVRecordValue> records[] = {
      {null, null}, {null, "5"}, {"rain", "0"}, {"sunny", "5"}, {"rain", "5"}};
  // In the third case a record with WIND 5 but no SKY rules out the calm child, which leaves 3.5 -
  // 0.5 of b and 2.5 - 0.5 of c, 3 of 5 or 0.6. If WIND is missing too, nothing is taken off and b
  // has 3.5 / 6.
  for (const auto &[parent, calm, sunny, other, expected] : cases) {
    const std::string children = node("b", isCalm, calm) + node("c", isSunny, sunny) + node("b", "", other);
    const std::string tree =
        node("a", "", "4 3 2", node("b", "<True/>", parent, children) + node("a", "", "4 0 0"));
    ASSERT_EQ(open(foreignTree.substr(0, foreignTree.find("<Node")) + tree + "</TreeModel></PMML>"), 0);
    std::vector<std::string> found;
    for (const auto &[sky, wind] : records) {
      found.push_back(foreign(sky, wind));
      // A cleared flag means that no distribution backs the confidence, so just the class is kept,
      // as in "b ?".
      if (!result->distributionFlag) found.back().replace(2, std::string::npos, "?");
    }
    EXPECT_EQ(found, expected) << parent;
  }
}

TEST_F(TreeApply, CountsThatDoNotAddUpGiveNoConfidenceAboveOne) {
  ASSERT_EQ(open(replaced(foreignTree, "recordCount=\"6\"", "recordCount=\"14\"")), 0);
  EXPECT_EQ(foreign("cloudy", null), "no 1");  // 6 of 6 - 8 + 4
}

TEST_F(TreeApply, ATreeOfNumbersGivesNoClass) {
  ASSERT_EQ(open(replaced(foreignTree, "\"categorical\"", "\"continuous\"")), 0);
  // The call succeeds, yet a tree that predicts numbers has no class to name, and the confidence
  // stays at -1.
  EXPECT_EQ(foreign("sunny", "1"), "0");
  EXPECT_EQ(result->confidence, -1);
}

TEST_F(TreeApply, AFailureLeavesNoClassAndNoScratchpad) {
  for (const char *pmml : {"", "<PMML>", "<PMML/>"}) {
    EXPECT_EQ(open(pmml), -2);
    EXPECT_EQ(pad, nullptr);
    EXPECT_THAT(raised(), testing::Not(testing::IsEmpty()));
  }
  ASSERT_EQ(open(ownTree), 0);
  // A good fetch comes first, so that a class left over from it would show after the failing one.
  own("25", "a");
  EXPECT_EQ(fetch("25 a"), "-2");
  EXPECT_EQ(result->predictedClass, nullptr);
  EXPECT_EQ(result->confidence, -1);
  EXPECT_THAT(raised(), ElementsAre(8651));
  EXPECT_EQ(qrvTreeClassApply_reset(pad), 0);
  EXPECT_EQ(fetch("25 a"), "-2");
  EXPECT_EQ(qrvTreeClassApply_fetch(pad, nullptr, &result), -2);
  EXPECT_THAT(raised(), ElementsAre(2500, 8651, 2503, 8651));
}
