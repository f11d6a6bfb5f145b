// The samples beside this file are written by hand. Blanks at the ends of their lines count.
#include <sched.h>
#include <sys/mount.h>
#include <sys/stat.h>
#include <unistd.h>

#include <future>

#include "QRVDClassificationResult.h"
#include "QRVDClusteringResult.h"
#include "QRVDDescrStatsQuantResult.h"
#include "QRVDPredictionResult.h"
#include "QRVDTextStream.h"
#include "fullDisk.h"
#include "results/customers.h"
#include "results/pmml.h"

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

using Statistics = QRVDBasicDescrStatsResult;

// The tests compare these contents character by character with what a result writes, so even a
// blank at the end of a line matters in the samples.
std::string sample(const std::string &name) {
  return contentOf(DOCUMENTS "/text/" + name + ".txt");
}

// Version 1.0 tells less of the run.
std::string oldestPrediction() {
  // The statistics section of a prediction has the form of a whole clustering text, so that sample
  // serves as its middle part. The lines behind it are the regions.
  return "QRV-PREDICTION-RESULTS 1.0\n" + sample("clustering-1.0") +
         "1 2\n0 2 10 1\n0 0\n0 1 4\n3 0.5 the root\n0 0\n0 0\n0 0\n";
}

// With a line and a sample behind the sections, whose place the header tells.
std::string withMore(const std::string &text) {
  const std::string offset = std::to_string(std::ranges::count(text, '\n') + 1);
  return std::string(QRVString(text).replaceAll("OFFSETS 0", "OFFSETS " + offset + " 0").view()) +
         "the rest\na sample\n";
}

std::string textOf(const Statistics &result) {
  std::ostringstream out;
  EXPECT_EQ(result.saveResultsV6(out), 0);
  return out.str();
}

class TextFileTest : public Customers {
protected:
  // Through a file and the factory.
  short load(const std::string &text) {
    // The stream is a temporary that closes at the end of this statement, so the text is complete
    // on disk before it is loaded.
    std::ofstream(file) << text;
    return Statistics::load(file, loaded, type);
  }
  // The reference points into loaded and ends with the next load. Should the factory have made
  // another kind of result, the cast throws and the test fails.
  template <class Result>
  const Result &loadAs(const std::string &text) {
    EXPECT_EQ(load(text), 0) << messageText();
    return dynamic_cast<const Result &>(*loaded);
  }
  // Reads from memory through the constructor, without the factory, so the caller names the kind.
  // The result belongs to the caller and outlives later loads.
  template <class Result>
  std::unique_ptr<Result> read(const std::string &text, short expected = 0) {
    std::istringstream in(text);
    short rc;
    auto result = std::make_unique<Result>(rc, in, "stream");
    EXPECT_EQ(rc, expected);
    return result;
  }

  // Owns the result of the last load. It is null when the factory knows the type of a file but has
  // no result for it.
  std::unique_ptr<Statistics> loaded;
  QRV_ResultType type = QRV_NO_RESULT;
};

// ---- Each kind --------------------------------------------------------------------------------------------

TEST_F(TextFileTest, AClusteringComesBackAsItWasWritten) {
  // Built by hand with a value in nearly every place of the text, so that a part that is lost or
  // misplaced on writing shows up against the sample.
  QRVDClusteringResult result;
  color.setDescriptions({" Warm", "Cold"});
  giveFields(result);
  result.updateName("SEGMENTS");
  result.setMiningSettings("<DataMining>\n</DataMining>");
  result.setScore(0.75);
  result.setAccuracy(0.02);
  result.setNbOfPasses(3);
  result.getClusteringField(color) = {.weight = 2, .valueWeighting = QRV_COMP_PROB, .quality = 0.25};
  result.getClusteringField(hour) = {.distanceUnit = 7.5, .quality = 0.5};
  QRVDCluster first(early()), second(late());
  first.score = 0.5;
  first.discrFieldCondorcetValues = {0.375};
  first.contFieldCondorcetValues = {1};
  second.score = 1;
  result.addCluster(first, QRV_CLUSTER_FOR_APPLICATION);
  // The two clusters differ in their use, so both forms of the number that ends a cluster's line
  // are written.
  result.addCluster(second, QRV_CLUSTER_FOR_BOTH);
  QRVDSymmMatrix<double> similarities(2);
  similarities.setElement(1, 0, 0.125);
  result.setClusterSimilarities(similarities);
  EXPECT_EQ(textOf(result), sample("clustering"));

  const auto &clustering = loadAs<QRVDClusteringResult>(sample("clustering"));
  EXPECT_EQ(textOf(clustering), sample("clustering"));
  // The clustering that was read carries the version of its text. The one built here gets the
  // same, or the two documents would differ in that alone.
  result.setVersionNumber(6.2);
  EXPECT_EQ(roundedDocumentOf(clustering), roundedDocumentOf(result));
}

