/*
 * Checks an array that separates its elements from its slots: numberOfElements() counts the first,
 * size() the second. Positions without an element read as the init value, and that value also
 * fills the holes left by an insertion beyond the end. Changing the count alone shows or hides
 * slots without clearing them, whereas removeAll() resets them.
 */
#include "QRVArray.h"

#include <gmock/gmock.h>

#include <span>
#include <string>

using testing::ElementsAre;

namespace {

QRVArray<long> arrayOf(std::initializer_list<long> values, long initValue = 0) {
  QRVArray<long> array(initValue);
  for (long value : values) array.addAsLast(value);
  return array;
}

TEST(QRVArray, ReadsOutsideTheElementsYieldTheInitValue) {
  const QRVArray<long> array = arrayOf({4, 5}, -1);
  EXPECT_EQ(array.get(1), 5);
  for (long outside : {-1L, 2L, 1L << 40}) {
    EXPECT_EQ(array.get(outside), -1);
    // The same address shows that the init value itself is returned, not a copy.
    EXPECT_EQ(&array[outside], &array.initValue());
  }
}

TEST(QRVArray, InsertionBeyondTheEndLeavesHoles) {
  QRVArray<long> array(7, -3);
  array.addAtPosition(2, 1);
  EXPECT_THAT(array, ElementsAre(7, 7, 1));
  // Position 3 becomes a hole with 7, and 7 is also returned as the old value of position 4.
  EXPECT_EQ(array.replaceAtPosition(4, 2), 7);
  EXPECT_THAT(array, ElementsAre(7, 7, 1, 7, 2));
  EXPECT_EQ(array.replaceAtPosition(2, 3), 1);
  array.addAtPosition(0, 9);
  EXPECT_THAT(array, ElementsAre(9, 7, 7, 3, 7, 2));
  // Negative positions change nothing; the replacement just returns the init value.
  array.addAtPosition(-1, 5);
  EXPECT_EQ(array.replaceAtPosition(-1, 5), 7);
  EXPECT_EQ(array.numberOfElements(), 6);
}

TEST(QRVArray, RemovingTheLastElementDropsTheInitValuesBeforeIt) {
  QRVArray<long> last = arrayOf({1, 0, 2});
  EXPECT_EQ(last.removeAtPosition(2), 2);
  // Once 2 is gone, the 0 before it is last and equals the init value, so it goes too.
  EXPECT_THAT(last, ElementsAre(1));
  EXPECT_EQ(last.removeAtPosition(1), 0);
  EXPECT_EQ(last.removeAtPosition(-1), 0);
  EXPECT_THAT(last, ElementsAre(1));

  // Removing any other element leaves an init value at the end alone.
  QRVArray<long> first = arrayOf({1, 2, 0});
  EXPECT_EQ(first.removeAtPosition(0), 1);
  EXPECT_THAT(first, ElementsAre(2, 0));

  QRVArray<long> holes = arrayOf({0, 0, 3, 0});
  holes.removeInitValues();
  EXPECT_THAT(holes, ElementsAre(3));
}

TEST(QRVArray, AppendsOtherArraysAndItself) {
  QRVArray<std::string> array;
  array.addAsLast("a");
  array.addAsLast("a text that is too long to be stored inside the string");
  array.append(nullptr);
  // Source and target share the storage that has to grow here, so the texts must survive the move.
  array.append(&array);
  EXPECT_THAT(array, ElementsAre("a", array[1], "a", array[1]));
  EXPECT_EQ(array.find(array[1]), 1);
  // A value that is already present is not inserted again.
  array.insert("a");
  EXPECT_EQ(array.numberOfElements(), 4);
  EXPECT_EQ(array.find("b"), -1);
}

TEST(QRVArray, SlotsKeepTheirValuesWhateverTheCount) {
  QRVArray<long> array(-1, 8);
  // Fills the slot but leaves the count at 0, until setNumberOfElements(3) shows it.
  array.putAtPosition(1, 8);
  array.setNumberOfElements(3);
  EXPECT_THAT(array, ElementsAre(-1, 8, -1));
  array.setNumberOfElements(0);
  array.grow(9);
  array.setNumberOfElements(2);
  EXPECT_THAT(array, ElementsAre(-1, 8));
  EXPECT_EQ(std::span(array).size(), 2u);
  array.removeAll();
  array.setNumberOfElements(2);
  EXPECT_THAT(array, ElementsAre(-1, -1));
}

TEST(QRVArray, SlotsDoubleAndNeverBecomeFewer) {
  QRVArray<long> array(0, -1);
  EXPECT_EQ(array.size(), 2);
  // Position 4 needs five slots: 2 doubles to 4, then to 8.
  array.addAtPosition(4, 7);
  EXPECT_EQ(array.size(), 8);
  array.grow(3);
  EXPECT_EQ(array.size(), 8);

  QRVArray<long> copy = array;
  // A copy gets as many slots as there are elements, and doubles from there.
  EXPECT_EQ(copy.size(), 5);
  copy.addAsLast(1);
  EXPECT_EQ(copy.size(), 10);

  QRVArray<long> roomy(9, 16);
  roomy = array;
  EXPECT_EQ(roomy.size(), 16);
  // Slot 5 shows 0, the init value taken over from the source, and not the former 9.
  roomy.setNumberOfElements(6);
  EXPECT_THAT(roomy, ElementsAre(0, 0, 0, 0, 7, 0));
}

}  // namespace
