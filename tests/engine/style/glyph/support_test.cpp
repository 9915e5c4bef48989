/*
 * Tests the small helpers under the style code: rounding and searching, a block allocator with
 * parent and child blocks, 64-bit fixed-point arithmetic, character code expansion and a stroke
 * width histogram. Most expectations sit on an edge, such as a zero divisor, an empty range or a
 * tie. Fixed-point results are compared with exact 128-bit arithmetic on random operands.
 */
#include <gmock/gmock.h>

#include <cmath>
#include <random>
#include <vector>

#include "engine/style/support/arithmetic.h"
#include "engine/style/support/array_search.h"
#include "engine/style/support/block_allocator.h"
#include "engine/style/support/code_expansion.h"
#include "engine/style/support/fixed_point.h"
#include "engine/style/support/stroke_histogram.h"

namespace zelk::style {
namespace {

using ::testing::ElementsAre;

TEST(StyleArithmetic, RoundsAsTheThresholdsExpect) {
  // Halves round away from zero: -7 / 2 gives -4, and 75 percent of 10 gives 8. With a zero
  // divisor the plain percentage is 0, while the saturating one goes to the limit with the sign of
  // the numerator.
  EXPECT_THAT((std::vector{round_div(7, 2), round_div(-7, 2), percent_of(2, 3), percent_of(5, 0), percent_of_sat(-5, 0),
                           scale127_of(1, 2), percent_part(128, 15), percent_part(10, 75)}),
              ElementsAre(4, -4, 67, 0, -100, 64, 19, 8));
  // The arguments are x, then y: (3, 4) lies at 53 degrees. Angles run up to 180, and the zero
  // vector yields 0.
  EXPECT_THAT((std::vector{angle_of(3, 4), angle_of(4, 3), angle_of(-3, -4), angle_of(-1, 0), angle_of(0, 0)}),
              ElementsAre(53, 37, -127, 180, 0));
  // Values below 16 stay as they are; above that, each doubling adds 4. So 31 gives 16 + 15 / 4 =
  // 19, and 256, four doublings above 16, gives 32.
  EXPECT_THAT((std::vector{log_scale16(15), log_scale16(17), log_scale16(31), log_scale16(256), log_scale16(65535)}),
              ElementsAre(15, 16, 19, 32, 63));
}

TEST(StyleArraySearch, BreaksTiesAndSurvivesBadRanges) {
  const std::vector<std::int8_t> values{1, 5, 5, 2};
  EXPECT_EQ(sb_argmax_first(values, 0, 3), 1);
  // The range from -1 to 9 is clipped to the array.
  EXPECT_EQ(sb_argmax_last(values, -1, 9), 2);
  EXPECT_EQ(sb_last_le(values, 0, 2, 4), 0);
  // A range whose start lies past its end is empty, so even a limit of 0 finds nothing; the
  // maximum below reports that as -1.
  EXPECT_EQ(sb_first_ge(values, 3, 2, 0), std::nullopt);
  EXPECT_EQ(sb_max(values, 2, 1), -1);
  // Half of the total 8 is 4, which the running sum reaches at index 1.
  EXPECT_EQ(sw_median_index(std::vector<std::int16_t>{2, 2, 2, 2}, 8), 1);

  std::vector<std::int8_t> runs{1, 1, 3, 1, 1, 0, 0, 3, 0, 0, 2, 2, 3};
  sb_fill_singletons(runs);
  // A value standing alone takes over its neighbour's, and the last entry, with a neighbour on one
  // side, does too.
  EXPECT_THAT(runs, ElementsAre(1, 1, 1, 1, 1, 0, 0, 0, 0, 0, 2, 2, 2));
}

// The sanitizers see whether every block is freed, and only once.
TEST(BlockAllocator, ChildrenFollowAMovedBlockAndGoWithTheirParent) {
  EXPECT_EQ(blk_alloc(nullptr, 0), nullptr);
  void* parent = blk_alloc_one();
  auto* child = static_cast<unsigned char*>(blk_calloc(2, 4, BlockFlag::all_ones, parent));
  blk_alloc(parent, 10);
  // With fixed_size the block refuses to grow and stays where it is. Without the flag it may move,
  // so the pointer has to be taken from the result.
  EXPECT_EQ(blk_realloc(child, parent, 1 << 20, BlockFlag::fixed_size), child);
  child = static_cast<unsigned char*>(blk_realloc(child, parent, 1 << 20, {}));
  // The block had 2 * 4 = 8 bytes, so index 7 is the last one that must survive the move.
  EXPECT_EQ(child[7], 0xFF);
  blk_release(child, parent, BlockFlag::pooled);
  // The ring node sits directly in front of the block's address, hence the step back by one.
  EXPECT_EQ(ring_count(static_cast<RingNode*>(parent) - 1), 2);
  blk_free_tree(parent);
}

Fixed64 fixed(std::int64_t value) { return Fixed64::from_bits(value); }

TEST(FixedPoint, AgreesWithExactArithmetic) {
  std::mt19937_64 random(1);
  // The random shift yields operands of every magnitude, not mostly huge ones.
  const auto operand = [&] { return static_cast<std::int64_t>(random()) >> random() % 64; };
  for (int round = 0; round < 2000; ++round) {
    // Setting the lowest bit keeps the divisor from being zero. With at most 59 fraction bits, the
    // products below fit into 128 bits.
    const std::int64_t a = operand(), b = operand() | 1;
    const int fraction = static_cast<int>(random() % 60);
    const __int128 one = __int128{1} << fraction, product = __int128{a} * b / one, quotient = a * one / b;
    // Converting to 64 bits drops the high half, so a result that overflows is expected to wrap;
    // the overflow checks below report it separately.
    ASSERT_EQ(fx_mul(fixed(a), fixed(b), fraction), fixed(product));
    ASSERT_EQ(fx_div(fixed(a), fixed(b), fraction), fixed(quotient));
    ASSERT_EQ(fx_mul_overflows(fixed(a), fixed(b), fraction), product != static_cast<std::int64_t>(product));
    ASSERT_EQ(fx_div_overflows(fixed(a), fixed(b), fraction), quotient != static_cast<std::int64_t>(quotient));
    ASSERT_EQ(fx_shl_overflows(fixed(a), fraction), a * one != static_cast<std::int64_t>(a * one));
    // For a negative value the root of its magnitude is expected, rounded down: raw 2 with 4
    // fraction bits gives the root of 32, which is 5.
    const __int128 root = fx_sqrt(fixed(a), fraction).bits(), square = (a < 0 ? -one : one) * a;
    ASSERT_TRUE(root * root <= square && square < (root + 1) * (root + 1)) << a << " " << fraction;
  }
  // Division by zero yields all bits set.
  EXPECT_EQ(fx_div_u(fixed(3), {}, 0), fixed(-1));
  // Shifting out more than 64 places leaves zero, even for -1, so the sign does not spread.
  EXPECT_EQ(fx_shift(fixed(-1), -70), Fixed64{});
}

TEST(CodeExpansion, SpellsOutLigaturesAndFractions) {
  const Ravlin eighth{137};
  const std::vector codes{Ravlin::ffi, eighth};
  EXPECT_THAT(expand_ligatures(codes), ElementsAre('f', 'f', 'i', '1', '/', '8'));
  // Splitting ligatures leaves the fraction as one code, whereas full expansion spells it out.
  EXPECT_THAT(codes_split_ligatures(codes), ElementsAre('f', 'f', 'i', eighth));
  // The fraction has no byte in the code page and is dropped.
  EXPECT_EQ(codepage_codes_to_bytes(codes), "ffi");
  EXPECT_EQ(codepage_codes_to_bytes(codepage_bytes_to_codes("caf\xE9").value()), "caf\xE9");
  EXPECT_FALSE(codepage_bytes_to_codes("a\x01"));
}

TEST(StrokeHistogram, SplitsThinFromThickDespiteOutliers) {
  std::vector<float> widths{-50, 900};
  // One width in four is thick, 7 to 7.3; the others are thin, 4 to 4.3. The two outliers must not
  // stretch the range, so low and high come out as 4 and 7.3.
  for (int i = 0; i < 198; ++i) widths.push_back((i % 4 == 0 ? 7.f : 4.f) + static_cast<float>(i % 7) / 20);
  StrokeHistogram histogram;
  // With the default bins, 99 samples are too few to start a histogram.
  EXPECT_FALSE(fhist_add(histogram, std::span(widths).first(99)));
  ASSERT_TRUE(fhist_add(histogram, widths));
  EXPECT_FLOAT_EQ(histogram.low, 4);
  EXPECT_FLOAT_EQ(histogram.high, 7.3f);
  EXPECT_NEAR(fhist_value_at(histogram, 0.5f), 4.2, 0.06);

  const HistogramSplit split = fhist_fit(histogram);
  EXPECT_EQ(split.classes, 2);
  EXPECT_THAT(split.threshold, ::testing::AllOf(::testing::Gt(4.25f), ::testing::Lt(7.f)));

  // Later samples weigh as much as the first, also when the second bin is empty.
  ASSERT_EQ(histogram.shares[1], 0);
  fhist_add(histogram, std::vector{7.f});
  EXPECT_NEAR(fhist_value_at(histogram, 0.5f), 4.2, 0.06);
}

TEST(StrokeHistogram, EqualSamplesMakeOneClass) {
  StrokeHistogram histogram{.bins = 10};
  fhist_add(histogram, std::vector(20, 3.f));
  // Equal samples leave a range of zero width, which must still give the value itself and a single
  // class.
  EXPECT_EQ(fhist_value_at(histogram, 0.5f), 3);
  EXPECT_EQ(fhist_fit(histogram).classes, 1);
}

}  // namespace
}  // namespace zelk::style
