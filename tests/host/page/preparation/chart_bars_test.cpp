#include "host/page/preparation/chart_bars.h"

#include <gtest/gtest.h>

#include "host/image/image_ops.h"

namespace zelk {
namespace {

void draw(CImage& page, tagRECT box) { page.FillRect(&box, 1); }

// On an axis, with the end of a line of the grid beside each.
CImage chart(std::initializer_list<int> heights, int width) {
  CImage page({800, 500}, {}, 1);
  int x = 100;
  for (const int height : heights) {
    draw(page, {x, 400 - height, x + width, 400});
    draw(page, {x - 3, 390, x + width + 3, 391});
    x += 3 * width;
  }
  draw(page, {80, 400, x, 402});
  return page;
}

// As in a photograph.
CImage photographed(const CImage& page, double slope) {
  CImage result(page.size(), {}, 1);
  for (int y = 0; y < page.height(); ++y) {
    for (int x = 0; x < page.width(); ++x) {
      const int from_x = x - static_cast<int>(slope * (400 - y));
      const int from_y = y + static_cast<int>(slope * (x - 100));
      if (page.GetPixel(from_x, from_y) == 1) set_bit(result.row(y), x);
    }
  }
  return result;
}

bool wipe(CImage& page) { return wipe_chart_bars(page, CImage(page), Components(page), 20); }

TEST(ChartBars, GoWithTheLinesBetweenThemButTheFiguresStay) {
  for (const int width : {4, 12, 30}) {
    CImage page = chart({150, 40, 220, 90, 180, 9, 60}, width);
    const tagRECT label{20, 380, 40, 400};
    draw(page, label);
    EXPECT_TRUE(wipe(page)) << width;
    int large = 0;
    for (const Component& shape : Components(page)) large += shape.box.height() > 4;
    EXPECT_EQ(large, 1) << width;
    EXPECT_EQ(ImageHistogram(page, &label)[1], label.area());
  }
}

TEST(ChartBars, GoFromAPhotographThatIsNotLevel) {
  CImage page = photographed(chart({150, 40, 220, 90, 180, 9, 60}, 12), 0.06);
  EXPECT_TRUE(wipe(page));
  for (const Component& shape : Components(page)) EXPECT_LT(shape.box.height(), 50);
}

TEST(ChartBars, LeaveTheWordsBesideThemWhole) {
  CImage page = chart({150, 40, 220, 90, 180, 70, 60}, 30);
  const tagRECT minus{134, 310, 138, 312};
  const tagRECT figure{141, 300, 145, 320};
  draw(page, minus);
  draw(page, figure);
  EXPECT_TRUE(wipe(page));
  for (const tagRECT& mark : {minus, figure}) EXPECT_EQ(ImageHistogram(page, &mark)[1], mark.area());
}

// Worn small letters, capitals and stops, worn letters of many heights, and the rules of a form.
TEST(ChartBars, StemsOfLettersAndRowsOfEqualBarsAreNone) {
  for (const auto heights : {std::initializer_list<int>{20, 29, 20, 31, 4, 29, 20, 31, 20},
                             {14, 17, 20, 23, 26, 30, 34},
                             {90, 90, 90, 90, 90, 90, 90}}) {
    CImage page = chart(heights, 4);
    draw(page, {700, 100, 704, 300});  // a page without anything high has no chart
    EXPECT_FALSE(wipe(page));
  }
}

// The hairlines of a heading have worn away, but other letters stand between its stems.
TEST(ChartBars, StemsOfManyHeightsAmongOtherLettersAreNone) {
  CImage page = chart({150, 40, 220, 90, 180, 70, 60}, 12);
  for (int x = 120; x < 340; x += 36) draw(page, {x, 365, x + 8, 395});
  EXPECT_FALSE(wipe(page));
}

}  // namespace
}  // namespace zelk
