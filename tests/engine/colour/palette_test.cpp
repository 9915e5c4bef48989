// Colour distances, the reduction of palettes and the filters of index images.
#include <gmock/gmock.h>

#include <string>
#include <tuple>
#include <vector>

#include "engine/colour/colour_distance.h"
#include "engine/colour/palette/consolidation.h"
#include "engine/colour/palette/index_filters.h"
#include "engine/colour/palette/mean_shift.h"
#include "engine/face/zelk.h"
#include "tests/support/colour_page.h"

namespace zelk::test {
namespace {

// The hue-weighted distance is 0 between two greys or two very dark colours, a third of the plain
// distance when one red is merely darker, and the full distance between red and blue. Near white
// it grows instead: a drop of 25 in green counts like one of 75.
TEST(ColourDistance, WeighsHueAgainstBrightness) {
  EXPECT_EQ(rgb_distance(black_ink, white_paper), 584970);
  EXPECT_EQ(color_distance({120, 120, 120}, {120, 120, 184}), 9 * rgb_distance({120, 120, 120}, {120, 120, 184}));
  EXPECT_EQ(hue_weighted_color_distance({60, 0, 0}, {0, 0, 60}), 0);
  EXPECT_EQ(hue_weighted_color_distance({100, 100, 100}, {130, 130, 130}), 0);
  EXPECT_EQ(hue_weighted_color_distance({200, 20, 20}, {140, 20, 20}), rgb_distance({200, 20, 20}, {140, 20, 20}) / 3);
  EXPECT_EQ(hue_weighted_color_distance(red_ink, blue_ink), rgb_distance(red_ink, blue_ink));
  EXPECT_EQ(hue_weighted_color_distance(white_paper, {255, 230, 255}), rgb_distance(white_paper, {255, 180, 255}));
}

// The last three colours each have a spread of 20 between channels, below the limit of 25, yet
// just the first of them is grey. Its channels fall from red to blue, as on yellowed paper; the
// other two lean to green and to pink. The first case passes with a spread of 59 because it is so
// dark.
TEST(ColourDistance, TellsPastelsFromYellowedPaper) {
  EXPECT_TRUE(is_gray_rgb({59, 0, 0}, 1));
  EXPECT_TRUE(is_gray_rgb({245, 240, 225}, 25));
  EXPECT_FALSE(is_gray_rgb({215, 235, 228}, 25));
  EXPECT_FALSE(is_gray_rgb({240, 220, 230}, 25));
}

TEST(Consolidation, EndsBeforeTheLeadingColoursMerge) {
  const Palette palette{white_paper, RGB8{245, 245, 245}, RGB8{235, 235, 235}, black_ink};
  // Distance from the leading colour to the third one, which is where consolidation has to stop
  // while these three shades lead.
  const int to_third = color_distance(palette[0], palette[2]);
  const auto range = [&](const PixelCounts& counts) {
    const DistanceRange chosen = choose_consolidation_range(palette, counts);
    return std::pair{chosen.start, chosen.end};
  };
  EXPECT_EQ(range({80, 15, 4, 1}), std::pair(200, to_third));
  // Black now has more pixels than the 235 grey, so that grey is no longer among the three leaders
  // and the end goes up to 6000.
  EXPECT_EQ(range({80, 15, 1, 4}), std::pair(200, 6000));
  EXPECT_EQ(range({25, 24, 23, 22, 6}), std::pair(color_distance(palette[0], palette[1]), to_third));
  // The four largest counts hold 90 of 100 here, against 94 in the case above, and the range no
  // longer depends on the distances between the leaders.
  EXPECT_EQ(range({24, 23, 22, 21, 10}), std::pair(-50, 6000));
}

// The areas hold 1200 red, 3000 yellow and 6600 white pixels. Noise may leave small entries
// besides these, so the test counts the entries above 300 pixels instead of asking for exactly
// three.
TEST(Consolidation, FindsTheInksOfANoisyPicture) {
  ColourPage page({120, 90});
  page.fill({0, 0, 40, 30}, red_ink);
  page.fill({60, 40, 120, 90}, yellow_tint);
  CImage picture = page.scan(8);
  PIXELS pixels(&picture), indexes;
  Palette palette;
  std::vector<std::uint32_t> counts;
  const int in_use = ColorConsImage(&pixels, 1, &indexes, &palette, 256, &counts);

  ASSERT_EQ(std::ssize(counts), in_use);
  EXPECT_EQ(std::ranges::count_if(counts, [](std::uint32_t count) { return count > 300; }), 3);
  for (const auto& [x, y, ink] : {std::tuple{9, 9, red_ink}, {90, 70, yellow_tint}, {90, 9, white_paper}}) {
    EXPECT_LE(max_channel_difference(palette[indexes.pixel(x, y)], ink), 4);
  }
}

// The two reds merge into a mean weighted by their counts: red is (200 * 30 + 208 * 10) / 40 = 202
// and green is (20 * 30 + 24 * 10) / 40 = 21. The near-black 8, 8, 8 comes out as pure black.
TEST(Consolidation, GivesLikeObjectsOneEntry) {
  std::vector<objcolor> objects{{200, 20, 20, 30}, {8, 8, 8, 10}, {20, 50, 190, 10}, {208, 24, 20, 10}};
  Palette palette = ConvertPaletteFromColorObject(objects);
  // Before the reduction each object's index leads to its own colour; ColorConsPalette then
  // rewrites the indexes, so they must be read again afterwards.
  EXPECT_EQ(palette[objects[3].index], (RGB8{208, 24, 20}));
  EXPECT_EQ(ColorConsPalette(objects.data(), 4, &palette, 256), 3);
  EXPECT_EQ(objects[0].index, objects[3].index);
  EXPECT_EQ(palette[objects[0].index], (RGB8{202, 21, 20}));
  EXPECT_EQ(palette[objects[1].index], black_ink);
}

// The flag set to true keeps a near-white from becoming white. The last colour is as low in red as
// the first, but its strong green keeps it from counting as grey.
TEST(Consolidation, SnapsOnlyGreysToBlackAndWhite) {
  EXPECT_EQ(snap_near_gray_color({14, 20, 18}, false), black_ink);
  EXPECT_EQ(snap_near_gray_color({241, 236, 238}, false), white_paper);
  EXPECT_NE(snap_near_gray_color({241, 236, 238}, true), white_paper);
  EXPECT_NE(snap_near_gray_color({14, 200, 30}, false), black_ink);
}

TEST(MeanShift, GathersGreysRoundTheirPeaks) {
  PixelCounts counts{};
  for (const int peak : {5, 130, 240}) {
    for (int offset = -5; offset <= 5; ++offset) counts[peak + offset] = 60 - 10 * std::abs(offset);
  }
  // The copy has to be taken before the first pass, which changes its cluster in place.
  COLOR_CLUSTER cluster(grey_ramp(), counts), limited = cluster;
  EXPECT_EQ(mean_shift_pass(cluster, 256, 0.2f), 3);
  // The table leads from an old index to its new entry, so grey 127 ends at the peak three levels
  // above it.
  EXPECT_EQ(cluster.palette[cluster.table[127]], (RGB8{130, 130, 130}));
  // The counts use 3 * 11 = 33 greys; with a limit of 4 the pass returns 29, four fewer.
  EXPECT_EQ(mean_shift_pass(limited, 4, 0.2f), 29);
}

TEST(IndexFilters, CloseHairlinesAndSpecksWithoutMovingAnArea) {
  const auto draw = [](std::initializer_list<tagRECT> areas) {
    CImage image({41, 30}, Resolution{}, 8);
    for (const tagRECT& area : areas) image.FillRect(&area, 7);
    return image;
  };
  const auto marked = [](const CImage& image, int value) { return ImageHistogram(image)[value]; };
  constexpr tagRECT half{0, 0, 20, 30};

  CImage ruled = draw({half, {22, 10, 40, 13}, {30, 17, 32, 29}});
  fill_index_gaps(ruled);
  EXPECT_EQ(marked(ruled, 7), 20 * 30u);

  CImage specked = draw({half, {30, 10, 32, 12}});
  majority_filter_index(specked);
  EXPECT_EQ(marked(specked, 7), 20 * 30u);
  const CImage edges = make_index_edge_image(specked);
  // The border between the halves marks one column on either side, 19 and 20. The top and bottom
  // rows get no edge, which leaves 28 of the 30 rows.
  EXPECT_EQ(marked(edges, colour_edge_value), 2 * 28u);
  EXPECT_EQ(edges.GetPixel(19, 5) + edges.GetPixel(20, 5), 2 * colour_edge_value);
}

}  // namespace
}  // namespace zelk::test
