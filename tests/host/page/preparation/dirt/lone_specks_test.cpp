#include "host/page/preparation/dirt/lone_specks.h"

#include <gtest/gtest.h>

#include <vector>

namespace zelk {
namespace {

TEST(LoneSpecks, DirtOverALetterGoesButDotsAndAccentsStay) {
  constexpr tagRECT broad_letter{20, 100, 36, 121};
  const struct {
    const char* name;
    std::vector<tagRECT> ink;
    int wiped;
  } cases[] = {
      {"a speck", {broad_letter, {26, 93, 29, 95}}, 1},
      {"a dot accent", {broad_letter, {26, 90, 30, 95}}, 0},
      {"a faint diaeresis", {broad_letter, {22, 92, 25, 95}, {31, 92, 34, 95}}, 0},
      {"the faint dot of an i", {{20, 100, 25, 121}, {21, 93, 24, 95}}, 0},
      {"the small dot of a typewriter's i",
       {{20, 100, 30, 103}, {27, 103, 30, 118}, {20, 118, 37, 121}, {27, 93, 30, 95}},
       0},
  };
  for (const auto& [name, ink, wiped] : cases) {
    CImage page({400, 150}, {}, 1);
    for (int left = 20; left < 380; left += 20) {
      for (const tagRECT& part : {tagRECT{left, 20, left + 5, 25}, {left, 30, left + 5, 51}}) page.FillRect(&part, 1);
    }
    for (const tagRECT& rect : ink) page.FillRect(&rect, 1);
    const Components before(page);
    wipe_specks_over_letters(page, before, 30);
    EXPECT_EQ(before.size() - Components(page).size(), wiped) << name;
  }
}

}  // namespace
}  // namespace zelk
