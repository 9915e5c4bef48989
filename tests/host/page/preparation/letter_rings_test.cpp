/*
 * Checks that wipe_rings_round_letters() removes a drawn ring and leaves the text in it untouched.
 * page_with() centres rendered text on a square page, in_ring() adds a circle round the same
 * centre, and the result is compared pixel by pixel with the expected page.
 */
#include "host/page/preparation/letter_rings.h"

#include <gtest/gtest.h>

#include "host/image/components.h"
#include "host/image/image_ops.h"
#include "tests/support/rendered_text.h"

namespace zelk {
namespace {

CImage page_with(std::u16string_view text, float points) {
  CImage page({200, 200}, {}, 1);
  const CImage line =
      *test::bilevel_pixels(test::render_line(text, {.font = test::sans, .points = points})).get_cimage();
  tagRECT ink;
  // The union of the component boxes is the tight box of the ink, so the text is centred by what
  // is visible and not by the margins of the rendered line.
  for (const Component& letter : Components(line)) ink |= letter.box;
  page.paste(100 - ink.width() / 2, 100 - ink.height() / 2, line, ink);
  return page;
}

CImage in_ring(CImage page) {
  constexpr int outer = 45;
  constexpr int inner = 41;
  for (int y = 0; y < page.height(); ++y) {
    for (int x = 0; x < page.width(); ++x) {
      const int distance = (x - 100) * (x - 100) + (y - 100) * (y - 100);
      // Squared distances avoid a root. The ring is 4 pixels thick: 41 pixels right of the centre
      // is in it (1681), 45 is not (2025).
      if (distance >= inner * inner && distance < outer * outer) page.SetPixel(x, y, 1);
    }
  }
  return page;
}

TEST(LetterRings, AreWipedOnlyRoundLetters) {
  const CImage three = page_with(u"3", 11);
  const CImage twelve = page_with(u"12", 11);
  const CImage copyright = page_with(u"©", 30);
  const CImage radio_button = in_ring(page_with(u"•", 22));
  const CImage empty = in_ring(CImage({200, 200}, {}, 1));
  // The last three must stay as they are: a sign whose ring is part of it, a ring round a bullet
  // and a ring round nothing.
  const struct {
    CImage page;
    CImage expected;
  } cases[] = {{in_ring(three), three},
               {in_ring(twelve), twelve},
               {copyright, copyright},
               {radio_button, radio_button},
               {empty, empty}};
  for (const auto& [page, expected] : cases) {
    SCOPED_TRACE(&page - &cases[0].page);
    CImage result = page;
    wipe_rings_round_letters(result, LanguageSet{LANGUAGES::english});
    XorImgs(result, expected);
    EXPECT_EQ(ImageHistogram(result)[1], 0u);
  }
}

}  // namespace
}  // namespace zelk
