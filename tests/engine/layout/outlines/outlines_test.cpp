/*
 * Checks how traced outlines are measured and sorted into characters, graphics, nil signs and
 * noise. Most tests draw a small bilevel image, trace it into an OutlineTree, run a step that
 * marks or edits that tree, and then read flags, sizes or counts from it; a few work on the pixels
 * directly. Many inputs come in pairs that differ in one number or setting, with the outcome
 * changing between them.
 */
#include <gtest/gtest.h>

#include <algorithm>

#include "engine/layout/outlines/clump_finding.h"
#include "engine/layout/outlines/despeckle.h"
#include "engine/layout/outlines/generated_characters.h"
#include "engine/layout/outlines/graphics_marking.h"
#include "engine/layout/outlines/metrics.h"
#include "engine/layout/outlines/nil_signs.h"
#include "engine/layout/outlines/speckle.h"
#include "host/services/settings.h"
#include "tests/support/outline_trees.h"
#include "tests/support/rendered_text.h"

namespace zelk::test {
namespace {

// Marks graphics first and then gathers clumps in the same tree, so the second step works on what
// the first has flagged.
void find_clumps(OutlineTree& tree, ParseFlags flags = {}) {
  find_graphics_in_outline_tree(tree.page(), 300);
  find_clumps_in_outline_tree(nullptr, tree.list(), tree.pixels(), flags, true);
}

bool is_character(const POLY_BASE* outline) { return outline->flag(POLY_FLAGS::in_clump); }

// Fills the box and blanks its inside, which leaves a ring; anything meant to stand inside has to
// be drawn afterwards or it is wiped.
void draw_frame(PIXELS& image, const tagRECT& box, int thickness) {
  image.fill(box, 1);
  image.fill(box.grown(-thickness, -thickness), 0);
}

// `height` is that of the stroke's top above the baseline.
PIXELS word_with_stroke(std::u16string_view text, int height) {
  const RenderedPage page = render_line(text, {.font = sans});
  const int y = static_cast<int>(page.lines[0].origin.y) - height;
  PIXELS image = bilevel_pixels(page);
  // Three rows high and 3 pixels longer than the text at either end; it joins the letters it
  // touches into one outline.
  image.fill({page.lines[0].box.left - 3, y, page.lines[0].box.right + 3, y + 3}, 1);
  return image;
}

TEST(OutlineMetrics, InkDepthIsHalfTheThickestStroke) {
  OutlineTree tree(pixels_from_boxes(100, 40, {{1, 1, 10, 10}, {20, 1, 40, 2}, {50, 1, 90, 31}}));
  std::vector<std::uint8_t> buffer;
  // Half the shorter side, rounded up: 30 gives 15, 9 gives 5 and 1 gives 1. The largest goes
  // first, so the others get a buffer already used.
  EXPECT_EQ(rasterise_outline_to_buffer(tree.outline(2), buffer), 15);
  EXPECT_EQ(rasterise_outline_to_buffer(tree.outline(0), buffer), 5);
  EXPECT_EQ(rasterise_outline_to_buffer(tree.outline(1), buffer), 1);
}

TEST(OutlineMetrics, CountChangesOfRunsAndTurnsOfTheContour) {
  OutlineTree ring({"###", "#.#", "###"}, 4);
  OutlineTree fork({"#####", "#.###", "#.#.#"}, 4);
  EXPECT_EQ(count_row_run_changes(ring.outline()), 1);
  EXPECT_EQ(count_row_run_changes(fork.outline()), 2);
  EXPECT_DOUBLE_EQ(contour_wiggle_ratio(ring.outline()), 1);
  // At 4 pixels to a mark the fork is 20 by 12, with a perimeter of 64. Its notches, 8 and 4 deep,
  // add two sides each: 16 + 8 = 24. The ring's hole adds nothing.
  EXPECT_DOUBLE_EQ(contour_wiggle_ratio(fork.outline()), (64 + 24) / 64.0);
}

TEST(OutlineMetrics, TellAnUnderlineFromAStrokeThrough) {
  EXPECT_TRUE(outline_profile_test(OutlineTree(word_with_stroke(u"hold the blackboard", 1)).outline()));
  EXPECT_FALSE(outline_profile_test(OutlineTree(word_with_stroke(u"hold the blackboard", 13)).outline()));
}

// The table has the labels "A" and "B" and a column of figures 30 pixels high, whose second row is up to the case.
TEST(NilSigns, AreDashesThatStandAloneInARowAndAColumn) {
  // The open row spans y 110 to 140, so a dash at 123 to 127 is centred on it. The full stops end
  // on its bottom, the underscore starts below it at 142, and the rule at 62 lies right under the
  // first figure, which ends at 60.
  const struct {
    const char* name;
    std::vector<I2BOX> marks;
    int count;
  } cases[] = {
      {"a dash", {{400, 123, 412, 127}}, 1},
      {"a dash with a worn edge", {{400, 123, 423, 125}, {400, 125, 402, 126}}, 1},
      {"two hyphens", {{400, 123, 412, 127}, {416, 123, 428, 127}}, 2},
      {"a minus", {{400, 123, 412, 127}, {418, 110, 436, 140}}, 0},
      {"an underscore", {{400, 142, 415, 145}}, 0},
      {"a rule over a sum", {{400, 62, 430, 65}}, 0},
      {"a full stop", {{400, 134, 407, 140}}, 0},
      {"a full stop of double width", {{400, 134, 412, 140}}, 0},
      {"a leader", {{340, 134, 350, 138}, {360, 134, 370, 138}, {380, 134, 390, 138}, {400, 134, 410, 138}}, 0}};
  for (const auto& [name, marks, count] : cases) {
    std::vector<I2BOX> boxes = marks;
    for (const int top : {30, 110, 190}) boxes.emplace_back(30, top, 50, top + 30);
    for (const int top : {30, 190}) boxes.emplace_back(400, top, 420, top + 30);
    OutlineTree tree(pixels_from_boxes(600, 300, boxes));
    mark_nil_signs(tree.page(), 300);
    const auto marked = std::ranges::count_if(
        tree.outlines(), [](const POLY_BASE* outline) { return outline->custom_flag(POLY_CUSTOM::nil_sign); });
    EXPECT_EQ(marked, count) << name;
  }
}

TEST(ClumpFinding, AFrameIsGraphicsUnlessItsTextOutweighsIt) {
  for (const bool with_text : {true, false}) {
    PIXELS image = bilevel_pixels(render_page(sample_text.substr(0, 200), {.width = 1000}));
    if (!with_text) image.fill(0);
    const tagRECT box = image.get_cimage()->bounds().grown(-10, -10);
    // Inverting the box and then one 3 pixels smaller leaves a ring 3 wide and puts everything
    // inside back as it was.
    for (const tagRECT& area : {box, box.grown(-3, -3)}) image.get_cimage()->InvertRect(&area);
    OutlineTree tree(image);
    find_clumps(tree);
    EXPECT_EQ(tree.outline().flag(POLY_FLAGS::graphics), !with_text);
    EXPECT_FALSE(is_character(&tree.outline()));
    // The letters lie two levels down, within the hole that is the frame's child; without text
    // that list is empty and the check holds trivially.
    EXPECT_TRUE(std::ranges::all_of(tree.outline().children.front()->children.pointers(), is_character));
  }
}

TEST(ClumpFinding, AStruckWordStaysWholeUnlessTheSettingAsksForItsLetters) {
  for (const bool split : {false, true}) {
    const SettingsScope scope{{sts_DecompRecognizeStrikethroughText, split}};
    OutlineTree tree(word_with_stroke(u"blackboards", 13));
    find_clumps(tree);
    EXPECT_TRUE(std::ranges::all_of(tree.outlines(), is_character));
    // The word has 11 letters; 9 outlines are enough, as letters that touch share one.
    EXPECT_EQ(tree.outlines().size() >= 9, split);
    EXPECT_EQ(tree.page().lines.size(), split ? 1 : 0);
  }
}

TEST(ClumpFinding, ABoxInLineWithAsianCharactersIsOneOfThem) {
  const auto is_adopted = [](int neighbours, bool vertical, ParseFlags flags) {
    PIXELS image(800, 800, 1);
    const auto place = [&](int index) {
      const tagRECT box = tagRECT{20, 20, 140, 140}.moved(150 * index, 0);
      return vertical ? box.transposed() : box;
    };
    draw_frame(image, place(1), 8);
    image.fill(place(1).grown(-30, -50), 1);
    // Index 1 is the framed box, so 3 neighbours means crosses at 0, 2 and 3, on both sides of it.
    for (int i = 0; i <= neighbours; ++i) {
      if (i == 1) continue;
      image.fill(place(i).grown(0, -55), 1);
      image.fill(place(i).grown(-55, 0), 1);
    }
    OutlineTree tree(image);
    find_clumps(tree, flags);
    return is_character(&tree.outline(1));
  };
  EXPECT_TRUE(is_adopted(3, false, asian_parse));
  EXPECT_TRUE(is_adopted(3, true, asian_parse));
  EXPECT_FALSE(is_adopted(2, false, asian_parse));
  EXPECT_FALSE(is_adopted(3, false, {}));
}

TEST(ClumpFinding, APerforatedBlackBoxIsEnvelopeNoise) {
  for (const int pitch : {20, 30}) {
    PIXELS image = pixels_from_boxes(300, 200, {{10, 10, 290, 190}});
    for (int y = 14; y < 180; y += pitch) {
      // The holes stay inside the black box: pitch 20 gives 9 rows of 14, or 126, and pitch 30
      // gives 6 rows of 9, or 54.
      for (int x = 14; x < 280; x += pitch) image.fill({x, y, x + 8, y + 8}, 0);
    }
    OutlineTree tree(image);
    find_graphics_in_outline_tree(tree.page(), 100);
    EXPECT_EQ(is_marked_envelope_noise_graphics_outline(tree.outline()), pitch == 20);
  }
}

TEST(Speckle, TheSmallestOutlinesGoUntilFewEnoughAreLeft) {
  PIXELS image(100, 100, 1);
  for (int i = 0; i < 300; ++i) {
    const int size = i < 150 ? 1 : 2;
    // A grid of 20 by 15 at a pitch of 5, so no two specks touch; the first 150 are single pixels,
    // the rest have an area of 4.
    image.fill(tagRECT{0, 0, size, size}.moved(i % 20 * 5, i / 20 * 5), 1);
  }
  OutlineTree tree(image);
  cut_speckles(tree.list(), outline_size_histogram(tree.list(), {100, 100}));
  EXPECT_EQ(tree.outlines().size(), 150u);
  EXPECT_EQ(tree.outline().area, 4);
}

TEST(Speckle, TheFilterCleansOnlyCrowdedSquares) {
  const std::vector<I2BOX> no_specks{{0, 20, 2, 22}, {5, 20, 8, 21}, {12, 20, 13, 21}, {13, 21, 14, 22}};
  for (const int singles : {7, 8}) {
    for (const bool white : {false, true}) {
      std::vector<I2BOX> boxes = no_specks;
      // Two specks of two pixels join the single ones: with 7 singles there are 9 specks and all
      // stay, with 8 there are 10 and they go, while the larger shapes and the diagonal pair
      // remain.
      boxes.insert(boxes.end(), {{7, 10, 9, 11}, {20, 10, 21, 12}});
      for (int i = 0; i < singles; ++i) boxes.emplace_back(3 * i, 0, 3 * i + 1, 1);
      PIXELS image = pixels_from_boxes(32, 32, boxes);
      if (white) image.invert();
      despeckle_filter(image);
      EXPECT_EQ(art_of(image), art_of(pixels_from_boxes(32, 32, singles == 8 ? no_specks : boxes)));
    }
  }
}

TEST(GeneratedCharacters, RepeatPixelForPixel) {
  const PIXELS letter = to_pixels(glyph_ink(render_line(u"a"), 0));
  PIXELS generated(400, 50, 1);
  // These are eight exact copies of one glyph, while the scanned line has the same letter spoilt
  // by the simulated scan.
  for (int i = 0; i < 8; ++i) generated.paste_in(5 + 40 * i, 5, letter);
  PIXELS scanned = bilevel_pixels(render_line(u"aaaaaaaa", {.degradation = ordinary_scan}));
  EXPECT_TRUE(page_has_generated_chars(*generated.get_cimage()));
  EXPECT_FALSE(page_has_generated_chars(*scanned.get_cimage()));
}

}  // namespace
}  // namespace zelk::test
