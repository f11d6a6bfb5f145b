/*
 * Builds clusterings over small sets of records held in memory and compares sizes, qualities,
 * messages and traces with known figures. A test fills a Clustering with records, changes its
 * fields and settings and calls build, which writes to its result; summary, qualities, sizes and
 * document read that result, so they belong after the build and any change before it. The fixture
 * starts messaging with a database connection, and warnings and errors of a build are read back
 * through currentError and errors.
 */
#include "QRVSSegmentationModel.h"

#include <functional>
#include <sstream>

#include "dataIO/records.h"
#include "folder.h"
#include "messaging/messaging.h"
#include "messaging/reportTables.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::UnorderedElementsAre;

namespace {

// Records whose source breaks off after readsLeft reads, in all passes together, and may claim to have more
// than it has.
struct BrittleRecords : Records {
  // The count runs on through all passes and is not set back by a new one, so the break can be put
  // anywhere in a build. With 0 the first read breaks; from -1 the count only moves away from 0.
  bool getNextRecord() override {
    if (readsLeft-- == 0) ivState = brokenState;
    return Records::getNextRecord();
  }
  long getInputSize() override { return claimedSize.value_or(Records::getInputSize()); }

  long readsLeft = -1;  // never
  State brokenState = FAILED;
  std::optional<long> claimedSize;
};

// One build over records that stand in the test, a text for each record: "m|clerk|".
class Clustering {
public:
  // The fields belong to data, and the settings only point at them. The casts bring both kinds of
  // field to one pointer type, and each field keeps the place it has in the list, which is how
  // tests address it.
  explicit Clustering(std::initializer_list<std::pair<const char *, QRV_FieldType>> names) {
    for (const auto &[name, type] : names)
      fields.push_back({qrvIsNumeric(type) ? static_cast<QRVField *>(&data.add<QRVNumericField>(name, type))
                                           : &data.add<QRVCategoricalField>(name, type)});
  }
  // Blanks part the records and bars part the values. Two blanks in a row, or one at the start,
  // make a record with a single empty value, while a blank at the end adds nothing.
  void append(const char *records) {
    std::istringstream lines(records);
    for (std::string line; std::getline(lines, line, ' ');) {
      std::vector<Records::Value> record;
      // The extra bar saves an empty value at the end: getline would read "m|" as one value, but
      // reads "m||" as m and an empty one.
      std::istringstream values(line + '|');
      for (std::string value; std::getline(values, value, '|');)
        record.push_back(value.empty() ? Records::Value() : value);
      data.append(record);
    }
  }

  // The model lives only for this call. It works on the members of this object, so whatever it
  // finds is left in result.
  short build() { return QRVSSegmentationModel(data, fields, settings, result).build(); }

  // The members of each cluster, and how good all are.
  std::string summary() const {
    std::ostringstream text;
    for (const QRVDCluster *cluster : result.getClusters(QRV_CLUSTER_FOR_VISUALIZATION))
      text << cluster->getFrequency() << ' ';
    const std::string written = document();
    // The text searched for has 11 characters, so the substring starts at the number itself, and
    // stod stops at the closing quote. The first quality in the document is the one that is taken.
    const size_t quality = written.find("x-quality=\"") + 11;
    text << std::fixed << std::stod(written.substr(quality));
    return text.str();
  }
  std::string document() const {
    std::ostringstream text;
    QRVUXMLostream xml(text);
    EXPECT_EQ(result.saveResults(xml), 0);
    return text.str();
  }

  BrittleRecords data;
  std::vector<QRVFieldSettings> fields;
  QRVSSettings settings;
  QRVDClusteringResult result;
};

class SegmentationModelTest : public MessagingTest {
protected:
  void SetUp() override { start({.connection = &connection}); }
  ~SegmentationModelTest() override {
    while (QRVMsg::instanceExists()) QRVMsg::exit();  // before the connection goes
  }
  int32_t currentError() const { return QRVMsg::getInstance()->currentError().number; }
  std::string errors() const { return contentOf(errorLog); }

  Connection connection;
};

std::vector<double> qualities(const QRVDClusteringResult &result) {
  std::vector<double> qualities;
  for (const QRVDCluster *cluster : result.getClusters(QRV_CLUSTER_FOR_VISUALIZATION))
    qualities.push_back(cluster->score);
  return qualities;
}

std::vector<long> sizes(const QRVDClusteringResult &result) {
  std::vector<long> sizes;
  for (const QRVDCluster *cluster : result.getClusters(QRV_CLUSTER_FOR_VISUALIZATION))
    sizes.push_back(cluster->getFrequency());
  return sizes;
}

// Each record holds two values and their similarity, all as text; the third column is read as a
// number. The mapping takes over the records, so a test has to keep only the mapping alive while a
// field points to it.
QRVDValueMapping similaritiesOf(std::vector<std::vector<Records::Value>> records) {
  auto pairs = std::make_unique<Records>(std::move(records));
  pairs->add<QRVCategoricalField>("A", QRV_CATEGORICAL);
  pairs->add<QRVCategoricalField>("B", QRV_CATEGORICAL);
  pairs->add<QRVNumericField>("SIMILARITY", QRV_CONTINUOUS);
  short rc = 0;
  return {rc, std::move(pairs), {"A", "B"}, "SIMILARITY"};
}

// Ten people with sex, job and region. Three men are clerks, two men are smiths, and of the five
// women four are nurses.
const char people[] =
    "m|clerk|n f|nurse|s m|clerk|s f|nurse|n m|smith|n f|nurse|s m|clerk|n f|clerk|s m|smith|n f|nurse|s";

}  // namespace

