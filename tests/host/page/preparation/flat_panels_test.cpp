#include "host/page/preparation/flat_panels.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "host/image/components.h"
#include "host/image/image_ops.h"

namespace zelk {
namespace {

constexpr int panel_paper = 255;
constexpr int figure_height = 12;

void tint(CImage& page, const tagRECT& box, int level) { page.FillRect(&box, level); }

// An "H" 8 pixels wide.
void draw_h(CImage& page, int x, int y, int level) {
  tint(page, {x, y, x + 2, y + figure_height}, level);
  tint(page, {x + 6, y, x + 8, y + figure_height}, level);
  tint(page, {x, y + 5, x + 8, y + 7}, level);
}

int ink_marks(const CImage& page) { return Components(ImageCutThreshold(page, 128)).size(); }

TEST(FlatPanels, FiguresInThePartsOfABarBecomeInkAndTheAxisStays) {
  CImage page({200, 200}, {}, 8);
  page.FillRect(nullptr, panel_paper);
  const tagRECT axis{20, 160, 180, 162};
  tint(page, axis, 0);
  int top = 10;
  for (const int level : {60, 120, 90}) {
    tint(page, {60, top, 120, top + 50}, level);
    draw_h(page, 80, top + 20, panel_paper);
    draw_h(page, 91, top + 20, panel_paper);
    top += 50;
  }
  lighten_flat_panels(page, panel_paper, figure_height);
  EXPECT_EQ(ink_marks(page), 7);
  EXPECT_EQ(ImageHistogram(page, &axis)[0], axis.area());
}

TEST(FlatPanels, ABoxWithItsOwnTextAndALetterWithACounterAreLeftAlone) {
  CImage page({300, 200}, {}, 8);
  page.FillRect(nullptr, panel_paper);
  tint(page, {20, 20, 140, 120}, 60);
  draw_h(page, 40, 30, panel_paper);
  draw_h(page, 51, 30, panel_paper);
  tint(page, {40, 60, 120, 100}, panel_paper);
  draw_h(page, 70, 75, 0);
  // A large bold "0".
  tint(page, {180, 20, 240, 120}, 0);
  tint(page, {205, 45, 215, 95}, panel_paper);
  lighten_flat_panels(page, panel_paper, figure_height);
  EXPECT_EQ(ink_marks(page), 4);
  EXPECT_EQ(page.row(65)[50], panel_paper);  // in the box
}

TEST(FlatPanels, DarkPrintOnATintIsLeftAloneThoughJpegHasLeftALightRimAroundIt) {
  constexpr int card = 180;
  CImage page({200, 100}, {}, 8);
  page.FillRect(nullptr, panel_paper);
  tint(page, {20, 20, 180, 80}, card);
  tint(page, {39, 39, 60, 53}, 240);
  tint(page, {40, 40, 59, 52}, card);
  draw_h(page, 40, 40, 0);
  draw_h(page, 51, 40, 0);
  const PixelCounts before = ImageHistogram(page);
  lighten_flat_panels(page, panel_paper, figure_height);
  EXPECT_EQ(ImageHistogram(page), before);
}

TEST(FlatPanels, ADiscWithDarkInitialsBecomesPaperAndASquareDoesNot) {
  constexpr int radius = 22;
  for (const bool is_square : {false, true}) {
    CImage page({100, 100}, {}, 8);
    page.FillRect(nullptr, panel_paper);
    for (int y = -radius; y < radius; ++y) {
      const int reach = is_square ? radius : static_cast<int>(std::sqrt(radius * radius - y * y));
      tint(page, {50 - reach, 50 + y, 50 + reach, 51 + y}, 120);
    }
    draw_h(page, 40, 44, 0);
    draw_h(page, 51, 44, 0);
    lighten_flat_panels(page, panel_paper, figure_height);
    EXPECT_EQ(ink_marks(page), is_square ? 1 : 2);
  }
}

// The search for dark panels turns the whole label, but none that is half turned already.
TEST(FlatPanels, ALabelThatAWordOpensToThePaperOutsideIsLeftAlone) {
  CImage page({200, 60}, {}, 8);
  page.FillRect(nullptr, panel_paper);
  tint(page, {20, 20, 140, 42}, 60);
  for (const int x : {22, 32, 42, 80, 90, 100}) draw_h(page, x, 25, panel_paper);
  CImage before;
  lighten_flat_panels(EditedPage(page, before), panel_paper, figure_height);
  EXPECT_TRUE(before.empty());
}

TEST(FlatPanels, TheInkOfAnEngravingIsNoGround) {
  CImage page({200, 100}, {}, 8);
  page.FillRect(nullptr, panel_paper);
  tint(page, {20, 20, 180, 80}, 20);
  draw_h(page, 40, 40, panel_paper);
  draw_h(page, 51, 40, panel_paper);
  const PixelCounts before = ImageHistogram(page);
  lighten_flat_panels(page, panel_paper, figure_height);
  EXPECT_EQ(ImageHistogram(page), before);
}

TEST(FlatPanels, LargePaleFiguresBesideSmallOnesBecomeInkToo) {
  constexpr int pale = 215;
  CImage page({200, 200}, {}, 8);
  page.FillRect(nullptr, panel_paper);
  tint(page, {20, 20, 180, 180}, 60);
  tint(page, {50, 40, 70, 100}, pale);
  tint(page, {70, 80, 100, 100}, pale);
  draw_h(page, 80, 130, pale);
  draw_h(page, 91, 130, pale);
  lighten_flat_panels(page, panel_paper, figure_height);
  EXPECT_EQ(ink_marks(page), 3);
}

// A ticket's bar on a table. The lamp lights the left side more, and the edge between the two is blurred.
TEST(FlatPanels, WordsOnAPhotographedBarBecomeInkThoughTheTableAdjoinsIt) {
  constexpr int bar_top = 40;
  constexpr int edge = 6;
  CImage page({400, 200}, {}, 8);
  page.FillRect(nullptr, panel_paper);
  for (int y = 0; y < 120; ++y) {
    const int level = 130 - 8 * std::clamp(y - bar_top, 0, edge);
    for (int x = 0; x < page.width(); ++x) page.row(y)[x] = static_cast<std::uint8_t>(level - x / 20);
  }
  for (int x = 60; x < 340; x += 40) draw_h(page, x, 80, 220 - x / 20);
  lighten_flat_panels(page, panel_paper, figure_height);
  EXPECT_EQ(ink_marks(page), 7);
}

// Half a word would stay white on what has become white paper. The second ground hardly fades at all.
TEST(FlatPanels, AGroundThatFadesIntoBlackIsLeftAlone) {
  const struct {
    int lightest;
    int pixels_per_level;
  } cases[] = {{110, 4}, {60, 20}};
  for (const auto& [lightest, pixels_per_level] : cases) {
    CImage page({400, 100}, {}, 8);
    for (int y = 0; y < page.height(); ++y) {
      for (int x = 0; x < page.width(); ++x)
        page.row(y)[x] = static_cast<std::uint8_t>(lightest - x / pixels_per_level);
    }
    for (int x = 60; x < 340; x += 40) draw_h(page, x, 40, panel_paper);
    const PixelCounts before = ImageHistogram(page);
    lighten_flat_panels(page, panel_paper, figure_height);
    EXPECT_EQ(ImageHistogram(page), before) << lightest;
  }
}

}  // namespace
}  // namespace zelk