TEST_F(TextFileTest, OlderClusteringsAreRead) {
  // Makes a text of version 6.1 from the sample: there the line of a cluster ends after its value
  // and does not tell the use.
  std::string text = replaced(replaced(sample("clustering"), " 6.2", " 6.1"), " 0.5 2\n", " 0.42\n");
  const auto &both = loadAs<QRVDClusteringResult>(text);
  EXPECT_EQ(both.getVersionNumber(), 6.1);
  EXPECT_EQ(both.getSegments().at(0)->getCondorcetValue(), 0.42);
  EXPECT_EQ(std::pair(both.getScore(), both.getAccuracy()), std::pair(0.75, 0.02));

  // Version 2.0 has neither the line "0" behind the settings nor the block of weighting flags.
  // What is read from it must still give a text that loads again.
  text = replaced(replaced(text, " 6.1", " 2.0"), "853 \n0\n", "853 \n");
  const auto unweighted =
      read<QRVDClusteringResult>(replaced(text, "weighting-flags\n-1\n2 0 2 1\n-1\n2 0 4 0\n", ""));
  EXPECT_EQ(unweighted->getNbOfPasses(), 3);
  EXPECT_EQ(load(textOf(*unweighted)), 0);

  const auto oldest = read<QRVDClusteringResult>(sample("clustering-1.0"));
  // An old text is written in the current form, where the parts that it does not tell get neutral
  // values such as 0 and -1.
  EXPECT_THAT(textOf(*oldest), HasSubstr("OLD\n3 2\n0.75\n1 0\n1 -1\n1\n3\n10 8 2 \n"));
  EXPECT_THAT(textOf(*oldest),
              HasSubstr("8 0 6 1 \n2 0 0 2 \nHOUR\n1\n2 0 24\n5 23 103 1593.5\n10 0 3 5 0 - - \n"));
  EXPECT_THAT(textOf(*oldest), testing::EndsWith("\n 0.5 0\n-1\n-1\n 1 0\n-1\n-1\n"));

  // In 1.1 each line of statistics tells its records itself.
  const std::string own =
      "QRV-CLUSTERING-RESULTS 1.1\n\n1 2\n0\n0\n0\n7\nN\n2\n1\n2.5\n0\n9 4\nH\n1\n1 0 24\n1 2 3 5 8 2\n";
  // The six numbers "1 2 3 5 8 2" are minimum, maximum, sum, sum of squares, records and the one
  // bucket. On writing they become two lines, "1 2 3 5" and "8 0 2 0 - - ", where the first 0
  // stands for the missing records.
  EXPECT_THAT(textOf(*read<QRVDClusteringResult>(own)),
              HasSubstr("9 0 4 \nH\n1\n1 0 24\n1 2 3 5\n8 0 2 0 - - \n"));
  // The limits of the bucket are exchanged, so the lowest is above the highest.
  read<QRVDClusteringResult>(replaced(own, "1 0 24", "1 24 0"), -2);
  EXPECT_EQ(message(), 2103);
  // A version between the known ones is refused, not read like its neighbour.
  read<QRVDClusteringResult>(replaced(own, "1.1", "1.2"), -2);
  EXPECT_EQ(message(), 2002);
}

TEST_F(TextFileTest, AClassificationKeepsItsClassesButNoPartitions) {
  const auto &result = loadAs<QRVDClassificationResult>(sample("classification"));
  EXPECT_EQ(type, QRV_NEURAL_CLASSIFICATION);
  EXPECT_EQ(result.getClassFieldName(), "COLOR");
  EXPECT_EQ(result.getPredictions("red"), nullptr);
  EXPECT_EQ(result.getCount(1, 1), 7);
  // The text does contain partitions. They are read past and not kept, so the text written below
  // has -1 in their place.
  EXPECT_TRUE(result.getBasicPartitions().empty());
  const std::string text = textOf(result);
  EXPECT_THAT(text, testing::EndsWith(
                        "853 \n-1\n1 COLOR\n2\nred\nblue\n0\n2 0 7 \n1\nHOUR\n1\n0.3333333333333333\n"));
  // One pass brings the text into the form without partitions; a second pass must not change it
  // any more.
  EXPECT_EQ(textOf(*read<QRVDClassificationResult>(text)), text);

  // The keyword has to be spelled exactly as here for such a text to be recognised. The line with
  // -1 and the field's name may be missing, as the case with replaced shows.
  const std::string old = "QRV-CLASSIFCATION-TEST-RESULTS 1.0\nTEST\n-1 Outcome\n2\nyes\nno\n1 4\n0\n0\n0\n";
  // The 1 announces a clustering text behind the classes, which supplies the fields and their
  // statistics. A 0 in its place means that nothing follows.
  const auto tested = read<QRVDClassificationResult>(old + "1\n" + sample("clustering"));
  EXPECT_EQ(tested->getName(), "TEST");
  EXPECT_EQ(tested->getClassFieldName(), "Outcome");
  EXPECT_EQ(tested->getCount(0, 0), 4);
  EXPECT_EQ(tested->getDiscreteFields().at(1).field->getName(), "CHILDREN");
  EXPECT_EQ(tested->getDiscreteFields().at(1).usage, QRV_ACTIVE);
  EXPECT_THAT(read<QRVDClassificationResult>(replaced(old, "-1 Outcome\n", "") + "0")->getLabels(),
              ElementsAre("yes", "no"));
  read<QRVDClassificationResult>(replaced(old, "1.0", "2.0"), -2);
  EXPECT_EQ(message(), 2001);
}

