/*
 * Takes whole pages, rendered or drawn, through the decomposition and checks which regions come
 * out as text and which as something else. Most tests follow one path: fill the image of a
 * DecomposedPage, set up its request or tree, call run, then look at text, other and tree.
 * Rendered pages bring the true boxes of their glyphs, so a loss can be counted glyph by glyph.
 * Settings and the cancel flag are global, and the test that changes them has to put them back.
 */
#include "host/page/page.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <map>
#include <set>

#include "engine/geometry/region/trace_page.h"
#include "engine/layout/decomp/line_removal_service.h"
#include "engine/layout/decomp/zone_regions.h"
#include "engine/model/clump/clump.h"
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
    // Two points are tried in each row, the centre and one near the right edge. A glyph counts as
    // lost if either of its rows has no text, but only once.
    const auto has_text_in_row = [&](int y) {
      return page.text_at({box.centre_x(), y}) || page.text_at({box.right - 2, y});
    };
    lost += !has_text_in_row(box.top + 1) || !has_text_in_row(box.bottom - 1);
  }
  return lost;
}

// The margin of 150 leaves a free border in which the tests put frames, specks and zones without
// touching the text.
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
      // The title counts as column -1, so that it sorts before column 0. A region that mixes
      // columns gets a set of more than one, and a region without words an empty one; both fail
      // below.
      columns_in[page.text_at(box_of(truth.glyphs[word.first_glyph].box).centre())].insert(line.is_title ? -1
                                                                                                         : line.column);
    }
    std::vector<int> order;
    for (POLY_BASE& region : page.text) {
      ASSERT_EQ(columns_in[&region].size(), 1u);
      order.push_back(*columns_in[&region].begin());
    }
    // The regions are listed in reading order if the title comes first and the columns follow from
    // left to right.
    EXPECT_TRUE(std::ranges::is_sorted(order));
  }
}

TEST(Decomposition, PicturesAreNotText) {
  for (const Picture picture : {Picture::halftone, Picture::photograph}) {
    const RenderedPage truth = render_page(sample_text, {.width = 2000, .columns = 2, .picture = picture});
    DecomposedPage page(bilevel_pixels(truth));
    page.run();
    // Shrinking the picture by 20 pixels a side keeps regions that only brush against its edge out
    // of the check.
    const I2BOX core = box_of(truth.picture).grown(-20, -20);
    EXPECT_EQ(glyphs_outside_text(truth, page), 0);
    EXPECT_TRUE(std::ranges::any_of(page.other, [&](const POLY_BASE& region) { return region.box.overlaps(core); }));
    // A lone blot may pass for a character here; blocking weeds those out.
    for (const POLY_REGN& region : only<POLY_REGN>(page.text)) {
      EXPECT_TRUE(!core.overlaps(region.box) || region.clumps.has_one_member());
    }
  }
}

TEST(Decomposition, ADrawingIsNotTextButItsCaptionIs) {
  const RenderedPage caption = render_line(u"Figure 3. The path of a point on a rolling wheel.", {.margin = 20});
  const I2COORD caption_corner(150, 850);
  DecomposedPage page(PIXELS(1300, 1000, 1));
  page.image.paste_in(caption_corner.x, caption_corner.y, bilevel_pixels(caption));
  // The pen moves at most 324 pixels for each unit of t, or about 0.16 a step, so the dots of 3
  // pixels join into one unbroken line. The curve stays above y = 784, clear of the caption at
  // 850.
  for (double t = 0; t < 32; t += 0.0005) {
    const int x = static_cast<int>(650 + 120 * std::cos(t) + 60 * std::cos(3.4 * t));
    const int y = static_cast<int>(600 + 120 * std::sin(t) - 60 * std::sin(3.4 * t));
    page.image.fill({x, y, x + 3, y + 3}, 1);
  }
  page.run();
  ASSERT_EQ(page.other.size(), 1);
  EXPECT_TRUE(page.other.front()->box.contains(I2BOX(500, 450, 800, 750)));
  EXPECT_EQ(page.text.size(), 1);
  // The glyph boxes are relative to the picture of the caption, so the corner where it was pasted
  // has to be added.
  for (const auto& glyph : caption.glyphs) EXPECT_TRUE(page.text_at(box_of(glyph.box).centre() + caption_corner));
}

TEST(Decomposition, TheClassifierIsSureOfCleanLetters) {
  DecomposedPage page(paragraph());
  page.use_classifier();
  ASSERT_TRUE(page.request.classifier);
  // With a callback the clumps stay in the root region in place of being made into text regions,
  // which is where they are counted below. Returning 0 ends the reports at the first clump.
  page.request.callback = [](tagRECT*, int, int, int, void*) { return 0; };
  page.run();
  int descenders = 0;
  for (const CLUMP& clump : page.tree.front()->as<POLY_REGN>()->clumps) {
    descenders += clump.flag(CLUMP_FLAGS::descender);
  }
  const auto descends = [](char16_t ch) { return std::u16string_view(u"gjpqy").find(ch) != std::u16string_view::npos; };
  // Each of g, j, p, q and y in the text should give one clump marked as descender. A difference
  // of 2 is allowed.
  EXPECT_NEAR(descenders, std::ranges::count_if(sample_text.substr(0, 300), descends), 2);
}

