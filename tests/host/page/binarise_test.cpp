#include "host/page/binarise.h"

#include <gtest/gtest.h>

#include <cstdint>

#include "host/image/image_ops.h"
#include "tests/support/rendered_text.h"

namespace zelk {
namespace {

TEST(Binarise, PaleWordsBesideDarkOnesBecomeInk) {
  const CImage line =
      *test::grey_pixels(test::render_line(u"Opening hours: 9.30 to 17.45", {.font = test::sans})).get_cimage();
  CImage page({line.width(), 2 * line.height()}, {300, 300}, 8);
  page.paste(0, 0, line, line.bounds());
  const tagRECT pale = line.bounds().moved(0, line.height());
  for (int y = 0; y < line.height(); ++y) {
    for (int x = 0; x < line.width(); ++x)
      page.row(pale.top + y)[x] = static_cast<std::uint8_t>(255 - (255 - line.row(y)[x]) / 5);
  }
  const CImage ink = ImgConvert2BW_1(page);
  const tagRECT dark = line.bounds();
  const double expected = ImageHistogram(ink, &dark)[1];
  EXPECT_NEAR(ImageHistogram(ink, &pale)[1], expected, 0.1 * expected);
}

}  // namespace
}  // namespace zelk
