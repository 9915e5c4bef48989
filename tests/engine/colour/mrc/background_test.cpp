// Filling and flattening the background.

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "engine/colour/mrc/mask_ops.h"
#include "engine/face/zelk.h"
#include "host/image/layer_pictures.h"
#include "tests/support/colour_page.h"

namespace zelk::test {
namespace {

// The expected values show the rules: the known 100 and 21 survive, (0, 0) keeps the starting 128,
// and (3, 0) becomes 61, the mean of 100 and 21 rounded up. (1, 0) ends at 100 although it comes
// before the known pixel of its row, so values must also travel from right to left.
TEST(Bleeding, GoesToAndFroAndStartsFromMidGrey) {
  CImage picture({4, 2}, {}, 8);
  CImage known = blank_mask_like(picture);
  for (const auto& [x, y, level] : {std::array{2, 0, 100}, {3, 1, 21}}) {
    picture.SetPixel(x, y, level);
    known.SetPixel(x, y, 1);
  }
  bleed_into_unknown(picture, known);
  EXPECT_THAT(std::vector(picture.row(0), picture.row(0) + 4), testing::ElementsAre(128, 100, 100, 61));
  EXPECT_THAT(std::vector(picture.row(1), picture.row(1) + 4), testing::ElementsAre(81, 81, 61, 21));
}

// Pixel 10 has level 100 and joins the stroke beside it. Pixel 7 is just as dark but stays out,
// since it would join the strokes at 5-6 and 8-9. Pixel 4, at 220, is too pale.
TEST(StrokeEdges, TakeTheInkierPixelsButJoinNothing) {
  // Upright stripes: two strokes with blurred edges, and a gap of one pixel between them.
  constexpr std::array levels{250, 250, 250, 250, 220, 0, 0, 100, 0, 0, 100, 250, 250, 250, 250, 250};
  for (const bool light_on_dark : {false, true}) {
    CImage picture({16, 8}, {}, 8);
    CImage ink = blank_mask_like(picture);
    for (int x = 0; x < 16; ++x) {
      const tagRECT stripe{x, 0, x + 1, 8};
      picture.FillRect(&stripe, light_on_dark ? 255 - levels[x] : levels[x]);
      ink.FillRect(&stripe, levels[x] == 0);
    }
    ink = with_stroke_edges(ink, picture);
    std::string row;
    for (int x = 0; x < 16; ++x) row += ink.GetPixel(x, 4) ? '#' : '.';
    EXPECT_EQ(row, ".....##.###.....");
  }
}

// Samples one column, five pixels in from the stripe's left edge, so a stripe must be at least six
// wide. Grain makes the rows differ unless the colour was flattened.
bool is_flat(const CImage& image, int left) {
  for (int y = 20; y < 40; ++y) {
    if (image.GetPixel(left + 5, y) != image.GetPixel(left + 5, 20)) return false;
  }
  return true;
}

TEST(BackgroundConsolidation, FlattensTheColoursThatAreLargeEnoughForItsMode) {
  // Upright stripes of white paper, blue, green and red, by their right edges in percent.
  const struct {
    // A share of 40 percent stays grainy in mode 1 but is flattened in mode 3; mode 2 flattens 35
    // and 45 percent but not 22.
    int mode;
    std::array<int, 3> edges;
    std::array<bool, 3> flat;
  } cases[] = {
      {1, {80, 90, 97}, {true, false, false}},  {1, {0, 92, 100}, {false, true, false}},
      {1, {40, 70, 90}, {false, false, false}}, {3, {40, 70, 90}, {true, false, false}},
      {2, {10, 55, 90}, {false, true, true}},   {2, {35, 57, 79}, {true, false, false}},
  };
  for (const auto& [mode, edges, flat] : cases) {
    ColourPage page({300, 60}, red_ink);
    const RGB8 colours[] = {{245, 245, 240}, blue_ink, green_ink};
    // Widest first, because each stripe starts at 0 and covers part of the one before. Edges 80,
    // 90 and 97 end at pixels 240, 270 and 291.
    for (int stripe = 2; stripe >= 0; --stripe) page.fill({0, 0, 3 * edges[stripe], 60}, colours[stripe]);
    const CImage grainy = page.scan();
    CImage* made = nullptr;
    ASSERT_EQ(ConsolidateBG(nullptr, mode, &grainy, 20, &made), RECERR::ok);
    const std::unique_ptr<CImage> result(made);
    // A first edge of 0 leaves no white stripe to sample, so the loop then starts at 1.
    for (int stripe = edges[0] == 0; stripe < 3; ++stripe) {
      EXPECT_EQ(is_flat(*result, stripe == 0 ? 0 : 3 * edges[stripe - 1]), flat[stripe])
          << "mode " << mode << ", edge " << edges[0] << ", stripe " << stripe;
    }
  }
}

}  // namespace
}  // namespace zelk::test
