// What a caller can ask of a page through its zones and its descriptor.
#include <gmock/gmock.h>

#include "engine/face/zelk.h"
#include "host/language/utf8.h"
#include "host/page/page_characters.h"
#include "host/page/page_loader.h"
#include "tests/support/rendered_text.h"

namespace zelk::test {
namespace {

std::unique_ptr<CPage> page_with_line(std::u16string_view text) {
  return make_page(prepare_page(*bilevel_pixels(render_line(text)).get_cimage(), {.dpi = 300}));
}

// The first two lines print look-alikes from the wrong set, O among digits and 0 among capitals,
// so the filter has to settle the choice. Filters are bits and can be joined, as for the price.
TEST(UserZones, AreReadWithTheCharactersOfTheirFilters) {
  const struct {
    std::u16string_view printed;
    std::uint32_t filter;
    std::string read;
  } cases[] = {
      {u"4O75 2O68", digit_filter, "4075 2068"},
      {u"R00M F0R TW0", capital_filter, "ROOM FOR TWO"},
      {u"some more words", small_letter_filter, "some more words"},
      {u"$12.50", digit_filter | punctuation_filter | other_character_filter, "$12.50"},
      {u"Room 47", 0x400, "Room 47"},
  };
  for (const auto& [printed, filter, read] : cases) {
    const std::unique_ptr<CPage> page = page_with_line(printed);
    CZone zone(ZONETYPE::text, page->GetImage(IMAGEINDEX::bilevel)->bounds());
    zone.filter = filter;
    page->InsertUserZone(0, zone);
    ASSERT_EQ(LocateTarvoZones(page.get(), user_zones_only_page.bits(), 0, nullptr, nullptr), RECERR::ok);
    // The letters go into the page's own list, which GetText reads below. The zones must have been
    // located by then.
    ASSERT_EQ(TarvoRecognize(page.get(), nullptr, nullptr, nullptr, &page->GetLetters(), 0), RECERR::ok);
    std::u16string text;
    for (const LETTER& letter : page->GetText()) text += letter.code;
    EXPECT_EQ(to_utf8(text), read + ' ');
  }
}

// Takes a picture through locating, recognition and post-processing. The checks are EXPECT and not
// ASSERT because ASSERT returns without a value, which a function that returns a string does not
// allow.
std::string text_in(const RenderedPage& picture, std::initializer_list<tagRECT> zones, ZONETYPE type = ZONETYPE::text) {
  const std::unique_ptr<CPage> page = make_page(prepare_page(*bilevel_pixels(picture).get_cimage(), {.dpi = 300}));
  for (const tagRECT& zone : zones) page->InsertUserZone(-1, CZone(type, zone));
  EXPECT_EQ(LocateTarvoZones(page.get(), user_zones_only_page.bits(), 0, nullptr, nullptr), RECERR::ok);
  EXPECT_EQ(TarvoRecognize(page.get(), nullptr, nullptr, nullptr, &page->GetLetters(), 0), RECERR::ok);
  EXPECT_EQ(TarvoPostProcess(0, page.get(), false, false, false, 0), RECERR::ok);
  std::u16string text;
  for (const LETTER& letter : page->GetText()) text += letter.code;
  return to_utf8(text);
}

TEST(UserZones, TextUnderTwoOfThemIsReadOnce) {
  const RenderedPage picture = render_page(sample_text, {.width = 1800});
  const tagRECT upper{0, 0, 1800, 800};
  const std::string upper_text = text_in(picture, {upper});
  // The second zone lies wholly inside the first, so it must add nothing.
  EXPECT_EQ(text_in(picture, {upper, {300, 300, 1500, 600}}), upper_text);
  // These zones share the rows from 500 to 800. The text there belongs to the upper zone, so the
  // lower one must give no more than if it began at 795.
  EXPECT_EQ(text_in(picture, {upper, {0, 500, 1800, 1000}}), text_in(picture, {upper, {0, 795, 1800, 1000}}));
}

TEST(UserZones, AFormIsReadAsText) {
  const RenderedPage picture = render_page(sample_text, {.width = 1800});
  const std::initializer_list<tagRECT> area = {{0, 0, 1800, 800}};
  EXPECT_EQ(text_in(picture, area, ZONETYPE::form), text_in(picture, area));
}

TEST(UserZones, AFormPageIsRefusedRatherThanReadAsEmpty) {
  const std::unique_ptr<CPage> page = page_with_line(u"Name and address");
  // The descriptor declares the whole page a form. Unlike a zone of type form, this is turned down
  // while zones are located, so a caller gets an error and not an empty text.
  EXPECT_EQ(LocateTarvoZones(page.get(), PageDescriptor{.form = true}.bits(), 0, nullptr, nullptr),
            RECERR::not_supported);
}

}  // namespace
}  // namespace zelk::test
