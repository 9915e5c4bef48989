/*
 * Takes lines of clumps through cutting and joining and checks what is left. The Segmentation
 * tests render text, let read classify the clumps and find their seams, and then have groups split
 * or merged; they judge the outcome by the texts that the alternatives spell, by ink area, boxes
 * and the identity of clumps. They share classifiers that are loaded once for the suite. The later
 * tests lay out plain boxes instead and try the chopper plug-in, the projection modes and the true
 * boxes without that set-up.
 */
#include "engine/recognition/chop/chop_manager.h"

#include <gtest/gtest.h>

#include "engine/geometry/rects/bucket_grids.h"
#include "engine/model/edit/clump_edit.h"
#include "engine/model/io/box_file.h"
#include "engine/recognition/chop/group_joiner.h"
#include "engine/recognition/chop/projection/projection_chopper.h"
#include "engine/recognition/chop/projection/projection_engine.h"
#include "engine/recognition/chop/separation_chopper.h"
#include "engine/recognition/chop/truth/ground_truth.h"
#include "engine/recognition/chop/vector/seam_cutting.h"
#include "engine/recognition/classify/registry.h"
#include "engine/recognition/langpack/language_pack.h"
#include "host/services/files.h"
#include "tests/engine/recognition/chop/printed_line.h"

namespace zelk::test {
namespace {

class Segmentation : public testing::Test {
 protected:
  static void SetUpTestSuite() {
    static constexpr LANGUAGES english[] = {LANGUAGES::english};
    ASSERT_EQ(langpack.init_recognition(nullptr), RECERR::ok);
    ASSERT_TRUE(class_mgr.init(kRecGetDataPathU8().c_str(), 300, english));
  }
  static void TearDownTestSuite() { class_mgr.shutdown(); }

  // Has to run before a test chops or spells, because spells goes by the choices that
  // classification leaves in the groups, and the vector cuts go by the seams.
  static void read(PrintedLine& line) {
    for (CLUMP* clump : line.ink())
      langpack.classify_and_prune(*clump->single_group(), nullptr, 0, class_mgr, line.region());
    line.find_seams();
  }

