/*
 * Data samples, small tables of records with a title and charting lines, are put behind a result's
 * text in its file and loaded back. The fixture's append fills and closes one sample, load reads
 * the samples of the file into one vector, and table turns one of them into a string to compare.
 * Other tests save a result around its samples or damage the file. The list of offsets in the
 * header connects both sides: close enters a new offset there, and loading looks for the samples
 * where the list tells.
 */
#include "QRVDDataSample.h"

#include "QRVDDescrStatsQuantResult.h"
#include "results/customers.h"
#include "results/pmml.h"
#include "utilities/scratch.h"

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

// Both fields are lent to each sample by pointer, so a value set in job or age is what the next
// putRecord takes.
class DataSampleTest : public Customers {
protected:
  using Records = std::vector<std::pair<const char *, double>>;

  // Returns what close does.
  short append(const char *name, const Records &records, std::vector<QRVString> chartingLines = {}) {
    short rc;
    QRVDDataSample sample(rc, name, file);
    sample.setTitle(2025, {"SEGMENTS", "JOB"});
    sample.setChartingInfo({QRV_ChartingType(3), std::move(chartingLines)});
    EXPECT_EQ(sample.initialize({&job, &age}), 0);
    for (const auto &[text, number] : records) {
      job.setValue(text);
      age.setValue(number);
      EXPECT_TRUE(sample.putRecord());
    }
    // close enters the sample in the result file, so a name with a line end or a full list of
    // offsets shows up in this return value, after the records went through.
    return sample.close();
  }
  short load() { return QRVDDataSample::loadDataSamples(file, samples); }
  // The records of a sample that was loaded.
  std::string table(size_t sample) {
    // A table that cannot be had becomes the number of its message, so one string comparison
    // covers both outcomes: "2124" stands for the sample without records.
    if (samples.at(sample)->getTableAsMatrix(texts, numbers) < 0) return std::to_string(message());
    std::ostringstream out;
    for (long row = 0; row < numbers.getNbRows(); ++row)
      out << texts.getValue(row, 0) << '=' << numbers.getValue(row, 0) << ' ';
    return out.str();
  }

  QRVCategoricalField job{"JOB", 8, QRV_CATEGORICAL};
  QRVNumericField age{"AGE", 6, QRV_CONTINUOUS};
  std::vector<std::unique_ptr<QRVDDataSample>> samples;
  QRVMatrix0<QRVString> texts;
  QRVMatrix0<double> numbers;
};

TEST_F(DataSampleTest, SamplesComeBackFromTheirFile) {
  ASSERT_EQ(append("best", {{"clerk", 31.5}, {"", 20}}, {" x axis"}), 0);
  // One sample gives the list "3 0", where 0 is the end. The blanks behind it are room for further
  // offsets, which can then be entered without moving the text below.
  EXPECT_THAT(contentOf(file),
              HasSubstr("OFFSETS 3 0" + std::string(198, ' ') +
                        "\nQRV-DATA-SAMPLE-RESULT 2.0\nbest\n2025\n2\nSEGMENTS\nJOB\n3\n1\n x axis\n"
                        "datatype UQXFILE\n"));
  ASSERT_EQ(append("none", {}), 0);
  ASSERT_EQ(append("worst", {{"smith", -1}}), 0);

  ASSERT_EQ(load(), 0);
  ASSERT_EQ(samples.size(), 3);
  EXPECT_EQ(samples[0]->getName(), "best");
  // The file keeps the title as message number, count and parameters (2025, 2, SEGMENTS, JOB). The
  // words come from the message text, which puts the second parameter first.
  EXPECT_EQ(samples[0]->getTitle(), "Incomplete statistics: field JOB, result SEGMENTS");
  EXPECT_EQ(samples[0]->getChartingInfo().type, 3);
  EXPECT_THAT(samples[0]->getChartingInfo().lines, ElementsAre(" x axis"));
  EXPECT_EQ(samples[0]->getNumericFields().at(0)->getName(), "AGE");
  EXPECT_TRUE(samples[0]->getDataSampleCursor()->findField("JOB"));
  EXPECT_EQ(samples[0]->getDataSourceInput(), samples[0]->getDataSampleCursor());
  EXPECT_EQ(table(0), "clerk=31.5 =20 ");
  EXPECT_EQ(table(1), "2124");
  EXPECT_EQ(table(2), "smith=-1 ");
}