TEST_F(TextFileTest, APredictionComesBackInEachVersion) {
  const auto &result = loadAs<QRVDPredictionResult>(sample("prediction"));
  EXPECT_EQ(textOf(result), sample("prediction"));
  EXPECT_EQ(result.getErrors(), (QRVDPredictionQuality::Errors{1.5, 1, 4, 0.25}));
  // The name is the last thing on its line, so it may contain blanks.
  EXPECT_EQ(result.getPredictedFieldName(), "HOUR OF DAY");
  EXPECT_EQ(result.getNbOfPasses(), 3);
  EXPECT_EQ(result.getContinuousFields()[0].field->getOutlierTreatment(), QRV_AS_MISSING);
  const QRVDRegion &leaf = *result.getRegions().at(1);
  EXPECT_TRUE(leaf.weight == 0.5 && leaf.getScore() == 0.9 && leaf.parentName == "1");
  EXPECT_THAT(leaf.coVariances, ElementsAre(9));

  // Cuts the line after the errors and leaves out all that is optional behind it. The result must
  // write defaults there, and the quantiles that follow must still be found.
  const std::string brief =
      replaced(sample("prediction"), " 3 2\n4 5 HOUR OF DAY\n12.875\n2 -1 7 8\n-1\n1 0 0.5\n", "\n");
  EXPECT_THAT(textOf(*read<QRVDPredictionResult>(brief)),
              HasSubstr("0.25 0 1\n0 0\n0\n-1\n-1\n-1\nquantiles\n2 0 25 75\n"));
  // Version 2.0 tells neither the name of the predicted field nor its mean, and it has no
  // quantiles. The steps take these parts out of the sample one by one.
  std::string second = replaced(replaced(sample("prediction"), " 6.1", " 2.0"), "853 \n2\n", "853 \n");
  second = replaced(replaced(second, " 2\n4 5 HOUR OF DAY\n12.875", "\n4 5"),
                    "quantiles\n2 0 25 75\n0 0\n-1\n", "");
  EXPECT_THAT(textOf(*read<QRVDPredictionResult>(second)), HasSubstr("0.25 3 1\n4 5\n0\n2 -1 7 8\n"));

  // The version stays the one that was read, although the text is written in the current form.
  const auto oldest = read<QRVDPredictionResult>(oldestPrediction());
  EXPECT_EQ(oldest->getVersionNumber(), 1.0);
  EXPECT_THAT(
      textOf(*oldest),
      testing::EndsWith("1 2 0.5 0 0 0 0 \n2 0 10 1\n-1\n1 0 4\n3 0.5 1 0 0 0 0 the root\n-1\n-1\n-1\n"));
}

TEST_F(TextFileTest, QuantilesComeBackAsTheyWereWritten) {
  const auto &result = loadAs<QRVDDescrStatsQuantResult>(sample("quantiles"));
  EXPECT_EQ(textOf(result), sample("quantiles"));
  EXPECT_EQ(result.getBivarStatsField(), "COLOR");
  EXPECT_THAT(result.getQuantileResults(),
              ElementsAre(QRVDQuantileResult{"HOUR", {0, 50, 100}, {5, 12, 23}, {}, {6}}));
}

// ---- What all kinds share ---------------------------------------------------------------------------------

TEST_F(TextFileTest, TheFactoryLeavesOtherTypesToItsCaller) {
  const std::pair<const char *, int> cases[] = {
      {"QRV-RESULT-TYPE 21", 21},
      {"STAT Statistic result,string,STAT Linear regression result", 24},
      {"<?xml version='1.0'?>", 0},
      {"", 0}};
  for (const auto &[text, expected] : cases) {
    // A result is loaded first in each pass, so the null pointer below shows that load lets go of
    // the old one. Type 29 is also accepted for quantiles.
    loadAs<QRVDDescrStatsQuantResult>(replaced(sample("quantiles"), " 20", " 29"));
    // A type that belongs to others is no error: rc is 0 and only type and the null pointer tell.
    // Callers must look at the pointer before they use it.
    EXPECT_EQ(load(text), 0);
    EXPECT_EQ(type, expected);
    EXPECT_EQ(loaded, nullptr);
  }
  EXPECT_EQ(refusal(Statistics::load("", loaded, type)), 2024);
  EXPECT_EQ(refusal(Statistics::load(folder / "none", loaded, type)), 2038);
}

TEST_F(TextFileTest, EachFormOfBucketsIsKept) {
  const auto again = [](const std::string &buckets, double version = 0, const std::string &tail = "-1\n") {
    // A short buffer with one continuous field X, whose lines of buckets are what the case is
    // about. The version decides how these lines are read.
    Statistics result;
    result.setVersionNumber(version);
    EXPECT_EQ(result.loadFromBuffer("\n\n1 1\n0\n0\n0\n5\nX\n1\n" + buckets + tail), 0);
    std::ostringstream out;
    EXPECT_EQ(result.saveResults(out, 0), 0);
    // Skips the name and the 1 behind it, four characters with their line ends, so the answer
    // starts at the line of buckets.
    return out.str().substr(out.str().find("X\n1\n") + 4);
  };
  for (const std::string buckets :
       {"2 0 10\n1 9 20 130\n5 0 3 2 0 - - \n", "2 0 10\n1 9 20 130\n6 -1 5 - - \n"})
    EXPECT_EQ(again(buckets), buckets + "-1\n");
  // The fourth number of the first line, the sum of the frequencies, is read but not written
  // again.
  EXPECT_EQ(again("1 0 10 4\n1 1 1 1\n1 0 1 0 + 0 1 0 -\n"), "1 0 10\n1 1 1 1\n1 0 1 0 + 0 1 0 - \n-1\n");
  // The form "0 5" gives a width instead of a number of buckets. For values from 1 to 9 it comes
  // back as "2 0 10", two buckets of width 5.
  EXPECT_EQ(again("0 5\n1 9 20 130\n6 -1 5 - -\n", 6, "3\n-1\n"), "2 0 10\n1 9 20 130\n6 -1 5 - - \n3\n-1\n");
}

