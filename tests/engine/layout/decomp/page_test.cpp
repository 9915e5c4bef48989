#include "host/page/page.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <map>
#include <set>

#include "engine/geometry/region/trace_page.h"
#include "engine/layout/decomp/zone_regions.h"
#include "engine/run/global_info.h"
#include "host/services/settings.h"
#include "tests/support/decomposed_page.h"
#include "tests/support/outline_trees.h"
#include "tests/support/outlines.h"
#include "tests/support/rendered_text.h"

namespace zelk::test {
namespace {

I2BOX box_of(const training::Rect& rect) { return {rect.left, rect.top, rect.right, rect.bottom}; }

// Top and bottom are both looked for, so that the dot of "i" counts.
int glyphs_outside_text(const RenderedPage& truth, DecomposedPage& page) {
  int lost = 0;
  for (const auto& glyph : truth.glyphs) {
    const I2BOX box = box_of(glyph.box);
    const auto has_text_in_row = [&](int y) {
      return page.text_at({box.centre_x(), y}) || page.text_at({box.right - 2, y});
    };
    lost += !has_text_in_row(box.top + 1) || !has_text_in_row(box.bottom - 1);
  }
  return lost;
}

PIXELS paragraph() { return bilevel_pixels(render_page(sample_text.substr(0, 300), {.width = 1400, .margin = 150})); }

TEST(Decomposition, KeepsTitleAndColumnsApartAndLosesNoGlyph) {
  struct Case {
    int dpi;
    int columns;
    float skew;
  };
  for (const auto [dpi, columns, skew] : {Case{300, 2, 0}, {200, 3, 0}, {400, 2, 0}, {300, 3, 1}}) {
    SCOPED_TRACE(testing::Message() << dpi << " dpi, " << columns << " columns");
    const RenderedPage truth = render_page(sample_text, {.dpi = dpi,
                                                         .width = 8 * dpi,
                                                         .columns = columns,
                                                         .gutter = dpi / 4,
                                                         .justified = true,
                                                         .title = u"A Title That Spans the Columns of the Page",
                                                         .title_points = 27,
                                                         .skew_degrees = skew});
    DecomposedPage page(bilevel_pixels(truth));
    ASSERT_EQ(page.run(), DecompResult::done);
    EXPECT_EQ(glyphs_outside_text(truth, page), 0);
    EXPECT_TRUE(page.other.empty());

    std::map<POLY_BASE*, std::set<int>> columns_in;
    for (const auto& word : truth.words) {
      const auto& line = truth.lines[word.line];
      columns_in[page.text_at(box_of(truth.glyphs[word.first_glyph].box).centre())].insert(line.is_title ? -1
                                                                                                         : line.column);
    }
    std::vector<int> order;
    for (POLY_BASE& region : page.text) {
      ASSERT_EQ(columns_in[&region].size(), 1u);
      order.push_back(*columns_in[&region].begin());
    }
    EXPECT_TRUE(std::ranges::is_sorted(order));
  }
}

TEST(Decomposition, PicturesAreNotText) {
  for (const Picture picture : {Picture::halftone, Picture::photograph}) {
    const RenderedPage truth = render_page(sample_text, {.width = 2000, .columns = 2, .picture = picture});
    DecomposedPage page(bilevel_pixels(truth));
    page.run();
    const I2BOX core = box_of(truth.picture).grown(-20, -20);
    EXPECT_EQ(glyphs_outside_text(truth, page), 0);
    EXPECT_TRUE(std::ranges::any_of(page.other, [&](const POLY_BASE& region) { return region.box.overlaps(core); }));
    // A lone blot may pass for a character here; blocking weeds those out.
    for (const POLY_REGN& region : only<POLY_REGN>(page.text)) {
      EXPECT_TRUE(!core.overlaps(region.box) || region.clumps.has_one_member());
    }
  }
}

TEST(Decomposition, FindsTextInFramesAndOnBlack) {
  for (const bool inverse : {false, true}) {
    DecomposedPage page(paragraph());
    const tagRECT panel = page.image.get_cimage()->bounds().grown(-80, -80);
    const tagRECT inside = panel.grown(-5, -5);
    page.image.get_cimage()->InvertRect(&panel);
    if (!inverse) page.image.get_cimage()->InvertRect(&inside);
    page.run();
    int clumps = 0;
    for (const POLY_REGN& region : only<POLY_REGN>(page.text)) {
      clumps += region.clumps.size();
      EXPECT_EQ(region.region_flag(REGN_FLAGS::inverse), inverse);
    }
    EXPECT_GT(clumps, 220);
  }
}

TEST(Decomposition, HeavySpeckleIsRefusedAndLightSpeckleMakesNoRegions) {
  DecomposedPage noisy(pixels_from_rows(random_rows(600, 600, 8, 1)));
  noisy.request.test_noise = true;
  EXPECT_EQ(noisy.run(), DecompResult::too_noisy);
  EXPECT_TRUE(noisy.tree.front()->children.empty());

  DecomposedPage page(paragraph());
  for (int i = 0; i < 60; ++i) {
    const int size = 1 + i % 3;
    page.image.fill(tagRECT{0, 0, size, size}.moved(20 + i * 22, 10 + i * 37 % 70), 1);
  }
  page.request.test_noise = true;
  EXPECT_EQ(page.run(), DecompResult::done);
  EXPECT_TRUE(page.other.empty());
  for (const POLY_BASE& region : page.text) EXPECT_GT(region.box.top, 100);
}

TEST(Decomposition, SurvivesPagesWithoutText) {
  for (const int size : {1, 9, 400}) {
    for (const int ink_percent : {0, 20, 50, 80, 100}) {
      for (const ParseFlags flags : {ParseFlags{}, asian_parse}) {
        DecomposedPage page(pixels_from_rows(random_rows(size, size, ink_percent, 7)));
        page.request.parse_flags = flags;
        EXPECT_EQ(page.run(), DecompResult::done);
        EXPECT_TRUE(page.text.empty() || ink_percent != 0);
      }
    }
  }
}

TEST(Decomposition, ReportsClumpsToACallbackInPlaceOfRegions) {
  struct Walk {
    int limit;
    int seen = 0;
  };
  const PIXELS line = bilevel_pixels(render_line(u"some small words", {.font = sans}));
  for (Walk walk : {Walk{100}, Walk{3}}) {
    DecomposedPage page(line);
    page.request.callback = [](tagRECT*, int, int, int, void* context) -> int {
      Walk& walk = *static_cast<Walk*>(context);
      return ++walk.seen < walk.limit;
    };
    page.request.callback_context = &walk;
    page.run();
    EXPECT_EQ(walk.seen, std::min(walk.limit, 14));
    EXPECT_TRUE(page.text.empty());
  }
}

TEST(Decomposition, TheTimeLimitCancelsOnlyItsOwnRun) {
  ASSERT_EQ(set_value("decomp_time_limit", "600000"), SetResult::done);
  DecomposedPage(paragraph()).run();
  EXPECT_FALSE(GlobalInfo::cancel);

  ASSERT_EQ(set_value("decomp_time_limit", "1"), SetResult::done);
  DecomposedPage page(paragraph());
  page.request.callback = [](tagRECT*, int, int, int, void*) {
    while (!GlobalInfo::cancel) {
    }
    return 0;
  };
  EXPECT_EQ(page.run(), DecompResult::done);
  EXPECT_EQ(GlobalInfo::cancelRC, RECERR::time_limit);
  GlobalInfo::cancel = false;
  ASSERT_EQ(set_value("decomp_time_limit", "0"), SetResult::done);
}

TEST(Decomposition, ZonesPrescribeWhatIsFoundInThem) {
  for (const ZONETYPE type : {ZONETYPE::text, ZONETYPE::graphic, ZONETYPE::ignore, ZONETYPE::table}) {
    SCOPED_TRACE(static_cast<int>(type));
    DecomposedPage page(paragraph());
    POLY_REGN& root = *make_master_outline(page.image.x_size(), page.image.y_size(), page.tree);
    const POLY_REGN* zone = insert_region_in_order(std::make_unique<POLY_REGN>(root.box.grown(-50, -50)),
                                                   {.type = type, .user_zone = 0}, page.tree);
    EXPECT_EQ(zone->parent, &root);
    page.run();
    EXPECT_EQ(page.text.size(), type == ZONETYPE::text || type == ZONETYPE::table ? 1 : 0);
    EXPECT_TRUE(page.other.contains(zone) || type != ZONETYPE::graphic);
  }
}

TEST(Decomposition, AZoneNestsBetweenThoseAroundAndInsideIt) {
  POLY_BASE_LIST tree;
  const auto add = [&](int inset) {
    return insert_region_in_order(std::make_unique<POLY_REGN>(I2BOX(0, 0, 100, 100).grown(-inset, -inset)),
                                  {.type = ZONETYPE::automatic}, tree);
  };
  const POLY_REGN* inner = add(30);
  const POLY_REGN* outer = add(0);
  const POLY_REGN* middle = add(10);
  EXPECT_TRUE(tree.has_one_member());
  EXPECT_EQ(inner->parent, middle);
  EXPECT_EQ(middle->parent, outer);
}

TEST(Decomposition, AScribbleOnARuleIsASignatureAndPrintIsNot) {
  const RenderedPage label = render_line(u"Printed just above the line", {.margin = 20});
  CPage host_page;
  PIXELS image(2000, 600, 1);
  image.get_cimage()->SetParentPage(&host_page);
  const int label_top = 398 - static_cast<int>(label.lines[0].origin.y);
  image.paste_in(100, label_top, bilevel_pixels(label));
  for (double t = 0; t < 30; t += 0.002) {
    const int x = static_cast<int>(1200 + 12 * t + 30 * std::cos(t));
    const int y = static_cast<int>(350 + 48 * std::sin(t));
    image.fill({x, y, x + 3, y + 3}, 1);
  }
  for (const int left : {100, 1100}) {
    host_page.InsertLine(
        -1, {.x1 = left, .y1 = 402, .x2 = left + 700, .y2 = 402, .width = 3, .flags = LineFlag::horizontal});
  }

  POLY_BASE_LIST signatures;
  DecomposedPage page(image);
  page.request.find_signatures = true;
  page.request.signature_regions = &signatures;
  page.run();
  ASSERT_EQ(signatures.size(), 1);
  EXPECT_GT(signatures.front()->box.left, 1100);
  EXPECT_FALSE(signatures.front()->children.empty());
  for (const auto& glyph : label.glyphs)
    EXPECT_TRUE(page.text_at(box_of(glyph.box).centre() + I2COORD(100, label_top)));
}

}  // namespace
}  // namespace zelk::test
