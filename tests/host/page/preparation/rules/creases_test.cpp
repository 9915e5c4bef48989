#include "host/page/preparation/rules/creases.h"

#include <gtest/gtest.h>

#include "host/image/image_ops.h"

namespace zelk {
namespace {

TEST(Creases, RunFromEdgeToEdgeThroughLetters) {
  constexpr int text_height = 24;
  constexpr int letters = 14;
  const struct {
    const char* name;
    tagRECT line;
    bool is_crease;
  } cases[] = {{"a crease", {0, 110, 800, 112}, true},
               {"a crease that ends just before the edges", {10, 110, 790, 112}, true},
               {"a rule of a form", {40, 110, 760, 112}, false},
               {"a rule of a table that fills the picture", {0, 130, 800, 132}, false}};
  for (const bool is_grey : {false, true}) {
    for (const auto& [name, line, is_crease] : cases) {
      CImage page({800, 200}, {}, is_grey ? 8 : 1);
      const tagRECT sheet = page.bounds();
      page.FillRect(&sheet, is_grey ? 255 : 0);
      page.FillRect(&line, is_grey ? 180 : 1);
      for (int i = 0; i < letters; ++i) {
        const tagRECT letter{100 + 40 * i, 100, 116 + 40 * i, 100 + text_height};
        page.FillRect(&letter, is_grey ? 0 : 1);
      }
      EXPECT_EQ(wipe_creases(page, text_height), is_crease) << name;
      const tagRECT in_gap{120, 105, 136, 140};
      CImage gap;
      gap.GetImageArea(page, &in_gap);
      EXPECT_EQ(ImageHistogram(gap)[is_grey ? 255 : 0] == static_cast<std::uint32_t>(in_gap.area()), is_crease) << name;
      const tagRECT letter{100, 100, 116, 100 + text_height};
      EXPECT_EQ(ImageHistogram(page, &letter)[is_grey ? 0 : 1], static_cast<std::uint32_t>(letter.area())) << name;
    }
  }
}

}  // namespace
}  // namespace zelk
