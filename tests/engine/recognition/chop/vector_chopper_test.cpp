/*
 * Checks where seams are placed on outlines and what remains of the links once they are cut.
 * vchop_clump puts partnered chop points on a clump's outlines, seams_of collects those that start
 * a seam, and TrialCut cuts along a copy of one. Rendered pairs are compared with the true letter
 * boxes, and shapes laid out from boxes pin down particular rules. The last test cuts random ink
 * until no proposal is left and inspects the links after the cuts.
 */
#include <gtest/gtest.h>

#include "engine/model/edit/clump_edit.h"
#include "engine/recognition/chop/vector/seam_cutting.h"
#include "engine/recognition/chop/vector/seam_search.h"
#include "tests/engine/recognition/chop/printed_line.h"
#include "tests/support/outlines.h"

namespace zelk::test {
namespace {

// Goes through the clump's own list of outlines without descending into their trees. The pointers
// lead to the points themselves, so flags set through them reach the clump.
std::vector<CHOP_PT*> seams_of(const CLUMP& clump) {
  std::vector<CHOP_PT*> seams;
  for (POLY_STEP& outline : only<POLY_STEP>(clump.outlines)) {
    for (CHOP_PT& point : outline.chop_pts()) {
      if (starts_seam(point)) seams.push_back(&point);
    }
  }
  return seams;
}

// Cuts along a copy of the seam and keeps the results in its own lists. The pieces point to clumps
// that belong to the trial, so they can be used only while it lives.
struct TrialCut {
  TrialCut(CLUMP& clump, CHOP_PT& lower_end) {
    copy_seam(lower_end, seam);
    pieces = clump.test_chop(seam, clump.evaluate_italic_vect(), clumps, outlines);
  }

