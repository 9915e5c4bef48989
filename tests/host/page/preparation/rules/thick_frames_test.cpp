#include "host/page/preparation/rules/thick_frames.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "host/image/image_ops.h"

namespace zelk {
namespace {

// The counters of a large 8 end where its curves are long and thick.
TEST(ThickFrames, AreNotFoundInTheCurvesOfALargeFigure) {
  CImage page({900, 600}, {}, 1);
  const auto oval = [&](const tagRECT& box, bool ink) {
    for (int y = box.top; y < box.bottom; ++y) {
      const double height = 2.0 * (y - box.centre_y()) / box.height();
      const int reach = static_cast<int>(box.width() / 2.0 * std::sqrt(std::max(1 - height * height, 0.0)));
      const tagRECT row{box.centre_x() - reach, y, box.centre_x() + reach, y + 1};
      page.FillRect(&row, ink);
    }
  };
  for (int left = 100; left < 700; left += 150) {
    const int width = 110 + left / 20;
    oval({left + 8, 50, left + width - 8, 150}, true);
    oval({left, 130, left + width, 250}, true);
    oval({left + 40, 75, left + width - 40, 125}, false);
    oval({left + 34, 160, left + width - 34, 220}, false);
  }
  CImage freed = page;
  free_letters_from_thick_frames(freed);
  XorImgs(freed, page);
  EXPECT_EQ(ImageHistogram(freed)[1], 0u);
}

}  // namespace
}  // namespace zelk
