#include "host/page/preparation/rules/hairlines.h"

#include <gtest/gtest.h>

#include <vector>

#include "host/image/components.h"

namespace zelk {
namespace {

TEST(Hairlines, JoinTheHalvesOfALetterAndNothingElse) {
  const struct {
    const char* name;
    std::vector<tagRECT> ink;
    int shapes;
  } cases[] = {
      {"the loop of a g", {{20, 30, 36, 46}, {19, 49, 39, 61}}, 1},
      {"the dot of an i", {{22, 23, 27, 28}, {19, 30, 31, 50}}, 2},
      {"an equals sign", {{20, 35, 40, 39}, {20, 42, 40, 46}}, 2},
      {"letters of two lines", {{20, 10, 40, 40}, {20, 42, 40, 72}}, 2},
      {"letters side by side", {{20, 30, 40, 50}, {41, 30, 60, 50}}, 2},
  };
  for (const auto& [name, ink, shapes] : cases) {
    CImage page({100, 100}, {}, 1);
    for (const tagRECT& rect : ink) page.FillRect(&rect, 1);
    bridge_broken_hairlines(page, Components(page), 30);
    EXPECT_EQ(Components(page).size(), shapes) << name;
  }
}

TEST(Hairlines, LeaveCloseLinesOfSmallPrintApart) {
  CImage page({100, 100}, {}, 1);
  for (const int top : {20, 38}) {
    for (const int left : {10, 25, 40, 55}) {
      const tagRECT letter{left, top, left + 12, top + 16};
      page.FillRect(&letter, 1);
    }
  }
  bridge_broken_hairlines(page, Components(page), 30);
  EXPECT_EQ(Components(page).size(), 8);
}

}  // namespace
}  // namespace zelk
