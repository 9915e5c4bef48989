// Blocking as a whole, off its usual road.

#include <gtest/gtest.h>

#include <algorithm>

#include "engine/face/locate/blocking_driver.h"
#include "engine/face/zelk.h"
#include "engine/layout/records/region_record.h"
#include "engine/model/word/word_debug.h"
#include "tests/support/blocked_page.h"

namespace zelk::test {
namespace {

class Blocking : public testing::Test {
 protected:
  ~Blocking() override {
    blocking = real_blocking;
    debug_hooks = {};
  }

  const RenderedPage paragraph = render_page(sample_text.substr(0, sample_text.find(u'\n')), {.width = 1000});
};

TEST_F(Blocking, EndsCleanlyWhenCancelledAtAnyStage) {
  static int stages_left;
  blocking = [](const BlockingPage& page, BlockingOptions options) {
    debug_hooks.break_point = [](int, const char*, const char*, DLG_TYPE) {
      if (stages_left-- == 0) CancelProcess();
      return 0;
    };
    real_blocking(page, options);
    debug_hooks = {};
    return false;
  };
  for (int stages = 0;; ++stages) {
    stages_left = stages;
    const BlockedPage page(host_page(paragraph));
    if (stages_left >= 0) {
      EXPECT_GT(stages, 10);
      EXPECT_EQ(page.lines().size(), paragraph.lines.size());
      break;
    }
    ASSERT_EQ(page.result, RECERR::cancelled) << "at stage " << stages;
  }
}

TEST_F(Blocking, FindsNoWordsOnABlankPageOrInASpeck) {
  for (const int speck : {0, 2}) {
    RenderedPage blank = paragraph;
    blank.ink = training::Bitmap(600, 600);
    for (int i = 0; i < speck * speck; ++i) blank.ink.at(300 + i % speck, 300 + i / speck) = 1;
    BlockedPage page(host_page(blank));
    ASSERT_EQ(page.result, RECERR::ok);
    EXPECT_TRUE(page.break_into_words().empty());
  }
}

TEST_F(Blocking, MakesLinesOfVerticalTextBesideHorizontalText) {
  static int border;
  border = paragraph.ink.width;
  RenderedPage both = paragraph;
  const training::Bitmap& ink = paragraph.ink;
  both.ink = training::Bitmap(border + ink.height, ink.width);
  for (int y = 0; y < ink.height; ++y) {
    for (int x = 0; x < ink.width; ++x) both.ink.at(x, y) = both.ink.at(both.ink.width - 1 - y, x) = ink.at(x, y);
  }
  blocking = [](const BlockingPage& page, BlockingOptions options) {
    for (POLY_REGN& region : only<POLY_REGN>(page.text_regions)) {
      region.set_region_flag(REGN_FLAGS::vertical_text, region.box.left > border);
    }
    options.parse_flags |= asian_parse;
    return real_blocking(page, options);
  };

  const BlockedPage page(host_page(both), asian_parse);
  ASSERT_EQ(page.result, RECERR::ok);
  int lines[2] = {};
  for (const POLY_REGN& region : only<POLY_REGN>(face_of(*page.page)->regions->text)) {
    const bool vertical = region.region_flag(REGN_FLAGS::vertical_text);
    EXPECT_EQ(vertical, region.box.left > border);
    for (const BK_LINE& line : bk_lines(region.textlines)) {
      ++lines[vertical];
      EXPECT_TRUE(std::ranges::all_of(line.clumps, [&](const CLUMP& clump) { return region.box.contains(clump.box); }));
    }
  }
  EXPECT_EQ(lines[false], std::ssize(paragraph.lines));
  EXPECT_EQ(lines[true], std::ssize(paragraph.lines));
}

}  // namespace
}  // namespace zelk::test
