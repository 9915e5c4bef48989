/*
 * Checks how text in cells of equal width is found and cut up. Rendered samples or hand-made boxes
 * become regions; dot matrix print is looked for first, then the pitch, and after that the slicers
 * cut or join clumps so that each cell holds one letter. Two further tests cover single lines set
 * in letters of double width, and the splitting of a region by letter size before the pitch is
 * measured, with the merge that undoes it.
 */
#include <gtest/gtest.h>

#include "engine/layout/words/pitch/dot_matrix.h"
#include "engine/layout/words/pitch/double_width.h"
#include "engine/layout/words/pitch/pitch_decision.h"
#include "engine/layout/words/pitch/pitch_groups.h"
#include "engine/layout/words/pitch/pitch_slicer.h"
#include "engine/model/choice/choice.h"
#include "tests/support/blocking_lines.h"
#include "tests/support/lined_block.h"

namespace zelk::test {
namespace {

constexpr int dpi = 300;
constexpr float typewriter_advance = 0.6f;  // In ems.

int clump_count(const POLY_REGN& region) {
  int count = 0;
  for (const BK_LINE& line : bk_lines(region.textlines)) count += line.clumps.size();
  return count;
}

// Compared before and after slicing, this shows that cuts neither lose nor add ink.
int ink_of(const POLY_REGN& region) {
  int area = 0;
  for (const BK_LINE& line : bk_lines(region.textlines)) {
    for (const CLUMP& clump : line.clumps) area += clump.area();
  }
  return area;
}

TEST(FixedPitch, TellsTypewrittenFromProportionalTextOnOnePage) {
  const PageDesign typed_designs[] = {{.font = typewriter, .points = 12, .width = 1900},
                                      {.font = "LiberationMono-Regular", .points = 9, .width = 1500},
                                      {.font = "DejaVuSansMono", .width = 1900, .degradation = ordinary_scan}};
  const char* proportional_fonts[] = {serif, sans, book_face};
  for (int i = 0; const PageDesign& design : typed_designs) {
    SCOPED_TRACE(design.font);
    LinedBlock typed(render_page(sample_text, design));
    LinedBlock printed(render_page(sample_text, {.font = proportional_fonts[i++], .width = 1700}));
    // Both regions go through detection together, so each has to be judged by its own lines and
    // not by its neighbour.
    POLY_BASE_ILIST page = typed.regions;
    page.push_back(&printed.region);
    detect_dot_matrix(page, dpi);
    detect_fixed_pitch(PitchPass::main, page, dpi);

    EXPECT_TRUE(typed.region.region_flag(REGN_FLAGS::fixed_pitch));
    // For example, 12 points at 300 dots per inch are 50 pixels, which makes a pitch of 0.6 x 50 =
    // 30.
    EXPECT_NEAR(typed.region.textlines.back()->pitch, typewriter_advance * design.em_pixels(), 1);
    EXPECT_FALSE(typed.region.region_flag(REGN_FLAGS::fragmented));
    EXPECT_FALSE(printed.region.region_flag({REGN_FLAGS::fixed_pitch, REGN_FLAGS::fragmented}));
  }
}

TEST(FixedPitch, SlicesTouchingLettersIntoTheirCells) {
  LinedBlock block(render_page(sample_text, {.font = typewriter, .points = 12, .width = 1900, .tracking = -0.1f}));
  const auto letters = static_cast<int>(block.truth.glyphs.size());
  const int ink = ink_of(block.region);
  // At least one letter in twenty must have run into another, or there would be nothing to slice.
  ASSERT_LT(clump_count(block.region), letters * 0.95);
  for (const BK_LINE& line : bk_lines(block.region.textlines)) {
    for (const CLUMP& clump : line.clumps) {
      // A cell is 30 pixels wide at this size even before the tighter tracking, so a clump of more
      // than 40 spans more than one.
      if (clump.box.width() > 40 && clump.first_choice()) clump.first_choice()->set_ch(join_char);
    }
  }

  detect_dot_matrix(block.regions, dpi);
  detect_fixed_pitch(PitchPass::main, block.regions, dpi);
  eggslice_fixed_pitch(block.tree.pixels(), nullptr, block.regions);
  EXPECT_NEAR(clump_count(block.region), letters, letters * 0.01);
  EXPECT_EQ(ink_of(block.region), ink);
}

TEST(FixedPitch, JoinsTheDotsOfDotMatrixLetters) {
  constexpr int pitch = 30;
  constexpr int letters = 30;
  std::vector<I2BOX> dots;
  // Of the 30 + 6 = 36 cells each sixth stays blank as a word space, which leaves 30 letters.
  for (int cell = 0; cell < letters + letters / 5; ++cell) {
    if (cell % 6 == 5) continue;
    for (int column = 0; column < 5; ++column) {
      // Odd columns start one row lower. This staggers the dots, so that none touches another, and
      // gives a letter 5 x 3 = 15 separate clumps.
      for (int row = column % 2; row < 6; row += 2) {
        dots.push_back(I2BOX(0, 0, 4, 4).moved({20 + cell * pitch + 5 * column, 20 + 5 * row}));
      }
    }
  }
  OutlineTree tree(pixels_from_boxes(1200, 80, dots));
  POLY_REGN& region = tree.page();
  BK_LINE& line = *bk_line(*region.textlines.push_back(make_text_line(&region)));
  for (POLY_STEP* dot : tree.outlines()) line.add_clump(std::make_unique<CLUMP>(dot));
  BK_REGN& record = ensure_bk_regn(region);
  // The line is put together from bare outlines, so the figures that detection reads from the
  // record are filled in by hand.
  record.non_junk = 1;
  record.typical_height = 24;
  record.line_clump_count = line.clumps.size();
  POLY_BASE_ILIST regions;
  regions.push_back(&region);

  detect_dot_matrix(regions, dpi);
  EXPECT_TRUE(region.region_flags.has_all({REGN_FLAGS::dot_matrix, REGN_FLAGS::fragmented}));
  detect_fixed_pitch(PitchPass::first, regions, dpi);
  EXPECT_NEAR(record.pitch, pitch, 1);

  // The main pass does not run here, so the flag is set by hand before slicing.
  region.set_region_flag(REGN_FLAGS::fixed_pitch);
  eggslice_dot_matrix(tree.pixels(), nullptr, regions);
  // The 450 dots have become one clump for each letter.
  EXPECT_EQ(line.clumps.size(), letters);
}

TEST(FixedPitch, IsFoundForSingleLinesInLettersOfDoubleWidth) {
  // The middles of the letters of "Total 4.80", and how wide they are.
  const auto set = [](POLY_REGN& region, int baseline,
                      std::initializer_list<std::pair<int, int>> letters) -> TEXT_LINE& {
    std::vector<I2BOX> boxes;
    for (const auto& [middle, width] : letters)
      boxes.emplace_back(middle - width / 2, baseline - 20, middle + width / 2, baseline);
    return *add_line(region, boxes).line;
  };
  POLY_REGN region;
  POLY_BASE_ILIST regions;
  regions.push_back(&region);
  // Five ordinary lines set the scale: middles 16 pixels apart and letters up to 14 wide.
  for (const int baseline : {50, 80, 110, 140, 170}) {
    set(region, baseline, {{20, 14}, {36, 14}, {52, 12}, {68, 14}, {84, 4}, {116, 14}, {132, 4}, {148, 14}, {164, 14}});
  }
  // Both the steps, 32, and the widths, up to 28, are twice those of the lines above.
  const TEXT_LINE& total =
      set(region, 200, {{20, 28}, {52, 28}, {84, 24}, {116, 28}, {148, 8}, {212, 28}, {244, 8}, {276, 28}, {308, 28}});
  // The steps are doubled here but not the letters, so this is merely spaced out.
  const TEXT_LINE& spaced = set(region, 250, {{20, 14}, {52, 14}, {84, 12}, {116, 14}, {148, 4}});
  // The letters are wide, but their middles are 32, 28, 24, 20 and 26 apart, which fits no pitch.
  const TEXT_LINE& proportional = set(region, 300, {{20, 28}, {52, 28}, {80, 20}, {104, 26}, {124, 8}, {150, 28}});
  find_letters_of_double_width(regions);

  EXPECT_TRUE(total.flag(TEXTLINE_FLAGS::fixed_pitch));
  EXPECT_EQ(total.pitch, 32);
  EXPECT_FALSE(region.textlines.front()->flag(TEXTLINE_FLAGS::fixed_pitch));
  EXPECT_FALSE(spaced.flag(TEXTLINE_FLAGS::fixed_pitch));
  EXPECT_FALSE(proportional.flag(TEXTLINE_FLAGS::fixed_pitch));
}

TEST(PitchGroups, SplitWhereTheSizeChangesAndMergeBackInOrder) {
  LinedBlock block(render_page(sample_text, {.width = 1700}));
  const std::vector<TEXT_LINE*> lines = block.region.textlines.pointers();
  const int outlines = block.region.children.size();
  // With the capitals equal on all lines, the x-height changed below is the one size made to
  // differ.
  for (TEXT_LINE* line : lines) bk_line(*line)->height_words.front()->capheight = 31;
  bk_line(*lines[2])->height_words.front()->xheight *= 1.5;

  POLY_BASE_ILIST groups;
  split_regions_for_pitch(block.regions, groups);
  // The third line is half as large again and parts the two before it from those after it. The
  // region itself keeps the first two.
  EXPECT_EQ(groups.size(), 3);
  EXPECT_EQ(block.region.textlines.size(), 2);
  remerge_pitch_split_regions(block.regions, groups);
  EXPECT_EQ(block.region.textlines.pointers(), lines);
  EXPECT_EQ(block.region.children.size(), outlines);
}

}  // namespace
}  // namespace zelk::test
