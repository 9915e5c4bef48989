#include "host/page/preparation/dirt/stamps.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "host/image/image_ops.h"
#include "tests/support/rendered_text.h"

namespace zelk {
namespace {

const LanguageSet english{LANGUAGES::english};

constexpr int text_height = 33;

// Some 450 pixels wide.
void print_line(CImage& page, int left, int top) {
  const test::RenderedPage line = test::render_line(u"Paid in May at York", {.font = test::sans, .margin = 0});
  const CImage text = *test::grey_pixels(line).get_cimage();
  for (int y = 0; y < text.height(); ++y) {
    for (int x = 0; x < text.width(); ++x) {
      std::uint8_t& level = page.row(top + y)[left + x];
      level = std::min(level, text.row(y)[x]);
    }
  }
}

// A frame in the shade of a stamp.
void draw_frame(CImage& page, const tagRECT& outer, int stroke) {
  const auto& [left, top, right, bottom] = outer;
  for (const tagRECT& side : {tagRECT{left, top, right, top + stroke}, tagRECT{left, bottom - stroke, right, bottom},
                              tagRECT{left, top, left + stroke, bottom}, tagRECT{right - stroke, top, right, bottom}})
    page.FillRect(&side, 100);
}

bool has_frame(const CImage& page, const tagRECT& outer) { return page.row(outer.bottom - 1)[outer.centre_x()] == 100; }

TEST(Stamps, AreWipedOffTextButNotOffBarePaperAndNoRulesAre) {
  CImage page({600, 700}, {}, 8);
  page.FillRect(nullptr, 255);
  const tagRECT stamp{60, 30, 540, 170};
  const tagRECT without_text = stamp.moved(0, 160);
  const tagRECT cell = stamp.moved(0, 320);
  const tagRECT blurred_rules = stamp.moved(0, 480);  // dark in some places only
  for (const tagRECT& frame : {stamp, without_text, blurred_rules}) draw_frame(page, frame, 40);
  draw_frame(page, cell, 2);
  print_line(page, 70, stamp.top + 2);
  print_line(page, 70, cell.top - 24);
  for (int x = 70; x < 530; x += 20) {
    const tagRECT dark{x, blurred_rules.top + 4, x + 12, blurred_rules.top + 34};
    page.FillRect(&dark, 0);
  }
  const CImage before = page;
  ASSERT_TRUE(wipe_stamps(page, Components(ImageCutThreshold(page, 156)), {}, text_height, 1, english));
  EXPECT_FALSE(has_frame(page, stamp));
  EXPECT_EQ(ImageHistogram(ImageCutThreshold(page, 50))[1], ImageHistogram(ImageCutThreshold(before, 50))[1]);
  for (const tagRECT& frame : {without_text, cell, blurred_rules}) EXPECT_TRUE(has_frame(page, frame)) << frame.top;
}

// The rules of a form in small print, enlarged, are as broad as the strokes of a stamp.
TEST(Stamps, AreNoThinFramesOfEnlargedPrint) {
  for (const double enlargement : {1.0, 2.5}) {
    CImage page({600, 300}, {}, 8);
    page.FillRect(nullptr, 255);
    const tagRECT frame{60, 50, 540, 200};
    draw_frame(page, frame, 5);
    print_line(page, 70, frame.top - 24);
    const bool is_small_print = enlargement > 1;
    EXPECT_EQ(wipe_stamps(page, Components(ImageCutThreshold(page, 156)), {}, text_height, enlargement, english),
              !is_small_print);
    EXPECT_EQ(has_frame(page, frame), is_small_print);
  }
}

// Thin strokes are wiped off only for their colour, and only where they join letters.
TEST(Stamps, InThinColouredStrokesAreWipedOffGreyText) {
  for (const auto& [text_is_coloured, is_fax] : {std::pair{false, false}, {true, false}, {false, true}}) {
    constexpr int height = 20;
    CImage page({600, 200}, {}, 8);
    CImage colours({600, 200}, {}, 8);
    page.FillRect(nullptr, 255);
    const auto fill = [&](const tagRECT& area, bool coloured) {
      page.FillRect(&area, coloured ? 100 : 0);
      colours.FillRect(&area, coloured ? 140 : 0);
    };
    for (const int y : {40, 140}) fill({100, y, 500, y + 2}, !text_is_coloured);
    for (const int x : {100, 498}) fill({x, 40, x + 2, 142}, !text_is_coloured);
    for (int x = 60; x < 540; x += 20) fill({x, 41, x + 12, 41 + height}, text_is_coloured);
    const Components ink(ImageCutThreshold(page, 156));
    const ImageSize half_height{600, 100};  // as of a fax
    if (is_fax) colours.GetImageArea(colours, nullptr, &half_height, Stretch::smooth);
    EXPECT_EQ(wipe_stamps(page, ink, colours, height, 1, english), !text_is_coloured);
    EXPECT_EQ(page.row(100)[100], text_is_coloured ? 0 : 255) << "the frame";
    EXPECT_NE(page.row(50)[105], 255) << "a letter";
  }
}

}  // namespace
}  // namespace zelk
