#include "host/page/preparation/retouch.h"

#include <gtest/gtest.h>

#include <vector>

#include "host/image/components.h"

namespace zelk {
namespace {

std::vector<tagRECT> screen_of_dots() {
  std::vector<tagRECT> dots;
  for (int x = 10; x < 90; x += 8) dots.push_back({x, 50, x + 2, 52});
  return dots;
}

TEST(Retouch, WipesDustAndJoinsHalvesButLeavesTheMarksOfText) {
  const struct {
    const char* name;
    std::vector<tagRECT> ink;
    int shapes;
  } cases[] = {
      {"dust above a letter", {{20, 30, 40, 50}, {28, 22, 30, 24}}, 1},
      {"a crumb beside a letter", {{20, 30, 40, 50}, {41, 40, 43, 42}}, 2},
      {"a full stop", {{20, 30, 40, 50}, {45, 47, 48, 50}}, 2},
      {"a screen", screen_of_dots(), 10},
      {"the loop of a g", {{20, 30, 36, 46}, {19, 49, 39, 61}}, 1},
      {"the dot of an i", {{22, 23, 27, 28}, {19, 30, 31, 50}}, 2},
      {"letters of two lines", {{20, 10, 40, 40}, {20, 42, 40, 72}}, 2},
      {"letters side by side", {{20, 30, 40, 50}, {41, 30, 60, 50}}, 2},
  };
  for (const auto& [name, ink, shapes] : cases) {
    CImage page({100, 100}, {}, 1);
    for (const tagRECT& rect : ink) page.FillRect(&rect, 1);
    retouch(page, 30);
    EXPECT_EQ(Components(page).size(), shapes) << name;
  }
}

}  // namespace
}  // namespace zelk