TEST(Decomposition, OnNoisyGroundOnlyWhatStandsInALineIsText) {
  for (const int noise_level : {0, 4}) {
    DecomposedPage page(paragraph());
    page.image.paste_in(600, 10, bilevel_pixels(render_line(u"S", {.margin = 5})));
    // One cell of the noise map stands for 8 by 8 pixels, and the extra one covers what is left
    // over by the division. The request only points at this map, so it must live until run is
    // over.
    PIXELS noise_map(page.image.x_size() / 8 + 1, page.image.y_size() / 8 + 1, 8);
    noise_map.fill({0, 0, noise_map.x_size(), noise_map.y_size()}, noise_level);
    page.image.fill({650, 20, 656, 26}, 1);
    page.request.noise_map = &noise_map;
    page.request.noise_map_scale = 8;
    page.run();
    int clumps = 0;
    for (const POLY_REGN& region : only<POLY_REGN>(page.text)) clumps += region.clumps.size();
    EXPECT_GT(clumps, 220);
    // The lone square passes for text on clean ground and not on noisy ground. The lines of the
    // paragraph must survive both, which the count above makes sure of.
    EXPECT_EQ(page.text_at({653, 23}) != nullptr, noise_level == 0);
  }
}

TEST(Decomposition, SliversGoOnlyAlongTheEdgeOfAColourContainer) {
  DecomposedPage page(PIXELS(600, 600, 1));
  // The root is made before the run so that the container can be hung into the tree in advance.
  POLY_REGN& root = *make_master_outline(600, 600, page.tree);
  root.add_child(std::make_unique<POLY_REGN>(I2BOX(100, 100, 400, 400)))->set_region_flag(REGN_FLAGS::color_container);
  // The slivers at 100 and 400 lie on the left and right edges of the container and go. The one at
  // 250 is inside it and the one at 500 outside, and both stay.
  for (const int x : {100, 250, 400, 500}) page.image.fill({x, 200, x + 1, 220}, 1);
  page.run();
  std::set<int> kept;
  for_each_in_tree(root, [&](const POLY_BASE& node) {
    if (node.is_step()) kept.insert(node.box.left);
  });
  EXPECT_EQ(kept, (std::set{250, 500}));
}

