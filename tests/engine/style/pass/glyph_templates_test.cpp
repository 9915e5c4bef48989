/*
 * Checks how glyph images are matched to numbered templates, and how strokes and gaps are measured
 * inside a letter's box. Most images are simple arches whose pixel counts can be worked out by
 * hand, and the cache test uses seeded noise to get many unlike glyphs. The template cache is
 * shared between calls, so each run has to end its pass before the next begins.
 */
#include "engine/style/pass/glyph_templates.h"

#include <gmock/gmock.h>

#include "engine/style/letters/stroke_runs.h"
#include "training/corpus/random.h"

namespace zelk::style {
namespace {

CPS record_at(const tagRECT& box) {
  return {
      .code = ravlin('n'), .left = box.left, .top = box.top, .width = box.width(), .height = box.height(), .style = {}};
}

// Two stems under a bar.
tagRECT draw_arch(CImage& image, int left, int width, int stem) {
  // The bar is 3 pixels thick and the whole glyph 28 high, which leaves 25 rows of bare stems.
  const tagRECT box{left, 10, left + width, 38};
  const tagRECT counter{left + stem, 13, box.right - stem, 38};
  image.FillRect(&box, 1);
  image.FillRect(&counter, 0);
  return box;
}

std::vector<int> templates_of(const CImage& image, std::vector<CPS> stream) {
  setTemplIdx2CPS(image, stream);
  // Ending the pass resets the numbering, so the next stream starts again at 1. A record without a
  // template keeps 0.
  end_templ_pass();
  std::vector<int> numbers;
  for (const CPS& record : stream) numbers.push_back(record.glyph_template);
  return numbers;
}

TEST(GlyphTemplates, GlyphsWithinAPixelOfEachOtherShareOne) {
  CImage image({200, 50}, {}, 1);
  // Widths 23 and 24 share a template when the stems agree, but stems of 4 and 7 pixels do not.
  const std::vector<CPS> stream{record_at(draw_arch(image, 3, 23, 4)),   record_at(draw_arch(image, 37, 23, 7)),
                                record_at(draw_arch(image, 70, 24, 4)),  record_at(draw_arch(image, 104, 23, 7)),
                                record_at(draw_arch(image, 140, 25, 4)), record_at(draw_arch(image, 177, 23, 4))};
  // The fifth is two pixels wider than the first, and the last touches the edge.
  EXPECT_THAT(templates_of(image, stream), testing::ElementsAre(1, 2, 1, 2, 3, 0));
  EXPECT_THAT(templates_of(image, {stream[1]}), testing::ElementsAre(1));

  // A graphic may match a template, but only a symbol makes one.
  CPS graphic = stream[0];
  graphic.code = graphic_code;
  CPS symbol = graphic;
  symbol.is_symbol = true;
  // The first graphic finds no template and gets 0, the symbol then makes number 1, and the last
  // graphic matches it.
  EXPECT_THAT(templates_of(image, {graphic, symbol, graphic}), testing::ElementsAre(0, 1, 1));
}

TEST(GlyphTemplates, TheLongestUnusedGiveWayWhenTheCacheIsFull) {
  CImage noise({700, 120}, {}, 1);
  training::Random random(1);
  for (int i = 0; i < 3000; ++i) noise.SetPixel(random.between(0, 699), random.between(0, 119), 1);
  // Each glyph is a 100 by 100 window shifted by 3 pixels, so neighbouring windows show different
  // noise.
  const auto glyph = [](int i) { return record_at({3 * i, 0, 3 * i + 100, 100}); };
  std::vector<CPS> stream{glyph(0)};
  // Glyph 1 is used between all the others and so stays recent, while glyph 0 is not seen again
  // until the end.
  for (int i = 2; i < 150; ++i) stream.insert(stream.end(), {glyph(1), glyph(i)});
  stream.insert(stream.end(), {glyph(1), glyph(0)});

  const std::vector<int> numbers = templates_of(noise, stream);
  EXPECT_EQ(numbers.end()[-2], 2);
  // The 150 different glyphs took numbers 1 to 150. Glyph 0 has lost its template by now and gets
  // a new number, not its old 1.
  EXPECT_EQ(numbers.back(), 151);
  shutdown_templ_heap();
}

TEST(StrokeRuns, MeasureStemsAndGapsOfALetter) {
  CImage image({60, 50}, {}, 1);
  GalleyLetter letter = make_galley_letter(record_at(draw_arch(image, 5, 24, 4)), RavlinLanguage::english, image);
  // The bar has 24 * 3 = 72 pixels and the stems 2 * 4 * 25 = 200. The sum, 272, is 40 percent of
  // the 24 by 28 box.
  EXPECT_EQ(letter.ink_count, 272);
  EXPECT_EQ(letter.ink_share, 40);
  EXPECT_EQ(letter.stroke_width, 4);
  EXPECT_EQ(band_stem_width(letter, image), 4);
  // Each of the 25 rows below the bar has a gap of 16 between the stems. Along columns the gap is
  // open at the bottom and counts as nothing.
  EXPECT_EQ(gap_ink_ratio(letter, image, Along::rows), 16 * 25 * 100 / 272);
  EXPECT_EQ(gap_ink_ratio(letter, image, Along::columns), 0);
  // The box holds the left stem alone, a solid 4 by 25 block with 2 * (4 + 25) - 4 = 54 pixels on
  // its edge.
  EXPECT_EQ(count_box_pixels({5, 13, 9, 38}, image).boundary, 54);

  letter.code = ravlin('N');
  measure_letter_ink(letter, image);
  // The same ink gives no stroke width once the letter is an N.
  EXPECT_EQ(letter.stroke_width, 0);
  letter.left = 50;  // blank, and partly off the page
  EXPECT_EQ(gap_ink_ratio(letter, image, Along::rows), std::nullopt);
}

}  // namespace
}  // namespace zelk::style
