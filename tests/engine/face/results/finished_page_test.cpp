#include <gmock/gmock.h>

#include "engine/face/zelk.h"
#include "tests/support/rendered_text.h"
#include "tests/support/zoned_page.h"

namespace zelk {
namespace {

int count_letters(const CPage& page) {
  return static_cast<int>(std::ranges::count(page.GetText(), false, &LETTER::is_space));
}

TEST(FinishedPage, ABoxedTextGivesOneFrameAndLosesNoLetter) {
  const PIXELS text = test::bilevel_pixels(test::render_page(test::sample_text, {.width = 1800}));
  test::ZonedPage page;
  CImage& image = *page.GetImage(IMAGEINDEX::bilevel);
  const tagRECT box{200, 200, 200 + text.x_size(), 200 + text.y_size()};
  const tagRECT border = box.grown(4, 4);
  image.FillRect(&border, 1);
  image.paste(box.left, box.top, *text.get_cimage(), text.get_cimage()->bounds());

  ASSERT_EQ(LocateTarvoZones(&page, automatic_page.bits(), 0, nullptr, nullptr), RECERR::ok);
  EXPECT_GT(GetLineNumber(&page, 0), 1);
  ASSERT_EQ(TarvoRecognize(&page, nullptr, nullptr, nullptr, &page.GetLetters(), 0), RECERR::ok);
  const int letters_read = count_letters(page);
  ASSERT_GT(letters_read, 500);
  ASSERT_EQ(TarvoPostProcess(0, &page, false, false, false, 0), RECERR::ok);

  EXPECT_EQ(count_letters(page), letters_read);
  ASSERT_EQ(page.FrameCount(), 1);
  EXPECT_TRUE(page.Frame(0).rect.contains(box) && border.contains(page.Frame(0).rect));
  EXPECT_EQ(page.LineCount(), 0);
  for (const LETTER& letter : page.GetText()) {
    ASSERT_TRUE(letter.is_space() || page.OCRZone(letter.zone).intersects(letter.rect()));
  }
}

}  // namespace
}  // namespace zelk
