/*
 * Exercises the steps that turn a character bitmap into something comparable: packed templates and
 * their distances, bit rows, scaling, features, network scores and the walk through a decision
 * tree. Inputs are mostly solid rectangles with blank or solid patches pasted in, so the expected
 * numbers can be worked out by hand. The tree test runs inside a started engine; the others call
 * the functions directly.
 */
#include <gmock/gmock.h>

#include <algorithm>

#include "engine/recognition/zpx/shape/bit_rows.h"
#include "engine/recognition/zpx/shape/network.h"
#include "engine/recognition/zpx/shape/scaler.h"
#include "engine/recognition/zpx/shape/template_tables.h"
#include "tests/engine/recognition/zpx/started_engine.h"

namespace zelk::test {
namespace {

ZPX_BITMAP solid(int width, int height) {
  ZPX_BITMAP bitmap(width, height);
  std::ranges::fill(bitmap.pixels, 1);
  return bitmap;
}

TEST(ZpxTemplates, DistanceCountsPixelsAndTheirNeighboursWithinABlock) {
  // Distance to a blank template is the pixel count plus the adjoining pairs inside a 4x4 block.
  // Two pixels side by side give 2 + 1 = 3, but at x = 3 and 4 they lie in different blocks and
  // give 2. A full block gives 16 + 12 + 12 = 40, and the nine blocks of a 12x12 bitmap 360.
  const struct {
    int x, y, width, height, distance;
  } blots[] = {{5, 5, 1, 1, 1}, {0, 0, 2, 1, 3},  {0, 1, 1, 2, 3},
               {3, 0, 2, 1, 2}, {4, 8, 4, 4, 40}, {0, 0, 12, 12, 360}};
  for (const auto& [x, y, width, height, distance] : blots) {
    ZPX_BITMAP bitmap(12, 12);
    zpx_bitmap_paste(solid(width, height), bitmap, x, y);
    const ZpxTemplateBits bits = zpx_pack_template(bitmap);
    EXPECT_EQ(zpx_unpack_template(bits), bitmap);
    EXPECT_EQ(zpx_template_distance(bits, {}), distance);
    ZpxTemplateBank bank;
    bank.add({});
    bank.add(bits);
    EXPECT_THAT(bank.distances_from(bits), testing::ElementsAre(distance, 0));
  }
}

TEST(ZpxTemplates, OnlyPlausibleShapesGetOneAndOnlyHeavyOnesAreThinned) {
  EXPECT_FALSE(zpx_build_template(solid(3, 60)));
  EXPECT_TRUE(zpx_build_template(solid(11, 11))->is_small);
  EXPECT_EQ(zpx_build_template(solid(10, 40))->aspect_code, 32);
  EXPECT_EQ(zpx_erode_heavy_char(solid(40, 40))->width, 35);
  ZPX_BITMAP ring = solid(40, 40);
  // Pasting a blank bitmap erases: it leaves a ring with walls 8 pixels thick, which is no longer
  // heavy enough to be thinned.
  zpx_bitmap_paste(ZPX_BITMAP(24, 24), ring, 8, 8);
  EXPECT_FALSE(zpx_erode_heavy_char(ring));
}

TEST(ZpxBitRows, RunsCrossByteBorders) {
  std::array<std::uint8_t, 6> bits{};
  // The row is the second of two 3-byte rows, which is why the tight box below reports row 1.
  const std::span row = std::span(bits).last(3);
  zpx_bit_fill_span(row, 5, 17);
  EXPECT_EQ(zpx_bit_row_next(row, true, 0, 24), 5);
  EXPECT_EQ(zpx_bit_row_run_end(row, true, 5, 24), 17);
  // The limit is exclusive but the returned end is inclusive, so a run cut off at 10 ends at 9.
  EXPECT_EQ(zpx_bit_row_run_end(row, true, 5, 10), 9);
  EXPECT_EQ(zpx_bit_tight_box(bits, 3, {0, 1, 0, 23}), (ZpxBox{1, 1, 5, 17}));
}

TEST(ZpxScaler, KeepsALonePixelOfALargeImage) {
  ZPX_BITMAP source(100, 100);
  ZPX_BITMAP target(10, 10);
  EXPECT_FALSE(zpx_scale_bitmap(source, target));
  source.row(35)[72] = 255;
  ASSERT_TRUE(zpx_scale_bitmap(source, target));
  // Ten source pixels map to one target pixel, so row 35, column 72 lands in row 3, column 7,
  // although it is one of 100 pixels there.
  EXPECT_EQ(zpx_bitmap_crop(target), (ZpxBox{3, 3, 7, 7}));
}

TEST(ZpxFeatures, FindAConcavityOnItsOwnSide) {
  const auto depth = [](const ZPX_BITMAP& bitmap, int chain) {
    const ZPX_FEATURES features = zpx_extract_features(bitmap).value();
    return std::ranges::max(std::span(features).subspan(zpx_first_concavity_feature + 9 * chain, 9));
  };
  const auto notched = [](int x, int y) {
    ZPX_BITMAP bitmap = solid(30, 30);
    zpx_bitmap_paste(ZPX_BITMAP(14, 14), bitmap, x, y);
    return bitmap;
  };
  // A 14-pixel notch at 16 reaches the edge at 30, so the first two open to the right and the
  // bottom (chain 0), the last two to the left and the top (chain 1). The opposite chain must stay
  // at 0.
  const struct { int x, y, chain; } notches[] = {{16, 8, 0}, {8, 16, 0}, {0, 8, 1}, {8, 0, 1}};
  for (const auto& [x, y, chain] : notches) {
    EXPECT_GT(depth(notched(x, y), chain), 100);
    EXPECT_EQ(depth(notched(x, y), 1 - chain), 0);
  }
  EXPECT_TRUE(zpx_extract_features(solid(1, 1)));
  EXPECT_TRUE(zpx_extract_features(solid(2, 900)));
  EXPECT_FALSE(zpx_extract_features(ZPX_BITMAP(9, 9)));
}

TEST(ZpxNetwork, ScoresFollowTheSumsAndNeverWrap) {
  // Below zero, five units of sum cost one point, rounded down: -999 loses 199 of the 200 and
  // scores 1. Between 450 and 451 the score jumps from 700 to 767.
  const std::pair<int, int> scores[] = {{-1000, 0}, {-999, 1},  {-5, 199},   {0, 200},
                                        {450, 700}, {451, 767}, {2000, 1000}};
  for (const auto& [sum, score] : scores) EXPECT_EQ(zpx_score_from_net(sum), score);
  const std::pair<int, int> activations[] = {{-1, -2}, {16, 46}, {128, 318}, {384, 490}, {9999, 499}};
  for (const auto& [sum, activation] : activations) EXPECT_EQ(zpx_activation(sum), activation);

  ZPX_NET_LAYER layer(1, 1);
  layer.bias[0] = layer.weights[0] = -127;
  layer.scale = 30000;
  // Weight times input is -63500 before the bias and the large scale are applied; the result must
  // saturate at -499 instead of changing sign.
  zpx_layer_eval(std::array<std::int16_t, 1>{500}, layer);
  EXPECT_EQ(layer.act[0], -499);
}

using ZpxTree = StartedEngine;

TEST_F(ZpxTree, VisitsTheLikelierLeafFirstAndSkipsAHopelessOne) {
  const ZPX_TEMPLATE character = zpx_build_template(solid(20, 20)).value();
  const auto leaves = [&](int bias) {
    // Node 0 branches to node 1 (high) and node 2 (low). The weights are equal, so the bias alone
    // decides which leaf comes first and whether the other is visited.
    const ZpxTreeNode tree[] = {
        {.is_leaf = false, .weights = ZpxVector<std::uint8_t>(144, 126), .bias = bias, .high = 1, .low = 2}, {}, {}};
    std::vector<int> order;
    ZpxTreeWalk walk(tree, character);
    while (const auto leaf = walk.next_leaf()) order.push_back(leaf->node - tree);
    return order;
  };
  EXPECT_THAT(leaves(-130), testing::ElementsAre(1, 2));
  EXPECT_THAT(leaves(-160), testing::ElementsAre(2, 1));
  EXPECT_THAT(leaves(0), testing::ElementsAre(1));
}

}  // namespace
}  // namespace zelk::test
