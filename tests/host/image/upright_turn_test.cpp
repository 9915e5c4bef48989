#include <gtest/gtest.h>

#include "host/image/text_measures.h"

namespace zelk {
namespace {

TEST(UprightTurn, AFewSplintersDoNotOverruleAPageOfAscenders) {
  constexpr int page_side = 3000;
  std::vector<tagRECT> upside_down;
  const auto add = [&](const tagRECT& box) {
    upside_down.push_back({page_side - box.right, page_side - box.bottom, page_side - box.left, page_side - box.top});
  };
  for (int baseline = 100; baseline < 2000; baseline += 80) {
    for (int left = 100; left < 2000; left += 120) {
      add({left, baseline - 20, left + 18, baseline});
      add({left + 21, baseline - 30, left + 39, baseline});
      add({left + 42, baseline - 20, left + 60, baseline});
    }
    if (baseline < 800) add({92, baseline - 20, 98, baseline - 14});
  }
  EXPECT_EQ(upright_turn(upside_down, 4), IMG_ROTATE::down);
}

}  // namespace
}  // namespace zelk
