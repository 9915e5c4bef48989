#include "host/page/preparation/stamps.h"

#include <gtest/gtest.h>

#include "host/image/image_ops.h"

namespace zelk {
namespace {

TEST(Stamps, AreWipedOffTextButNotOffBarePaper) {
  constexpr int text_height = 20;
  CImage page({600, 400}, {}, 8);
  page.FillRect(nullptr, 255);
  const auto fill = [&](const tagRECT& area, int level) { page.FillRect(&area, level); };
  const auto draw_frame = [&](int top) {
    for (const int y : {top, top + 100}) fill({100, y, 500, y + 24}, 100);
    for (const int x : {100, 476}) fill({x, top, x + 24, top + 124}, 100);
  };
  draw_frame(30);
  draw_frame(230);
  for (int x = 60; x < 540; x += 20) fill({x, 32, x + 12, 32 + text_height}, 0);
  ASSERT_TRUE(wipe_stamps(page, Components(ImageCutThreshold(page, 156)), text_height));
  EXPECT_EQ(page.row(40)[105], 0) << "a letter";
  EXPECT_EQ(page.row(40)[115], 255);
  EXPECT_EQ(page.row(140)[300], 255);
  EXPECT_EQ(page.row(240)[300], 100) << "no text under it";
}

}  // namespace
}  // namespace zelk