TEST_F(SegmentationModelTest, FindsGroupsOfPeopleAndReportsItsProgress) {
  Clustering clustering({{"SEX", QRV_CATEGORICAL}, {"JOB", QRV_CATEGORICAL}, {"REGION", QRV_CATEGORICAL}});
  clustering.append(people);
  const std::string progressFile = folder / "progress";
  QRVMsg::getInstance()->iinitStatus(progressFile);
  ASSERT_EQ(clustering.build(), 0);

  // A cluster's quality is the mean over its fields of how often two members agree, counting each
  // member with itself too. The clerks agree on sex and job, and on region in 5 of 9 cases: (1 + 1
  // + 5/9) / 3 = 0.851852. The total weighs clusters by the square of their size: (9 * 0.851852 +
  // 25 * 0.786667 + 4 * 1) / 38 = 0.824561.
  EXPECT_EQ(clustering.summary(), "3 5 2 0.824561");
  EXPECT_THAT(qualities(clustering.result),
              ElementsAre(testing::DoubleNear(0.851852, 1e-6), testing::DoubleNear(0.786667, 1e-6), 1));
  std::vector<double> fieldQualities;
  for (const QRVFieldSettings &settings : clustering.fields)
    fieldQualities.push_back(clustering.result.getClusteringField(*settings.field).quality);
  // The same agreement among all ten records, as if they were one cluster. For the job it is (4 *
  // 4 + 4 * 4 + 2 * 2) / 100 = 0.36.
  EXPECT_THAT(fieldQualities, ElementsAre(0.5, testing::DoubleNear(0.36, 1e-9), 0.5));
  const QRVDCluster &nurses = *clustering.result.getClusters(QRV_CLUSTER_FOR_APPLICATION)[1];
  EXPECT_EQ(nurses.name, "2");
  // The parts of m and f, then of clerk, nurse and smith, then of n and s. One of the five women
  // is a clerk, which gives 0.2.
  EXPECT_THAT(nurses.center, ElementsAre(0, 1, 0.2, 0.8, 0, 0.2, 0.8));
  // The smiths compared with the clerks, the women and themselves. With the clerks they share the
  // sex, no job, and the region in two of three cases: (1 + 0 + 2/3) / 3 = 0.555556.
  EXPECT_THAT(clustering.document(), HasSubstr("0.555556 0.0666667 1</Array>"));

  // The result survives its text form.
  std::stringstream text, again;
  // Comparing the second text with the first finds whatever is lost or changed in reading, without
  // listing the contents here.
  QRVDClusteringResult read;
  EXPECT_EQ(clustering.result.saveResultsV6(text), 0);
  EXPECT_EQ(read.loadResultsV6(text), 0);
  EXPECT_EQ(read.saveResultsV6(again), 0);
  EXPECT_EQ(again.str(), text.str());
  EXPECT_EQ(read.getNbOfPasses(), 1);  // the final one does not count

  // A status is fifteen lines; the phase is the first and the message the sixth.
  std::vector<std::string> phases;
  std::string passes;
  std::istringstream progress(contentOf(progressFile));
  std::string line;
  for (int i = 0; std::getline(progress, line); ++i) {
    // Several statuses can come from one phase, so a phase is noted only when it differs from the
    // one before.
    if (i % 15 == 0 && (phases.empty() || phases.back() != line)) phases.push_back(line);
    if (i % 15 == 5) passes = line;
    if (i % 15 > 5 && i % 15 < 9) passes += " " + line;
  }
  EXPECT_THAT(phases, ElementsAre("3050", "3051", "3052", "3056", "3054"));
  EXPECT_EQ(passes, "3071 1 3 0.825");
}

TEST_F(SegmentationModelTest, NumbersAreAlikeWithinTheirScale) {
  Clustering clustering({{"AGE", QRV_NUMERIC}});
  clustering.append("20 20 22 60 60 25 62 58 20 60");
  // Similarity halves at a distance of one scale and falls with the square of the distance: 2 to
  // the power of -(d / 10)². For 60 and 62 that is 0.972655, for 58 and 62 it is 0.895025. Over
  // all 25 pairs of the upper group, members with themselves included, the mean is 0.978476.
  clustering.fields[0].similarityScale = 10;
  ASSERT_EQ(clustering.build(), 0);
  EXPECT_EQ(clustering.summary(), "5 5 0.964445");
  EXPECT_THAT(qualities(clustering.result),
              ElementsAre(testing::DoubleNear(0.950414, 1e-6), testing::DoubleNear(0.978476, 1e-6)));
}

// Categories, discrete numbers and continuous ones, with missing values and an outlier. The figures come from
// an independent, slow computation that asks every member for its vote.
TEST_F(SegmentationModelTest, EachSettingChangesTheVotes) {
  // Returns a change to apply later. The type is captured by value because the parameter is gone
  // by the time the change runs.
  const auto weighting = [](QRV_WeightingType type) {
    return [type](Clustering &each) {
      for (QRVFieldSettings &settings : each.fields) settings.valueWeighting = type;
    };
  };
  // The limits make outliers of the 4s among KIDS and of ages such as 20, 24, 66 or 95, so that
  // each treatment has something to act on in both fields.
  const auto outliers = [](QRV_OutlierTreatment treatment) {
    return [treatment](Clustering &each) {
      auto &kids = static_cast<QRVNumericField &>(*each.fields[1].field);
      auto &age = static_cast<QRVNumericField &>(*each.fields[2].field);
      kids.setLimits(0, 3);
      kids.setOutlierTreatment(treatment);
      age.setLimits(25, 65);
      age.setOutlierTreatment(treatment);
    };
  };
  // The value nobody occurs in no record, so its similarity must do no harm. The mapping has to
  // outlive the cases, since one of them refers to it.
  const QRVDValueMapping similarities =
      similaritiesOf({{"clerk", "nurse", "0.75"}, {"clerk", "nobody", "1"}});

  // Expected are the cluster sizes in order and then the quality. Where every record finds a
  // cluster the sizes add up to 24, the number of records below.
  const struct {
    const char *name;
    std::function<void(Clustering &)> change;
    const char *expected;
  } cases[] = {
      {"no settings", [](Clustering &) {}, "2 7 8 6 1 0.794111"},
      {"field weights",
       [](Clustering &each) {
         each.fields[0].weight = 3;
         each.fields[2].weight = 0.5;
       },
       "10 8 6 0.831199"},
      {"log", weighting(QRV_LOG), "2 6 8 1 6 1 0.808670"},
      {"prob", weighting(QRV_PROB), "2 6 8 1 6 1 0.808928"},
      {"compLog", weighting(QRV_COMP_LOG), "9 8 1 6 0.762982"},
      {"compProb", weighting(QRV_COMP_PROB), "9 6 1 6 2 0.764113"},
      {"outliers as they are", outliers(QRV_AS_IS), "10 7 6 1 0.724625"},
      {"outliers as missing", outliers(QRV_AS_MISSING), "8 2 7 6 0.797206"},
      {"outliers as extreme", outliers(QRV_AS_EXTREME), "8 2 8 6 0.833204"},
      {"similarity scales",
       [](Clustering &each) {
         each.fields[1].similarityScale = 3;
         each.fields[2].similarityScale = 20;
       },
       "15 8 1 0.802348"},
      {"similarities of categories", [&](Clustering &each) { each.fields[0].similarities = &similarities; },
       "13 7 2 1 1 0.680052"},
      {"similarity threshold", [](Clustering &each) { each.settings.similarityThreshold = 0.75; },
       "5 2 7 3 1 3 2 1 0.872776"},
      {"at most two clusters",
       [](Clustering &each) {
         each.settings.similarityThreshold = 0.75;
         each.settings.maxNbOfSegments = 2;
       },
       "13 11 0.568808"},
      {"a cycle",
       [](Clustering &each) {
         static_cast<QRVNumericField &>(*each.fields[1].field).setCycle(0, 5);
         each.fields[1].similarityScale = 1;
       },
       "10 8 6 0.739791"},
  };
  // Each case starts from a fresh clustering, because a change alters fields and settings for
  // good. A threshold of 0.75 alone gives eight clusters; the case after it shows that the upper
  // bound of two holds even then.
  for (const auto &[name, change, expected] : cases) {
    SCOPED_TRACE(name);
    Clustering clustering(
        {{"JOB", QRV_CATEGORICAL}, {"KIDS", QRV_DISCRETE_NUMERIC}, {"AGE", QRV_CONTINUOUS}});
    // Empty values stand for missing ones: some records lack the job and two lack the age.
    clustering.append(
        "clerk|0|28 clerk|2|37 |4|66 |1|25 clerk|2|38 smith|4|95 clerk|0|28 nurse|2| "
        "smith|4|67 |0|25 nurse|1|45 smith|3|72 clerk|1|24 nurse|1|44 smith|4|63 clerk|0|24 "
        "nurse|1|35 smith|4|59 |0|29 nurse|3|38 smith|4|64 clerk|1|20 smith|3|43 nurse|4|");
    change(clustering);
    ASSERT_EQ(clustering.build(), 0);
    EXPECT_EQ(clustering.summary(), expected);
  }
}

