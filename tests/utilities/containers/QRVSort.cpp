/*
 * Checks sorting of double keys, alone or with pointers that move along with them. The quick sorts
 * take the first and the last index, both included, whereas the insertion sort takes a count.
 */
#include "QRVSort.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <random>
#include <vector>

namespace {

TEST(QRVSort, SortsKeysWithTheirPayloads) {
  std::mt19937 random(3);
  // The lengths lie on both sides of 10, up to which equal keys keep their order; 0 gives the
  // empty range 0 to -1.
  for (int n : {0, 1, 2, 10, 11, 12, 100, 5000}) {
    for (int distinct : {1, 3, 1000000}) {
      std::vector<double> original(n);
      for (double &key : original) key = static_cast<double>(random() % distinct);
      std::vector<double> keys = original;
      std::vector<void *> payloads(n);
      // Each payload points to its own key in the untouched copy, so a pair torn apart shows up as
      // a difference.
      for (int i = 0; i < n; ++i) payloads[i] = &original[i];

      qrvQuickSortKeyDataptr(keys.data(), payloads.data(), 0, n - 1);
      EXPECT_TRUE(std::is_sorted(keys.begin(), keys.end()));
      for (int i = 0; i < n; ++i) ASSERT_EQ(keys[i], *static_cast<double *>(payloads[i]));
      if (n <= 10) {
        // Payload addresses rise with the original position, so comparing them as second key tests
        // stability.
        EXPECT_TRUE(std::is_sorted(payloads.begin(), payloads.end(), [](void *a, void *b) {
          return std::pair(*static_cast<double *>(a), a) < std::pair(*static_cast<double *>(b), b);
        }));
      }
      std::sort(payloads.begin(), payloads.end());
      // No pointer occurs twice, hence none was lost.
      EXPECT_EQ(std::adjacent_find(payloads.begin(), payloads.end()), payloads.end());
    }
  }
}

TEST(QRVSort, LeavesKeysOutsideTheRange) {
  double keys[] = {9, 8, 7, 6, 5, 4, 3, 2, 1, 0, -1, -2, -3, -4};
  qrvQuickSort(keys, 1, 12);
  EXPECT_THAT(keys, testing::ElementsAre(9, -3, -2, -1, 0, 1, 2, 3, 4, 5, 6, 7, 8, -4));
  // Sorts the first three keys: 9, -3, -2 become -3, -2, 9.
  qrvInsertSort(keys, 3);
  EXPECT_THAT(keys, testing::ElementsAre(-3, -2, 9, -1, 0, 1, 2, 3, 4, 5, 6, 7, 8, -4));
}

// The groups of a tree node are taken in this order, so it must not change between versions.
TEST(QRVSort, KeepsItsOrderOfEqualKeysInLongRanges) {
  std::vector<double> keys(12, 1);
  char names[] = "abcdefghijkl";
  std::vector<void *> payloads;
  for (int i = 0; i < 12; ++i) payloads.push_back(&names[i]);
  qrvQuickSortKeyDataptr(keys.data(), payloads.data(), 0, 11);
  std::string order;
  for (void *payload : payloads) order += *static_cast<char *>(payload);
  // The places 1 to 9 come out reversed, while a, k and l stay.
  EXPECT_EQ(order, "ajihgfedcbkl");
}

}  // namespace
