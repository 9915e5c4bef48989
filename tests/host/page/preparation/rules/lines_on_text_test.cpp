#include "host/page/preparation/rules/lines_on_text.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "tests/support/rendered_text.h"

namespace zelk {
namespace {

constexpr int capital_height = 12;

struct Dashes {
  int ink = 1000;
  int gap = 0;
};

class LinesOnText : public testing::Test {
 protected:
  CImage with_line(int rows_below_baseline, int overhang, Dashes dashes) const {
    CImage page = clean_;
    const int row = static_cast<int>(std::lround(print_.lines[0].origin.y)) + rows_below_baseline;
    const int right = text_.right + overhang;
    for (int x = text_.left; x < right; x += dashes.ink + dashes.gap) {
      const tagRECT part{x, row, std::min(x + dashes.ink, right), row + 1};
      page.FillRect(&part, 0);
    }
    return page;
  }

  // How many pixels of the letters differ from those without a line.
  int damage(const CImage& page) const {
    constexpr int visible = 100;
    int count = 0;
    for (int y = 0; y < text_.bottom; ++y) {
      for (int x = 0; x < page.width(); ++x) count += std::abs(page.row(y)[x] - clean_.row(y)[x]) > visible;
    }
    return count;
  }

  bool is_underlined_further_down(const CImage& page) const {
    for (int y = text_.bottom; y < page.height(); ++y) {
      if (std::all_of(page.row(y) + text_.left, page.row(y) + text_.right - 3, [](int level) { return level < 64; }))
        return true;
    }
    return false;
  }

  const test::RenderedPage print_ =
      test::render_line(u"Any jolly gypsy may pay 44 by post", {.font = test::sans, .dpi = 110});
  const CImage clean_ = *test::grey_pixels(print_).get_cimage();
  const training::Rect& text_ = print_.lines[0].box;
};

TEST_F(LinesOnText, MakeWayForTheTailsOfLetters) {
  for (const Dashes dashes : {Dashes{}, {3, 2}, {1, 1}}) {
    SCOPED_TRACE(dashes.ink);
    CImage page = with_line(2, 0, dashes);
    const int before = damage(page);
    ASSERT_TRUE(part_text_from_lines(page, capital_height));
    EXPECT_LT(3 * damage(page), before);  // what tips of tails lay in the line are gone
    EXPECT_TRUE(is_underlined_further_down(page));
  }
}

TEST_F(LinesOnText, MakeWayWhereTheNextRowIsClose) {
  CImage page = with_line(2, 0, {});
  const int before = damage(page);
  for (int x = text_.left; x < text_.right; x += 4) {
    const tagRECT stroke{x, text_.bottom + 1, x + 2, text_.bottom + capital_height};
    page.FillRect(&stroke, 0);
  }
  ASSERT_TRUE(part_text_from_lines(page, capital_height));
  EXPECT_LT(3 * damage(page), before);
}

TEST_F(LinesOnText, AreWipedWhereTheyStrikeItOut) {
  CImage page = with_line(-4, 0, {});
  const int before = damage(page);
  ASSERT_TRUE(part_text_from_lines(page, capital_height));
  EXPECT_LT(8 * damage(page), before);
  EXPECT_FALSE(is_underlined_further_down(page));
}

TEST_F(LinesOnText, AreNoBordersOfCellsThatNearlyTouch) {
  CImage page({400, 100}, {}, 8);
  page.FillRect(nullptr, 255);
  constexpr tagRECT borders[] = {{20, 40, 380, 41},
                                 {21, 41, 379, 42},  // of the upper cell
                                 {20, 44, 380, 46},
                                 {20, 46, 22, 90},
                                 {378, 46, 380, 90}};  // of the lower one
  for (const tagRECT& border : borders) page.FillRect(&border, 0);
  EXPECT_FALSE(part_text_from_lines(page, capital_height));
}

TEST_F(LinesOnText, AreNoRulesAndNoFeetOfLetters) {
  CImage input = with_line(2, 40, {});  // a line of a form goes on beyond what was filled in
  EXPECT_FALSE(part_text_from_lines(input, capital_height));
  for (const char16_t* text :
       {u"LITTLE TITLE ZEBRA FELT ILL", u"See page 7 ........... __init__ === --- i.e. agreed"}) {
    for (const char* font : {test::sans, test::serif, test::typewriter}) {
      CImage page = *test::grey_pixels(test::render_line(text, {.font = font, .dpi = 90})).get_cimage();
      EXPECT_FALSE(part_text_from_lines(page, capital_height)) << font;
    }
  }
}

}  // namespace
}  // namespace zelk
