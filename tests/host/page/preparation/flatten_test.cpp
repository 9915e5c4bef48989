#include "host/page/preparation/flatten.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

#include "host/image/components.h"
#include "host/image/image_ops.h"
#include "tests/support/rendered_text.h"

namespace zelk {
namespace {

// Two black bars, joined by a hairline whose ink fell on two rows or columns of pixels.
CImage bars_with_hairline(bool side_by_side) {
  constexpr int paper = 255;
  constexpr int hairline = 160;
  constexpr int its_rim = 200;
  CImage page({60, 60}, {}, 8);
  page.FillRect(nullptr, paper);
  const auto fill = [&](const tagRECT& box, int level) {
    const tagRECT area = side_by_side ? box.transposed() : box;
    page.FillRect(&area, level);
  };
  fill({20, 20, 29, 22}, 0);
  fill({20, 25, 29, 27}, 0);
  fill({24, 22, 25, 25}, hairline);
  fill({25, 22, 26, 25}, its_rim);
  return page;
}

TEST(Flatten, AHairlineInSmallPrintHoldsALetterTogetherButJoinsNoTwo) {
  const auto marks = [](const CImage& grey, int text_height = 9) {
    return Components(ImageCutThreshold(flatten(grey, text_height), ink_threshold)).size();
  };
  EXPECT_EQ(marks(bars_with_hairline(false)), 1);
  EXPECT_GT(marks(bars_with_hairline(true)), 1);
  // A mark much higher than the text is an initial with broken serifs.
  EXPECT_EQ(marks(bars_with_hairline(true), 2), 1);
}

// Pale rules are darker where they cross, and these crosses would be read as "+". Rules near figures last longer than
// others, and their scraps would be read as "1". The grain of a scan darkens a pixel here and there.
TEST(Flatten, APaleGridStaysWholeOrGoesWhole) {
  constexpr int text_height = 24;
  constexpr int letters = 64;
  const struct {
    int crossing;
    int first_letter;  // from the rule on its left
    int grain;
    int marks;
  } cases[] = {
      {160, 30, 190, letters + 1}, {190, 30, 190, letters}, {190, 10, 190, letters}, {190, 30, 165, letters + 1}};
  for (const auto& [crossing, first_letter, grain, marks] : cases) {
    CImage page({800, 600}, {}, 8);
    page.FillRect(nullptr, 255);
    const auto fill = [&](const tagRECT& area, int level) { page.FillRect(&area, level); };
    for (int y = 100; y <= 500; y += 100) fill({100, y, 702, y + 2}, 190);
    for (int x = 100; x <= 700; x += 150) fill({x, 100, x + 2, 502}, 190);
    for (int y = 100; y <= 500; y += 100) {
      for (int x = 100; x <= 700; x += 15) fill({x, y, x + 1, y + 1}, grain);
      for (int x = 100; x <= 700; x += 150) fill({x, y, x + 2, y + 2}, crossing);
    }
    for (int y = 140; y < 500; y += 100) {
      for (int x = 100 + first_letter; x < 700; x += 150) {
        for (int letter = 0; letter < 4; ++letter) fill({x + 25 * letter, y, x + 25 * letter + 15, y + text_height}, 0);
      }
    }
    EXPECT_EQ(Components(ImageCutThreshold(flatten(page, text_height), ink_threshold)).size(), marks);
  }
}

// As with grey dates beside bold names. The text on the back of the sheet is as pale, but a mirror image.
TEST(Flatten, PaleWordsBesideDarkOnesStayButIconsAndShowThroughVanish) {
  constexpr int text_height = 34;
  const CImage line =
      *test::grey_pixels(test::render_line(u"Opening hours: 9.30 to 17.45", {.font = test::sans})).get_cimage();
  for (const bool shows_through : {false, true}) {
    CImage page({line.width(), 2 * line.height() + 100}, {}, 8);
    page.FillRect(nullptr, 255);
    page.paste(0, 0, line, line.bounds());
    const tagRECT pale = line.bounds().moved(0, line.height());
    const tagRECT icon{20, pale.bottom + 30, 60, pale.bottom + 70};
    for (int y = 0; y < line.height(); ++y) {
      for (int x = 0; x < line.width(); ++x) {
        const int ink = 255 - line.row(y)[shows_through ? line.width() - 1 - x : x];
        page.row(pale.top + y)[x] = static_cast<std::uint8_t>(255 - ink / 5);
      }
    }
    page.FillRect(&icon, 204);
    const LanguageSet english{LANGUAGES::english};
    const CImage ink =
        ImageCutThreshold(flatten(page, text_height, Edges::sharp, Print::as_given, &english), ink_threshold);
    const auto expected = shows_through ? 0 : ImageHistogram(ImageCutThreshold(line, ink_threshold))[1];
    EXPECT_NEAR(ImageHistogram(ink, &pale)[1], expected, 0.1 * expected) << shows_through;
    EXPECT_EQ(ImageHistogram(ink, &icon)[1], 0u);
  }
}

// The text of the next sheet, seen through thin paper.
TEST(Flatten, PaleTextThatRunsUnderDarkTextVanishes) {
  constexpr int text_height = 34;
  constexpr int highest_ink = 108;
  constexpr int pale_pitch = 55;
  constexpr int dark_pitch = 66;
  const CImage line =
      *test::grey_pixels(test::render_line(u"Opening hours: 9.30 to 17.45", {.font = test::sans})).get_cimage();
  const tagRECT dark_text{200, 0, 200 + line.width(), 6 * dark_pitch};
  const tagRECT below{0, dark_text.bottom + text_height, 2 * line.width(), 600};
  CImage page({below.right, below.bottom}, {}, 8);
  for (int y = 0; y < page.height(); ++y) {
    for (int x = 0; x < page.width(); ++x) {
      const int pale = 255 - (255 - line.row(highest_ink + y % pale_pitch)[x % line.width()]) / 5;
      const int dark =
          dark_text.contains_pixel(x, y) ? line.row(highest_ink + y % dark_pitch)[x - dark_text.left] : 255;
      page.row(y)[x] = static_cast<std::uint8_t>(std::min(pale, dark));
    }
  }
  const LanguageSet english{LANGUAGES::english};
  const CImage ink =
      ImageCutThreshold(flatten(page, text_height, Edges::sharp, Print::as_given, &english), ink_threshold);
  EXPECT_EQ(ImageHistogram(ink, &below)[1], 0u);
}

// A large "DRAFT" across the page runs under dark words as well, and the pale ones beside them must not go with it.
TEST(Flatten, PaleWordsOutlastAWatermarkUnderDarkOnes) {
  constexpr int text_height = 34;
  constexpr int lines = 12;
  const CImage line =
      *test::grey_pixels(test::render_line(u"Opening hours: 9.30 to 17.45", {.font = test::sans})).get_cimage();
  tagRECT text;
  for (const Component& letter : Components(ImageCutThreshold(line, ink_threshold))) text |= letter.box.grown(10, 10);
  const tagRECT pale{text.width(), 0, 2 * text.width(), lines * text.height()};
  CImage page({pale.right, pale.bottom}, {}, 8);
  for (int y = 0; y < page.height(); ++y) {
    for (int x = 0; x < page.width(); ++x) {
      const int ink = 255 - line.row(text.top + y % text.height())[text.left + x % text.width()];
      const bool in_watermark = x >= pale.left - 38 && x < pale.left - 8;
      const int level = 255 - (x < pale.left ? ink : ink / 5);
      page.row(y)[x] = static_cast<std::uint8_t>(std::min(level, in_watermark ? 215 : 255));
    }
  }
  const LanguageSet english{LANGUAGES::english};
  const CImage ink =
      ImageCutThreshold(flatten(page, text_height, Edges::sharp, Print::as_given, &english), ink_threshold);
  const double expected = lines * ImageHistogram(ImageCutThreshold(line, ink_threshold))[1];
  EXPECT_NEAR(ImageHistogram(ink, &pale)[1], expected, 0.1 * expected);
}

TEST(Flatten, ThePaleLinesOfAWritingPadVanishBesideItsLettersToo) {
  constexpr int text_height = 10;
  CImage page({800, 600}, {}, 8);
  page.FillRect(nullptr, 255);
  const auto fill = [&](const tagRECT& area, int level) { page.FillRect(&area, level); };
  int letters = 0;
  for (int y = 40; y < 600; y += 40) fill({0, y, 800, y + 1}, 205);
  fill({60, 0, 61, 600}, 160);
  for (int y = 28; y < 600; y += 40) {
    for (int x = 100; x < 700; x += 10, ++letters) fill({x, y, x + 6, y + text_height}, 0);
  }
  // A letter that stands on the lines, with a soft edge.
  fill({720, 72, 722, 88}, 0);
  fill({722, 72, 723, 88}, 160);
  fill({722, 80, 723, 81}, 129);
  ++letters;
  constexpr int margin_line = 1;
  EXPECT_EQ(Components(ImageCutThreshold(flatten(page, text_height), ink_threshold)).size(), letters + margin_line);
  const CImage plain = flatten(page, text_height, Edges::plain);
  EXPECT_NEAR(plain.row(80)[722], plain.row(76)[722], 8);
}

// On receipts scanned at 600 dpi the middle of a bold stroke is a mere grey, and grainy.
TEST(Flatten, BoldStrokesOfLargeTextStaySolid) {
  constexpr int text_height = 50;
  CImage page({400, 200}, {}, 8);
  page.FillRect(nullptr, 255);
  for (int left = 40; left < 340; left += 50) {
    const tagRECT rim{left, 70, left + 20, 70 + text_height};
    page.FillRect(&rim, 20);
    for (int y = rim.top + 4; y < rim.bottom - 4; ++y) {
      for (int x = rim.left + 4; x < rim.right - 4; ++x) page.row(y)[x] = (x + y) % 3 ? 90 : 140;
    }
  }
  EXPECT_EQ(Components(ImageCutThreshold(flatten(page, text_height), ink_threshold), /*value=*/false).size(), 1);
}

void add_grain(CImage& page, int levels) {
  std::mt19937 random(1);
  const auto noise = [&] {
    int sum = 0;
    for (int i = 0; i < 12; ++i) sum += static_cast<int>(random() % levels);
    return sum - 6 * (levels - 1);
  };
  for (int y = 0; y < page.height(); ++y) {
    for (int x = 0; x < page.width(); ++x) page.row(y)[x] = std::clamp(page.row(y)[x] + noise(), 0, 255);
  }
}

// Such a poster has far more grain than ink.
TEST(Flatten, TheGrainOfAPosterIsNoInk) {
  constexpr int text_height = 31;
  CImage page({1200, 1200}, {}, 8);
  page.FillRect(nullptr, 241);
  for (int letter = 0; letter < 4; ++letter) {
    const tagRECT stem{300 + 150 * letter, 300, 350 + 150 * letter, 500};
    page.FillRect(&stem, 20);
  }
  add_grain(page, 8);
  EXPECT_EQ(Components(ImageCutThreshold(flatten(page, text_height), ink_threshold)).size(), 4);
}

// As on receipts in violet ink on pink paper.
TEST(Flatten, FaintInkBringsNoSpecksOfThePaperWithIt) {
  constexpr int text_height = 20;
  constexpr int letters = 200;
  CImage page({600, 800}, {}, 8);
  page.FillRect(nullptr, 220);
  for (int letter = 0; letter < letters; ++letter) {
    const int left = 100 + 20 * (letter % 20);
    const int top = 100 + 60 * (letter / 20);
    const tagRECT stem{left, top, left + 4, top + text_height};
    page.FillRect(&stem, 140);
  }
  add_grain(page, 7);
  EXPECT_EQ(Components(ImageCutThreshold(flatten(page, text_height), ink_threshold)).size(), letters);
}

TEST(Flatten, TheSpecksThatJpegStrewsRoundSmallPrintAreNoInk) {
  constexpr int text_height = 9;
  constexpr int palest = 255;
  constexpr int darkest_speck = 190;
  CImage page({400, 200}, {}, 8);
  page.FillRect(nullptr, palest);
  std::mt19937 random(1);
  int letters = 0;
  for (int y = 20; y < 180; y += 20) {
    for (int row = y - 4; row < y + text_height + 4; ++row) {
      for (int x = 20; x < 380; ++x)
        page.row(row)[x] = static_cast<std::uint8_t>(random() % 4 ? palest : darkest_speck + random() % 40);
    }
    for (int x = 24; x < 370; x += 10, ++letters) {
      const tagRECT letter{x, y, x + 5, y + text_height};
      page.FillRect(&letter, 0);
    }
  }
  EXPECT_EQ(Components(ImageCutThreshold(flatten(page, text_height), ink_threshold)).size(), letters);
}

// As with a name in white and the grey line below it, on a dark menu.
TEST(Flatten, ADarkLineTakesNoTopsOffThePaleOneBelow) {
  constexpr int text_height = 24;
  constexpr int top_of_pale_line = 136;
  CImage page({800, 300}, {}, 8);
  page.FillRect(nullptr, 255);
  for (int x = 40; x < 760; x += 30) {
    const tagRECT dark{x, 100, x + 12, 100 + text_height + 6};
    const tagRECT pale{x, top_of_pale_line, x + 12, top_of_pale_line + text_height};
    page.FillRect(&dark, 0);
    page.FillRect(&pale, 165);
  }
  const Components marks(ImageCutThreshold(flatten(page, text_height, Edges::sharp, Print::enlarged), ink_threshold));
  EXPECT_EQ(marks.size(), 48);
  EXPECT_EQ(std::ranges::count(marks, top_of_pale_line, [](const Component& mark) { return mark.box.top; }), 24);
}

TEST(Flatten, GrainShowsThoughHalfOfThePaperIsPureWhite) {
  constexpr int text_height = 12;
  CImage page({400, 400}, {}, 8);
  page.FillRect(nullptr, 255);
  for (int x = 20; x < 380; x += 12) {
    const tagRECT letter{x, 100, x + 8, 100 + text_height};
    page.FillRect(&letter, 0);
  }
  EXPECT_FALSE(has_grain(page, text_height));
  std::mt19937 random(1);
  std::normal_distribution<double> noise(0, 10);
  for (int y = 0; y < page.height(); ++y) {
    for (int x = 0; x < page.width(); ++x)
      page.row(y)[x] = static_cast<std::uint8_t>(std::clamp(page.row(y)[x] + static_cast<int>(noise(random)), 0, 255));
  }
  EXPECT_TRUE(has_grain(page, text_height));
}

}  // namespace
}  // namespace zelk
