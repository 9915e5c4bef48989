#include "host/page/preparation/dirt/pen_strokes.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "host/image/image_ops.h"
#include "tests/support/rendered_text.h"

namespace zelk {
namespace {

// Its rings lie inside the slash's box, and small print stands close by.
TEST(PenStrokes, TheSlashOfALargePercentSignIsNone) {
  const CImage sum =
      *test::bilevel_pixels(test::render_line(u"32.37%", {.font = test::sans, .points = 23})).get_cimage();
  const CImage small =
      *test::bilevel_pixels(test::render_line(u"of all members in the north", {.font = test::sans})).get_cimage();
  CImage print({std::max(sum.width(), small.width()), sum.height() + 2 * small.height()}, {}, 1);
  print.paste(0, 0, small, small.bounds());
  print.paste(0, small.height(), sum, sum.bounds());
  print.paste(0, small.height() + sum.height(), small, small.bounds());
  CImage page = print;
  wipe_pen_strokes_in_text(page);
  XorImgs(page, print);
  EXPECT_EQ(ImageHistogram(page)[1], 0U);
}

}  // namespace
}  // namespace zelk
