#include "QRVDTreeDistribution.h"

#include <gmock/gmock.h>

#include <cmath>

using testing::ElementsAre;

TEST(TreeDistribution, CountsEveryNumberInSomeBucket) {
  QRVDTreeContDistribution histogram(10, 0, 10), flat(3, 3, 2);
  EXPECT_EQ(histogram.avg(), 0);
  for (const float value : {0.0F, -5.0F, 5.0F, 9.5F, 10.0F, 25.5F}) histogram.addElem(value);
  EXPECT_THAT(histogram.ivCounts, ElementsAre(2, 0, 0, 0, 0, 1, 0, 0, 0, 3));
  EXPECT_THAT((std::array{histogram.mmin(), histogram.mmax(), histogram.avg()}), ElementsAre(-5, 25.5, 7.5));
  histogram.addElem(NAN);
  EXPECT_EQ(histogram.ivCounts.back(), 4);
  flat.addElem(1);
  EXPECT_THAT(flat.ivCounts, ElementsAre(0, 1));
}

TEST(TreeDistribution, HasTheLimitsByWhichItHasCounted) {
  const struct {
    float high, low;
    std::vector<float> values, limits;
  } cases[] = {
      {8, 0, {0, 8}, {0, 2, 4, 6, 8}}, {8, 0, {5, 7}, {0, 2, 4, 6, 8}}, {8, 0, {-3, 9}, {-3, 2, 4, 6, 9}},
      {8, 0, {1, 8}, {1, 2, 4, 6, 8}},  // a reader takes any other first limit for that of an open interval
      {5, 5, {5, 5}, {5, 5, 5, 5, 5}}, {5, 5, {2, 9}, {2, 2, 2, 2, 9}}, {5, 5, {6, 9}, {5, 5, 5, 5, 9}},
  };
  for (const auto &[high, low, values, limits] : cases) {
    QRVDTreeContDistribution histogram(high, low, 4);
    for (const float value : values) histogram.addElem(value);
    EXPECT_EQ(histogram.limits(), limits);
  }
}

TEST(TreeDistribution, ComesBackFromFlatLists) {
  QRVDTreeDistribution categories(3), loadedCategories(3);
  QRVDTreeContDistribution numbers(4, 0, 2), loadedNumbers(4, 0, 2);
  for (const int id : {0, 2, 2, 3, -1}) categories.addElem(id);
  for (const float value : {1.0F, 3.0F, 4.0F}) numbers.addElem(value);
  QRVDTreeSavedDistributions saved;
  numbers.save(saved);
  categories.save(saved);
  EXPECT_THAT(saved.counts, ElementsAre(3, 1, 2, 1, 0, 2));

  loadedNumbers.load(saved);
  loadedCategories.load(saved);
  EXPECT_THAT(loadedCategories.ivCounts, ElementsAre(1, 0, 2));
  EXPECT_THAT(loadedNumbers.ivCounts, ElementsAre(1, 2));
  EXPECT_THAT((std::array{loadedNumbers.mmin(), loadedNumbers.mmax(), loadedNumbers.avg()}),
              ElementsAre(1, 4, 8 / 3.0F));
}