TEST_F(DataSampleTest, SamplesMoveWithTheResultThatTheyStandBehind) {
  short rc;
  QRVDDescrStatsQuantResult result(rc, "SPREAD", file);
  giveFields(result);
  ASSERT_EQ(result.save(), 0);
  ASSERT_EQ(append("before", {{"clerk", 31}}), 0);

  // This result is read while the file holds one sample, so it has that sample to write back
  // although its own sections grow by the quantiles.
  QRVDDescrStatsQuantResult longer(rc, file);
  EXPECT_EQ(longer.addQuantileResult({"HOUR", {50}, {12}}), 0);
  std::ostringstream text;
  EXPECT_EQ(longer.saveResults(text), 0);
  EXPECT_THAT(text.str(), testing::HasSubstr("HOUR"));
  std::istringstream second(text.str());  // which has no samples
  ASSERT_EQ(static_cast<QRVDBasicDescrStatsResult &>(longer).loadResults(second), 0);
  ASSERT_EQ(longer.save(), 0);
  ASSERT_EQ(append("after", {{"nurse", 45}}), 0);
  ASSERT_EQ(load(), 0);
  EXPECT_EQ(table(0) + table(1), "clerk=31 nurse=45 ");
}

TEST_F(DataSampleTest, AResultDoesNotReplaceASampleThatCameLater) {
  short rc;
  QRVDDescrStatsQuantResult written(rc, "SPREAD", file);
  giveFields(written);
  ASSERT_EQ(written.save(), 0);
  ASSERT_EQ(append("first", {{"clerk", 31}}), 0);
  const QRVDDescrStatsQuantResult result(rc, file);
  // The result above has read the file with one sample and cannot know this one. Its save would
  // lose the newcomer, so it has to be refused with 2023.
  ASSERT_EQ(append("second", {{"nurse", 45}}), 0);
  EXPECT_EQ(refusal(result.save()), 2023);
  ASSERT_EQ(load(), 0);
  EXPECT_EQ(table(0) + table(1), "clerk=31 nurse=45 ");

  // Nor one in the same place.
  ASSERT_EQ(result.save(false), 0);
  // After save(false) the file has no samples, and the new one takes the place of the old. An
  // equal place is not enough to take it for the sample that the result has read.
  ASSERT_EQ(append("first", {{"nurse", 45}}), 0);
  EXPECT_EQ(refusal(result.save()), 2023);
}

TEST_F(DataSampleTest, ASampleThatCannotBeEnteredLeavesTheFileAlone) {
  // The list has three characters of room: enough for one offset of one digit, a blank and the
  // closing 0, but not for a second offset. That is why "first" fits below and "second" gets 2181.
  const std::string header = "QRV-RESULT-TYPE 27\n\nQRV-DATA-SAMPLE-OFFSETS 0  \n";
  std::ofstream(file) << header;
  EXPECT_EQ(refusal(append("two\nlines", {})), 2213);
  QRVCategoricalField named{"JOB\nTITLE", 8, QRV_CATEGORICAL}, limited{"JOB", 8, QRV_CATEGORICAL};
  limited.setValueRange({"clerk", "nur\nse"});
  // A line end in a field's name or in one of its values would split a line of the sample's
  // description. It is noticed at close, not at initialize.
  for (QRVField *field : {&named, &limited}) {
    short rc;
    QRVDDataSample sample(rc, "best", file);
    ASSERT_EQ(sample.initialize({field}), 0);
    EXPECT_EQ(refusal(sample.close()), 2213);
  }
  EXPECT_EQ(contentOf(file), header);
  EXPECT_EQ(append("first", {{"clerk", 31}}), 0);
  const std::string full = contentOf(file);
  EXPECT_EQ(refusal(append("second", {})), 2181);
  EXPECT_EQ(contentOf(file), full);
  ASSERT_EQ(load(), 0);
  EXPECT_EQ(table(0), "clerk=31 ");

  // Behind the number that ends the list no reader would find it.
  for (const char *offsets : {"0 7 0       ", "7-1 0       "}) {
    // Both lists have plenty of blanks left, so 2181 cannot come from a lack of room here.
    std::ofstream(file) << replaced(header, "0  ", offsets);
    EXPECT_EQ(refusal(append("first", {})), 2181);
  }
  std::ofstream(file) << "<PMML/>";
  EXPECT_EQ(refusal(append("first", {})), 2001);
}

