/*
 * Checks what is measured on clumps and on the candidates that span them: areas and stroke widths,
 * gaps, spaces, accents, quotes and the tops of tall strokes. Most inputs are small pictures or
 * lists of boxes that ClumpLine turns into a line, so the expected numbers can be worked out by
 * hand. A picture's second argument enlarges each cell to that many pixels. Boxes exclude their
 * right and bottom edges, and a candidate's end is the clump after its last one.
 */
#include <gmock/gmock.h>

#include "engine/model/clump/clump_pair.h"
#include "engine/model/clump/traced_clump.h"
#include "engine/model/clump/widest_gap.h"
#include "tests/support/clump_line.h"
#include "tests/support/outline_trees.h"
#include "tests/support/rendered_text.h"

namespace zelk::test {
namespace {

using testing::ElementsAre;

TEST(Clump, MeasuresARing) {
  ClumpLine line({"#####", "#...#", "#...#", "#####"}, 4);
  const CLUMP& ring = line.clump(0);
  // The ring is 20 by 16 around a hole of 12 by 8, and the perimeter counts both edges.
  EXPECT_EQ(ring.area(), 20 * 16 - 12 * 8);
  EXPECT_EQ(ring.perimeter(), 72 + 40);
  EXPECT_EQ(ring.holiness_metric(), 1);
  EXPECT_DOUBLE_EQ(ring.evaluate_linewidth_metric(), 4);
  double share = 0;
  EXPECT_DOUBLE_EQ(ring.evaluate_hwidth_metric(&share), 4);
  // The 8 solid rows have one run of 20 each and the 8 rows beside the hole have two runs of 4, so
  // 16 of the 24 runs have the winning width.
  EXPECT_DOUBLE_EQ(share, 16.0 / 24);
  EXPECT_DOUBLE_EQ(ring.evaluate_vwidth_metric(), 4);
  EXPECT_DOUBLE_EQ(ring.evaluate_spot_metric(), 20 / (2.0 * 2));
  EXPECT_FALSE(ring.bullet_shape());

  ClumpLine square = ClumpLine::of_boxes({{2, 2, 12, 12}});
  EXPECT_FLOAT_EQ(square.clump(0).evaluate_perimeter_metric(), 1);
  EXPECT_DOUBLE_EQ(square.clump(0).evaluate_spot_metric(), 1);
  EXPECT_TRUE(square.group(0).bullet_shape());
}

TEST(Clump, IsTracedFromASmallImage) {
  PIXELS pixels = pixels_from_art({".#.", "...", ".##"});
  const TracedClump traced = clump_from_image(pixels, {100, 200});
  // The empty first column is not part of the box: ink begins at column 1, which the origin moves
  // to 101.
  EXPECT_EQ(traced.clump->box, I2BOX(101, 200, 103, 203));
  EXPECT_EQ(traced.clump->outlines.size(), 2);
  EXPECT_EQ(traced.outlines.size(), 2);
}

TEST(Clump, APairGoesWithEitherClump) {
  CLUMP clump;
  auto transposed = std::make_unique<CLUMP>(clump);
  CLUMP2::link(clump, *transposed);
  // Whichever clump of a pair is destroyed has to clear the link in the other, or the survivor
  // would point to a deleted clump.
  transposed.reset();
  EXPECT_EQ(clump.pair, nullptr);
}

TEST(Clump, GapsFollowTheSlantAndTheRows) {
  ClumpLine line({"...##..##", "..##..##.", ".##..##..", "##..##..."}, 3);
  const CLUMP& left = line.clump(0);
  const CLUMP& right = line.clump(1);
  // In any one row the gap is 6 pixels, but the top step on the left ends at 15 and the second
  // step on the right begins at 18. The squared distance below is 3 times 3 for the same corners.
  EXPECT_EQ(left.horz_gap(right), 3) << "at the corners of the stairs";
  EXPECT_EQ(left.min_approach2(right), 9);
  // Measured upright, the left clump reaches 15 and the right one begins at 12.
  EXPECT_EQ(left.italic_gap(right, upright_slant), -2) << "an overlap of 3";
  EXPECT_NEAR(left.italic_gap(right, {1, -1}), 2, 1);
}

TEST(Clump, AGapIsMeasuredAgainWhenTheClumpHasGrown) {
  ClumpLine line({"##..##.....##", "##..##.....##"});
  CLUMP& first = line.clump(0);
  const CLUMP& last = line.clump(2);
  EXPECT_EQ(first.italic_gap(last, upright_slant), 9);
  // The first clump now ends at column 6 instead of 2, so an earlier result of 9 must not be
  // returned again.
  first.add_outlines(line.clump(1).outlines);
  EXPECT_EQ(first.italic_gap(last, upright_slant), 5);
}

TEST(Clump, ASpaceFillsTheGapAndMayBeReadAsNone) {
  ClumpLine line = ClumpLine::of_boxes({{2, 5, 10, 20}, {16, 2, 20, 20}});
  const auto narrow = line.clump(0).space_clump(&line.clump(1), CLUMP_SPACE::possible);
  // The space takes its sides from its neighbours, 10 and 16, and its top from the clump on the
  // left.
  EXPECT_EQ(narrow->box, I2BOX(10, 5, 16, 20));
  EXPECT_EQ(narrow->groups.front()->choices.back()->get_ch(), no_space_char);
  EXPECT_EQ(narrow->groups.front()->end, &line.clump(1));
  // The line ends in a space of its own. With nothing after it, it is 10 wide and has no second
  // reading as no space.
  const CLUMP& last = *line.clumps().back();
  EXPECT_EQ(last.box, I2BOX(20, 2, 30, 20));
  EXPECT_EQ(last.groups.front()->choices.size(), 1);
}

TEST(Clump, SortsArabicShapesAndQuotes) {
  ClumpLine line = ClumpLine::of_boxes({{2, 2, 12, 13},  // a dot
                                        {20, 2, 26, 40},
                                        {20, 44, 26, 50},  // a stroke over a mark
                                        {40, 2, 44, 20},
                                        {40, 20, 90, 25},
                                        {86, 25, 90, 36}});  // a word with a tail
  EXPECT_EQ(line.clump(0).classify_Arabic(), u'.');
  EXPECT_EQ(line.clump(1).classify_Arabic(), u'q');
  // The baseline is the last row of the main stroke, which ends at 40, not of the mark below it.
  // In the word it is the last row of the long bar, and the tail is ignored.
  EXPECT_EQ(line.clump(1).sublines.baseline, 39);
  EXPECT_EQ(line.clump(2).classify_Arabic(), u'q');
  EXPECT_EQ(line.clump(2).sublines.baseline, 24);

  ClumpLine quotes({"###..#...##", "###..#...##", "..#..###.##", "..#..###.##"}, 3);
  // The sign tells where the mark is wider: 1 at the top, -1 at the bottom, 0 for a straight one.
  EXPECT_EQ(quote_wider_part(quotes.clump(0)), 1);
  EXPECT_EQ(quote_wider_part(quotes.clump(1)), -1);
  EXPECT_EQ(quote_wider_part(quotes.clump(2)), 0);

  // PCC tells a straight mark that tapers, unless it is guessing.
  CLUMPGRP& tapered = quotes.group(0);
  CLASS_CH* pcc = tapered.choices.push_back(std::make_unique<CLASS_CH>(CLASSIFIER_NAME::PCC, 60, u'\''));
  EXPECT_EQ(tapered.quote_side(), 1);
  pcc->distance = 8;
  EXPECT_EQ(tapered.quote_side(), 0);
}

TEST(WidestGap, ShrinksAndMovesAsStretchesArrive) {
  WidestGap gap = WidestGap::covering(50, 60);
  // Each row gives a stretch and the gap expected after it. The stretch 20 to 25 splits the gap 10
  // to 50, and the longer part, 25 to 50, is kept. Only one gap is remembered: 60 to 80 does not
  // come back, even when the current one has shrunk to 15.
  const int steps[][4] = {{80, 90, 60, 80}, {0, 10, 10, 50}, {20, 25, 25, 50}, {45, 55, 25, 45}, {20, 30, 30, 45}};
  for (const auto& [low, high, start, end] : steps) {
    biggest_gap(low, high, gap);
    EXPECT_EQ(std::pair(gap.gap_start, gap.gap_end), std::pair(start, end));
  }
}

TEST(Candidate, RendersItsRunWithMargins) {
  ClumpLine line({"##..#.#", "#...#.#", "#..##.#"});
  // The end is exclusive, so this candidate holds clumps 0 and 1 but not 2.
  const CLUMPGRP& joined = *line.clump(0).join(&line.clump(2));
  PIXELS image;
  joined.render(image, {.left = 1, .bottom = 1});
  EXPECT_THAT(art_of(image), ElementsAre(".##..#", ".#...#", ".#..##", "......"));
  joined.render_upside_down(image);
  // The picture is turned by half a turn, not mirrored. This run looks the same either way up, so
  // the lone first clump below is what shows the turn.
  EXPECT_THAT(art_of(image), ElementsAre("##..#", "#...#", "#..##"));
  line.group(0).render_upside_down(image);
  EXPECT_THAT(art_of(image), ElementsAre(".#", ".#", "##"));

  line.group(2).set_image(std::make_unique<PIXELS>(pixels_from_art({"##", ".#"})), {6, 1});
  // The image replaces the outlines for rendering, and the box follows its position and size.
  EXPECT_EQ(line.group(2).box, I2BOX(6, 1, 8, 3));
  line.group(2).render(image);
  EXPECT_THAT(art_of(image), ElementsAre("##", ".#"));
}

TEST(Candidate, FindsAccentsAndOffersSpecks) {
  ClumpLine line = ClumpLine::of_boxes({{4, 2, 7, 5}, {2, 10, 10, 30}}, Sublines::from_heights(30, 20, 28, 8));
  CLUMPGRP& group = line.group(0);
  const LooseAccents accents = group.loose_accents();
  EXPECT_EQ(accents.count, 1);
  EXPECT_EQ(accents.body_top, 10);
  EXPECT_EQ(group.get_outlines().back(), accents.first);

  const int largest =
      group.remove_noise([](CLUMPGRP*& owner, POLY_STEP& speck) { return owner->start->outlines.remove(&speck); });
  EXPECT_EQ(largest, 160);
  EXPECT_EQ(group.loose_accents().count, 0);
}

TEST(Candidate, ACopyHasChoicesOfItsOwn) {
  ClumpLine line = ClumpLine::of_boxes({{2, 2, 8, 12}});
  EXPECT_TRUE(CLUMPGRP(line.group(0)).top_choice->is_reject());
  line.read_as(u"e");
  const CLUMPGRP copy(line.group(0));
  line.group(0).clear_choices();
  EXPECT_EQ(line.group(0).top_nonrej(), nullptr);
  // The top choice must point into the copy's own list, since the original's choices have just
  // been deleted.
  EXPECT_EQ(copy.top_choice, copy.choices.front());
  EXPECT_FALSE(copy.is_ch_present(u'e', CLASSIFIER_NAME::CSEL));
  EXPECT_TRUE(copy.is_ch_present(u'e', CLASSIFIER_NAME::PCC));
}

TEST(Candidate, TellsTallStrokesByTheirTops) {
  ClumpLine line(bilevel_pixels(render_line(u"Ilł", {.font = book_face, .tracking = 0.2f})));
  // All three are read as l, so the differing results can only come from the shapes of their tops.
  line.read_as(u"lll");
  const StrokeReadings left_serif{StrokeReading::one, StrokeReading::small_l};
  EXPECT_EQ(line.group(0).analyse_I_top(upright_slant, true), StrokeReadings(StrokeReading::capital_i));
  EXPECT_EQ(line.group(1).analyse_I_top(upright_slant, true), left_serif);
  EXPECT_EQ(line.group(2).analyse_I_top(upright_slant, true), StrokeReadings(StrokeReading::barred_l));
  const StrokeSteps steps = line.group(1).analyse_I_top(upright_slant);
  // A serif on the left alone fits both 1 and l, which is why that stroke keeps two readings.
  EXPECT_GT(steps.left, 2);
  EXPECT_LE(steps.right, 1);
}

}  // namespace
}  // namespace zelk::test
