#include "host/page/preparation/stamps.h"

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
  ASSERT_TRUE(wipe_stamps(page, Components(ImageCutThreshold(page, 156)), text_height));
  EXPECT_EQ(page.row(40)[105], 0) << "a letter";
  EXPECT_EQ(page.row(40)[115], 255);
  EXPECT_EQ(page.row(140)[300], 255);
  EXPECT_EQ(page.row(240)[300], 100) << "no text under it";
  EXPECT_EQ(page.row(430)[100], 100) << "a cell with thin rules";
}

}  // namespace
}  // namespace zelk
