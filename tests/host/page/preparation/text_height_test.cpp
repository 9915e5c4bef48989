#include "host/page/preparation/text_height.h"

#include <gtest/gtest.h>

#include "host/image/components.h"
#include "host/image/text_measures.h"
#include "tests/support/rendered_text.h"

namespace zelk {
namespace {

constexpr int capital_height = 33;

CImage printed(std::u16string_view text) { return *test::bilevel_pixels(test::render_line(text)).get_cimage(); }

void put(CImage& sheet, int left, int top, const CImage& picture) { sheet.paste(left, top, picture, picture.bounds()); }

// A row of shapes, each filled or in outline.
void draw_row(CImage& sheet, ImageSize shape, int distance, bool filled) {
  for (int left = 100; left + shape.width < sheet.width(); left += distance) {
    const tagRECT box{left, 400, left + shape.width, 400 + shape.height};
    const tagRECT inside = box.grown(-3, -3);
    sheet.FillRect(&box, 1);
    if (!filled) sheet.FillRect(&inside, 0);
  }
}

double height_on(const CImage& sheet) {
  const LanguageSet languages{LANGUAGES::english};
  return text_height_of(sheet, mark_boxes(Components(sheet)), {}, languages).value_or(0);
}

TEST(TextHeight, IsThatOfAFewWordsWhateverStandsInARowBelowThem) {
  const struct {
    const char* name;
    ImageSize shape;
    int distance;
    bool filled;
  } cases[] = {{"bars", {6, 220}, 20, true}, {"frames", {150, 150}, 190, false}, {"panels", {100, 160}, 150, true}};
  for (const auto& [name, shape, distance, filled] : cases) {
    SCOPED_TRACE(name);
    CImage sheet({1500, 900}, {}, 1);
    put(sheet, 100, 100, printed(u"Seat 14 in row B"));
    draw_row(sheet, shape, distance, filled);
    EXPECT_NEAR(height_on(sheet), capital_height, 5);
  }
}

TEST(TextHeight, IsThatOfSingleLettersInFrames) {
  CImage sheet({1500, 900}, {}, 1);
  draw_row(sheet, {120, 120}, 150, false);
  const test::RenderedPage letters = test::render_line(u"KRAGENTUV");
  for (int i = 0; i < std::ssize(letters.glyphs); ++i)
    put(sheet, 140 + 150 * i, 430, *test::to_pixels(test::glyph_ink(letters, i)).get_cimage());
  EXPECT_NEAR(height_on(sheet), capital_height, 5);
}

}  // namespace
}  // namespace zelk