TEST_F(TextFileTest, TheRestAndTheSamplesSurviveInAnotherPlace) {
  // An older header, without the line for the base; the rest is line 49.
  std::string text = sample("quantiles");
  text = "QRV-RESULT-TYPE 20\nQRV-DATA-SAMPLE-OFFSETS 50 52 0\n" + text.substr(text.find("QRV-DESCR")) +
         "the rest\nfirst\n\nsecond\n";
  ASSERT_EQ(load(text), 0);
  auto &result = dynamic_cast<QRVDDescrStatsQuantResult &>(*loaded);
  // Makes the sections shorter, so that everything behind them moves up.
  result.removeQuantileResult("HOUR");
  EXPECT_EQ(result.save(), 0);
  const std::string saved = contentOf(file);
  // The offsets stay 50 and 52; only the base tells that the samples have moved by -4 lines. So a
  // save need not rewrite the list.
  EXPECT_THAT(saved, HasSubstr("BASE -4" + std::string(29, ' ') + "\nQRV-DATA-SAMPLE-OFFSETS 50 52 0" +
                               std::string(194, ' ') + "\n"));
  EXPECT_THAT(saved, testing::EndsWith("1 COLOR\n0\nthe rest\nfirst\n\nsecond\n"));

  // A result that cannot be written leaves the file alone.
  result.updateName("a\nb");
  EXPECT_EQ(refusal(result.save()), 2213);
  result.updateName("ab");
  {
    // Half the size is not enough for the new text. The old contents must survive this, so a save
    // may not begin by emptying the file.
    const FullDisk full(saved.size() / 2);
    EXPECT_EQ(refusal(result.save()), 2023);
    EXPECT_EQ(result.saveModelXML(file), -2);
  }
  EXPECT_EQ(contentOf(file), saved);
  ASSERT_EQ(load(saved), 0);
  EXPECT_EQ(loaded->getEmbeddedDataFirstLineOffset(), 46);
  // Without the rest the file is just what the result writes as text.
  EXPECT_EQ(loaded->save(false), 0);
  EXPECT_EQ(contentOf(file), textOf(*loaded));
  // The list now points behind the last line, and loading must fail instead of giving an empty
  // sample.
  EXPECT_EQ(refusal(load(replaced(text, "50 52", "55"))), 2038);

  // A clustering would put a document in the place of the samples, also one that it has read since.
  ASSERT_EQ(load(replaced(sample("clustering"), "OFFSETS 0   ", "OFFSETS 65 0") + "first\n"), 0);
  EXPECT_EQ(refusal(loaded->save()), 2023);
  const std::string document = documentOf(*loaded);
  // A second reading, first as text and then as a document, changes the contents of the result but
  // not what stands in its file, so the refusal must hold.
  EXPECT_EQ(loaded->loadFromBuffer("\n\n1 0\n0\n0\n0\n5\n0\n-1\n"), 0);
  EXPECT_EQ(refusal(loaded->save()), 2023);
  EXPECT_EQ(static_cast<QRVDResult &>(*loaded).loadResults(QRVDMemData{document}, nullptr), 0);
  EXPECT_EQ(refusal(loaded->save()), 2023);
}

TEST_F(TextFileTest, WhatACallerHasSetHoldsWhereNothingElseIsRead) {
  short rc;
  QRVDPredictionResult prediction(rc, "HOURS", file, QRV_APPLY_MODE);
  prediction.setNbOfPasses(5);
  // The third pass matters most: the passes of the second text, 3, must give way to the caller's 5
  // again and not stay behind.
  for (const bool isTold : {false, true, false}) {
    std::istringstream in(isTold ? sample("prediction") : oldestPrediction());
    ASSERT_EQ(prediction.loadResults(in), 0);
    EXPECT_EQ(prediction.getUseMode(), isTold ? 1 : QRV_APPLY_MODE);
    EXPECT_EQ(prediction.getNbOfPasses(), isTold ? 3 : 5);
  }

  // Renaming the elements keeps the document readable, but the reader no longer finds the settings
  // and the score in it.
  const std::string told = documentOf(loadAs<QRVDClusteringResult>(sample("clustering"))),
                    untold = replaced(replaced(replaced(told, "<MiningBuildTask", "<Other"),
                                               "</MiningBuildTask", "</Other"),
                                      "x-quality", "other");
  QRVDClusteringResult clustering;
  clustering.setMiningSettings("<Own/>");
  clustering.setScore(0.5);
  // The reference is taken once and read after each loading, so the settings must be changed in
  // place.
  const QRVString &task = clustering.getMiningSettings();  // a reference stays good
  for (const std::string &document : {untold, told, untold}) {
    ASSERT_EQ(clustering.loadResults(QRVDMemData{document}, nullptr), 0);
    EXPECT_EQ(task == "<Own/>", document == untold);
    EXPECT_EQ(clustering.getScore(), document == untold ? 0.5 : 0.75);
  }
}

// What a result writes as text, as a document, and into its file.
std::vector<std::string> allForms(const Statistics &result, bool withRest = true) {
  std::ostringstream text, document;
  QRVUXMLostream xml(document);
  // The three calls run in this order. Their return codes go into the strings, so two results are
  // alike only if they also fail alike.
  const short rc[] = {result.saveResultsV6(text), result.saveResults(xml), result.save(withRest)};
  // The writer may hold back its last piece; without this call the document could lack its end.
  xml.flushPendingStuff();
  return {std::to_string(rc[0]) + text.str(), std::to_string(rc[1]) + document.str(),
          std::to_string(rc[2]) + contentOf(result.getResultFile().c_str())};
}

