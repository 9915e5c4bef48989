#include "host/page/preparation/dirt/stamps.h"

#include <gtest/gtest.h>

#include "host/image/image_ops.h"

namespace zelk {
namespace {

TEST(Stamps, AreWipedOffTextButNotOffBarePaperAndNoRulesAre) {
  constexpr int text_height = 20;
  CImage page({600, 500}, {}, 8);
  page.FillRect(nullptr, 255);
  const auto fill = [&](const tagRECT& area, int level) { page.FillRect(&area, level); };
  const auto draw_frame = [&](int top, int stroke) {
    for (const int y : {top, top + 100}) fill({100, y, 500, y + stroke}, 100);
    for (const int x : {100, 500 - stroke}) fill({x, top, x + stroke, top + 100 + stroke}, 100);
  };
  const auto draw_letters = [&](int top) {
    for (int x = 60; x < 540; x += 20) fill({x, top, x + 12, top + text_height}, 0);
  };
  draw_frame(30, 24);
  draw_letters(32);
  draw_frame(230, 24);
  draw_frame(380, 2);
  draw_letters(381);
  ASSERT_TRUE(wipe_stamps(page, Components(ImageCutThreshold(page, 156)), {}, text_height));
  EXPECT_EQ(page.row(40)[105], 0) << "a letter";
  EXPECT_EQ(page.row(40)[115], 255);
  EXPECT_EQ(page.row(140)[300], 255);
  EXPECT_EQ(page.row(240)[300], 100) << "no text under it";
  EXPECT_EQ(page.row(430)[100], 100) << "a cell with thin rules";
}

// The rules of a form in small print, enlarged, are as broad as the strokes of a stamp, and those of a scan nearly so.
TEST(Stamps, AreNoThinFramesOfScannedOrEnlargedPrint) {
  constexpr int text_height = 30;
  const struct {
    int stroke;
    double enlargement;
    bool is_stamp;
  } cases[] = {{5, 1, true}, {4, 1, false}, {5, 2.5, false}};
  for (const auto& [stroke, enlargement, is_stamp] : cases) {
    CImage page({600, 300}, {}, 8);
    page.FillRect(nullptr, 255);
    const auto fill = [&](const tagRECT& area, int level) { page.FillRect(&area, level); };
    for (const int y : {50, 195}) fill({60, y, 540, y + stroke}, 100);
    for (const int x : {60, 535}) fill({x, 50, x + stroke, 195 + stroke}, 100);
    for (int x = 70; x < 260; x += 24) fill({x, 52, x + 16, 52 + text_height}, 0);
    EXPECT_EQ(wipe_stamps(page, Components(ImageCutThreshold(page, 156)), {}, text_height, enlargement), is_stamp);
    EXPECT_EQ(page.row(197)[300], is_stamp ? 255 : 100) << stroke;
  }
}

// Thin strokes are wiped off only for their colour, and only where they join letters.
TEST(Stamps, InThinColouredStrokesAreWipedOffGreyText) {
  for (const auto& [text_is_coloured, is_fax] : {std::pair{false, false}, {true, false}, {false, true}}) {
    constexpr int text_height = 20;
    CImage page({600, 200}, {}, 8);
    CImage colours({600, 200}, {}, 8);
    page.FillRect(nullptr, 255);
    const auto fill = [&](const tagRECT& area, bool coloured) {
      page.FillRect(&area, coloured ? 100 : 0);
      colours.FillRect(&area, coloured ? 140 : 0);
    };
    for (const int y : {40, 140}) fill({100, y, 500, y + 2}, !text_is_coloured);
    for (const int x : {100, 498}) fill({x, 40, x + 2, 142}, !text_is_coloured);
    for (int x = 60; x < 540; x += 20) fill({x, 41, x + 12, 41 + text_height}, text_is_coloured);
    const Components ink(ImageCutThreshold(page, 156));
    const ImageSize half_height{600, 100};  // as of a fax
    if (is_fax) colours.GetImageArea(colours, nullptr, &half_height, Stretch::smooth);
    EXPECT_EQ(wipe_stamps(page, ink, colours, text_height), !text_is_coloured);
    EXPECT_EQ(page.row(100)[100], text_is_coloured ? 0 : 255) << "the frame";
    EXPECT_NE(page.row(50)[105], 255) << "a letter";
  }
}

}  // namespace
}  // namespace zelk