TEST(Decomposition, FindsTextInFramesAndOnBlack) {
  for (const bool inverse : {false, true}) {
    DecomposedPage page(paragraph());
    const tagRECT panel = page.image.get_cimage()->bounds().grown(-80, -80);
    const tagRECT inside = panel.grown(-5, -5);
    page.image.get_cimage()->InvertRect(&panel);
    // The first inversion makes the whole panel white on black. Inverting all but its outer 5
    // pixels once more turns the text back and leaves just a black frame.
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

// As on a playing card.
TEST(Decomposition, AHugeLetterAloneInAFrameIsText) {
  DecomposedPage page(PIXELS(700, 900, 1));
  page.use_classifier();
  const tagRECT frame{100, 100, 600, 800};
  const tagRECT inside = frame.grown(-5, -5);
  // The frame is filled with ink and then emptied inside, in that order, which leaves a border of
  // 5 pixels.
  page.image.fill(frame, 1);
  page.image.fill(inside, 0);
  page.image.paste_in(200, 250, bilevel_pixels(render_line(u"A", {.font = sans_bold, .points = 90, .margin = 5})));
  page.run();
  EXPECT_EQ(page.text.size(), 1);
}

TEST(Decomposition, HeavySpeckleIsRefusedAndLightSpeckleMakesNoRegions) {
  DecomposedPage noisy(pixels_from_rows(random_rows(600, 600, 8, 1)));
  noisy.request.test_noise = true;
  EXPECT_EQ(noisy.run(), DecompResult::too_noisy);
  // A page that is refused must not keep any outlines from the attempt.
  EXPECT_TRUE(noisy.tree.front()->children.empty());

  DecomposedPage page(paragraph());
  for (int i = 0; i < 60; ++i) {
    const int size = 1 + i % 3;
    // The specks are 1 to 3 pixels wide and lie between y = 10 and 82, above the text. A text
    // region that starts above 100 would have taken some of them in.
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
        // Only a blank page is required to have no text. Random ink may be taken for text, as long
        // as the run comes to its end.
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
      // Anything but 0 asks for the next clump. With a limit of 3 the third call returns 0 and no
      // fourth may follow.
      return ++walk.seen < walk.limit;
    };
    page.request.callback_context = &walk;
    page.run();
    // The line has 14 letters, each in one piece, so a limit of 100 is never reached and all 14
    // are reported.
    EXPECT_EQ(walk.seen, std::min(walk.limit, 14));
    EXPECT_TRUE(page.text.empty());
  }
}

TEST(Decomposition, TheTimeLimitCancelsOnlyItsOwnRun) {
  // This limit is far beyond what the run needs, so it must end without leaving the cancel flag
  // set.
  ASSERT_EQ(set_value("decomp_time_limit", "600000"), SetResult::done);
  DecomposedPage(paragraph()).run();
  EXPECT_FALSE(GlobalInfo::cancel);

  ASSERT_EQ(set_value("decomp_time_limit", "1"), SetResult::done);
  DecomposedPage page(paragraph());
  page.request.callback = [](tagRECT*, int, int, int, void*) {
    // Waiting here holds the run up until the time limit raises the flag. If it never did, the
    // test would hang.
    while (!GlobalInfo::cancel) {
    }
    return 0;
  };
  // A run that is cut short still returns done; that it was cancelled, and why, shows only in the
  // global state.
  EXPECT_EQ(page.run(), DecompResult::done);
  EXPECT_EQ(GlobalInfo::cancelRC, RECERR::time_limit);
  // The flag and the setting outlast the page, so both are put back for the tests that follow.
  GlobalInfo::cancel = false;
  ASSERT_EQ(set_value("decomp_time_limit", "0"), SetResult::done);
}

TEST(Decomposition, ZonesPrescribeWhatIsFoundInThem) {
  for (const ZONETYPE type : {ZONETYPE::text, ZONETYPE::graphic, ZONETYPE::ignore, ZONETYPE::table}) {
    SCOPED_TRACE(static_cast<int>(type));
    DecomposedPage page(paragraph());
    POLY_REGN& root = *make_master_outline(page.image.x_size(), page.image.y_size(), page.tree);
    // The zone is 50 pixels in from each edge and so holds the whole paragraph. It has to find its
    // place under the root that is already in the tree.
    const POLY_REGN* zone = insert_region_in_order(std::make_unique<POLY_REGN>(root.box.grown(-50, -50)),
                                                   {.type = type, .user_zone = 0}, page.tree);
    EXPECT_EQ(zone->parent, &root);
    page.run();
    // Text and table zones each give one text region. A graphic zone turns up itself among the
    // others, and an ignored one gives no text.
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
  // The zones come in an awkward order: 30 to 70 first, then 0 to 100 around it, then 10 to 90
  // between the two. Each insertion has to move the zones that it encloses below itself and leave
  // a single one on top.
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
  // This puts the baseline of the label at y = 398, just above the rule at 402.
  const int label_top = 398 - static_cast<int>(label.lines[0].origin.y);
  image.paste_in(100, label_top, bilevel_pixels(label));
  for (double t = 0; t < 30; t += 0.002) {
    const int x = static_cast<int>(1200 + 12 * t + 30 * std::cos(t));
    // The scribble swings between y = 302 and 398, so with its dots of 3 pixels it comes down to
    // the rule without crossing it.
    const int y = static_cast<int>(350 + 48 * std::sin(t));
    image.fill({x, y, x + 3, y + 3}, 1);
  }
  for (const int left : {100, 1100}) {
    // The rules are not drawn in the image. They are known only as lines of the host page, which
    // the image has as its parent.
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
  // Finding the signature must not cost the label on the other rule any of its glyphs.
  for (const auto& glyph : label.glyphs)
    EXPECT_TRUE(page.text_at(box_of(glyph.box).centre() + I2COORD(100, label_top)));
}

TEST(LineRemovalService, TakesOnlyTheLinesThatItsModeAsksFor) {
  using enum LineRemovalFlag;
  struct Case {
    LineRemovalFlags mode;
    int min_length;
    int lines;
  };
  // An empty mode asks for no direction and takes both lines. A least length of 500 leaves out the
  // vertical one, which is 400 long, and keeps the horizontal one of 800. Both are black, so
  // white_only finds nothing.
  for (const auto [mode, min_length, lines] :
       {Case{{}, 0, 2}, {horizontal, 0, 1}, {{horizontal, vertical}, 0, 2}, {{}, 500, 1}, {white_only, 0, 0}}) {
    SCOPED_TRACE(testing::Message() << "mode " << mode.bits() << ", length " << min_length);
    PIXELS image(900, 600, 1);
    image.fill({50, 50, 850, 55}, 1);
    image.fill({400, 150, 405, 550}, 1);
    POLY_BASE_LIST tree;
    const POLY_REGN& area = *make_master_outline(image.x_size(), image.y_size(), tree);
    run_line_removal(image, tree, mode, min_length, nullptr);
    // The lines taken from the image are recorded in the root region, which is the only one in the
    // tree.
    EXPECT_EQ(area.lines.size(), lines);
  }
}

}  // namespace
}  // namespace zelk::test
