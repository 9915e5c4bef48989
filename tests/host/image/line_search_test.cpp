#include "host/image/line_search.h"

#include <gtest/gtest.h>

#include "host/image/components.h"
#include "host/image/text_measures.h"
#include "tests/support/mock_text.h"

namespace zelk {
namespace {

void paint_box(CImage& image, tagRECT area) { image.nsW32_SetRect(&area); }

void expect_rule(const RECLINE& rule, tagPOINT start, tagPOINT end, int width) {
  EXPECT_NEAR(rule.start.x, start.x, 1);
  EXPECT_NEAR(rule.start.y, start.y, 1);
  EXPECT_NEAR(rule.end.x, end.x, 1);
  EXPECT_NEAR(rule.end.y, end.y, 1);
  EXPECT_EQ(rule.width, width);
}

TEST(LineSearch, FindsSolidBrokenAndDashedRulesButNoLetters) {
  CImage page({1200, 900}, {}, 1);
  test::draw_mock_text(page, {50, 20, 1100, 200});
  test::draw_mock_text(page, {50, 220, 1100, 500}, {.height = 160});
  paint_box(page, {40, 540, 1000, 543});
  for (int x = 50; x < 1050; ++x) {
    if (x % 200 >= 5) paint_box(page, {x, 600 + x / 100, x + 1, 602 + x / 100});
  }
  for (int x = 60; x < 960; x += 30) paint_box(page, {x, 700, x + 18, 703});
  paint_box(page, {1150, 100, 1154, 800});
  paint_box(page, {100, 760, 900, 860});

  const std::vector<RECLINE> rules = find_ruling_lines(page);
  ASSERT_EQ(rules.size(), 4u);
  expect_rule(rules[0], {40, 541}, {1000, 541}, 3);
  expect_rule(rules[1], {50, 601}, {1050, 611}, 2);
  expect_rule(rules[2], {60, 701}, {948, 701}, 3);
  expect_rule(rules[3], {1152, 100}, {1152, 800}, 4);
  EXPECT_FALSE(rules[1].dashed);
  EXPECT_TRUE(rules[2].dashed);
  EXPECT_EQ(rules[3].direction, LineDirection::vertical);
}

TEST(LineSearch, BracketsUnderEachOtherAreNoDashedRule) {
  for (const auto& [pitch_of_text, rules] : {std::pair(45, 0u), std::pair(38, 1u)}) {
    CImage page({600, 800}, {}, 1);
    for (int y = 50; y < 700; y += 45) paint_box(page, {300, y, 304, y + 33});
    for (int y = 50; y < 700; y += pitch_of_text) {
      for (int x = 310; x < 400; x += 20) paint_box(page, {x, y + 3, x + 15, y + 26});
    }
    EXPECT_EQ(find_ruling_lines(page).size(), rules);
  }
}

TEST(LineSearch, AShortStrokeIsARuleOnlyBetweenRules) {
  CImage page({800, 300}, {}, 1);
  paint_box(page, {20, 50, 780, 53});
  paint_box(page, {20, 110, 780, 113});
  paint_box(page, {300, 50, 303, 113});
  paint_box(page, {500, 200, 503, 263});
  const std::vector<RECLINE> rules = find_ruling_lines(page);
  ASSERT_EQ(rules.size(), 3u);
  expect_rule(rules[2], {301, 50}, {301, 113}, 3);

  const tagRECT area{400, 150, 800, 300};
  const std::vector<RECLINE> strokes = ImgSearchLine(page, &area, LineDirection::vertical, {30, 70, 8});
  ASSERT_EQ(strokes.size(), 1u);
  expect_rule(strokes[0], {501, 200}, {501, 263}, 3);
}

TEST(LineRemoval, FreesStruckLettersWithTheirStemsWhole) {
  CImage word({110, 50}, {}, 1);
  const int letters = test::draw_mock_text(word, {5, 0, 95, 50});
  paint_box(word, {0, 20, 110, 23});
  ASSERT_EQ(Components(word).size(), 1);
  EXPECT_EQ(FindOriginalRect(word, {40, 20, 60, 23}, word.bounds()), (tagRECT{0, 0, 110, 30}));
  EXPECT_EQ(FindOriginalRect(word, {40, 20, 60, 23}, {30, 0, 70, 50}), std::nullopt);
  ImgRemoveLine(word, {0, 20}, {109, 22});
  EXPECT_EQ(Components(word).size(), letters);
}

TEST(Orientation, ALineOfTextTellsWhichWayIsUp) {
  CImage line({700, 50}, {}, 1);
  EXPECT_EQ(ImageOrientDetect(line), std::nullopt);
  test::draw_mock_text(line, line.bounds());
  EXPECT_EQ(ImageOrientDetect(line), IMG_ROTATE::none);
  line.RotateImageArea(line, nullptr, IMG_ROTATE::down);
  EXPECT_EQ(ImageOrientDetect(line), IMG_ROTATE::down);
}

}  // namespace
}  // namespace zelk