// A result that reads these texts and documents one after the other is always like one that reads only the last, but
// for what follows the sections in its file.
template <class Result>
void expectEachToStartAnew(const std::string &file, const std::vector<std::string> &inputs) {
  // Both calls go through base classes to reach the form for a document or for a stream, whatever
  // kind Result is.
  const auto read = [](Result &result, const std::string &input) {
    if (input.starts_with("<"))
      return static_cast<QRVDResult &>(result).loadResults(QRVDMemData{input}, nullptr);
    std::istringstream in(input);
    return static_cast<Statistics &>(result).loadResults(in);
  };
  // Goes through all ordered pairs, also each input after itself, as leftovers depend on which one
  // came first.
  for (const std::string &first : inputs) {
    for (const std::string &second : inputs) {
      std::ofstream(file) << withMore(first);
      short rc;
      Result reused(rc, file), fresh;
      // The file constructor is made for texts, so a document is read in an extra step.
      if (first.starts_with("<")) read(reused, first);
      fresh.updateResultFile(file);
      const std::vector<std::string> before = allForms(reused);
      // Three inputs fail early or late: a broken document, no header at all, and a good header
      // before a wrong section. Each must leave the result exactly as it was.
      for (const char *other : {"<PMML>", "text", "QRV-RESULT-TYPE 9\nQRV-DATA-SAMPLE-OFFSETS 0\nOTHER"})
        EXPECT_EQ(read(reused, other), -2);
      EXPECT_EQ(allForms(reused), before);

      // Halved inputs are meant to fail, so the two codes are compared with each other and not
      // with 0.
      EXPECT_EQ(read(reused, second), read(fresh, second));
      fresh.setResultType(reused.getResultType());  // the oldest texts do not tell it
      EXPECT_EQ(allForms(reused, false), allForms(fresh, false)) << first << "---- and then\n" << second;
    }
  }
}

TEST_F(TextFileTest, ASecondReadingLeavesNothingOfTheFirst) {
  // A half stops in the middle of a section, after some parts have been read.
  const auto half = [](const std::string &text) { return text.substr(0, text.size() / 2); };
  // Renames an element or attribute in its start and end tags alike, so the document stays well
  // formed and only lacks that part.
  const auto without = [](const std::string &document, const char *name) {
    return std::string(QRVString(document).replaceAll(name, "other").view());
  };
  const std::string clustering = sample("clustering"), prediction = sample("prediction");
  const std::string clusters = documentOf(loadAs<QRVDClusteringResult>(clustering)),
                    regions = documentOf(loadAs<QRVDPredictionResult>(prediction));
  expectEachToStartAnew<QRVDClusteringResult>(
      file,
      {clustering, half(clustering), sample("clustering-1.0"), clusters,
       without(without(clusters, "MiningBuildTask"), "x-quality"), without(clusters, "ComparisonMeasure")});
  expectEachToStartAnew<QRVDPredictionResult>(
      file, {prediction, half(prediction), regions, without(regions, "Region"), oldestPrediction()});
  expectEachToStartAnew<QRVDDescrStatsQuantResult>(file, {sample("quantiles"), half(sample("quantiles"))});
  expectEachToStartAnew<QRVDClassificationResult>(
      file, {sample("classification"), half(sample("classification")),
             "QRV-CLASSIFCATION-TEST-RESULTS 1.0\nTEST\n2\nyes\nno\n1 4\n0\n0\n0\n0\n"});
}

TEST_F(TextFileTest, ASecondTextLeavesWhatFollowsTheSectionsOfTheFile) {
  // The target is set after reading, so the result has to remember which file its rest and samples
  // came from.
  const auto readAndSave = [this](const std::string &text, const std::string &target) {
    std::istringstream in(text);
    EXPECT_EQ(loaded->loadResults(in), 0);
    loaded->updateResultFile(target);
    EXPECT_EQ(loaded->save(true), 0);
    return contentOf(target.c_str());
  };
  for (const char *kind : {"quantiles", "clustering", "prediction", "classification"}) {
    const std::string text = sample(kind);
    ASSERT_EQ(load(withMore(text)), 0);
    const std::string saved = readAndSave(text, file), written = textOf(*loaded);
    EXPECT_THAT(saved, testing::EndsWith("the rest\na sample\n")) << kind;
    ASSERT_EQ(load(saved), 0);
    // The place of the rest is told as the number of its line in the file just saved: one more
    // than the lines of the sections.
    EXPECT_EQ(loaded->getEmbeddedDataFirstLineOffset(), std::ranges::count(written, '\n') + 1);

    // Another file does not get them, nor one that has them no longer.
    EXPECT_EQ(readAndSave(text, folder / "other"), written);
    ASSERT_EQ(load(saved), 0);
    // Saving without the rest removes it from the file. The result must not bring it back from
    // memory with the next save.
    ASSERT_EQ(loaded->save(false), 0);
    EXPECT_EQ(readAndSave(text, file), written);
    EXPECT_EQ(loaded->save(), 0);
  }
}

TEST_F(TextFileTest, SamplesThatNobodyHasReadStayInTheirFile) {
  const std::string text = withMore(sample("clustering"));
  std::ofstream(file) << text;
  short rc;
  std::ifstream in;
  // This constructor stops behind the sections and leaves the rest unread, so the result knows
  // from the header that there are samples but does not have them.
  QRVDClusteringResult result(rc, file, in);
  EXPECT_EQ(refusal(result.save()), 2023);
  EXPECT_EQ(refusal(result.save(true)), 2023);
  std::istringstream second(sample("clustering"));
  // The text that was read second has no samples, but the file still has, and they still count.
  EXPECT_EQ(result.loadResults(second), 0);
  EXPECT_EQ(refusal(result.save(true)), 2023);
  EXPECT_EQ(contentOf(file), text);

  // There are no samples to lose in another file, so the same call goes through.
  result.updateResultFile(folder / "other");
  EXPECT_EQ(result.save(true), 0);
  result.updateResultFile(file);
  // With false the caller gives the samples up. After that the file holds none, and an ordinary
  // save works again.
  EXPECT_EQ(result.save(false), 0);
  EXPECT_EQ(result.save(true), 0);
}

