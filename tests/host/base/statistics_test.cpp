#include "host/base/statistics.h"

#include <gtest/gtest.h>

#include "host/base/arithmetic.h"
#include "host/base/histogram.h"

namespace zelk {
namespace {

HISTOGRAM histogram_from(int lower, std::initializer_list<int> bins) {
  HISTOGRAM histogram(lower, lower + static_cast<int>(bins.size()) - 1);
  for (int weight : bins) histogram.add(lower++, weight);
  return histogram;
}

TEST(Histogram, RanksAndRangesIncludeBothBounds) {
  HISTOGRAM gaps = histogram_from(-2, {1, 1, 0, 1, 1});
  gaps.add(-3);
  gaps.add(3);
  EXPECT_EQ(gaps.total_count(), 4);
  EXPECT_EQ(gaps.median(), -1);
  EXPECT_EQ(gaps.fractile(0), -2);
  EXPECT_EQ(gaps.fractile(1), 2);
  EXPECT_EQ(gaps.range_count(-1.5f, 2), 3);
  EXPECT_FLOAT_EQ(gaps.range_mean(0.5f, 100), 1.5f);
  EXPECT_FLOAT_EQ(gaps.range_sd(0.5f, 100), 0.5f);
}

TEST(Histogram, AnEmptyRangeIsSafe) {
  HISTOGRAM none(5, 0);
  none.add(5);
  EXPECT_EQ(none.median() + none.mean() + none.sd() + none.mode(), 0);
  EXPECT_EQ(none.modian(), HISTOGRAM::no_mode);
  EXPECT_EQ(none.next_mode(HISTOGRAM::no_mode), HISTOGRAM::no_mode);
}

TEST(Histogram, ModesSkipBumpsAndCountAPlateauOnce) {
  // Small letters, the same misjudged, a few "t", capitals, ascenders, and a stray mark.
  const HISTOGRAM heights = histogram_from(20, {5, 30, 2, 0, 7, 0, 0, 3, 0, 0, 0, 0, 2, 0, 4, 4, 4, 0, 0, 0, 0, 0, 1});
  std::vector<int> modes;
  for (int mode = HISTOGRAM::no_mode; (mode = heights.next_mode(mode)) != HISTOGRAM::no_mode;) modes.push_back(mode);
  EXPECT_EQ(modes, (std::vector{21, 35}));
  EXPECT_EQ(histogram_from(0, {2, 0, 2, 0, 2}).modian(), 2);
}

TEST(LineFit, RemovingAnOutlierRestoresTheLine) {
  LINLSQ fit;
  fit.add(3000, 1507);
  fit.add(3000, 1507, 2);
  EXPECT_EQ(fit.m(), 0);
  fit.add(3010, 1512);
  fit.add(3020, 900);
  EXPECT_LT(fit.m(), 0);
  fit.remove(3020, 900);
  EXPECT_DOUBLE_EQ(fit.m(), 0.5);
  EXPECT_DOUBLE_EQ(fit.c(0.5), 7);
  EXPECT_NEAR(fit.rms(0.5, 10), 3, 1e-6);
}

TEST(TrimmedMean, DropsOutliersButNeverEverything) {
  const std::pair<std::vector<int>, int> cases[] = {
      {{}, 0}, {{7}, 7}, {{4, 8}, 6}, {{100, 5, -90}, 5}, {{900, 10, 11, -50, 15, 800, 0}, 12}};
  for (const auto& [values, expected] : cases) {
    CMean mean;
    for (int value : values) mean.Add(value);
    EXPECT_EQ(mean.Get(10, 2), expected);
  }
}

TEST(Arithmetic, RatiosIncludeTheirLimitAndRefuseUnsetSizes) {
  EXPECT_TRUE(approximately_equal(115, 100, 1.15));
  EXPECT_FALSE(approximately_equal(100, 116, 1.15));
  EXPECT_FALSE(approximately_equal(-1, -1, 1.0));
  EXPECT_FALSE(approximately_equal(0, 1, 20));
}

}  // namespace
}  // namespace zelk
