/*
 * Numbers distinct values from 0 on and finds them again, in one table for texts and one for
 * numbers. While convert adds a value that is new, lookup leaves the table as it is.
 */
#include "QRVHashTable.h"

#include <gtest/gtest.h>

#include <sstream>

TEST(HashTable, NumbersItsValuesInTheOrderInWhichTheyCome) {
  QRVHashTable texts(QRVHashTable::TEXTS), numbers(QRVHashTable::NUMBERS);
  // The second round must find the numbers of the first and add nothing.
  for (int round = 0; round < 2; ++round)
    for (long i = 0; i < 5000; ++i) {
      ASSERT_EQ(texts.convert("value " + std::to_string(i)), i);
      ASSERT_EQ(numbers.convert(i * 0.5), i);
    }
  EXPECT_EQ(texts.numberOfValues(), 5000);
  EXPECT_EQ(*texts.original(4999), "value 4999");
  EXPECT_EQ(*numbers.originalReal(3), 1.5);
}

TEST(HashTable, FindsAValueInEitherFormAndAddsNone) {
  QRVHashTable texts(QRVHashTable::TEXTS), numbers(QRVHashTable::NUMBERS);
  texts.convert("0.1");
  numbers.convert(0.0);
  numbers.convert(1.5);
  EXPECT_EQ(texts.lookup(0.1), 0);
  EXPECT_EQ(numbers.lookup(-0.0), 0);
  // A table of numbers reads the text first, so "1.50" finds 1.5. A table of texts compares
  // characters, so "0.10" is not "0.1".
  EXPECT_EQ(numbers.lookup("1.50"), 1);
  EXPECT_EQ(texts.lookup("0.10"), QRVHashTable::Unknown);
  EXPECT_EQ(texts.lookup(""), QRVHashTable::Unknown);
  EXPECT_EQ(numbers.lookup(2.0), QRVHashTable::Unknown);
  EXPECT_EQ(texts.numberOfValues(), 1);
}

TEST(HashTable, KeepsLongWholeNumbersApartAndShowsWhatItHas) {
  QRVHashTable texts(QRVHashTable::TEXTS);
  EXPECT_EQ(texts.convert(1'000'000'000'000'000'001), 0);
  // As doubles these two numbers would be equal, so they must be turned into text as integers.
  EXPECT_EQ(texts.lookup(1'000'000'000'000'000'002), QRVHashTable::Unknown);
  EXPECT_EQ(texts.convert("b"), 1);
  EXPECT_EQ(texts.gen_map(), (std::vector<std::string>{"1000000000000000001", "b"}));
  EXPECT_EQ(texts.original(2), nullptr);
  EXPECT_EQ(texts.original(-1), nullptr);
  EXPECT_EQ(texts.originalReal(0), nullptr);
  std::ostringstream out;
  texts.display(out);
  EXPECT_EQ(out.str(), "2 items. \n(1000000000000000001 -> 0)\t(b -> 1)\t\n");
}