TEST_F(DataSampleTest, RecordsThatAreGoneLeaveTheFileAlone) {
  ASSERT_EQ(append("first", {{"clerk", 31}}), 0);
  const std::string before = contentOf(file);
  short rc;
  QRVDDataSample sample(rc, "second", file);
  {
    // The records go to a temporary file that initialize makes. When this object leaves its scope
    // that file is gone, and close has nothing to copy.
    const Scratch temporaryFiles;
    ASSERT_EQ(sample.initialize({&age}), 0);
  }
  EXPECT_EQ(refusal(sample.close()), 2000);
  EXPECT_EQ(contentOf(file), before);
}

TEST_F(DataSampleTest, ALineEndInAValueMakesNoSecondRecord) {
  short rc;
  QRVDDataSample sample(rc, "best", file);
  ASSERT_EQ(sample.initialize({&job, &age}), 0);
  job.setValue("a\nb");
  // Each record has to stay one line, so the value is refused when it is put and not first at
  // close.
  EXPECT_FALSE(sample.putRecord());
  EXPECT_EQ(message(), 2213);
}

TEST_F(DataSampleTest, RefusesWhatItIsNotReadyFor) {
  QRVDDataSample sample;
  EXPECT_FALSE(sample.putRecord());
  EXPECT_EQ(refusal(sample.initialize({&age})), 2024);
  EXPECT_EQ(refusal(sample.close()), 2180);
  EXPECT_EQ(refusal(sample.getTableAsMatrix(texts, numbers)), 2123);
  EXPECT_EQ(documentOf(sample, -2), "");
  EXPECT_EQ(refusal(load()), 2038);
  // With a file name the same initialize goes through. The folder "no" does not exist, so the
  // failure moves to close.
  sample.updateResultFile(folder / "no/file");
  EXPECT_EQ(sample.initialize({&age}), 0);
  EXPECT_EQ(refusal(sample.close()), 2023);

  QRVMsg::exit();
  EXPECT_EQ(sample.getTitle(), "Messaging not initialized !");
  // Messaging serves the whole process, so it is started again for the tests that follow.
  QRVMsg::init({.errorFile = "NONE"});
}

TEST_F(DataSampleTest, ADamagedFileGivesNoRecordsOfItsOwnOrOfOthers) {
  ASSERT_EQ(append("best", {{"clerk", 31}, {"nurse", 45}}), 0);
  const std::string text = contentOf(file);
  const auto loadText = [&](const std::string &damaged) {
    std::ofstream(file) << damaged;
    return load();
  };
  EXPECT_EQ(refusal(loadText(replaced(text, "UQXFILE", "PIPE"))), 2001);
  EXPECT_EQ(refusal(loadText(replaced(text, "OFFSETS 3", "OFFSETS 99"))), 2038);
  EXPECT_EQ(refusal(loadText(replaced(text, "2025\n2", "2025\n99"))), 2038);
  EXPECT_EQ(refusal(loadText(replaced(text, "datafiles 1", "datafiles 99"))), 2038);
  // The path in the text is not followed: the records still come from the result file itself.
  ASSERT_EQ(loadText(replaced(text, "this file", "/etc/passwd")), 0);
  EXPECT_EQ(table(0), "clerk=31 nurse=45 ");
  // Loading does not check the records. The cut shows only when the table is asked for, as 2038.
  ASSERT_EQ(loadText(text.substr(0, text.find("nurse"))), 0);
  EXPECT_EQ(table(0), "2038");
}

}  // namespace