// Three groups, each around its number.
TEST_F(SegmentationModelTest, FewMeasurementsHaveASayAsManyHave) {
  // Both sizes matter, since few numbers can be compared as they are while many are gathered in
  // buckets; the groups must come out alike.
  for (const int records : {60, 3000}) {
    Clustering clustering({{"HEIGHT", QRV_NUMERIC}, {"SEX", QRV_CATEGORICAL}});
    for (int i = 0; i < records; ++i) {
      // The groups start at 0, 100 and 200 and are less than 10 wide: record 4 is 100.04 and
      // record 2999 is 209.99.
      const double height = 100 * (i % 3) + i % 1000 / 100.0;
      clustering.append((std::to_string(height) + (i % 2 ? "|f" : "|m")).c_str());
    }
    // Sex alternates across the groups and would pull them apart if it voted.
    clustering.fields[1].usage = QRV_SUPPLEMENTARY;
    ASSERT_EQ(clustering.build(), 0);
    EXPECT_THAT(sizes(clustering.result), ElementsAre(records / 3, records / 3, records / 3));
  }
}

TEST_F(SegmentationModelTest, AFewWrongNumbersDoNotHideTheGroups) {
  // Returns the sizes for one set of numbers. A failed build is reported with EXPECT, because
  // ASSERT cannot leave a function that returns a value.
  const auto sizesWith = [](const std::vector<double> &numbers) {
    Clustering clustering({{"AMOUNT", QRV_NUMERIC}});
    for (const double number : numbers) clustering.append(std::to_string(number).c_str());
    EXPECT_EQ(clustering.build(), 0);
    return sizes(clustering.result);
  };
  for (const int differentValues : {90, 3000}) {
    std::vector<double> amounts;
    // Three groups at 0, 1000 and 2000. With 90 different values each group is under 3 wide, with
    // 3000 it is under 100 wide.
    for (int i = 0; i < 3000; ++i) amounts.push_back(1000 * (i % 3) + i % differentValues / 30.0);
    ASSERT_THAT(sizesWith(amounts), ElementsAre(1000, 1000, 1000));
    for (const int place : {3, 1500}) {  // before the buckets are laid out, and after
      SCOPED_TRACE(testing::Message() << differentValues << ' ' << place);
      std::vector<double> spoilt = amounts;
      // Records whose numbers differ by 3 belong to the same group. So the two wrong numbers, and
      // the third one below, are all taken from the group at 0: 1000 becomes 998 and then 997.
      spoilt[place] = spoilt[place + 3] = 99999999;
      EXPECT_THAT(sizesWith(spoilt), UnorderedElementsAre(998, 1000, 1000, 2));
      spoilt[place + 6] = -1e12;  // hides the others
      EXPECT_THAT(sizesWith(spoilt), UnorderedElementsAre(997, 1000, 1000, 2, 1));
      // Sorting puts -1e12 in front and the two large numbers at the end, so the result must not
      // hang on where wrong numbers turn up.
      std::ranges::sort(spoilt);
      EXPECT_THAT(sizesWith(spoilt), UnorderedElementsAre(997, 1000, 1000, 2, 1));
    }
  }
}

// However many records there are, and whatever a treatment says that comes without limits.
TEST_F(SegmentationModelTest, ASingleWrongNumberHidesNoGroup) {
  for (const auto &[records, different, wrong] :
       {std::tuple(60, 6, 999), {60, 60, 999}, {240, 240, 999}, {900, 900, 999}, {30000, 3000, 999999}})
    for (const QRV_OutlierTreatment treatment : {QRV_AS_IS, QRV_AS_MISSING, QRV_AS_EXTREME}) {
      SCOPED_TRACE(testing::Message() << records << ' ' << different << ' ' << treatment);
      Clustering clustering({{"AGE", QRV_NUMERIC}});
      for (int i = 0; i < records; ++i) {
        // The groups reach from 24, 49 and 74 to less than 8 above. With 6 different values over
        // 60 records, each group has just two different ages.
        const double age = 24 + 25 * (i % 3) + 8.0 * (i % different) / different;
        clustering.append(std::to_string(i == records / 2 ? wrong : age).c_str());
      }
      static_cast<QRVNumericField &>(*clustering.fields[0].field).setOutlierTreatment(treatment);
      ASSERT_EQ(clustering.build(), 0);
      std::vector<long> groups = sizes(clustering.result);
      // The wrong number may stand in a cluster of its own, which is left out here. The sizes that
      // follow still account for every other record: for 60 records they are 19, 20 and 20.
      std::erase(groups, 1);
      EXPECT_THAT(groups, UnorderedElementsAre(records / 3 - 1, records / 3, records / 3));
      EXPECT_THAT(qualities(clustering.result), testing::Each(testing::Gt(0.8)));
    }
}

// Without the other number, nothing would tell how far apart two numbers are.
TEST_F(SegmentationModelTest, OneNumberAmongEqualOnesIsNotWrong) {
  Clustering clustering({{"KIDS", QRV_NUMERIC}});
  for (int i = 0; i < 40; ++i) clustering.append(i == 20 ? "999" : "2");
  ASSERT_EQ(clustering.build(), 0);
  // Here the odd number is the only measure of distance, so it has to be kept as a value that
  // differs, and no warning is due.
  EXPECT_THAT(sizes(clustering.result), ElementsAre(39, 1));
  EXPECT_EQ(errors(), "");
}

TEST_F(SegmentationModelTest, GenerousLimitsLeaveTheGroupsAsTheyAre) {
  // Every pair of limits encloses all numbers, which lie between 500 and 7000. Nothing is an
  // outlier, so the treatments must agree, even when the limits are so wide that the data fill a
  // tiny part of them.
  for (const auto &[lower, upper] :
       {std::pair(0.0, 50000.0), {-30000.0, 10000.0}, {-1e6, 1e6}, {-1e100, 1e100}})
    for (const QRV_OutlierTreatment treatment : {QRV_AS_IS, QRV_AS_MISSING, QRV_AS_EXTREME}) {
      SCOPED_TRACE(testing::Message() << lower << ' ' << upper << ' ' << treatment);
      Clustering clustering({{"AMOUNT", QRV_NUMERIC}});
      // The product with 7919 scatters the numbers within their group, as it is taken modulo 1000
      // before the division: record 1 gives 3000 + 500 + 919 / 2 = 3959.5.
      for (int i = 0; i < 3000; ++i)
        clustering.append(std::to_string(3000 * (i % 3) + 500 + i * 7919 % 1000 / 2.0).c_str());
      auto &amount = static_cast<QRVNumericField &>(*clustering.fields[0].field);
      amount.setLimits(lower, upper);
      amount.setOutlierTreatment(treatment);
      ASSERT_EQ(clustering.build(), 0);
      EXPECT_THAT(sizes(clustering.result), ElementsAre(1000, 1000, 1000));
      EXPECT_THAT(qualities(clustering.result), testing::Each(testing::Gt(0.9)));
    }
}

