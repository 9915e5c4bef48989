/*
 * Checks the record of a text line from the first clump to its finished boxes. Clumps are added to
 * a line, which keeps them in order, tracks its extent and fits a bottom line that may slope. A
 * line can then be split at a step or between two rows, merged again, or turned into profiles of
 * coverage and edges. The last tests make base boxes from clumps and check which upper and lower
 * line of the text each one can vouch for. Tests that need no region use a bare line without an
 * owner.
 */
#include "engine/layout/records/line_record.h"

#include <gmock/gmock.h>

#include <tuple>

#include "tests/support/blocking_lines.h"

namespace zelk::test {
namespace {

using testing::ElementsAre;

std::vector<I2BOX> operator+(std::vector<I2BOX> a, const std::vector<I2BOX>& b) {
  a.insert(a.end(), b.begin(), b.end());
  return a;
}

// Works for clumps and base boxes alike, since both carry a box, and keeps the order of the list.
std::vector<I2BOX> boxes_of(const auto& list) {
  std::vector<I2BOX> boxes;
  for (const auto& member : list) boxes.push_back(member.box);
  return boxes;
}

TEST(LineRecord, ClumpsRunFromLeftToRightWithTheLowerFirst) {
  // Stem and dot share their left edge, so only the rule that the lower one comes first can order
  // them.
  const I2BOX first(0, 10, 8, 30), stem(10, 10, 14, 30), dot(10, 2, 14, 6);
  for (const auto& order : {std::vector{stem, dot, first}, std::vector{first, dot, stem}}) {
    BK_LINE line(nullptr);
    for (const I2BOX& box : order) line.add_clump(box_clump(box));
    EXPECT_THAT(boxes_of(line.clumps), ElementsAre(first, stem, dot));
    line.remove_clump(line.clumps.front());
    EXPECT_EQ(line.left, 10);
    // The width is the sum over the clumps, 4 for the stem and 4 for the dot, although they stand
    // above each other.
    EXPECT_EQ(line.clump_width, 8);
  }
}

TEST(LineRecord, FitIgnoresSpecksAndWeighsWideClumps) {
  POLY_REGN region;
  const std::vector<I2BOX> extras{{100, 60, 103, 63}, {640, 93, 700, 113}};
  const BK_LINE& line = add_line(region, letter_boxes(0, 100, 40, 20, 0.02) + extras);
  EXPECT_NEAR(line.slope, 0.02, 0.001);
  EXPECT_NEAR(line.bottom_offset, 100, 0.3);
  EXPECT_NEAR(line.fitted_height(), 20, 1e-6);
  // The 40 letters count once each, the clump of 60 by 20 counts as 3, and the speck of 3 by 3
  // adds nothing.
  EXPECT_EQ(line.clump_count, 43);
  EXPECT_EQ(line.err_fraction, 0);
}

TEST(LineRecord, TallClumpMisleadsNoGrowingLineButRestartsOneOfDebris) {
  for (const bool letters : {true, false}) {
    BK_LINE line(nullptr);
    for (const I2BOX& box : letter_boxes(0, 100, 4)) line.add_clump_pretend(box_clump(box), letters, 5, 50);
    // This clump is three times as high as the letters and ends 40 below them. A line of letters
    // refuses it and keeps its 4 clumps; a line of debris drops what it had and starts again from
    // this one.
    line.add_clump_pretend(box_clump({70, 80, 80, 140}), true, 5, 50);
    EXPECT_EQ(line.clump_count, letters ? 4 : 1);
    EXPECT_EQ(line.bottom_offset, letters ? 100 : 140);
  }
}

TEST(LineRecord, SplitsAtAStepWithAllItsBelongingsAndMergesBack) {
  POLY_REGN region;
  // A wide gap alone, from 92 to 150, is no reason to split when both halves stand on the same
  // baseline.
  EXPECT_EQ(add_line(region, letter_boxes(0, 100, 6) + letter_boxes(150, 100, 6)).split_at_step(20, 5), nullptr);

  BK_LINE& line = add_line(region, letter_boxes(0, 100, 6) + letter_boxes(150, 112, 6));
  // The line is held level because a free fit through bottoms at 100 and 112 would tilt and hide
  // the step.
  line.slope = 0;
  line.fit_constrained_line(5);
  line.aside_flat.push_back(box_clump({160, 115, 200, 117}));
  // One chop lies within the first half. The other lies in the gap, left of the second half, and
  // must still go with that half.
  for (const int x : {90, 148}) line.fp_chops.emplace_back(x, FPCHOP_BLANK);

  const std::unique_ptr<TEXT_LINE> second = line.split_at_step(20, 5);
  ASSERT_NE(second, nullptr);
  BK_LINE& rest = *bk_line(*second);
  EXPECT_EQ(std::pair(line.right, rest.left), std::pair(92, 150));
  EXPECT_EQ(std::pair(line.bottom_offset, rest.bottom_offset), std::pair(100.0, 112.0));
  EXPECT_EQ(rest.line->region, &region);
  EXPECT_EQ(rest.aside_flat.size(), 1);
  EXPECT_EQ(rest.fp_chops.front()->x, 148);
  EXPECT_EQ(rest.height_words.size(), 1);

  line.constrained_refit(0);
  rest.constrained_refit(0);
  line.merge(rest, 25);
  EXPECT_EQ(line.clumps.size(), 12);
  // Both halves have six letters, so the merged band lies midway: tops 80 and 92 give 86, bottoms
  // 100 and 112 give 106.
  EXPECT_EQ(std::pair(line.band_top, line.band_bottom), std::pair(86.0, 106.0));
}

TEST(LineRecord, SecondRowIsSplitOff) {
  POLY_REGN region;
  BK_LINE& line = add_line(region, letter_boxes(0, 100, 10));
  EXPECT_EQ(line.split_where_doubled(5, 50), nullptr);
  // Three letters 30 pixels lower overlap the row in x, so they can only be a second row.
  for (const I2BOX& box : letter_boxes(20, 130, 3)) line.add_clump(box_clump(box));
  const std::unique_ptr<TEXT_LINE> lower = line.split_where_doubled(5, 50);
  ASSERT_NE(lower, nullptr);
  EXPECT_EQ(boxes_of(bk_line(*lower)->clumps), letter_boxes(20, 130, 3));
  EXPECT_NEAR(line.bottom_at(50), 100, 1e-6);
}

TEST(LineRecord, ProfilesMarkEdgesAndGaps) {
  BK_LINE line(nullptr);
  line.add_clump(box_clump({10, 0, 13, 10}));
  line.add_clump(box_clump({16, 0, 21, 20}, u'm'));
  line.compute_clump_profiles(300);
  // Entry 0 stands for x = 10, and the last entry is the column just past the right end, x = 21.
  EXPECT_THAT(line.coverage_profile, ElementsAre(10, 10, 10, 0, 0, 0, 20, 20, 20, 20, 20, 0));
  // A clump leaves its height at its left edge and just past its right edge. The columns of the
  // gap that hold no edge are negative.
  EXPECT_THAT(line.edge_profile, ElementsAre(10, 0, 0, 10, -15, -15, 20, 60, 0, 0, 60, 20));
}

TEST(Basebox, ClassesFollowTheReadingAndItsConfidence) {
  const struct {
    char16_t character;
    int distance;
    UpperClass upper;
    LowerClass lower;
    // The lower class stays only when the reading is good enough: q at distance 5 still has its
    // descender class but is not sure of it, and at distance 11 no class is left.
    LowerClass sure;
  } cases[] = {
      {u'a', 1, UpperClass::x_line, LowerClass::baseline, LowerClass::baseline},
      {u'q', 5, UpperClass::x_line, LowerClass::descender, LowerClass::none},
      {u'a', 11, UpperClass::none, LowerClass::none, LowerClass::none},
      {u'M', 0, UpperClass::ascender, LowerClass::none, LowerClass::none},
      {u'm', 0, UpperClass::x_line, LowerClass::none, LowerClass::none},
      {u't', 0, UpperClass::between, LowerClass::baseline, LowerClass::baseline},
      {u'o', 0, UpperClass::none, LowerClass::baseline, LowerClass::baseline},
      {u'p', 0, UpperClass::none, LowerClass::none, LowerClass::none},
      {u'.', 0, UpperClass::none, LowerClass::none, LowerClass::none},
  };
  for (const auto& c : cases) {
    const auto clump = box_clump({0, 0, 10, 20}, c.character, c.distance);
    const BASEBOX box(*clump);
    EXPECT_EQ(std::tuple(box.upper_class, box.lower_class, box.lower_class_sure), std::tuple(c.upper, c.lower, c.sure))
        << static_cast<char>(c.character);
  }
}

TEST(Basebox, AnMAsHighAsTheMarkBesideItIsNotTakenForSmall) {
  // With the tops level, the m may just as well be a capital, so its class stays open. When the
  // other letter rises 6 pixels higher, the m is clearly small.
  for (const auto& [top_of_mark, expected] : {std::pair(0, UpperClass::none), {-6, UpperClass::x_line}}) {
    BK_LINE line(nullptr);
    line.add_clump(box_clump({0, 0, 24, 20}, u'm'));
    line.add_clump(box_clump({26, top_of_mark, 38, 20}, u'ä'));
    EXPECT_EQ(BASEBOX(*line.clumps.front()).upper_class, expected) << top_of_mark;
  }
}

TEST(Basebox, FoundByOverlapAndReinsertedInClumpOrder) {
  POLY_REGN region;
  BK_LINE& line = add_line(region, letter_boxes(0, 100, 4));
  for (CLUMP& clump : line.clumps) clump.sublines = Sublines::from_heights(100, 20, 28, 8);
  line.simply_create_baseboxes();
  // The probe overlaps the second letter, 16 to 28, by 2 columns and the third, 32 to 44, by 10,
  // so the third wins.
  BASEBOX* third = line.nearest_box(*box_clump({26, 90, 42, 95}));
  EXPECT_EQ(third->box.left, 32);

  // Puts the box in the wrong place on purpose; reinserting must find its place again from the
  // order of the clumps.
  line.baseboxes.push_front(line.baseboxes.remove(third));
  line.reinsert_basebox(third);
  EXPECT_EQ(boxes_of(line.baseboxes), letter_boxes(0, 100, 4));
}

}  // namespace
}  // namespace zelk::test
