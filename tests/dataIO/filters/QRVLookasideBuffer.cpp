#include "QRVLookasideBuffer.h"

#include <sys/resource.h>

#include <csignal>

#include "dataIO/texts.h"

namespace {

// Announces the size that it is told to, and fails at a record.
struct Unreliable : QRVInputFilter {
  using QRVInputFilter::QRVInputFilter;
  long getInputSize() override { return announced; }
  bool getNextRecord() override { return getState() == OPEN && ivInput.getNextRecord(); }
  State getState() const override { return getRecordNumber() == failsAfter ? FAILED : ivInput.getState(); }
  long announced = -1, failsAfter = -1;
};

struct Lookaside : testing::Test {
  Messages messages;
  Folder folder;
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
  EXPECT_EQ(buffer.useBuffer(false), 0);
  EXPECT_TRUE(std::filesystem::is_empty(workDir));
  EXPECT_EQ(rest(buffer), "-,b,y 3,-,z");
}

TEST_F(Lookaside, TakesTheSizeThatItFinds) {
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
  EXPECT_EQ(buffer.setInputBufferFields({&numbers.field}, {}), -2);
  EXPECT_EQ(messages.take(), 2333);
  EXPECT_EQ(buffer.getState(), QRVDataInput::FAILED);

  buffer.close();
  buffer.setUpdatableBufferFields({&numbers.field}, {});
  EXPECT_EQ(pass(buffer), "1 2 3");  // and nothing written
  EXPECT_EQ(buffer.rewind(), -2);
  EXPECT_EQ(messages.take(), 2352);

  buffer.close();
  Unreliable tooSmall(numbers);
  tooSmall.announced = 2;
  QRVLookasideBuffer late(tooSmall, workDir);
  pass(late);
  EXPECT_EQ(late.setUpdatableBufferFields({&numbers.field}, {}), 1);
  EXPECT_EQ(messages.take(), 2335);
  EXPECT_EQ(late.setUpdatableBufferFields({&numbers.field}, {}), -2);
  EXPECT_EQ(messages.take(), 2334);
}

TEST_F(Lookaside, FailsWithItsWorkFile) {
  Numbers numbers(10'000);
  EXPECT_EQ(QRVLookasideBuffer(numbers, "/no/such/place").setInputBufferFields({&numbers.field}, {}), -2);
  EXPECT_EQ(messages.take(), 2338);

  QRVLookasideBuffer buffer(numbers, workDir);
  buffer.setInputBufferFields({&numbers.field}, {});
  buffer.open();
  buffer.rewind();
  buffer.getNextRecord();
  std::filesystem::resize_file(*std::filesystem::directory_iterator(workDir), 0);
  EXPECT_THAT(rest(buffer), testing::EndsWith("!"));
  EXPECT_EQ(messages.take(), 2346);

  buffer.close();
  buffer.setInputBufferFields({&numbers.field}, {});
  buffer.open();
  rlimit callers;
  getrlimit(RLIMIT_FSIZE, &callers);
  const rlimit fullDisk = {1000, callers.rlim_max};
  const auto handler = std::signal(SIGXFSZ, SIG_IGN);
  setrlimit(RLIMIT_FSIZE, &fullDisk);
  const short rc = buffer.rewind();
  setrlimit(RLIMIT_FSIZE, &callers);
  std::signal(SIGXFSZ, handler);
  EXPECT_EQ(rc, -2);
  EXPECT_EQ(messages.take(), 2348);
}

}  // namespace