TEST_F(SegmentationModelTest, TreatedOutliersLeaveTheGroupsAsTheyAre) {
  // Every twentieth record is 999, 150 in all and 50 from each group. As missing values they join
  // no cluster, so 950 remain in each; as extreme values they all count as the limit 120 and make
  // a fourth cluster.
  const std::vector<long> usual = {950, 950, 950}, withOutliers = {950, 950, 950, 150};
  for (const auto &[differentValues, lowest, treatment, expected] :
       {std::tuple(30, 0.0, QRV_AS_MISSING, usual),
        {30, 0.0, QRV_AS_EXTREME, withOutliers},
        {3000, 0.0, QRV_AS_MISSING, usual},
        {3000, 0.0, QRV_AS_EXTREME, withOutliers},
        {3000, -1e100, QRV_AS_MISSING, usual},
        {3000, -1e100, QRV_AS_EXTREME, withOutliers}}) {
    SCOPED_TRACE(testing::Message() << differentValues << ' ' << lowest << ' ' << treatment);
    Clustering clustering({{"AGE", QRV_NUMERIC}});
    for (int i = 0; i < 3000; ++i) {
      // Ages start at 20, 45 and 70 and stay within 5 of that, so all of them are inside the
      // limits and only 999 is treated.
      const double age = 20 + 25 * (i % 3) + i % differentValues / 600.0;
      clustering.append(std::to_string(i % 20 == 19 ? 999 : age).c_str());
    }
    auto &age = static_cast<QRVNumericField &>(*clustering.fields[0].field);
    age.setLimits(lowest, 120);
    age.setOutlierTreatment(treatment);
    ASSERT_EQ(clustering.build(), 0);
    EXPECT_THAT(sizes(clustering.result), testing::UnorderedElementsAreArray(expected));
  }
}

// Also in buckets far narrower than the scale.
TEST_F(SegmentationModelTest, EqualNumbersAreAlikeOnEveryScale) {
  // The numbers run from 0 to 99.9. Even the two that are farthest apart have a similarity of 2 to
  // the power of -(99.9 / 1000)², about 0.993, so one cluster of nearly perfect quality is due on
  // the smallest scale and more so on the others.
  for (const double scale : {1e3, 1e6, 1e300}) {
    Clustering clustering({{"SHARE", QRV_NUMERIC}});
    for (int i = 0; i < 1000; ++i) clustering.append(std::to_string(i / 10.0).c_str());
    clustering.fields[0].similarityScale = scale;
    ASSERT_EQ(clustering.build(), 0);
    EXPECT_THAT(sizes(clustering.result), ElementsAre(1000));
    EXPECT_NEAR(qualities(clustering.result)[0], 1, 0.01);
  }
}

// The largest number lies beyond the last regular bucket then.
TEST_F(SegmentationModelTest, EqualNumbersUpToALimitAreAlikeOnEveryScale) {
  for (const int records : {60, 1000})
    for (const double scale : {1e3, 1e6, 1e300}) {
      SCOPED_TRACE(testing::Message() << records << ' ' << scale);
      Clustering clustering({{"SHARE", QRV_CONTINUOUS}});
      for (int i = 0; i < records; ++i) clustering.append(std::to_string(i / 10.0).c_str());
      // The upper limit is exactly the largest number, 5.9 for 60 records and 99.9 for 1000.
      static_cast<QRVNumericField &>(*clustering.fields[0].field).setLimits(0, (records - 1) / 10.0);
      clustering.fields[0].similarityScale = scale;
      ASSERT_EQ(clustering.build(), 0);
      EXPECT_THAT(sizes(clustering.result), ElementsAre(records));
      EXPECT_NEAR(qualities(clustering.result)[0], 1, 0.01);
    }
}

// Where the buckets end at the largest number, it lies beyond them, together with outliers.
TEST_F(SegmentationModelTest, TheLargestNumberMayBeAGroup) {
  for (const QRV_OutlierTreatment treatment : {QRV_AS_IS, QRV_AS_MISSING, QRV_AS_EXTREME})
    for (const QRV_WeightingType weighting : {QRV_NO_WEIGHTING, QRV_LOG})
      for (const auto &[hasLimits, outliers] : {std::pair(true, 0), {false, 0}, {true, 60}}) {
        // Taken as they are, the outliers would stand at 999 as one more group, for which the
        // expectation below has no place.
        if (treatment == QRV_AS_IS && outliers > 0) continue;
        SCOPED_TRACE(testing::Message()
                     << treatment << ' ' << weighting << ' ' << hasLimits << ' ' << outliers);
        Clustering clustering({{"PERCENT", QRV_NUMERIC}});
        // Two groups reach from 20 and 55 to less than 10 above, and every third record is exactly
        // 100, on the upper limit where there is one.
        for (int i = 0; i < 3000; ++i)
          clustering.append(std::to_string(i % 3 == 2 ? 100 : 20 + 35 * (i % 3) + i % 1000 / 100.0).c_str());
        for (int i = 0; i < outliers; ++i) clustering.append("999");
        auto &percent = static_cast<QRVNumericField &>(*clustering.fields[0].field);
        if (hasLimits) percent.setLimits(0, 100);
        percent.setOutlierTreatment(treatment);
        clustering.fields[0].valueWeighting = weighting;
        ASSERT_EQ(clustering.build(), 0);
        // Extreme outliers count as 100 and join the group there, which makes 1060 of its 1000.
        // Missing ones join nothing.
        const long atLimit = 1000 + (treatment == QRV_AS_EXTREME ? outliers : 0);
        EXPECT_THAT(sizes(clustering.result), ElementsAre(1000, 1000, atLimit));
        EXPECT_THAT(qualities(clustering.result), testing::Each(testing::Gt(0.85)));
      }
}

// Whatever lies beyond it, and however few digits such as huge numbers have behind the point.
TEST_F(SegmentationModelTest, AFewNumbersOnALimitAreNoOutliers) {
  // The sizes belong to the even records, the odd ones, those on the limit and what lies beyond.
  // One record in a hundred is on the limit, 30 in all, and as 99 is odd they are missing from the
  // odd group: 1500 - 30 = 1470. Twenty extreme outliers join the 30.
  for (const auto &[treatment, outliers, expected] :
       {std::tuple(QRV_AS_IS, 1, std::vector<long>{1500, 1470, 30, 1}),
        {QRV_AS_MISSING, 0, {1500, 1470, 30}},
        {QRV_AS_MISSING, 20, {1500, 1470, 30}},
        {QRV_AS_EXTREME, 0, {1500, 1470, 30}},
        {QRV_AS_EXTREME, 20, {1500, 1470, 50}}})
    for (const auto &[weighting, origin] :
         {std::pair(QRV_NO_WEIGHTING, 0.0), {QRV_LOG, 0.0}, {QRV_NO_WEIGHTING, 1e12}}) {
      SCOPED_TRACE(testing::Message() << treatment << ' ' << outliers << ' ' << weighting << ' ' << origin);
      Clustering clustering({{"PERCENT", QRV_NUMERIC}});
      for (int i = 0; i < 3000; ++i) {
        // Shifted by the origin this is the same sum as the upper limit below, so the numbers meet
        // the limit exactly. Around 1e12 doubles lie about 0.0001 apart, and the six decimals of
        // to_string are enough to get the same double back.
        const double number = i % 100 == 99 ? 99.9 : 20 + 40 * (i % 2) + i % 1000 / 100.0;
        clustering.append(std::to_string(origin + number).c_str());
      }
      for (int i = 0; i < outliers; ++i) clustering.append(std::to_string(origin + 9999).c_str());
      auto &percent = static_cast<QRVNumericField &>(*clustering.fields[0].field);
      percent.setLimits(origin, origin + 99.9);
      percent.setOutlierTreatment(treatment);
      clustering.fields[0].valueWeighting = weighting;
      ASSERT_EQ(clustering.build(), 0);
      EXPECT_THAT(sizes(clustering.result), testing::UnorderedElementsAreArray(expected));
      EXPECT_THAT(qualities(clustering.result), testing::Each(testing::Gt(0.85)));
      // The limit has a bucket of its own only where others would share it.
      const bool isShared = outliers > 0 && treatment != QRV_AS_EXTREME;
      // Outliers that count as extreme share the limit's value anyway, so nothing has to be kept
      // apart from them and ten buckets do. One outlier taken as it is, or twenty missing ones,
      // call for the eleventh.
      EXPECT_EQ(percent.getContStatistics()->getNbBuckets(), isShared ? 11 : 10);
    }
}

