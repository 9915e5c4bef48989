#include "host/page/preparation/rules/worn_rules.h"

#include <gtest/gtest.h>

#include <vector>

namespace zelk {
namespace {

TEST(WornRules, GoWithAllTheirPiecesButDashesAndDotsOfTextStay) {
  constexpr int text_height = 24;
  const std::vector<int> lengths{12, 3, 30, 8, 5, 12};
  const struct {
    const char* name;
    std::size_t dashes;
    int distance_to_text;  // 0 without
    bool has_stems;
    bool goes;
  } cases[] = {{"a rule", 6, 0, false, true},
               {"a leader", 6, 40, false, false},
               {"nil in the columns of a table", 6, 240, false, false},
               {"the dots of a line of letters", 6, 0, true, false},
               {"a pair of dashes", 2, 0, false, false}};
  for (const auto& [name, dashes, distance_to_text, has_stems, goes] : cases) {
    CImage page({800, 200}, {}, 1);
    const auto draw = [&](const tagRECT& box) { page.FillRect(&box, 1); };
    for (int left = 20; left < 500; left += 30) draw({left, 50, left + 16, 50 + text_height});
    int left = 60;
    for (std::size_t i = 0; i < dashes; ++i) {
      const int y = 100 + static_cast<int>(i) / 2;  // the paper is curled
      draw({left, y, left + lengths[i], y + 4});
      if (has_stems) draw({left, y + 10, left + lengths[i], y + 10 + text_height});
      left += lengths[i] + 40;
    }
    if (distance_to_text > 0) draw({left + distance_to_text, 90, left + distance_to_text + 16, 90 + text_height});
    const int before = Components(page).size();
    EXPECT_EQ(wipe_worn_rules(page, Components(page), text_height), goes) << name;
    EXPECT_EQ(before - Components(page).size(), goes ? std::ssize(lengths) : 0) << name;
  }
}

}  // namespace
}  // namespace zelk
