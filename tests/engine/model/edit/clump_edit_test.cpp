/*
 * Checks the edits that cut, join, copy, move and delete clumps while keeping the candidates
 * across them consistent. The fixture holds two letters that touch, with a stroke on either side
 * and a seam between them. The same cut is then made as a trial in scratch lists, as a committed
 * trial, directly, and on a copy whose result is carried over; the last three must satisfy
 * expect_cut_apart(). Separate tests cover ruling lines and noise, and a random run checks that
 * ink is conserved and candidates stay listed after every edit.
 */
#include "engine/model/edit/clump_edit.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <random>

#include "engine/model/edit/rule_pieces.h"
#include "tests/support/clump_line.h"

namespace zelk::test {
namespace {

using testing::ElementsAre;

int ink_of(const CLUMP_LIST& clumps) {
  int ink = 0;
  for (const CLUMP& clump : clumps) ink += clump.area();
  return ink;
}

Art picture_of(const CLUMPGRP& group) {
  PIXELS image;
  group.render(image);
  return art_of(image);
}

CHOP_PT* add_point(CHOP_PT_LIST& list, POLY_STEP& outline, I2COORD position, int direction) {
  const std::vector<I2COORD> points = outline.points();
  CHOP_PT* point = list.emplace_back();
  point->pos = position;
  // The position has to be one of the outline's points. For any other, the search ends at
  // points.end() and the index is one past the last point.
  point->index = static_cast<int>(std::ranges::find(points, position) - points.begin());
  point->outline = &outline;
  point->dir = static_cast<std::int8_t>(direction);
  point->value = 300;
  return point;
}

// Marks a cut on the clump's outline and returns the copy of it that the cutters take.
CHOP_PT_LIST seam_through(CLUMP& clump, I2COORD upper, I2COORD lower) {
  // Both ends of the seam are looked up on the clump's first outline, so a cut between two
  // outlines cannot be set up here.
  POLY_STEP& outline = *clump.first_outline()->as<POLY_STEP>();
  CHOP_PT* from = add_point(outline.chop_pts(), outline, lower, -1);
  CHOP_PT* to = add_point(outline.chop_pts(), outline, upper, 1);
  from->partner = to;
  to->partner = from;
  CHOP_PT_LIST seam;
  for (CHOP_PT* source : {from, to}) seam.emplace_back(*source);
  // The points are partners, so both copies are made before either is remapped.
  for (CHOP_PT& point : seam) point.remap();
  // Each copy leads back to the point on the outline that it was made from, while the originals
  // lead nowhere.
  seam.front()->copy = from;
  seam.back()->copy = to;
  from->copy = to->copy = nullptr;
  return seam;
}

// The middle clump covers columns 2 to 7. The seam at column 5 runs through the top row that joins
// the letters, leaving two pieces of three columns each.
class TouchingLetters : public testing::Test {
 protected:
  void expect_cut_apart() {
    // The cut moves the last stroke from index 2 to 3, and the pieces are 1 and 2. A failed ASSERT
    // leaves only this helper, and the calling test goes on.
    ASSERT_EQ(line.ink().size(), 4u);
    EXPECT_THAT(picture_of(line.group(1)), ElementsAre("###", "#..", "#.."));
    EXPECT_THAT(picture_of(line.group(2)), ElementsAre("###", "#.#", "#.#"));
    // The points carry a value of 300, but the clump records 255.
    EXPECT_EQ(line.clump(2).cut_value, 255);
    // Each clump's own candidate must end at the next clump, including the one before the cut,
    // which used to end at the whole.
    for (int i = 0; i < 3; ++i) EXPECT_EQ(line.group(i).end, &line.clump(i + 1));
    EXPECT_TRUE(assert_integrity(line.clumps().front(), nullptr));
    EXPECT_EQ(line.region().children.size(), 4);
  }