TEST_F(TextFileTest, AFileIsReplacedBehindItsLinkAndKeepsItsOwnerAndPermissions) {
  using std::filesystem::perms;
  ASSERT_EQ(load(sample("quantiles")), 0);
  // An owner other than the one running the test shows whether the owner is carried over. For -1
  // chown changes nothing, so the test also runs without root.
  ASSERT_EQ(chown(file.c_str(), geteuid() == 0 ? 65534 : -1, -1), 0);  // only root can give it away
  struct stat before, after;
  ASSERT_EQ(stat(file.c_str(), &before), 0);
  std::filesystem::permissions(std::string(file), perms(0600));
  const std::string link = folder / "link";
  std::filesystem::create_symlink(std::string(file), link);
  // The result knows only the link. Replacing the link itself would leave the old contents in the
  // real file.
  loaded->updateResultFile(link);
  EXPECT_EQ(loaded->save(), 0);
  EXPECT_TRUE(std::filesystem::is_symlink(link));
  EXPECT_EQ(contentOf(file), textOf(*loaded));
  ASSERT_EQ(stat(file.c_str(), &after), 0);
  EXPECT_EQ(after.st_mode & 07777, 0600u);
  EXPECT_EQ(std::pair(after.st_uid, after.st_gid), std::pair(before.st_uid, before.st_gid));
}

// Root may write everything: as another user, the process tells whether it could save the result.
[[noreturn]] void saveAsNobody(const Statistics &result) {
  // Called in the child process of EXPECT_EXIT, so giving up root does not affect the tests that
  // follow. Code 1 means that the user could not be changed, which no test takes for an answer.
  if (geteuid() == 0 && setuid(65534) != 0) std::_Exit(1);
  // _Exit runs no destructors, so the child leaves the folder of the test to its parent.
  std::_Exit(result.save() == 0 ? 0 : 2);
}

TEST_F(TextFileTest, AFileIsWrittenAndStaysAsItsPermissionsTell) {
  const std::string text = sample("quantiles");
  ASSERT_EQ(load(text), 0);
  const auto allow = [](const std::string &path, unsigned permissions) {
    std::filesystem::permissions(path, std::filesystem::perms(permissions));
  };
  // Anyone may now replace files in the folder. The refusal below must therefore come from the
  // permissions of the file itself, which allow only reading.
  allow(folder / "", 0777);
  allow(file, 0444);
  EXPECT_EXIT(saveAsNobody(*loaded), testing::ExitedWithCode(2), "");
  EXPECT_EQ(contentOf(file), text);
  // In such a folder, as /tmp is one, nobody can replace the files of others.
  allow(folder / "", 01777);
  // The file may be written but not replaced, because of the folder's sticky bit. The save has to
  // write into the existing file.
  allow(file, 0666);
  EXPECT_EXIT(saveAsNobody(*loaded), testing::ExitedWithCode(0), "");
  EXPECT_EQ(contentOf(file), textOf(*loaded));
}

TEST_F(TextFileTest, AFileThatIsAMountPointIsOverwritten) {
  ASSERT_EQ(load(sample("quantiles")), 0);
  const std::string mounted = folder / "mounted";
  std::ofstream(mounted) << "old";
  // The child can report only through its exit code, so these numbers serve as the codes as well.
  // It starts as NO_MOUNT in case nothing is learned.
  enum { SAVED, NOT_SAVED, NO_MOUNT } outcome = NO_MOUNT;
  const auto mountAndSave = [&] {
    // The mount is made in a namespace of the child's own, and private, so it is not seen outside
    // and goes away with the child.
    if (unshare(CLONE_NEWNS) != 0 || mount(nullptr, "/", nullptr, MS_REC | MS_PRIVATE, nullptr) != 0 ||
        mount(mounted.c_str(), file.c_str(), nullptr, MS_BIND, nullptr) != 0)
      std::_Exit(NO_MOUNT);
    std::_Exit(loaded->save() == 0 ? SAVED : NOT_SAVED);
  };
  // EXPECT_EXIT calls this with the child's status in the parent process, where it can store the
  // outcome. It accepts every ordinary exit, and the outcome is judged afterwards.
  const auto learn = [&](int status) {
    outcome = decltype(outcome)(WEXITSTATUS(status));
    return WIFEXITED(status);
  };
  EXPECT_EXIT(mountAndSave(), learn, "");
  if (outcome == NO_MOUNT) GTEST_SKIP() << "Only root may mount.";
  EXPECT_EQ(outcome, SAVED);
  // A mount point cannot be replaced by renaming, so the text must have gone through it into the
  // file that is mounted there.
  EXPECT_EQ(contentOf(mounted), textOf(*loaded));
}

class PipeTest : public TextFileTest {
protected:
  // pipe and copy are declared below but have their values before this body runs. The result is
  // loaded from a plain file and only then pointed at the pipe.
  PipeTest() {
    EXPECT_EQ(mkfifo(pipe.c_str(), 0600), 0);
    EXPECT_EQ(load(sample("prediction")), 0);
    loaded->updateResultFile(pipe);
  }
  // The command runs meanwhile, with the name of the pipe as its last argument.
  template <class... Stream>
  short saveFor(const std::string &reader, Stream &...stream) {
    // The destructor of this future waits for the command. So saveFor returns only when the reader
    // has ended, and copy is complete for the test that looks into it.
    const std::future<int> waitsForItsEnd = std::async(
        std::launch::async,
        [line = reader + " '" + pipe + "' > '" + copy + "'"] { return std::system(line.c_str()); });
    // The stream is optional, which lets the same helper use both forms of save.
    return loaded->save(stream...);
  }

  const std::string pipe = folder / "pipe", copy = folder / "copy";
};

