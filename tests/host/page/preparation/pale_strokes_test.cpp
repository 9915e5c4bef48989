/*
 * Checks when threshold_for leaves ink_threshold for a lighter value, on grey pages of drawn
 * letters. The pages start as the same banded letters, and filled strokes, scraps or specks are
 * then added, so that an expectation turns on the feature that was added.
 */
#include "host/page/preparation/pale_strokes.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "host/page/preparation/flatten.h"

namespace zelk {
namespace {

// Words of square letters with a band across their middle.
CImage words_with_band(std::uint8_t band_level) {
  constexpr int letter_height = 28;
  CImage page({1000, 800}, {}, 8);
  for (int y = 0; y < page.height(); ++y) std::fill_n(page.row(y), page.width(), 255);
  const auto fill = [&](const tagRECT& box, std::uint8_t level) {
    for (int y = box.top; y < box.bottom; ++y) std::fill_n(page.row(y) + box.left, box.width(), level);
  };
  for (int top = 50; top < 700; top += 50) {
    for (int left = 50; left < 900; left += 24) {
      fill({left, top, left + 18, top + letter_height}, 0);
      fill({left + 4, top + 4, left + 14, top + letter_height - 4}, 255);
      // The band goes on last and runs over the side strokes too, so at level 180 a darker
      // threshold cuts a letter into a top of 10 rows and a foot of 11.
      fill({left, top + 10, left + 18, top + 17}, band_level);
    }
  }
  return page;
}

TEST(PaleStrokes, AreKeptByALighterThreshold) {
  constexpr int text_height = 28;
  EXPECT_GT(threshold_for(words_with_band(180), text_height), 180);
  EXPECT_EQ(threshold_for(words_with_band(0), text_height), ink_threshold);
}

TEST(PaleStrokes, ALighterThresholdFillsNoCounters) {
  constexpr int text_height = 28;
  CImage blurred = words_with_band(180);
  for (int top = 50; top < 700; top += 50) {
    for (int left = 50; left < 900; left += 24) {
      const auto fill = [&](int from, int to, int margin, std::uint8_t level) {
        const tagRECT box{left + margin, top + from, left + 18 - margin, top + to};
        blurred.FillRect(&box, level);
      };
      fill(0, 10, 0, 0);
      fill(17, 28, 0, 0);
      // The counter is 185, just 5 above the band's 180, so a threshold light enough to mend the
      // band comes close to filling it.
      fill(20, 25, 4, 185);
    }
  }
  EXPECT_EQ(threshold_for(blurred, text_height), ink_threshold);
}

// Pieces of a table's rules look like letters, and grain joins the pieces of some.
TEST(PaleStrokes, ScrapsAndGrainAreNoReasonForALighterThreshold) {
  constexpr int text_height = 28;
  CImage scraps = words_with_band(0);
  CImage grain = words_with_band(180);
  for (int top = 50; top < 700; top += 50) {
    for (int x = 930; x < 990; x += 15) {
      const tagRECT scrap{x, top, x + 4, top + text_height};
      scraps.FillRect(&scrap, 170);
    }
    for (int x = 50; x < 900; x += 12) {
      // Specks lie in the white between lines: for top 50 the letters end at 78, the speck takes
      // rows 85 to 88 and the next line starts at 100.
      const tagRECT speck{x, top + 35, x + 4, top + 39};
      grain.FillRect(&speck, 170);
    }
  }
  EXPECT_EQ(threshold_for(scraps, text_height), ink_threshold);
  EXPECT_EQ(threshold_for(grain, text_height), ink_threshold);
}

}  // namespace
}  // namespace zelk
