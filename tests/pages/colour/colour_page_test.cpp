// Whole colour pages, from the picture to the colours of words, zones and cells.
#include "tests/support/colour_page.h"

#include <gmock/gmock.h>

#include <algorithm>

#include "engine/colour/colour_distance.h"
#include "host/services/settings.h"
#include "tests/pages/read_page.h"

namespace zelk::test {
namespace {

std::unique_ptr<CPage> read_colour_scan(const CImage& scan, bool keep_colours, const char* threads = "0") {
  const SettingsScope retention{{sts_RetainColor, keep_colours}};
  EXPECT_EQ(set_value("Kernel.Threads", threads), SetResult::done);
  std::unique_ptr<CPage> page = load(scan);
  EXPECT_EQ(run_steps(*page), RECERR::ok);
  THRESHOLD::find("Kernel.Threads").front()->reset();
  return page;
}

bool looks_like(Colour colour, RGB8 truth, Colour when_absent, int levels) {
  return max_channel_difference(RGB8::from_packed(is_colour(colour) ? colour : when_absent), truth) <= levels;
}

std::vector<CLetterCont::Colours> letter_colours(const CPage& page) {
  std::vector<CLetterCont::Colours> colours;
  for (const LETTER& letter : page.GetText()) colours.push_back(page.GetLetters().colours(letter));
  return colours;
}

TEST(ColourPages, GiveEachWordItsInkAndGroundOnAnyNumberOfThreads) {
  const ColourPage drawn = mixed_colour_page();
  const CImage scan = drawn.scan();
  const std::unique_ptr<CPage> page = read_colour_scan(scan, true, "4");

  const std::span<const LETTER> letters = page->GetText();
  for (const ColourWord& word : drawn.words) {
    SCOPED_TRACE(testing::PrintToString(word.text));
    const auto letter = std::ranges::find_if(letters, [&](const LETTER& candidate) {
      const tagRECT box = page->TransPre2Or(candidate.rect());
      return !candidate.is_space() && word.box.contains_pixel(box.centre_x(), box.centre_y());
    });
    ASSERT_NE(letter, letters.end());
    const auto [text, background] = page->GetLetters().colours(*letter);
    EXPECT_TRUE(looks_like(text, word.ink, black_colour, 50)) << std::hex << text;
    EXPECT_TRUE(looks_like(background, word.ground, white_colour, 10)) << std::hex << background;
  }

  const auto tinted = std::ranges::find_if(
      page->frames(), [](const CELL_INFO& frame) { return looks_like(frame.fill, yellow_tint, 0, 10); });
  ASSERT_NE(tinted, page->frames().end());
  constexpr tagRECT tint{120, 540, 1680, 880};
  EXPECT_TRUE(tint.grown(8, 8).contains(page->TransPre2Or(tinted->rect)) &&
              page->TransPre2Or(tinted->rect).contains(tint.grown(-8, -8)));

  const std::unique_ptr<CPage> on_one_thread = read_colour_scan(scan, true, "1");
  EXPECT_EQ(text_of(*on_one_thread), text_of(*page));
  EXPECT_EQ(letter_colours(*on_one_thread), letter_colours(*page));
}

TEST(ColourPages, ReadTheSameWithoutTheirColours) {
  ColourPage drawn({1300, 800}, {250, 240, 215});
  drawn.fill({80, 80, 1220, 330}, blue_tint);
  drawn.write({120, 120, 1180, 300}, sample_text, {black_ink, red_ink});
  drawn.table({80, 420, 1220, 720}, 3, 3, {yellow_tint});
  const std::unique_ptr<CPage> plain = read_colour_scan(drawn.scan(), false);
  const std::unique_ptr<CPage> coloured = read_colour_scan(drawn.scan(), true);

  EXPECT_EQ(text_of(*coloured), text_of(*plain));
  EXPECT_THAT(letter_colours(*plain), testing::Each(CLetterCont::Colours{}));
  EXPECT_TRUE(looks_like(coloured->GetPageColor(), {250, 240, 215}, 0, 5));
  const auto table = std::ranges::find(coloured->ocr_zones(), ZONETYPE::table, &CZone::type);
  ASSERT_NE(table, coloured->ocr_zones().end());
  for (const CELL_INFO& cell : table->table->cells()) EXPECT_TRUE(looks_like(cell.fill, yellow_tint, 0, 5));
}

TEST(ColourPages, LoseNoTextToTintsThatRunThroughIt) {
  ColourPage drawn({1400, 800});
  for (int top = 60; top < 400; top += 110) drawn.fill({80, top, 1320, top + 55}, blue_tint);
  drawn.fill({80, 500, 700, 750}, yellow_tint);
  drawn.write({110, 80, 1290, 740}, sample_text);
  const auto words = [&](bool keep_colours) {
    std::u16string text = text_of(*read_colour_scan(drawn.scan(), keep_colours));
    std::ranges::replace(text, u'\n', u' ');
    return text;
  };
  EXPECT_EQ(words(true), words(false));
}

TEST(ColourPages, LayoutGivesATableTheTintUnderIt) {
  ColourPage drawn({1300, 600});
  drawn.table({80, 100, 1220, 500}, 4, 3, {blue_tint});
  const SettingsScope retention{{sts_RetainColor, true}};
  const std::unique_ptr<CPage> page = load(drawn.scan());
  ASSERT_EQ(LocateTarvoZones(page.get(), automatic_page.bits(), 0, nullptr, nullptr), RECERR::ok);
  ASSERT_EQ(page->OCRZoneCount(), 1);
  EXPECT_EQ(page->OCRZone(0).type, ZONETYPE::table);
  EXPECT_TRUE(looks_like(page->OCRZone(0).colour, blue_tint, 0, 8)) << std::hex << page->OCRZone(0).colour;
}

}  // namespace
}  // namespace zelk::test