TEST_F(PipeTest, TheReaderMayComeLater) {
  std::istringstream in(withMore(sample("prediction")));  // a result that was read from a pipe, too
  ASSERT_EQ(loaded->loadResults(in), 0);
  // The reader comes 0.3 seconds late and the save has to wait for it. The timeout ends a reader
  // that would wait forever.
  EXPECT_EQ(saveFor("sleep 0.3; timeout 9 cat"), 0);
  EXPECT_EQ(contentOf(copy), textOf(*loaded));
}

TEST_F(PipeTest, AReaderWhoLeavesEarlyIsAFailure) {
  loaded->updateName(std::string(1 << 20, 'x'));  // more than a pipe holds
  EXPECT_EQ(refusal(saveFor("timeout 9 head -c 1")), 2023);
  std::fstream stream;
  EXPECT_EQ(refusal(saveFor("timeout 9 head -c 1", stream)), 2023);
}

// The caller's own close could end the process when the reader of a pipe has left.
TEST_F(TextFileTest, NothingIsLeftToWriteWhenASaveHasEnded) {
  for (const char *kind : {"quantiles", "clustering", "prediction", "classification"}) {
    ASSERT_EQ(load(sample(kind)), 0);
    // The stream stays open while the file is compared, so text still held in its buffer would be
    // missing there.
    std::fstream stream;
    ASSERT_EQ(loaded->save(stream), 0);
    EXPECT_EQ(contentOf(file), textOf(*loaded)) << kind;
  }
}

TEST_F(TextFileTest, SamplesThatGrowWhileTheyAreReadAreAWarning) {
  struct Growing : std::stringbuf {  // its last line comes after its end was asked for
    using std::stringbuf::stringbuf;
    pos_type seekoff(off_type offset, std::ios::seekdir from, std::ios::openmode mode) override {
      // Asked for the end, it answers two characters too early, just before the last line "b" with
      // its line end.
      return std::stringbuf::seekoff(from == std::ios::end ? -2 : offset, from, mode);
    }
  } text("QRV-RESULT-TYPE 20\nQRV-DATA-SAMPLE-OFFSETS 2 0\na\nb\n");
  std::istream stream(&text);
  QRVDTextReader in(stream);
  Statistics result;
  // The header must be read first: it supplies the offsets by which the samples are found.
  EXPECT_EQ(result.readCommonHeader(in), 0);
  // The return value 1 is a warning: the data was loaded although more came than was expected.
  EXPECT_EQ(result.loadEmbeddedData(stream), 1);
  EXPECT_EQ(message(), 2214);
}

TEST_F(TextFileTest, ConstructorsLeaveTheRestToTheCallerOfTheirStream) {
  std::fstream out;
  ASSERT_EQ(load(sample("prediction")), 0);
  EXPECT_EQ(loaded->save(out), 0);
  // The save leaves the stream open at its end, so the caller can go on writing behind the result.
  out << "more" << std::endl;

  short rc;
  std::ifstream in;
  const QRVDPredictionResult result(rc, file, in);
  EXPECT_EQ(rc, 0);
  // The constructor has stopped exactly behind its own sections, so the next word is the one that
  // the caller added.
  EXPECT_EQ(QRVDTextReader(in).words().readToken(), "more");
  in.seekg(0);
  EXPECT_EQ(QRVDResult::checkCommonHeader(in), 0);
  // The first call has moved past the header, so the second one meets the keyword of the
  // prediction and refuses it.
  EXPECT_EQ(refusal(QRVDResult::checkCommonHeader(in)), 2001);

  loaded->updateResultFile(folder / "no/file");
  EXPECT_EQ(refusal(loaded->save()), 2023);
  EXPECT_EQ(refusal(QRVDPredictionResult().save()), 2024);
  const QRVDClassificationResult missing(rc, folder / "none");
  EXPECT_EQ(refusal(rc), 2038);
}

TEST_F(TextFileTest, ConstructorsOpenTheStreamThatTheyAreGiven) {
  short rc = -1;
  std::ifstream clusters, classes;
  const QRVDClusteringResult clustering(rc, DOCUMENTS "/text/clustering.txt", clusters);
  // The constructor opens the stream itself and leaves it open for the caller.
  EXPECT_TRUE(rc == 0 && clusters.is_open());
  EXPECT_EQ(textOf(clustering), textOf(*read<QRVDClusteringResult>(sample("clustering"))));
  const QRVDClassificationResult classification(rc, DOCUMENTS "/text/classification.txt", classes);
  EXPECT_TRUE(rc == 0 && classes.is_open());
  EXPECT_EQ(textOf(classification), textOf(*read<QRVDClassificationResult>(sample("classification"))));
}

TEST_F(TextFileTest, ANewResultNeedsTheNameOfItsFile) {
  for (const auto &[fileName, expected] : {std::pair{"result.txt", 0}, {"", -2}}) {
    // Starts with 1, which none of the constructors should give, so a code that is never set is
    // noticed.
    short rc[3] = {1, 1, 1};
    const QRVDClusteringResult clustering(rc[0], "NEW", fileName);
    const QRVDClassificationResult classification(rc[1], "NEW", fileName);
    const QRVDPredictionResult prediction(rc[2], "NEW", fileName, QRV_APPLY_MODE);
    EXPECT_THAT(rc, testing::Each(expected));
    for (const Statistics *result :
         std::array<const Statistics *, 3>{&clustering, &classification, &prediction}) {
      // The name and the kind are set even when the file name is missing and rc is -2.
      EXPECT_EQ(result->getName(), "NEW");
      EXPECT_EQ(result->getResultFile(), fileName);
    }
    EXPECT_EQ(clustering.getResultType(), QRV_DEMOGRAPHIC_CLUSTERING);
    EXPECT_EQ(prediction.getResultType(), QRV_RBF_PREDICTION);
    EXPECT_EQ(prediction.getUseMode(), QRV_APPLY_MODE);
  }
  EXPECT_EQ(message(), 2024);
}

