#include "host/page/preparation/worn_rules.h"

#include <gtest/gtest.h>

#include <vector>

namespace zelk {
namespace {

TEST(WornRules, GoWithAllTheirPiecesButDotsBetweenTextsStay) {
  constexpr int text_height = 24;
  const std::vector<int> lengths{12, 3, 30, 8, 5, 12};
  const struct {
    const char* name;
    std::size_t dashes;
    bool has_text_beside;
    bool has_letters_below;
    bool goes;
  } cases[] = {{"a rule", 6, false, false, true},
               {"a leader", 6, true, false, false},
               {"a pair of dashes", 2, false, false, false},
               {"accents", 6, false, true, false}};
  for (const auto& [name, dashes, has_text_beside, has_letters_below, goes] : cases) {
    CImage page({600, 200}, {}, 1);
    const auto draw = [&](const tagRECT& box) { page.FillRect(&box, 1); };
    for (int left = 20; left < 500; left += 30) draw({left, 50, left + 16, 50 + text_height});
    int left = 60;
    for (std::size_t i = 0; i < dashes; ++i) {
      const int y = 100 + static_cast<int>(i) / 2;  // the paper is curled
      draw({left, y, left + lengths[i], y + 4});
      if (has_letters_below) draw({left, y + 10, left + 12, y + 10 + text_height});
      left += lengths[i] + 40;
    }
    if (has_text_beside) draw({left, 90, left + 16, 90 + text_height});
    const int before = Components(page).size();
    EXPECT_EQ(wipe_worn_rules(page, Components(page), text_height), goes) << name;
    EXPECT_EQ(before - Components(page).size(), goes ? std::ssize(lengths) : 0) << name;
  }
}

}  // namespace
}  // namespace zelk