  // The last clump is the space that closes the line, so the range from front to back covers all
  // the ink.
  static bool chop_for(std::u16string_view text, PrintedLine& line) {
    return CHOP_MGR::chop_for_string(text, line.clumps().front(), line.clumps().back(), 0, line.region());
  }
};

// Searches depth first through the alternatives: a choice that begins the text uses up its length,
// and the search goes on at the clump where its group ends. With "rn", a choice "r" leaves "n" for
// the clump behind it. The text must run out exactly at a space, so left-over ink fails as well as
// left-over text.
bool spells(std::u16string_view text, const CLUMP& from) {
  if (text.empty() || from.is_space()) return text.empty() && from.is_space();
  return std::ranges::any_of(from.groups, [&](const CLUMPGRP& group) {
    return std::ranges::any_of(group.choices, [&](const CLASS_CH& choice) {
      return choice.match_str(text) > 0 && spells(text.substr(choice.length()), *group.end);
    });
  });
}

TEST_F(Segmentation, ChoppingReadsTouchingLettersAndKeepsTheWholeAsACandidate) {
  for (const std::u16string_view pair : {u"oo", u"th", u"as"}) {
    PrintedLine line(touching_pair(pair, serif));
    read(line);
    CLUMPGRP& whole = line.group(0);
    const int area = line.area();
    // A choice of the uncut shape might already spell the pair, so the loop also asks for more
    // than one clump. The assertion inside ends the test when no cut is made, where the loop would
    // otherwise spin forever.
    while (!spells(pair, line.clump(0)) || line.ink().size() == 1) {
      ASSERT_GT(chop_mgr.chop_group(whole, 0, 7, class_mgr, line.region(), 100), 0);
    }
    // The old group now spans all the pieces and remains as an alternative, while group(0) looks
    // up the group of the first piece, which carries the vintage passed to the cut.
    EXPECT_EQ(whole.clump_count, std::ssize(line.ink()));
    EXPECT_EQ(line.group(0).vintage, 7);
    EXPECT_NEAR(line.area(), area, 3);

    // Uses up the remaining cuts, so that the next check sees a group with nothing left to try.
    while (chop_mgr.chop_group(whole, 0, 8, class_mgr, line.region(), 100) > 0) {
    }
    EXPECT_FALSE(CHOP_MGR::chopper_available(whole));
    EXPECT_TRUE(assert_integrity(line.clumps().front(), nullptr));
  }
}

TEST_F(Segmentation, SoundWideLettersSurvivePrechopping) {
  PrintedLine line(render_line(u"mwMW", {.font = serif, .tracking = 0.1f}));
  read(line);
  const std::vector<CLUMP*> letters = line.ink();
  for (CLUMP_IT it = line.clumps().begin(); !it->is_space(); ++it) {
    vchop_prechop_clump(it, line.clumps(), line.text_line(), nullptr, line.region());
  }
  // This compares pointers, so the letters must be the very same clumps in the same order, not
  // just equally many.
  EXPECT_EQ(line.ink(), letters);
}

TEST_F(Segmentation, OverlappingItalicLettersComeApartUncut) {
  PrintedLine line(render_line(u"lf", {.font = serif_italic, .tracking = 0.03f}));
  ASSERT_EQ(line.ink().size(), 2u);
  // The boxes share columns, so no upright cut could part these letters without going through ink.
  ASSERT_GT(line.clump(0).box.h_overlap(line.clump(1).box), 0);
  // The boxes are copied before the join changes the clumps, and the separated pieces must get
  // them back exactly.
  const I2BOX left = line.clump(0).box;
  const I2BOX right = line.clump(1).box;
  CLUMP_IT it = line.clumps().begin();
  CLUMPGRP& both = *make_join_permanent(it->test_join(line.clumps().back()), it);

  EXPECT_TRUE(test_for_sep_chop(both));
  ASSERT_EQ(chop_mgr.chop_group(both, 0, 1, class_mgr, line.region(), 100), 1);
  EXPECT_EQ(line.clump(0).box, left);
  EXPECT_EQ(line.clump(1).box, right);
}

TEST_F(Segmentation, ABrokenLetterIsJoinedOnceButNeverAcrossASpace) {
  // The erased column leaves the m in two pieces, which makes three clumps with the a. The gap is
  // one pixel wide, well below the 8 given to break_words, so the word break falls between the
  // letters.
  PrintedLine line(broken_at(render_line(u"m a", {.font = serif}), 0.67));
  ASSERT_EQ(line.ink().size(), 3u);
  line.break_words(8);
  read(line);

  CLUMPGRP* joined = nullptr;
  EXPECT_EQ(join_with_previous_group(line.group(1), &line.group(0), 0, 1, line.region(), class_mgr, &joined), 1);
  ASSERT_NE(joined, nullptr);
  EXPECT_EQ(joined->first_char(), u'm');
  // The two halves already have a joined group, so asking again from the other side adds nothing.
  EXPECT_EQ(join_with_next_group(line.group(0), &line.group(1), 0, 1, line.region(), class_mgr), 0);
  // A group's end is the clump just behind it, here the space.
  EXPECT_EQ(join_with_next_group(*joined, joined->end->single_group(), 0, 1, line.region(), class_mgr), 0);
  EXPECT_EQ(make_joined_group(*joined, line.group(2), 0, 1, line.region(), class_mgr), nullptr);
}

TEST_F(Segmentation, TwoPointsAreNoBrokenLetter) {
  PrintedLine line(render_line(u"l.:", {.font = "LiberationSans-Regular"}));
  read(line);
  // Makes sure that the first point was read as a stop, since the refusal below is about two
  // points and not about a misread shape.
  ASSERT_EQ(line.group(1).first_char(), u'.');
  EXPECT_EQ(make_joined_group(line.group(1), line.group(2), 0, 1, line.region(), class_mgr), nullptr);
}

TEST_F(Segmentation, AStopIsNoPieceOfAClearLetter) {
  PrintedLine line(render_line(u"g. t.", {.font = "C059-Italic"}));
  read(line);
  ASSERT_EQ(line.ink().size(), 4u);
  // Ink is counted without the space, so the letters are at 0 and 2 and their stops at 1 and 3.
  for (const int letter : {0, 2})
    EXPECT_EQ(make_joined_group(line.group(letter), line.group(letter + 1), 0, 1, line.region(), class_mgr), nullptr);
}

TEST_F(Segmentation, AStopIsNoPieceOfTheBracketBehindIt) {
  PrintedLine line(render_line(u"n.)", {.font = "NimbusRoman-Italic"}));
  read(line);
  ASSERT_EQ(line.ink().size(), 3u);
  EXPECT_EQ(make_joined_group(line.group(1), line.group(2), 0, 1, line.region(), class_mgr), nullptr);
}

TEST_F(Segmentation, AKnownTextGuidesTheCutsAndAWrongOneLeavesNoTrace) {
  PrintedLine line(broken_at(render_line(u"mother", {.font = serif, .tracking = -0.06f}), 0.67));
  read(line);
  const std::vector<CLUMP*> before = line.ink();
  const int area = line.area();
  // Six letters with a broken m would make seven clumps if none touched. Fewer than six means that
  // at least two junctions are closed, so the text needs cuts as well as a join.
  ASSERT_LT(before.size(), 6u);

  // The first four letters fit, so the attempt can get some way before it fails. Afterwards the
  // same clumps must be there, with no group besides their own.
  EXPECT_FALSE(chop_for(u"mothWW", line));
  EXPECT_EQ(line.ink(), before);
  for (const CLUMP* clump : before) EXPECT_TRUE(clump->groups.has_one_member());

  ASSERT_TRUE(chop_for(u"mother", line));
  EXPECT_TRUE(spells(u"mother", line.clump(0)));
  EXPECT_NEAR(line.area(), area, 6);
  EXPECT_TRUE(assert_integrity(line.clumps().front(), nullptr));
  for (CLUMP* clump : line.ink()) {
    EXPECT_EQ(clump->first_outline()->parent, &line.region());
    // The stored count must agree with a walk over the clumps, since cuts inside a group change
    // how many it spans.
    for (const CLUMPGRP& group : clump->groups) EXPECT_EQ(group.clump_count, group.clumps().count());
  }
}

TEST_F(Segmentation, ASpeckThatSpoilsAKnownTextIsSetAside) {
  RenderedPage page = render_line(u"a e", {.font = serif});
  const auto letter = page.glyphs[0].box;
  // Draws a block of 3 by 3 pixels that starts 3 columns to the right of the a. Pixel 5, for
  // example, lands in its last column and middle row.
  for (int pixel = 0; pixel < 9; ++pixel) page.ink.at(letter.right + 3 + pixel % 3, letter.top + 8 + pixel / 3) = 1;
  PrintedLine line(page);
  read(line);
  ASSERT_EQ(line.ink().size(), 3u);

  CLUMP* first = line.clumps().front();
  // A text that fails even without the speck must leave the speck in the line. The right text then
  // moves it to the region's noise clumps.
  EXPECT_EQ(CHOP_MGR::nr_for_string(u"aW", first, line.clumps().back(), 0, line.region()), NoiseMatch::no_match);
  EXPECT_EQ(line.ink().size(), 3u);
  EXPECT_EQ(CHOP_MGR::nr_for_string(u"ae", first, line.clumps().back(), 0, line.region()),
            NoiseMatch::matched_without_noise);
  EXPECT_TRUE(spells(u"ae", *first));
  EXPECT_EQ(line.region().noise_clumps.size(), 1);
}

TEST_F(Segmentation, TrueBoxesCutAndNameTouchingLetters) {
  PrintedLine line(touching_pair(u"rn", serif));
  std::vector<boxstruct> truth;
  for (const training::TrueGlyph& glyph : line.page.glyphs) {
    const auto edge = [](int position) { return static_cast<std::uint16_t>(position); };
    truth.push_back({.left = edge(glyph.box.left),
                     .right = edge(glyph.box.right - 1),
                     .top = edge(glyph.box.top),
                     .bottom = edge(glyph.box.bottom - 1),
                     .code = glyph.text[0]});
  }
  ISLIST<boxstruct> boxes;
  // The list links the elements of the vector in place, so they are added after the vector has
  // stopped growing and can no longer move them.
  for (boxstruct& box : truth) boxes.push_back(&box);
  init_cheat_module(boxes);

  CHOPAPI chopper;
  chopper.setup("pchop", nullptr, {.image_chopper = pchop_chop_group});
  EXPECT_TRUE(chopper.chop_group(line.group(0), line.region()));
  std::u16string named;
  for (CLUMP* piece : line.ink()) {
    CLUMPGRP& group = *piece->single_group();
    PIXELS image = framed_image(group);
    pclass_classify_pixels({.image = image, .group = group}, group.choices);
    named += group.first_char();
  }
  // The module was started on a local list and is ended before that list goes out of scope.
  end_cheat_module();
  EXPECT_EQ(named, u"rn");
}

TEST(ChopPlugin, GivesUpOnAChopperThatRepeatsACutBetweenClumps) {
  ClumpLine line = ClumpLine::of_boxes({{2, 2, 12, 22}, {16, 2, 26, 22}});
  CHOPAPI chopper;
  // Column 14 lies in the gap between the boxes, which end at 12 and begin at 16. The proposal
  // touches no ink and never changes, so chop_group must give up by itself.
  chopper.setup("stubborn", nullptr, {.group_chopper = [](CLUMPGRP&) -> std::optional<ChopProposal> {
                  return ChopProposal{{14, 22}, {0, -20}, upright_slant};
                }});
  EXPECT_FALSE(chopper.chop_group(*line.clump(0).join(line.clumps().back()), line.region()));
}

TEST(ProjectionChopper, EachModeFindsTheThinBridge) {
  // Two blocks bridged at the top and the bottom, and two bridged in the middle.
  const std::vector<I2BOX> ring{{2, 2, 36, 4}, {2, 30, 36, 32}, {2, 2, 12, 32}, {22, 2, 36, 32}};
  const std::vector<I2BOX> blocks{{2, 2, 16, 32}, {16, 16, 22, 18}, {22, 8, 36, 32}};
  using enum CHOPPER_NAME;
  for (const CHOPPER_NAME mode : {min_extent, nearest_slanted, narrowest_gap, min_ink, closed_band}) {
    // The closed band gets the ring, whose bars at top and bottom enclose a hole. The other modes
    // get the single bridge in the middle.
    ClumpLine line = ClumpLine::of_boxes(mode == closed_band ? ring : blocks);
    const auto cut = tarvo_vp_one(prepare_chop_segment(framed_image(line.group(0))), 2, mode);
    ASSERT_TRUE(cut) << static_cast<int>(mode);
    // The image begins at the left edge of the ink, so 2 is added to return to line columns. The
    // accepted range of 16 to 22 lies within the bridge of both shapes.
    EXPECT_NEAR(cut->start.x + 2, 19, 3) << static_cast<int>(mode);
    EXPECT_EQ(cut->vector.x, 0);
  }
  ClumpLine solid = ClumpLine::of_boxes({{2, 2, 40, 30}});
  EXPECT_FALSE(vp_chop_group(solid.group(0), framed_image(solid.group(0)), 0));
}

TEST(GroundTruth, CutsAtTheTrueBoxesAndNamesWhatFillsThem) {
  ClumpLine line = ClumpLine::of_boxes({{2, 2, 16, 32}, {16, 16, 22, 18}, {22, 8, 36, 32}});
  const boxstruct first{.left = 2, .right = 24, .top = 2, .bottom = 31, .code = 'r'};
  const boxstruct second{.left = 15, .right = 35, .top = 8, .bottom = 31, .code = 'n'};
  const boxstruct both{.left = 0, .right = 50, .top = 2, .bottom = 31, .code = 'm'};
  EXPECT_EQ(check_at_box(line.group(0), &first), BoxMatch::none);
  // The wide box takes in the whole group, so there is nothing to cut and perfect_chop gives back
  // null.
  EXPECT_EQ(check_at_box(line.group(0), &both), BoxMatch::within);
  EXPECT_EQ(CHOP_MGR::perfect_chop(line.group(0), &both, nullptr, line.region()), nullptr);

  // The two boxes overlap from column 15 to 24, around the bridge from 16 to 22, and the cut has
  // to fall within 3 of column 19.
  CLUMPGRP* piece = CHOP_MGR::perfect_chop(line.group(0), &first, &second, line.region());
  ASSERT_EQ(piece, &line.group(0));
  EXPECT_NEAR(piece->box.right, 19, 3);
  // Takes its right edge from the piece itself, because the exact column of the cut is left open
  // above.
  const boxstruct exact{
      .left = 2, .right = static_cast<std::uint16_t>(piece->box.right), .top = 1, .bottom = 31, .code = 'r'};
  classify_at_box(*piece, &exact, piece->choices);
  EXPECT_EQ(piece->first_char(), u'r');
}

}  // namespace
}  // namespace zelk::test
