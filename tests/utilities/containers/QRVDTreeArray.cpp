/*
 * Checks an array in which size() counts slots and operator[] reaches every slot, used or not. An
 * index without a slot is reported on stderr and yields the init value.
 */
#include "QRVDTreeArray.h"

#include <gtest/gtest.h>

namespace {

TEST(QRVDTreeArray, GrowsByDoublingAndKeepsTheOrder) {
  QRVDTreeArray<int> array(0, -9);
  EXPECT_EQ(array.size(), 0);
  for (int i = 0; i < 20; ++i) array.addAsLast(i);
  EXPECT_EQ(array.size(), 20);
  // All 20 slots are in use, so the insertion doubles them and moves 19 to index 20.
  array.addAtPosition(1, 77);
  EXPECT_EQ(array.size(), 40);
  EXPECT_EQ(array.numberOfElements(), 21);
  EXPECT_EQ(array[0], 0);
  EXPECT_EQ(array[1], 77);
  EXPECT_EQ(array[20], 19);
  EXPECT_EQ(array[39], -9);
}

TEST(QRVDTreeArray, ReportsAnIndexWithoutSlot) {
  QRVDTreeArray<int> array(2, -9);
  array[1] = 5;
  testing::internal::CaptureStderr();
  EXPECT_EQ(array[1], 5);
  EXPECT_EQ(array[2], -9);
  EXPECT_EQ(array[-1], -9);
  // The assignment is reported and lost: the next read still gives -9. With the three reads that
  // makes four reports.
  array[2] = 7;
  EXPECT_EQ(array[2], -9);
  const std::string report = "index of array out of range\n";
  EXPECT_EQ(testing::internal::GetCapturedStderr(), report + report + report + report);
}

}  // namespace
