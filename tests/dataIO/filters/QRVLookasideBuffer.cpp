/*
 * Passes over an input several times through a buffer that keeps chosen fields in work files. The
 * first pass reads from the input below and fills the input buffer; after the rewind, records come
 * from the file. A second, updatable buffer holds values that the caller writes for each record
 * and finds again in the next pass. Fields are chosen before opening, and close lets them be
 * chosen anew. The tests compare the remaining records as text, where '!' stands for a failure.
 */
#include "QRVLookasideBuffer.h"

#include <sys/stat.h>

#include "QRVStatisticsFilter.h"
#include "dataIO/texts.h"
#include "openFiles.h"

namespace {

struct Lookaside : testing::Test {
  Messages messages;
  Folder folder;
  // Points into folder's path, so it must be declared after folder.
  const char *const workDir = folder.path().c_str();
};

TEST_F(Lookaside, LaterPassesSetOnlyTheBufferedFields) {
  Records records({{"1", "a", "x"}, {{}, "b", "y"}, {"3", {}, "z"}});
  auto &number = records.add<QRVNumericField>("N", QRV_CONTINUOUS);
  auto &word = records.add<QRVCategoricalField>("W", QRV_CATEGORICAL);
  records.add<QRVCategoricalField>("OTHER", QRV_CATEGORICAL);
  QRVLookasideBuffer buffer(records, workDir);
  ASSERT_EQ(buffer.setInputBufferFields({&number}, {}, {&word}), 0);
  ASSERT_EQ(buffer.open(), 0);
  EXPECT_TRUE(buffer.skipRecord(1));
  // The first rewind reads the two records that are left, so OTHER holds z from the last one.
  // Later passes do not set it, which is why z appears in each record.
  ASSERT_EQ(buffer.rewind(), 0);
  EXPECT_EQ(rest(buffer), "1,a,z -,b,z 3,-,z");

  buffer.rewind();
  EXPECT_TRUE(buffer.skipRecord(1));
  EXPECT_FALSE(buffer.skipRecord(10));
  EXPECT_EQ(buffer.getRecordNumber(), 3);
  buffer.useBuffer(true);
  EXPECT_EQ(messages.take(), 2343);

  buffer.rewind();
  buffer.skipRecord(1);
  // Leaving the buffer in mid-pass deletes its file and goes on below at the same place: the
  // second record comes next, with its own y.
  EXPECT_EQ(buffer.useBuffer(false), 0);
  EXPECT_TRUE(std::filesystem::is_empty(workDir));
  EXPECT_EQ(rest(buffer), "-,b,y 3,-,z");
}

TEST_F(Lookaside, TheFirstRewindEndsThePassOfTheFiltersBelow) {
  Numbers numbers(3);
  QRVInStatisticsFilter statistics(numbers);
  QRVLookasideBuffer buffer(statistics, workDir);
  buffer.setInputBufferFields({&numbers.field}, {});
  buffer.open();
  // Nothing has been read so far, yet the rewind must take the filter below through a whole pass,
  // or its counts would stay incomplete.
  buffer.rewind();
  EXPECT_TRUE(numbers.field.getDiscrStatistics()->complete);
  EXPECT_EQ(numbers.field.getDiscrStatistics()->totalFrequency, 3);
}

TEST_F(Lookaside, WithoutAnInputBufferTheRecordsComeFromBelow) {
  Numbers numbers(3);
  QRVNumericField mark("MARK");
  QRVLookasideBuffer buffer(numbers, workDir);
  buffer.setUpdatableBufferFields({&mark}, {});
  buffer.open();
  for (const double value : {10, 20}) {  // the third record gets none
    buffer.getNextRecord();
    mark.setValue(value);
    buffer.writeRecordToUpdatableBuffer();
  }
  ASSERT_EQ(buffer.rewind(), 0);
  EXPECT_TRUE(buffer.skipRecord(1));
  mark.setMissing();
  // The second record brings back its 20. The third was never written to the updatable buffer, so
  // reading it fails.
  EXPECT_EQ(rest(buffer), "2 !");
  EXPECT_EQ(mark.getRealValue(), 20);
  EXPECT_EQ(messages.take(), 2352);
}

TEST_F(Lookaside, TakesTheSizeThatItFinds) {
  // An unknown size is reported when the fields are chosen; one that is too small or too large, by
  // the end of the first pass. In each case the 3 records that were found count from then on.
  for (const auto &[announced, message] : {std::pair{-1, 2336}, {2, 2353}, {3, 0}, {4, 2354}}) {
    Numbers numbers(3);
    Unreliable lower(numbers);
    lower.announced = announced;
    QRVLookasideBuffer buffer(lower, workDir);
    EXPECT_EQ(buffer.setInputBufferFields({&numbers.field}, {}), announced < 0);
    EXPECT_EQ(pass(buffer), "1 2 3");
    buffer.rewind();
    EXPECT_EQ(messages.take(), message);
    EXPECT_EQ(buffer.getInputSize(), 3);
    EXPECT_EQ(rest(buffer), "1 2 3");
  }
}

TEST_F(Lookaside, AnEmptyInputEndsAtTheFirstRead) {
  Numbers none(0);
  QRVLookasideBuffer buffer(none, nullptr);
  buffer.setInputBufferFields({&none.field}, {});
  EXPECT_EQ(messages.take(), 2345);
  buffer.open();
  buffer.rewind();
  // The rewind does not fail on an empty input; the end shows at the next read.
  EXPECT_EQ(buffer.getState(), QRVDataInput::OPEN);
  EXPECT_EQ(rest(buffer), "");
  EXPECT_EQ(buffer.getInputSize(), -3);
}

TEST_F(Lookaside, AFailureInTheFirstPassIsNoShorterInput) {
  Numbers numbers(3);
  Unreliable lower(numbers);
  lower.failsAfter = 2;
  QRVLookasideBuffer buffer(lower, workDir);
  buffer.setInputBufferFields({&numbers.field}, {});
  buffer.open();
  // The two records read before the failure must not pass for the whole input, so the buffer stays
  // failed.
  EXPECT_EQ(buffer.rewind(), -2);
  EXPECT_EQ(rest(buffer), "!");
}

TEST_F(Lookaside, TheUpdatableBufferCarriesValuesFromPassToPass) {
  Numbers numbers(10'000);  // more than a page
  QRVNumericField sum("SUM");
  QRVLookasideBuffer buffer(numbers, workDir);
  buffer.setInputBufferFields({&numbers.field}, {});
  buffer.setUpdatableBufferFields({&sum}, {});
  buffer.open();
  for (int passes = 0; passes < 3; ++passes) {
    while (buffer.getNextRecord()) {
      const double number = buffer.getRecordNumber();
      ASSERT_EQ(numbers.field.getRealValue(), number);
      // In the first pass there is nothing to read back yet. Record 7 then carries 7, 14 and 21
      // from pass to pass.
      if (passes > 0) {
        ASSERT_EQ(sum.getRealValue(), passes * number);
      }
      sum.setValue((passes + 1) * number);
      ASSERT_EQ(buffer.writeRecordToUpdatableBuffer(), 0);
    }
    EXPECT_EQ(buffer.getRecordNumber(), 10'000);
    ASSERT_EQ(buffer.rewind(), 0);
  }
  buffer.closeUpdatableBuffer();
  buffer.getNextRecord();
  EXPECT_EQ(buffer.writeRecordToUpdatableBuffer(), -2);
}

TEST_F(Lookaside, TellsOfWrongUse) {
  Numbers numbers(3);
  QRVLookasideBuffer buffer(numbers, workDir);
  EXPECT_EQ(buffer.setInputBufferFields({}, {}), 1);
  EXPECT_EQ(messages.take(), 2340);
  // Even a choice of no fields counts as made, so a second one fails.
  EXPECT_EQ(buffer.setInputBufferFields({&numbers.field}, {}), -2);
  EXPECT_EQ(messages.take(), 2333);
  EXPECT_EQ(buffer.getState(), QRVDataInput::FAILED);

  buffer.close();
  buffer.setUpdatableBufferFields({&numbers.field}, {});
  EXPECT_EQ(pass(buffer), "1 2 3");  // and nothing written
  // The pass itself succeeds, but the next one would need values that were never written.
  EXPECT_EQ(buffer.rewind(), -2);
  EXPECT_EQ(messages.take(), 2352);

  buffer.close();
  buffer.setInputBufferFields({&numbers.field}, {});
  buffer.setUpdatableBufferFields({&numbers.field}, {});
  buffer.open();
  while (buffer.getNextRecord()) buffer.writeRecordToUpdatableBuffer();
  EXPECT_EQ(buffer.rewind(), 0);
  // The input ends at 3. With an updatable buffer in use, skipping beyond that is a failure and
  // not just the end.
  EXPECT_FALSE(buffer.skipRecord(4));
  EXPECT_EQ(buffer.getState(), QRVDataInput::FAILED);
  EXPECT_EQ(messages.take(), 2352);

  buffer.close();
  Unreliable tooSmall(numbers);
  tooSmall.announced = 2;
  QRVLookasideBuffer late(tooSmall, workDir);
  pass(late);
  // A pass has already gone by, so the choice is taken with a warning; the repeated choice is an
  // error.
  EXPECT_EQ(late.setUpdatableBufferFields({&numbers.field}, {}), 1);
  EXPECT_EQ(messages.take(), 2335);
  EXPECT_EQ(late.setUpdatableBufferFields({&numbers.field}, {}), -2);
  EXPECT_EQ(messages.take(), 2334);
}

TEST_F(Lookaside, FailsWithItsWorkFile) {
  // Enough records to make the buffers write during the pass.
  Numbers numbers(10'000);
  EXPECT_EQ(QRVLookasideBuffer(numbers, "/no/such/place").setInputBufferFields({&numbers.field}, {}), -2);
  EXPECT_EQ(messages.take(), 2338);

  const std::string pipe = folder / "pipe";
  ASSERT_EQ(mkfifo(pipe.c_str(), 0600), 0);
  const struct {
    bool isUpdatable;
    const char *device;
    int32_t message;
  } cases[] = {
      {false, "/dev/null", 2346}, {false, "/dev/full", 2348}, {false, pipe.c_str(), 2350},
      {true, "/dev/null", 2347},  {true, "/dev/full", 2349},  {true, pipe.c_str(), 2351},
  };
  for (const auto &[isUpdatable, device, message] : cases) {
    QRVLookasideBuffer buffer(numbers, workDir);
    if (isUpdatable)
      buffer.setUpdatableBufferFields({&numbers.field}, {});
    else
      buffer.setInputBufferFields({&numbers.field}, {});
    // The work files are open once the fields are chosen, so they can be exchanged only after
    // that.
    replaceOpenFiles(folder, device);
    buffer.open();
    while (buffer.getNextRecord()) buffer.writeRecordToUpdatableBuffer();
    buffer.rewind();
    EXPECT_EQ(rest(buffer), "!") << message;
    EXPECT_EQ(messages.take(), message);
  }
}

TEST_F(Lookaside, TellsOfAnUpdatableBufferThatComesLate) {
  Numbers numbers(3);
  Unreliable ofUnknownSize(numbers);
  QRVLookasideBuffer buffer(ofUnknownSize, workDir);
  EXPECT_EQ(buffer.setUpdatableBufferFields({&numbers.field}, {}), 1);
  EXPECT_EQ(messages.take(), 2337);
  // There is no input buffer that could be used.
  buffer.useBuffer(true);
  EXPECT_EQ(messages.take(), 2344);

  buffer.closeUpdatableBuffer();
  buffer.setInputBufferFields({&numbers.field}, {});
  buffer.open();
  buffer.rewind();
  buffer.getNextRecord();
  buffer.setUpdatableBufferFields({&numbers.field}, {});
  // The new buffer is accepted although the current pass has begun; the message tells that it
  // comes late.
  EXPECT_EQ(buffer.open(), 0);  // in the middle of a pass
  EXPECT_EQ(messages.take(), 2335);
}

}  // namespace
