#include "host/page/preparation/polarity.h"

#include <gtest/gtest.h>

#include "tests/support/mock_text.h"

namespace zelk {
namespace {

// All that is light is the grain of the table beside it.
TEST(Polarity, ASheetInAShadowIsNoNegative) {
  for (const int ink : {10, 110}) {
    CImage photo({1200, 900}, {}, 8);
    photo.FillRect(nullptr, 110);
    test::draw_mock_text(photo, {60, 60, 760, 860}, {.ink = ink});
    test::draw_mock_text(photo, {860, 20, 1180, 880}, {.height = 14, .ink = 230});
    EXPECT_EQ(is_light_on_dark(photo), ink == 110) << ink;
  }
}

// A price on a large screen has too few letters for a word, and less ink than the noise of a photograph.
TEST(Polarity, ALoneLightPriceMakesANegative) {
  CImage page({1600, 1200}, {}, 8);
  page.FillRect(nullptr, 40);
  test::draw_mock_text(page, {700, 500, 725, 512}, {.height = 9, .ink = 230});
  EXPECT_TRUE(is_light_on_dark(page));
}

// One word on a cover or a large screen, and one on a sticker.
TEST(Polarity, ALoneLightWordMakesANegative) {
  for (const bool is_sticker : {false, true}) {
    CImage page({1600, 1200}, {}, 8);
    page.FillRect(nullptr, 40);
    const tagRECT place{700, 500, 800, 530};
    if (is_sticker) page.FillRect(&place, 230);
    test::draw_mock_text(page, place.grown(-4, -4), {.height = 16, .ink = is_sticker ? 40 : 230});
    EXPECT_EQ(is_light_on_dark(page), !is_sticker) << is_sticker;
  }
}

TEST(Polarity, TheInsidesOfLightFramesAreNoDarkLetters) {
  CImage page({1600, 1200}, {}, 8);
  page.FillRect(nullptr, 20);
  test::draw_mock_text(page, {100, 100, 500, 150}, {.height = 16, .ink = 230});
  for (int top = 300; top < 600; top += 90) {
    for (int left = 100; left < 1400; left += 140) {
      const tagRECT frame{left, top, left + 120, top + 60};
      const tagRECT inside = frame.grown(-2, -2);
      page.FillRect(&frame, 230);
      page.FillRect(&inside, 20);
    }
  }
  EXPECT_TRUE(is_light_on_dark(page));
}

TEST(Polarity, GlintsRoundADarkFigureMakeNoNegative) {
  CImage page({1600, 1200}, {}, 8);
  page.FillRect(nullptr, 110);
  const tagRECT figure{700, 500, 720, 560};
  page.FillRect(&figure, 10);
  for (int x = 100; x < 1500; x += 300) {
    const tagRECT glint{x, x / 2, x + 12, x / 2 + 12};
    page.FillRect(&glint, 250);
  }
  EXPECT_FALSE(is_light_on_dark(page));
}

}  // namespace
}  // namespace zelk
