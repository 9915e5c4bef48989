// Pages that are laid out for another engine to read.
#include <gmock/gmock.h>

#include "engine/face/locate/parse_clumps.h"
#include "engine/face/zelk.h"
#include "engine/geometry/region/region.h"
#include "engine/layout/records/line_record.h"
#include "engine/model/clump/clump.h"
#include "host/page/page_loader.h"
#include "host/services/settings.h"
#include "tests/support/rendered_text.h"

namespace zelk::test {
namespace {

// In its joined letter forms, and from left to right as it stands on the page.
constexpr std::u16string_view arabic_sentence =
    u"\uFED5\uFEEE\uFEB4\uFEDF\uFE8D \uFEE6\uFEE3 \uFE90\uFEF3\uFEAE\uFED7 "
    u"\uFE96\uFEF4\uFE91 \uFEF2\uFED3 \uFE95\uFE8E\uFEE8\uFE92\uFEDF\uFE8D "
    u"\uFEAE\uFEC8\uFE98\uFEE8\uFE97\uFEED \uFE8F\uFEAE\uFED0\uFEE4\uFEDF\uFE8D \uFEDE\uFEF4\uFE92\uFED7 "
    u"\uFEE6\uFED4\uFEB4\uFEDF\uFE8D \uFEA9\uFEEE\uFECC\uFE97 ";

constexpr ParseFlags arabic_parse = ParseFlag::arabic;

std::u16string arabic_text() {
  std::u16string text;
  // The sentence ends in a space, which keeps the copies apart.
  for (int times = 0; times < 5; ++times) text += arabic_sentence;
  return text;
}

// Builds the page by hand, without the preparation that other page tests use. Each index gets its
// own copy of the ink, so a change to one image cannot reach the others.
std::unique_ptr<CPage> page_of(const CImage& ink, LANGUAGES language) {
  auto page = std::make_unique<CPage>();
  for (const IMAGEINDEX index : {IMAGEINDEX::preprocessed, IMAGEINDEX::bilevel, IMAGEINDEX::recognition}) {
    page->Attach(index, std::make_shared<CImage>(ink));
  }
  page->SetEnabledLanguages({language});
  return page;
}

std::unique_ptr<CLetterCont> page_parse_clumps(CPage& page) {
  CLetterCont* letters = nullptr;
  EXPECT_EQ(GetPPClumps(&page, &letters), RECERR::ok);
  // GetPPClumps hands out a raw pointer; wrapping it here makes the caller its owner.
  return std::unique_ptr<CLetterCont>(letters);
}

TEST(OtherScripts, AnArabicPageGivesItsLinesAndItsClumpsWithTheirDots) {
  const RenderedPage printed = render_page(arabic_text(), {.font = "DejaVuSans", .width = 1600});
  const CImage ink = *bilevel_pixels(printed).get_cimage();

  const std::unique_ptr<CPage> page = page_of(ink, LANGUAGES::arabic);
  ASSERT_EQ(LocateTarvoZones(page.get(), automatic_page.bits(), arabic_parse.bits(), nullptr, nullptr), RECERR::ok);
  ASSERT_EQ(page->OCRZoneCount(), 1);
  EXPECT_EQ(GetLineNumber(page.get(), 0), std::ssize(printed.lines));
  const std::unique_ptr<CLetterCont> clumps = page_parse_clumps(*page);
  // Asks only that some clump overlaps each true word, not that clumps and words match one to one.
  for (const training::TrueWord& word : printed.words) {
    EXPECT_TRUE(
        std::ranges::any_of(clumps->GetText(), [&](const LETTER& clump) { return clump.rect().overlaps(word.box); }));
  }
  for (const LetterStyle mark : {mark_above, mark_below}) {
    // Counts clumps that carry the mark, over five copies of the sentence; dots that were dropped
    // or left without a style would bring the number below ten.
    EXPECT_GE(std::ranges::count_if(clumps->GetText(), [&](const LETTER& clump) { return clump.style.has(mark); }), 10);
  }

  // Same ink and same parse flags, but another language: the flag alone must not bring out the
  // clumps.
  const std::unique_ptr<CPage> english = page_of(ink, LANGUAGES::english);
  ASSERT_EQ(LocateTarvoZones(english.get(), automatic_page.bits(), arabic_parse.bits(), nullptr, nullptr), RECERR::ok);
  EXPECT_TRUE(page_parse_clumps(*english)->empty());
}

int outline_count(const CPage& page) {
  int count = 0;
  for (const CZone& zone : page.ocr_zones()) {
    for (TEXT_LINE& line : zone.region->as<POLY_REGN>()->textlines) {
      // Walks from zone to region to text line, and reaches the clumps through the line's bk_line
      // record. Outlines are counted, not clumps, because a cut dot shows as one more outline even
      // if the clump stays whole.
      for (const CLUMP& clump : bk_line(line)->clumps) count += clump.outlines.size();
    }
  }
  return count;
}

TEST(OtherScripts, ArabicDotsThatRanTogetherAreCutOnRequest) {
  const RenderedPage printed = render_page(
      arabic_text(), {.font = "DejaVuSans", .points = 16, .width = 1600, .degradation = {.ink_spread = 1, .blur = 1}});
  int outlines[2];
  // The flag is both the setting and the index: false fills outlines[0] and true fills
  // outlines[1]. Both passes read the same printed page, so only the setting can make the counts
  // differ.
  for (const bool cut : {false, true}) {
    const SettingsScope scope{{sts_ArabicFindDoubleDot, cut}};
    const std::unique_ptr<CPage> page = page_of(*bilevel_pixels(printed).get_cimage(), LANGUAGES::arabic);
    ASSERT_EQ(LocateTarvoZones(page.get(), automatic_page.bits(), arabic_parse.bits(), nullptr, nullptr), RECERR::ok);
    outlines[cut] = outline_count(*page);
  }
  EXPECT_GT(outlines[true], outlines[false]);
}

TEST(OtherScripts, JapaneseInColumnsIsOneZoneOfVerticalText) {
  constexpr std::u16string_view sentence = u"夕方になると港に船が帰り人々は市場で魚を待っていた";
  // The sentence has 25 characters and a column 22, so the second column starts with the 23rd
  // character and neighbouring columns do not repeat each other. Letters stand 48 pixels apart
  // down a column and 84 across, which makes the columns the closer grouping.
  constexpr int per_column = 22, columns = 9, pitch = 48, column_pitch = 84;
  const RenderedPage letters = render_line(sentence, {.font = "VL-Gothic-Regular"});
  CImage ink({1300, 1500}, Resolution{}, 1);
  tagRECT inked;
  for (int place = 0; place < per_column * columns; ++place) {
    const PIXELS letter = to_pixels(glyph_ink(letters, place % std::ssize(letters.glyphs)));
    // Columns run from right to left, and each letter is centred on its place. Place 23 is in
    // column 23 / 22 = 1, with its centre at x = 1000 - 84 = 916, and in row 1, at y = 200 + 48 =
    // 248. The division must come before the multiplication.
    const int left = 1000 - place / per_column * column_pitch - letter.x_size() / 2;
    const int top = 200 + place % per_column * pitch - letter.y_size() / 2;
    for (int y = 0; y < letter.y_size(); ++y) {
      for (int x = 0; x < letter.x_size(); ++x) ink.SetPixel(left + x, top + y, letter.get_cimage()->GetPixel(x, y));
    }
    // Gathers the box around all the letters, which the one zone found has to contain.
    inked |= tagRECT{left, top, left + letter.x_size(), top + letter.y_size()};
  }

  const std::unique_ptr<CPage> page = page_of(ink, LANGUAGES::japanese);
  const ParseFlags flags{ParseFlag::japanese, ParseFlag::vertical_text};
  ASSERT_EQ(LocateTarvoZones(page.get(), automatic_page.bits(), flags.bits(), nullptr, nullptr), RECERR::ok);
  ASSERT_EQ(page->OCRZoneCount(), 1);
  EXPECT_EQ(page->OCRZone(0).type, ZONETYPE::vertical_text);
  EXPECT_TRUE(page->OCRZone(0).bounds().contains(inked));
}

}  // namespace
}  // namespace zelk::test