TEST_F(TextFileTest, ACallerCanReadTheStatisticsSectionOfAnyKind) {
  std::ofstream(file) << sample("prediction");
  short rc;
  std::ifstream stream;
  Statistics result(rc, file, stream);
  EXPECT_EQ(refusal(result.initialize({{&color}}, {})), 2115);
  QRVDTextReader in(stream);
  EXPECT_EQ(result.readCommonHeader(in), 0);
  // The order counts: the common header, then the keyword and the version, which the caller takes
  // from the stream, then the section, read by the rules of that version.
  EXPECT_TRUE(in.words().checkToken("QRV-PREDICTION-RESULTS") && in.words().checkToken("6.1"));
  Statistics::TextSection section;
  EXPECT_EQ(result.loadResults(in, 6.1, section), 0);
  // What a kind keeps for itself, such as score and partitions, comes in the section; fields and
  // totals go into the result.
  EXPECT_TRUE(section.score == 0.875 && section.partitions.size() == 2 && result.getTotalFrequency() == 10);

  std::ostringstream out;
  EXPECT_EQ(result.saveResultsV6(out), -2);  // statistics alone have no text form
  EXPECT_EQ(result.loadResults(stream.seekg(0)), -2);

  const Statistics nameless(rc, stream, "");
  EXPECT_EQ(refusal(rc), 2024);
}

TEST_F(TextFileTest, NumbersIgnoreTheLocaleOfTheStream) {
  struct Comma : std::numpunct<char> {
    char do_decimal_point() const override { return ','; }
  };
  std::stringstream text;
  // The locale owns the facet and deletes it. The stream would now write 0.75 as "0,75".
  text.imbue(std::locale(std::locale::classic(), new Comma));
  EXPECT_EQ(loadAs<QRVDClusteringResult>(sample("clustering")).saveResultsV6(text), 0);
  EXPECT_EQ(text.str(), sample("clustering"));
  EXPECT_EQ(QRVDClusteringResult().loadResultsV6(text), 0);
  // Writing and reading may change the locale on the way, but must give the stream its own one
  // back.
  EXPECT_NE(text.getloc(), std::locale::classic());
}

// ---- Bad input --------------------------------------------------------------------------------------------

TEST_F(TextFileTest, ADamagedFileIsRefusedWithItsMessage) {
  // Each case puts one wrong piece into a sample. Where a pattern ends in a number, it goes with
  // the place of the damage: both cases that change "103 1593.5" end in 693. A change to a sample
  // can move these numbers. In "8 0 6 3" the values add up to 9 of 8 records.
  const struct {
    const char *sample, *piece, *other, *message;
  } cases[] = {
      {"clustering", "QRV-CLUSTERING", "QRV-PREDICTION", "2001"},
      {"clustering", "3 3\n", "999999999999 3\n", "2038"},
      {"clustering", "3 3\n", "3 -3\n", "2038"},
      {"clustering", "COLOR\n0", "COLOR\n3", "2003"},
      {"clustering", "CHILDREN", "COLOR", "2216"},
      {"clustering", "red\nblue", "red\nred", "2050"},
      {"clustering", "10 0 6 3", "10 0 6 x", "2038.*  .480.$"},
      {"clustering", "2.5\n", "x\n", "2038.*  .537.$"},
      {"clustering", "10 0 4 3", "x", "2038.*  .580.$"},
      {"clustering", "-3 6 12 18", "-3 6 19 18", "2038.*  .660.$"},
      {"clustering", "103 1593.5", "103 x", "2038.*  .693.$"},
      {"clustering", "103 1593.5", "1e308 1593.5", "2038.*  .693.$"},
      {"clustering", "8 0 6 1", "8 0 6 3", "2083"},
      {"clustering", "8 1 2 3 0", "8 1 2 3 3", "2052"},
      {"clustering", "-3 6 12 18\n5 23 103 1593.5\n10 1 2", "2000000000 0 1\n5 23 103 1593.5\n10 -1 2",
       "2038"},
      {"clustering", "1\n<Data", "999\n<Data", "2038"},
      {"clustering", "2 2 1\n1 0.125 0.125 1", "1 2 0\n1 1", "2038"},
      {"clustering", "2 2 1\n1 0.125 0.125 1\n1 0 7.5\n-1\n1 0 0.5\n1 0 0.25\n0.02\n3\n 0.5 2",
       "1 1 1\n1\n-1\n-1\n-1\n-1\n0\n3\n 0.5 1", "2081"},
      {"classification", "COLOR\n2\nred\nblue", "COLOR\n2\nred\nred", "2038"},
      {"classification", "2 0 7", "2 0 -7", "2038"},
      {"quantiles", "1 COLOR", "1 TONE", "2161"},
      {"quantiles", "5 12 23\n", "5 12 24\n", "2157"},
  };
  for (const auto &[name, piece, other, expected] : cases) {
    EXPECT_EQ(load(replaced(sample(name), piece, other)), -2) << other;
    EXPECT_THAT(messageText(), testing::ContainsRegex(expected)) << other;
  }
}

TEST_F(TextFileTest, AFileThatIsCutAtAnyLineIsRefused) {
  for (const char *name : {"clustering", "classification", "prediction", "quantiles"}) {
    const std::string text = sample(name);
    // Cuts behind each line end but the last, so each part consists of whole lines and the
    // complete text is left out.
    for (size_t end = text.find('\n'); end + 1 < text.size(); end = text.find('\n', end + 1))
      EXPECT_NE(refusal(load(text.substr(0, end + 1))), 0) << text.substr(0, end);
  }
}

}  // namespace