  CHOP_PT_LIST seam;
  POLY_BASE_LIST outlines;
  CLUMP_LIST clumps;
  ChopPieces pieces;
};

// In the boxes, the x-line is row 0 and the baseline row 20.
ClumpLine line_of(const std::vector<I2BOX>& boxes) {
  // Moves all rows down by 10, which puts the x-line at row 10 and the baseline at row 30, as the
  // sublines below state. Columns stay as given.
  std::vector<I2BOX> moved;
  for (const I2BOX& box : boxes) moved.push_back(box.moved({0, 10}));
  return ClumpLine::of_boxes(moved, Sublines::from_heights(30, 20, 28, 8));
}

// Gives the columns of the seams that won a tie, in ascending order, so that the expected lists do
// not depend on the order of the outline.
std::vector<int> tie_breaks(const std::vector<I2BOX>& boxes) {
  ClumpLine line = line_of(boxes);
  VECT_CHOP::vchop_clump(line.clump(0));
  std::vector<int> columns;
  for (const CHOP_PT* seam : seams_of(line.clump(0))) {
    if (seam->flag(CHOP_FLAGS::tie_winner)) columns.push_back(seam->pos.x);
  }
  std::ranges::sort(columns);
  return columns;
}

TEST(VectorChopper, TouchingLettersGetASeamAtTheirJunction) {
  for (const char* font : {serif, book_face, sans}) {
    for (const std::u16string_view pair : {u"rn", u"tt", u"oo", u"th", u"ee", u"as", u"ry", u"ho"}) {
      PrintedLine line(touching_pair(pair, font));
      line.find_seams();
      EXPECT_TRUE(std::ranges::any_of(
          seams_of(line.clump(0)),
          [&](CHOP_PT* seam) { return line.are_first_two_letters(TrialCut(line.clump(0), *seam).pieces); }))
          << font << ' ' << std::string(pair.begin(), pair.end());
    }
  }
}

TEST(VectorChopper, ABarBetweenTwoStemsIsCutAccordingToItsHeight) {
  const auto with_bar_at = [](int top) { return tie_breaks({{2, 0, 8, 20}, {8, top, 20, top + 3}, {20, 0, 26, 20}}); };
  // The bar runs from column 8 to 20, so halfway is 14, and the other two cases are cut at its
  // ends.
  EXPECT_EQ(with_bar_at(17), (std::vector{14})) << "two serifs meet halfway";
  EXPECT_EQ(with_bar_at(9), (std::vector{8, 20})) << "a hyphen comes off both";
  EXPECT_EQ(with_bar_at(1), (std::vector{20})) << "an arm stays with the left letter";
}

TEST(VectorChopper, ASlashComesOffTheOneThatItLeansOver) {
  std::vector<I2BOX> boxes{{11, 0, 23, 3}, {15, 0, 19, 20}};
  // The slash is 4 wide and moves one column left every two rows. At row 0 it covers columns 13 to
  // 16, under the arm, and at row 5 columns 10 to 13, clear of the stem that begins at 15.
  for (int y = -9; y < 23; ++y) boxes.emplace_back(2 + (22 - y) / 2, y, 6 + (22 - y) / 2, y + 1);
  ClumpLine line = line_of(boxes);
  VECT_CHOP::vchop_clump(line.clump(0));
  EXPECT_EQ(seams_of(line.clump(0)).size(), 1u);
}

TEST(VectorChopper, DeadPointsThatAreKeptForALookStartNoSeam) {
  const auto chopped = [](bool keep) {
    // The flag holds for this lambda only, so the two lines are chopped under different settings.
    const ScopedValue keep_dead(vchop_keep_dead, keep);
    auto line = std::make_unique<PrintedLine>(touching_pair(u"rn", serif));
    line->find_seams();
    return line;
  };
  const auto points_of = [](PrintedLine& line) {
    return line.clump(0).first_outline()->as<POLY_STEP>()->chop_pts().size();
  };
  const auto usual = chopped(false);
  const auto kept = chopped(true);
  EXPECT_EQ(seams_of(kept->clump(0)).size(), seams_of(usual->clump(0)).size());
  EXPECT_GT(points_of(*kept), points_of(*usual));
}

TEST(VectorChopper, ASeamGoesOnThroughAHole) {
  // The bridges at the top and the bottom close off a hole between the blocks. One cut has to
  // cross both of them, which takes two ends for each and so four points.
  ClumpLine line = line_of({{2, 0, 12, 20}, {12, 2, 14, 4}, {12, 16, 14, 18}, {14, 0, 24, 20}});
  VECT_CHOP::vchop_clump(line.clump(0));
  const std::vector<CHOP_PT*> seams = seams_of(line.clump(0));
  ASSERT_EQ(seams.size(), 1u);
  const TrialCut cut(line.clump(0), *seams[0]);
  EXPECT_EQ(cut.seam.size(), 4);
  ASSERT_TRUE(cut.pieces);
  EXPECT_NEAR(cut.pieces.first->box.right, 13, 1);
  EXPECT_NEAR(cut.pieces.second->box.left, 13, 1);
}

TEST(VectorChopper, PrechoppingCutsAtEveryBestSeamAndNowhereElse) {
  ClumpLine line = line_of({{2, 0, 10, 20}, {10, 9, 12, 11}, {12, 0, 20, 20}, {20, 9, 22, 11}, {22, 0, 30, 20}});
  const auto prechop = [&] {
    CLUMP_IT it = line.clumps().begin();
    vchop_prechop_clump(it, line.clumps(), line.text_line(), nullptr, line.region());
    return it.get();
  };
  VECT_CHOP::vchop_clump(line.clump(0));
  // Without the flag the seams still exist, but prechopping must leave the clump whole.
  for (CHOP_PT* seam : seams_of(line.clump(0))) seam->set_flag(CHOP_FLAGS::best_seam, false);
  prechop();
  ASSERT_EQ(line.ink().size(), 1u);

  for (CHOP_PT* seam : seams_of(line.clump(0))) seam->set_flag(CHOP_FLAGS::best_seam);
  const CLUMP* last = prechop();
  ASSERT_EQ(line.ink().size(), 3u);
  // Prechopping moves the iterator to the last piece, from where a caller can go on along the
  // line.
  EXPECT_EQ(last, &line.clump(2));
  EXPECT_TRUE(assert_integrity(line.clumps().front(), nullptr));
}

// Every link must lead to a point that is still on one of the clump's outlines.
void expect_sound_links(const CLUMP& clump) {
  std::vector<const CHOP_PT*> points;
  for (const POLY_BASE& outline : clump.outlines) {
    for_each_in_tree(outline, [&](const POLY_BASE& node) {
      // Points on nested outlines are collected too, because a seam through a hole has ends there.
      for (const CHOP_PT& point : node.as<POLY_STEP>()->chop_pts()) points.push_back(&point);
    });
  }
  for (const CHOP_PT* point : points) {
    // Looks the pointer up before it is followed, so a partner that is gone fails here and is not
    // read by the next check.
    ASSERT_EQ(std::ranges::count(points, point->partner), 1);
    ASSERT_TRUE(point->is_mutual());
    ASSERT_TRUE(!point->next_chop || std::ranges::count(points, point->next_chop) == 1);
    // Cutting renumbers outline points, so the stored index has to lead to the stored position
    // again.
    ASSERT_EQ(point->outline->points().at(point->index), point->pos);
  }
}

TEST(VectorChopper, SeamsOfRandomInkStaySoundWhileItIsCutToPieces) {
  int cuts = 0;
  for (unsigned seed = 0; seed < 300; ++seed) {
    SCOPED_TRACE(seed);
    // Scales 1 to 3 take turns, and the pattern shrinks to match: 48 by 24 cells at scale 1, 16 by
    // 8 at scale 3, so the ink keeps its overall size.
    const int scale = 1 + seed % 3;
    ClumpLine line(random_rows(48 / scale, 24 / scale, 55 + seed % 25, seed), scale,
                   Sublines::from_heights(22, 16, 22, 6));
    for (CLUMP_IT it = line.clumps().begin(); !it->is_space(); ++it) {
      VECT_CHOP::vchop_clump(*it);
      if (seed % 2 == 0) VECT_CHOP::compress_chops(*it->first_outline()->as<POLY_STEP>());
      ASSERT_NO_FATAL_FAILURE(expect_sound_links(*it));
    }
    // Follows the live list, so pieces that a cut puts behind the current clump get their turn
    // later.
    for (CLUMP* clump = line.clumps().front(); !clump->is_space(); clump = clump->next()) {
      while (std::optional<ChopProposal> proposal = vchop_chop_vec(*clump->single_group())) {
        CLUMP_IT it = line.clumps().at(clump);
        cuts += vchop_chop_clump(*clump, *proposal, it, line.region()) != nullptr;
        // Both sides are checked after a cut, as either could keep a link into the other.
        ASSERT_NO_FATAL_FAILURE(expect_sound_links(*clump));
        ASSERT_NO_FATAL_FAILURE(expect_sound_links(*it));
      }
    }
  }
  // Guards against a test that passes because hardly anything was cut.
  EXPECT_GT(cuts, 300);
}

}  // namespace
}  // namespace zelk::test