// A histogram lists the limits of at most 100,000.
TEST_F(SegmentationModelTest, NumbersOnALimitAreNoOutliersBesideVeryManyBuckets) {
  Clustering clustering({{"PERCENT", QRV_CONTINUOUS}});
  clustering.append("20 40 20 40 20 40 20 40 20 40 60 60 9999");
  auto &percent = static_cast<QRVNumericField &>(*clustering.fields[0].field);
  // One bucket more than can be listed, with 60 as the last limit. The two records at 60 must
  // still form their group, and 9999 must not join them.
  percent.setBucketLayout({.nbBuckets = 100'001, .lowestLimit = 0, .highestLimit = 60});
  percent.setOutlierTreatment(QRV_AS_MISSING);
  ASSERT_EQ(clustering.build(), 0);
  EXPECT_THAT(sizes(clustering.result), ElementsAre(5, 5, 2));
}

TEST_F(SegmentationModelTest, AFieldWithoutValuesHasNoQuality) {
  Clustering clustering({{"SEX", QRV_CATEGORICAL}, {"JOB", QRV_CATEGORICAL}});
  clustering.append("m| f| m| f|");
  // Keeps the field active as it stands. Without this, a field that tells the records nothing
  // turns supplementary, as COUNTRY does further down, and the case would not be reached.
  clustering.fields[1].usageGiven = true;
  ASSERT_EQ(clustering.build(), 0);
  EXPECT_EQ(clustering.result.getClusteringField(*clustering.fields[1].field).quality, 0);
}

TEST_F(SegmentationModelTest, AnOutlierThatCountsAsMissingChangesNoWeight) {
  // The age 95 lies above the limit of 65 and counts as missing, so both endings have to give the
  // same clusters and the same quality. Logarithmic weights depend on how often values occur, so
  // an outlier that was still counted would show in the quality.
  for (const char *last : {"m|95", "m|"}) {
    Clustering clustering({{"SEX", QRV_CATEGORICAL}, {"AGE", QRV_CONTINUOUS}});
    clustering.append("m|30 m|35 f|50 f|60 m|60");
    clustering.append(last);
    auto &age = static_cast<QRVNumericField &>(*clustering.fields[1].field);
    age.setLimits(25, 65);
    age.setOutlierTreatment(QRV_AS_MISSING);
    clustering.fields[1].similarityScale = 10;
    clustering.fields[1].valueWeighting = QRV_LOG;
    ASSERT_EQ(clustering.build(), 0);
    EXPECT_EQ(clustering.summary(), "4 2 0.866822") << last;
  }
}

TEST_F(SegmentationModelTest, WithinATimeLimitMorePassesMoveRecords) {
  // With 0 minutes there is a single pass and its clusters stay. With one minute the passes go on,
  // records move to clusters that suit them better, and the quality rises from 0.798942 to
  // 0.819209.
  for (const auto &[minutes, expected] :
       {std::pair(0, "7 2 3 1 0.798942"), std::pair(1, "7 2 2 1 1 0.819209")}) {
    Clustering clustering({{"A", QRV_CATEGORICAL}, {"B", QRV_CATEGORICAL}, {"C", QRV_CATEGORICAL}});
    clustering.append("a|x|q b|x|q b|x|q b|y|q c|y|p b|z|q b|z|q c|x|p a|y|p a|y|q a|z|p b|z|q b|z|q");
    clustering.settings.desiredExecTime = minutes;
    ASSERT_EQ(clustering.build(), 0);
    EXPECT_EQ(clustering.summary(), expected);
    EXPECT_EQ(clustering.result.getNbOfPasses(), minutes ? 3 : 1);
  }
}

// As many records as the source claims to have are foretold to take two minutes.
TEST_F(SegmentationModelTest, WithoutTimeForAllRecordsASampleHasToDoIfItIsLargeEnough) {
  for (const double minPercData : {10, 60}) {
    Clustering clustering({{"SEX", QRV_CATEGORICAL}});
    for (int i = 0; i < 1000; ++i) clustering.append("m f");
    // The sample is planned from the claimed size, but drawn from the 2000 records that are there:
    // 40 % of them are 800. A minimum of 10 % allows that, one of 60 % does not and ends the build
    // with 3181.
    clustering.data.claimedSize = 400'000'000;
    clustering.settings = {.desiredExecTime = 1, .minPercData = minPercData};
    const short rc = clustering.build();
    if (minPercData > 50) {
      EXPECT_EQ(std::pair(rc, currentError()), std::pair(short{QRV_ERROR}, 3181));
      continue;
    }
    ASSERT_EQ(rc, 0);
    long members = 0;
    for (const QRVDCluster *cluster : clustering.result.getClusters(QRV_CLUSTER_FOR_VISUALIZATION))
      members += cluster->getFrequency();
    EXPECT_NEAR(members, 800, 160);  // 40 % are drawn, the same in every pass
    // The frequencies were counted in an earlier pass than the members, so the two agree only if
    // both passes drew the same records.
    EXPECT_EQ(members, clustering.fields[0].field->getDiscrStatistics()->totalFrequency);
  }
}

TEST_F(SegmentationModelTest, ASingleRecordIsACluster) {
  // The record that is there stands alone, behind an empty one or before it. The empty one joins
  // no cluster and makes none.
  for (const char *records : {"m|", "| m|", "m| |"})
    for (const long minutes : {0, 1}) {
      SCOPED_TRACE(testing::Message() << records << ' ' << minutes);
      Clustering clustering({{"SEX", QRV_CATEGORICAL}, {"AGE", QRV_NUMERIC}});
      clustering.append(records);
      clustering.fields[0].usageGiven = true;
      // With a minute at hand further passes may follow, which must not lose the only cluster.
      clustering.settings.desiredExecTime = minutes;
      ASSERT_EQ(clustering.build(), 0);
      EXPECT_EQ(clustering.summary(), "1 1.000000");
    }
}

TEST_F(SegmentationModelTest, AClusterThatLosesAllItsMembersIsRemoved) {
  Clustering clustering({{"A", QRV_CATEGORICAL}, {"B", QRV_CATEGORICAL}, {"C", QRV_CATEGORICAL}});
  // The first record, alone with its x, stays by itself and the six with y gather in the other
  // cluster. Those agree on B always, and on A and C in 26 of 36 cases, so their quality is
  // 0.814815, and the total is (1 + 36 * 0.814815) / 37 = 0.819820.
  clustering.append("b|x|p b|y|q a|y|p b|y|p b|y|p b|y|p b|y|p");
  clustering.settings.desiredExecTime = 1;
  const std::string progressFile = folder / "progress";
  QRVMsg::getInstance()->iinitStatus(progressFile);
  ASSERT_EQ(clustering.build(), 0);
  // The line breaks make sure that the message number fills a line and is not a part of a longer
  // number.
  EXPECT_THAT(contentOf(progressFile), HasSubstr("\n3072\n"));
  EXPECT_EQ(clustering.result.getClusters(QRV_CLUSTER_FOR_APPLICATION).front()->name, "1");
  EXPECT_EQ(clustering.summary(), "1 6 0.819820");  // the others keep their own votes
}

TEST_F(SegmentationModelTest, GivenSimilaritiesOfNumbersReplaceThoseOfTheirDistance) {
  Clustering clustering({{"FLOOR", QRV_DISCRETE_NUMERIC}});
  clustering.append("0 9 1 0 9 1");
  // The mapping makes 0 and 9 fully alike and 0 and 1 unlike, against their distances. "9.0" has
  // to match the number 9, while 7, which no record has, and "none", which is no number, must not
  // disturb.
  const QRVDValueMapping similarities =
      similaritiesOf({{"0", "9.0", "1"}, {"1", "0", "0"}, {"1", "7", "1"}, {"1", "none", "1"}});
  clustering.fields[0].similarities = &similarities;
  ASSERT_EQ(clustering.build(), 0);
  EXPECT_EQ(clustering.summary(), "4 2 1.000000");
  // The center is still a mean of numbers: two records with 0 and two with 9 give 4.5.
  EXPECT_EQ(clustering.result.getClusters(QRV_CLUSTER_FOR_VISUALIZATION)[0]->center[0], 4.5);
  EXPECT_THAT(clustering.document(), HasSubstr("compareFunction=\"table\""));
  EXPECT_THAT(clustering.document(), HasSubstr("<Comparisons>"));
}

TEST_F(SegmentationModelTest, AValueMayBeUnlikeItself) {
  Clustering clustering({{"SEX", QRV_CATEGORICAL}});
  clustering.append("m f m f");
  // Two m agree only to 0.25, even a record with itself, while f, which the mapping does not name,
  // stays fully like itself.
  const QRVDValueMapping similarities = similaritiesOf({{"m", "m", "0.25"}});
  clustering.fields[0].similarities = &similarities;
  ASSERT_EQ(clustering.build(), 0);
  EXPECT_EQ(clustering.summary(), "2 2 0.625000");  // the mean of 0.25 and 1
}

TEST_F(SegmentationModelTest, ACenterIsTheMeanOfTheValuesThatAreThere) {
  Clustering clustering({{"SEX", QRV_CATEGORICAL},
                         {"KIDS", QRV_DISCRETE_NUMERIC},
                         {"AGE", QRV_CONTINUOUS},
                         {"SIZE", QRV_CONTINUOUS}});
  clustering.append("m|2|34|1 m||34|2 m|2|37|3 f|4|64|1 f|4|64|2 f||64|3");
  // The value 6 is allowed though no record has it, and it still sets the upper end of the scale
  // for centers, as the document shows below.
  static_cast<QRVNumericField &>(*clustering.fields[1].field).setValueRange({2, 4, 6});
  static_cast<QRVNumericField &>(*clustering.fields[2].field).setLimits(30, 70);
  clustering.fields[3].usage = QRV_SUPPLEMENTARY;
  ASSERT_EQ(clustering.build(), 0);
  const QRVDCluster &men = *clustering.result.getClusters(QRV_CLUSTER_FOR_VISUALIZATION)[0];
  // The ages 34, 34 and 37 give 35. The second man has no number of kids and is left out of that
  // mean instead of counting as 0. The supplementary SIZE has no place in the center.
  EXPECT_THAT(men.center, ElementsAre(35, 2, 1, 0));  // their age, their kids, and the parts of m and f
  // Centers count from the smallest value to the largest, whatever the limits, and whether any record has it.
  for (const char *extreme : {"orig=\"34\" norm=\"0\"", "orig=\"2\" norm=\"0\"", "orig=\"6\" norm=\"1\""})
    EXPECT_THAT(clustering.document(), HasSubstr(extreme));
}

TEST_F(SegmentationModelTest, AWeightThatIsSpreadToOneIsStillWritten) {
  Clustering clustering({{"SEX", QRV_CATEGORICAL}, {"JOB", QRV_CATEGORICAL}, {"REGION", QRV_CATEGORICAL}});
  clustering.append(people);
  // Half of the people are m and half are f, so the doubled weight of SEX comes out as 1, the same
  // as that of the fields left alone.
  clustering.fields[0].weight = 2;
  clustering.fields[0].valueWeighting = QRV_COMP_PROB;
  ASSERT_EQ(clustering.build(), 0);
  for (const QRVFieldSettings &settings : clustering.fields)
    EXPECT_EQ(clustering.result.getClusteringField(*settings.field).weight, 1);
}

TEST_F(SegmentationModelTest, AFieldWithoutWeightDisturbsNoCluster) {
  // A negative weight is treated like none: in either case the field counts as agreeing
  // everywhere, with quality 1 overall and in each cluster.
  for (const double weight : {0.0, -0.5}) {
    Clustering clustering({{"SEX", QRV_CATEGORICAL}, {"JOB", QRV_CATEGORICAL}, {"REGION", QRV_CATEGORICAL}});
    clustering.append(people);
    clustering.fields[1].weight = weight;
    ASSERT_EQ(clustering.build(), 0);
    EXPECT_EQ(clustering.result.getClusteringField(*clustering.fields[1].field).quality, 1);
    for (const QRVDCluster *cluster : clustering.result.getClusters())
      EXPECT_EQ(cluster->discrFieldCondorcetValues[1], 1);
  }
}

TEST_F(SegmentationModelTest, AModelHoldsOnlyFiniteNumbers) {
  const struct {
    double weight, scale;
    QRV_WeightingType weighting;
    int32_t error;
  } cases[] = {
      {1e308, 10, QRV_NO_WEIGHTING, 3185}, {1e300, 10, QRV_NO_WEIGHTING, 0}, {1e-308, 10, QRV_COMP_LOG, 0},
      {1, 1e-308, QRV_NO_WEIGHTING, 0},    {1, 1e-308, QRV_PROB, 3185},      {1, 1e-308, QRV_LOG, 0},
      {1, 1e308, QRV_NO_WEIGHTING, 3185},
  };
  for (const auto &[weight, scale, weighting, error] : cases) {
    SCOPED_TRACE(testing::Message() << weight << ' ' << scale << ' ' << weighting);
    // Clears the message of the case before, so that the number read below belongs to this build.
    QRVMsg::getInstance()->iresetMessage();
    Clustering clustering({{"AGE", QRV_CONTINUOUS}});
    clustering.append("20 20 22 60 60 25 62 58 20 60");
    clustering.fields[0].weight = weight;
    clustering.fields[0].similarityScale = scale;
    clustering.fields[0].valueWeighting = weighting;
    EXPECT_EQ(clustering.build(), error ? QRV_ERROR : 0);
    EXPECT_EQ(currentError(), error);
    if (error) continue;
    // Looks for nan and inf only where a whole value stands, between quotes, blanks or tags, so
    // words that merely contain these letters do not count.
    EXPECT_THAT(clustering.document(), testing::Not(testing::ContainsRegex("[-\" ](nan|inf)[\" <]")));
  }
}

TEST_F(SegmentationModelTest, WarnsOfASettingThatItCannotUseAndGoesOnWithoutIt) {
  const auto summary = [](const std::function<void(Clustering &)> &change) {
    Clustering clustering({{"AGE", QRV_CONTINUOUS}, {"SEX", QRV_CATEGORICAL}});
    clustering.append("20|m 20|f 22|m 60|f 60|f 25|m 62|m 58|f");
    change(clustering);
    EXPECT_EQ(clustering.build(), 0);
    return clustering.summary();
  };
  // The run without any change is the measure: a setting that cannot be used must leave both the
  // sizes and the quality as they are here.
  const std::string expected = summary([](Clustering &) {});
  const std::pair<int32_t, std::function<void(Clustering &)>> cases[] = {
      {3107, [](Clustering &each) { each.fields[0].similarityScale = -1; }},
      {3107, [](Clustering &each) { each.fields[0].similarityScale = HUGE_VAL; }},
      {3108, [](Clustering &each) { each.fields[1].similarityScale = 5; }},
      {3142, [](Clustering &each) { each.settings.similarityThreshold = 1.5; }},
  };
  for (const auto &[warning, change] : cases) {
    QRVMsg::getInstance()->iresetMessage();
    EXPECT_EQ(summary(change), expected) << warning;
    // The build still returns 0, so this number is what tells the caller that a setting was
    // dropped.
    EXPECT_EQ(currentError(), warning);
  }
}

TEST_F(SegmentationModelTest, WarnsOfAnActiveFieldWithoutSpreadOrWithVeryManyValues) {
  Clustering clustering({{"YEAR", QRV_DISCRETE_NUMERIC}, {"NAME", QRV_CATEGORICAL}});
  // This makes 1001 records: the year is the same in all of them and the name differs in each.
  for (int i = 0; i <= 1000; ++i) clustering.append(("1912|n" + std::to_string(i)).c_str());
  // Raised above the 1001 names, so that they stay separate values and the warning about their
  // number is put to the test.
  clustering.fields[1].field->setMaxNbOfDiscreteValues(2000);
  for (QRVFieldSettings &settings : clustering.fields) settings.usageGiven = true;
  ASSERT_EQ(clustering.build(), 0);
  // A field without spread offers no distance to derive a unit from, so it gets this fixed one.
  EXPECT_EQ(clustering.result.getClusteringField(*clustering.fields[0].field).distanceUnit, 0.001);
  EXPECT_THAT(errors(), testing::AllOf(HasSubstr("W 3106: "), HasSubstr("W 3146: ")));
}

TEST_F(SegmentationModelTest, TracesItsSteps) {
  // Has to exist before the build, whose steps it records.
  const TraceFile trace(folder);
  Clustering clustering({{"KIDS", QRV_DISCRETE_NUMERIC}, {"SEX", QRV_CATEGORICAL}});
  clustering.append("0|m 3|f 0|m 3|f");
  clustering.fields[0].similarityScale = 0;
  // Lets a second pass follow, which moves no record and so ends the build, as the figure of 0 %
  // and the two passes in the trace show.
  clustering.settings.desiredExecTime = 1;
  ASSERT_EQ(clustering.build(), 0);

  expectInOrder(trace.text(), {"MDL::ctor - read parameters from parameter class done",
                               "STARTING after",
                               "   + trainTime = 8.64e-07\n",
                               "STATISTICS after",
                               "   + statTime = 0\n",
                               "MDL::ctor - after calculateValueWeights rc=1",
                               "MDL::ctor - after constructGlobalSegment rc=1",
                               "create new segment 1 after reading record 2\n",
                               "calcMinPercOfMovedRecords => 1\n",
                               "SEGMENTATION after",
                               "   + trainTime = 0\n",
                               "Pass 1: quality of cluster 1 is 1.000000",
                               "Pass 1: quality of the model is 1.000000",
                               "calcMinPercOfMovedRecords => 0\n",
                               "MDL::doSegmentation - after 2 passes.",
                               "WRITING_RESULT after",
                               "   + resultTime = 0\n",
                               "Field SEX: quality in cluster 0",
                               "Field KIDS: quality in cluster 0",
                               "FINISHED after ",
                               "MDL::doSegmentation - end with rc=0"});
}

TEST_F(SegmentationModelTest, AFieldThatTurnsSupplementaryFollowsTheOthers) {
  // K has the same value in both records and turns supplementary by itself, while S is made so by
  // the test. K then comes after S, although it was read before it, because active fields go first
  // and it joins the end of the rest.
  Clustering clustering({{"A", QRV_CATEGORICAL}, {"K", QRV_CATEGORICAL}, {"S", QRV_CATEGORICAL}});
  clustering.append("a|k|s b|k|t");
  clustering.fields[2].usage = QRV_SUPPLEMENTARY;
  ASSERT_EQ(clustering.build(), 0);
  std::vector<QRVString> names;
  for (const auto &[field, usage] : clustering.result.getDiscreteFields()) names.push_back(field->getName());
  EXPECT_THAT(names, ElementsAre("A", "S", "K"));
}

TEST_F(SegmentationModelTest, SupplementaryFieldsAreDescribedAndDoNotVote) {
  Clustering clustering({{"SEX", QRV_CATEGORICAL}, {"COUNTRY", QRV_CATEGORICAL}, {"AGE", QRV_NUMERIC}});
  clustering.append("m|uk|20 f|uk|30 m|uk|40 f|uk|50");
  // AGE would tell the four records apart; without its vote sex alone decides, which gives two
  // clusters of two.
  clustering.fields[2].usage = QRV_SUPPLEMENTARY;
  ASSERT_EQ(clustering.build(), 0);  // and so is a field that is the same for nearly everybody
  EXPECT_THAT(errors(), HasSubstr("W 3182: Field COUNTRY is supplementary"));
  EXPECT_EQ(clustering.summary(), "2 2 1.000000");
  // The statistics cover all three fields, so those that do not vote are still described.
  EXPECT_EQ(clustering.result.getClusters(QRV_CLUSTER_FOR_VISUALIZATION)[0]->discreteStatistics.size(), 3);
}

TEST_F(SegmentationModelTest, OfAFieldThatIsReadTwiceTheActiveOneStays) {
  Clustering clustering({{"JOB", QRV_CATEGORICAL}, {"JOB", QRV_CATEGORICAL}});
  clustering.append("clerk|clerk nurse|nurse clerk|clerk nurse|nurse");
  // The first JOB does not vote and the second does. The two clusters show that the second one was
  // kept, since without an active field nothing would part clerks from nurses.
  clustering.fields[0].usage = QRV_SUPPLEMENTARY;
  ASSERT_EQ(clustering.build(), 0);
  EXPECT_EQ(clustering.summary(), "2 2 1.000000");
  EXPECT_THAT(errors(), HasSubstr("W 3111: A repeated field name is ignored: JOB"));
}

TEST_F(SegmentationModelTest, RecordsWithoutActiveValuesJoinNoCluster) {
  Clustering clustering({{"SEX", QRV_CATEGORICAL}, {"AGE", QRV_NUMERIC}});
  // Four records have a sex and eleven have only an age, which does not vote. The eleven are left
  // out of both clusters, and the build succeeds with messages that tell of it.
  clustering.append("m|20 f|30 |1 |2 |3 |4 |5 |6 |7 |8 |9 |10 |11 m|40 f|50");
  clustering.fields[1].usage = QRV_SUPPLEMENTARY;
  ASSERT_EQ(clustering.build(), 0);
  EXPECT_EQ(clustering.summary(), "2 2 1.000000");
  EXPECT_THAT(errors(), HasSubstr("W 3135: "));
  EXPECT_EQ(currentError(), 3184);
}

TEST_F(SegmentationModelTest, RecordsWithoutAnyValueChangeNoClusterWhereverTheyStand) {
  for (const long minutes : {0, 1})
    for (const int empty : {1, 15}) {
      SCOPED_TRACE(testing::Message() << minutes << ' ' << empty);
      // Builds with that many empty records before and after the ten people. The document is
      // returned too, so a difference in any figure shows, not just one in the clusters.
      const auto build = [&](int inFront, int behind) {
        Clustering clustering(
            {{"SEX", QRV_CATEGORICAL}, {"JOB", QRV_CATEGORICAL}, {"REGION", QRV_CATEGORICAL}});
        for (int i = 0; i < inFront; ++i) clustering.append("||");
        clustering.append(people);
        for (int i = 0; i < behind; ++i) clustering.append("||");
        clustering.settings.desiredExecTime = minutes;
        EXPECT_EQ(clustering.build(), 0);
        return std::pair(clustering.summary(), clustering.document());
      };
      EXPECT_EQ(build(empty, 0), build(0, empty));
      // Against a run without empty records only sizes and quality are compared.
      EXPECT_EQ(build(empty, 0).first, build(0, 0).first);
    }
}

TEST_F(SegmentationModelTest, WithoutAnyValueTheFirstRecordIsTheOnlyCluster) {
  Clustering clustering({{"SEX", QRV_CATEGORICAL}, {"JOB", QRV_CATEGORICAL}});
  clustering.append("|clerk |nurse |nurse");
  clustering.fields[0].usageGiven = true;
  clustering.fields[1].usage = QRV_SUPPLEMENTARY;
  ASSERT_EQ(clustering.build(), 0);
  const auto clusters = clustering.result.getClusters(QRV_CLUSTER_FOR_APPLICATION);
  ASSERT_EQ(clusters.size(), 1);
  // The only cluster holds the first record and nothing else: clerk counts once and the nurses are
  // absent. The list for visualization, checked next, leaves this cluster out.
  EXPECT_THAT(clusters[0]->discreteStatistics[1].frequencies, ElementsAre(1));
  EXPECT_THAT(sizes(clustering.result), ElementsAre());
}

TEST_F(SegmentationModelTest, DataWithoutRecordsOrDifferencesIsRefused) {
  Clustering empty({{"SEX", QRV_CATEGORICAL}});
  EXPECT_LT(empty.build(), 0);
  EXPECT_EQ(currentError(), 3101);

  // A second value needs two percent of the records, those without a value included.
  for (const auto &[last, error] : {std::pair("m", 0), {" m", 3183}}) {
    QRVMsg::getInstance()->iresetMessage();
    Clustering nearlyConstant({{"SEX", QRV_CATEGORICAL}});
    nearlyConstant.append("f");
    for (int i = 0; i < 48; ++i) nearlyConstant.append("m");
    nearlyConstant.append(last);
    EXPECT_EQ(nearlyConstant.build() < 0, error != 0);
    EXPECT_EQ(currentError(), error);
  }
}

// Each of the three passes asks for three records, and once more for their end.
TEST_F(SegmentationModelTest, DataThatBreaksOffInAnyPassEndsTheBuild) {
  for (const auto &[state, error] : {std::pair(QRVDataInput::FAILED, 3102), {QRVDataInput::CLOSED, 3103}})
    for (long reads = 0; reads < 12; ++reads) {
      QRVMsg::getInstance()->iresetMessage();
      Clustering clustering({{"SEX", QRV_CATEGORICAL}});
      clustering.append("m f m");
      clustering.data.readsLeft = reads;
      clustering.data.brokenState = state;
      EXPECT_EQ(clustering.build(), QRV_ERROR) << reads;
      EXPECT_EQ(currentError(), error) << reads;
    }
}

TEST_F(SegmentationModelTest, StopsWhenItIsCancelled) {
  // The table has to be there before the status is started on it, and the request to cancel is
  // written before the build, which finds it at its first chance.
  database.run(createProgressTable);
  ASSERT_EQ(QRVMsg::getInstance()->iinitStatus("PROGRESS", true), 0);
  ASSERT_EQ(QRVMsg::getInstance()->writeProgressTable(QRV_STATUS_CANCEL), 0);
  Clustering clustering({{"SEX", QRV_CATEGORICAL}});
  clustering.append("m f");
  EXPECT_LT(clustering.build(), 0);
  EXPECT_EQ(currentError(), 3180);
}

// Each of them meets all others, which takes minutes for a hundred thousand.
TEST_F(SegmentationModelTest, StopsWhileItComparesTheValuesOfAField) {
  QRVNumericField number("N", QRV_DISCRETE_NUMERIC);
  // Allows as many different values as the loop adds. The statistics have to be started, filled
  // and completed in this order before the field below can use them.
  number.setMaxNbOfDiscreteValues(2500);
  number.initDiscrStatistics();
  for (int i = 0; i < 2500; ++i) {
    number.setValue(i);
    number.updateDiscrStatistics();
  }
  number.completeDiscrStatistics();
  database.run(createProgressTable);
  ASSERT_EQ(QRVMsg::getInstance()->iinitStatus("PROGRESS", true), 0);
  // The first report tells of the many values, the next one comes during the comparisons.
  database.run(
      "CREATE TRIGGER CANCEL AFTER INSERT ON PROGRESS "
      "WHEN (SELECT COUNT(*) FROM PROGRESS WHERE MESSAGEID = 3146) = 2 "
      "BEGIN UPDATE PROGRESS SET CANCELREQUEST = 1 WHERE MESSAGEID = 3146; END");
  short rc = 0;
  // The comparisons happen in this constructor, so the code it leaves in rc is the only sign that
  // they were stopped. The trigger sets the request when the second report with message 3146
  // arrives, which is in the midst of them.
  const QRVSActiveField field(rc, {&number}, 0);
  EXPECT_LT(rc, 0);
  EXPECT_EQ(currentError(), 3180);
}