  ClumpLine line{{"#.######.#", "#.#..#.#.#", "#.#..#.#.#"}};
  // Members are initialised in the order of declaration, so the line has to come before the seam
  // and the iterator that are taken from it. The scratch lists come last and are therefore
  // destroyed before the line.
  CHOP_PT_LIST seam = seam_through(line.clump(1), {5, 0}, {5, 1});
  CLUMP_IT it = line.clumps().at(&line.clump(1));
  CLUMP_LIST scratch_clumps;
  POLY_BASE_LIST scratch_outlines;
};

TEST_F(TouchingLetters, ARejectedTrialChangesNothing) {
  const Art before = picture_of(line.group(1));
  // The following clump has a top choice from CSEL and another reading from PCC. The pieces must
  // see the PCC one through top_seg_ch(), not the U.
  line.group(2).top_choice = line.group(2).choices.emplace_back(u'U', CLASSIFIER_NAME::CSEL, 0);
  line.group(2).choices.emplace_back(u'и', CLASSIFIER_NAME::PCC, 0);
  const ChopPieces pieces = it->test_chop(seam, upright_slant, scratch_clumps, scratch_outlines);
  ASSERT_TRUE(pieces);
  EXPECT_EQ(pieces.first->ending_groups().front(), &line.group(0)) << "the pieces are judged in their context";
  EXPECT_TRUE(pieces.second->groups.front()->end->groups.front()->top_seg_ch()->is(u'и'));
  // Clearing the scratch lists is all it takes to turn a trial down.
  scratch_clumps.clear();
  scratch_outlines.clear();
  EXPECT_EQ(picture_of(line.group(1)), before);
  EXPECT_EQ(line.group(0).end, &line.clump(1));
  EXPECT_EQ(line.group(1).count_chops(), 1);
}

TEST_F(TouchingLetters, ACommittedTrialLeavesOtherCandidatesListed) {
  // This candidate covers the first stroke and the uncut letters and ends at the last stroke.
  // After the commit it must still be listed there, although that clump is now number 3.
  const CLUMPGRP* spanning = line.clump(0).join(&line.clump(2));
  ASSERT_TRUE(it->test_chop(seam, upright_slant, scratch_clumps, scratch_outlines));
  make_chop_permanent(scratch_clumps, scratch_outlines, it, line.region().children, &line.region());
  expect_cut_apart();
  EXPECT_TRUE(scratch_clumps.empty() && scratch_outlines.empty());
  EXPECT_TRUE(line.clump(3).ending_groups().contains(spanning));
}

TEST_F(TouchingLetters, ADirectChopKeepsTheWholeAsACandidate) {
  // The reference is taken before the cut, because afterwards group(1) is the left piece. The
  // candidate itself survives, spans both pieces and renders the same picture.
  const CLUMPGRP& whole = line.group(1);
  const Art before = picture_of(whole);
  ASSERT_NE(it->chop(seam, upright_slant, it, line.region()), nullptr);
  expect_cut_apart();
  EXPECT_EQ(whole.clump_count, 2);
  EXPECT_EQ(picture_of(whole), before);
  EXPECT_TRUE(line.clump(1).chop_flag().has(CLUMP_CHOP::right) && line.clump(2).chop_flag().has(CLUMP_CHOP::left));
  EXPECT_EQ(line.clump(1).test_join(&line.clump(3))->strong_chops, 1);
}

// A rule across the text leaves bars that are part of a letter as well, and cutting frees the outline that was cut.
TEST_F(TouchingLetters, ARulingLineForgetsThePieceThatIsCut) {
  RULE_LINE& rule = *line.region().lines.emplace_back();
  for (const int index : {1, 2}) {
    rule.members.push_back(line.clump(index).first_outline())->set_flag(POLY_FLAGS::rule_piece);
  }
  // This is the outline of the last stroke, which the cut does not touch.
  POLY_BASE* const untouched = rule.members.back();
  ASSERT_NE(it->chop(seam, upright_slant, it, line.region()), nullptr);
  EXPECT_THAT(rule.members.pointers(), ElementsAre(untouched));
}

// A bar can lie inside a letter, which goes when its region is found to be noise.
TEST(RulePieces, ARulingLineForgetsWhatIsDeletedWithARegion) {
  POLY_BASE_LIST tree;
  auto& page = *tree.push_back(std::make_unique<POLY_REGN>(I2BOX(0, 0, 100, 100), REGN_TYPE::TEXT))->as<POLY_REGN>();
  RULE_LINE& rule = *page.lines.emplace_back();
  for (const int top : {10, 60}) {
    POLY_BASE* region = page.add_child(std::make_unique<POLY_REGN>(I2BOX(0, top, 100, top + 30), REGN_TYPE::TEXT));
    POLY_BASE* letter = region->add_child(std::make_unique<POLY_REGN>(I2BOX(5, top, 25, top + 30), REGN_TYPE::TEXT));
    rule.members.push_back(letter->add_child(std::make_unique<POLY_REGN>(I2BOX(10, top, 12, top + 30))));
    rule.members.back()->set_flag(POLY_FLAGS::rule_piece);
  }
  POLY_BASE* const kept = rule.members.back();
  // The region takes its letter and the bar inside it along, two levels further down. The sweep
  // then has to drop that member and keep the one whose region is still in the tree.
  take_from_list(page.children.front());
  forget_lost_rule_pieces(tree);
  EXPECT_THAT(rule.members.pointers(), ElementsAre(kept));
}

TEST_F(TouchingLetters, AChopOfACopyIsCarriedOver) {
  copy_clump_range(&line.clump(1), &line.clump(2), scratch_clumps, scratch_outlines);
  CLUMP_IT scratch_it = scratch_clumps.begin();
  POLY_REGN scratch_region;
  CLUMP& copy = *scratch_it;
  // The fixture's seam lies on the outline in the line, so the copy needs one of its own. The copy
  // has not moved, so the same coordinates serve.
  CHOP_PT_LIST copied_seam = seam_through(copy, {5, 0}, {5, 1});
  ASSERT_NE(copy.chop(copied_seam, upright_slant, scratch_it, scratch_region), nullptr);

  // The transfer relies on these links to match the scratch clumps with the line: the first stands
  // for the uncut clump and the last for the one where the stretch ends.
  copy.real_clump = &line.clump(1);
  scratch_clumps.back()->real_clump = &line.clump(2);
  // The chop was given this iterator, so it is set back to the start of the copied stretch first.
  scratch_it.to_first();
  it->transfer_chop_info(it, scratch_it, scratch_clumps.back(), line.region().children);
  scratch_clumps.clear();
  expect_cut_apart();
  // The left piece begins two candidates, itself and the whole.
  EXPECT_EQ(line.clump(1).groups.size(), 2);
  EXPECT_EQ(it.get(), &line.clump(3));
}

TEST(ClumpEdit, NoiseIsLeftOutOfCopies) {
  ClumpLine line({"##.#.##.##", "##...##.##", "##.#.##.##", "##.#.##.##"});
  line.read_as(u"aibc");
  line.clump(0).join(&line.clump(2))->choices.emplace_back(CLASSIFIER_NAME::CSEL, 0, u'm');
  CLUMP_LIST copies;
  // The i is made of a dot with area 1 and a stem with area 2. A limit of 1 removes only the dot,
  // leaving the box from row 2 to 4.
  nr_clump_range(&line.clump(0), 3, &line.clump(3), 1, nullptr, copies);
  const std::vector<CLUMP*> copy = copies.pointers();
  ASSERT_EQ(copy.size(), 4u);
  EXPECT_EQ(copy[0]->first_char(), u'a');
  // The candidate read as m includes the i that lost its dot, so its reading no longer holds. The
  // untouched a keeps its own.
  EXPECT_TRUE(copy[0]->groups.back()->choices.empty());
  EXPECT_EQ(copy[1]->single_group()->box, I2BOX(3, 2, 4, 4));
  EXPECT_EQ(copy[1]->single_group()->top_choice, nullptr);

  copies.clear();
  // With a limit of 2 the stem goes as well, and nothing is left of the i.
  nr_clump_range(&line.clump(0), 3, &line.clump(3), 2, nullptr, copies);
  EXPECT_EQ(copies.size(), 3) << "an emptied copy is dropped";
  EXPECT_TRUE(assert_integrity(copies.front(), nullptr));
}

TEST(ClumpEdit, SortsClumpsByTheirCentres) {
  ClumpLine line = ClumpLine::of_boxes({{2, 2, 6, 6}, {16, 2, 22, 6}, {30, 2, 34, 6}, {8, 0, 12, 38}});
  CLUMP_LIST inside;
  CLUMP::fast_centrement(POLY_REGN({0, 0, 20, 20}), line.clumps(), inside);
  ASSERT_EQ(inside.size(), 2);
  // This box reaches past the region's edge at 20, to 22, but its centre is at 19, so the whole
  // clump goes in.
  EXPECT_EQ(inside.back()->box.left, 16);
}

// Joins, chops, moves or destroys something, and returns the ink that is meant to be gone.
int edit_at_random(ClumpLine& line, std::mt19937& random) {
  const std::vector<CLUMP*> ink = line.ink();
  // Three ink clumps must remain after the one picked, so that either end below exists. This needs
  // at least four, or the unsigned subtraction leaves no valid range.
  CLUMP* clump = ink[random() % (ink.size() - 3)];
  CLUMP* end = random() % 2 ? clump->next()->next() : clump->next()->next()->next();
  CLUMP_IT it = line.clumps().at(clump);
  // The area is read first, because the clump no longer exists after destroy().
  const int area = clump->area();
  switch (random() % 8) {
    case 0:
      make_join_permanent(clump->test_join(end), it);
      return 0;
    case 1:
      clump->move(line.clumps().front(), line.clumps().back(), end, line.clumps());
      return 0;
    case 2:
      clump->destroy(line.region(), 1);
      return area;
    case 3:
    case 4:
      clump->join(end);
      return 0;
    default:
      // A clump that an earlier join gave several outlines is split between them. One with a
      // single outline is cut from top to bottom at its centre: the line runs from 20 up to -1 and
      // the boxes lie between 2 and 12.
      if (!clump->outlines.has_one_member()) {
        clump->separate(clump->outlines.back(), it);
      } else {
        clump->chop({clump->box.centre_x(), 20}, {0, -21}, upright_slant, it, line.region());
      }
      return 0;
  }
}

TEST(ClumpEdit, RandomEditsKeepCandidatesListedAndLoseNoInk) {
  for (unsigned seed = 0; seed < 30; ++seed) {
    std::vector<I2BOX> boxes;
    for (int i = 0; i < 30; ++i) boxes.emplace_back(2 + 20 * i, 2, 18 + 20 * i, 12);
    ClumpLine line = ClumpLine::of_boxes(boxes);
    // The engine's sequence is fixed by the standard and is used without a distribution, so the
    // seed printed on failure repeats the same edits.
    std::mt19937 random(seed);
    int ink = ink_of(line.clumps());
    for (int step = 0; step < 40; ++step) {
      ink -= edit_at_random(line, random);
      ASSERT_EQ(ink_of(line.clumps()), ink) << seed;
      ASSERT_TRUE(assert_integrity(line.clumps().front(), nullptr)) << seed;
      for (CLUMP* clump : line.ink()) {
        // The counts are refreshed from the clumps that each candidate spans now, before
        // single_group() looks for the one that covers just this clump.
        for (CLUMPGRP& group : clump->groups) group.clump_count = group.clumps().count();
        ASSERT_NE(clump->single_group(), nullptr) << seed << ' ' << step;
      }
    }
  }
}

}  // namespace
}  // namespace zelk::test
