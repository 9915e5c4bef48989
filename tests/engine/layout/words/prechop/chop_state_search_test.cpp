/*
 * Chops rendered lines with the state search and compares the number of pieces with the number of
 * letters, then checks how the chopper statistics count a letter boundary. The helper search finds
 * seams, pre-classifies the first group and then chops, so class_mgr and langpack have to be
 * initialised before it runs. The statistics test needs no classifier: it passes the true letter
 * boxes to the cheat module and measures the same regions before and after seams exist.
 */
#include "engine/layout/words/prechop/chop_state_search.h"

#include <gtest/gtest.h>

#include "engine/geometry/rects/bucket_grids.h"
#include "engine/layout/words/prechop/chopper_statistics.h"
#include "engine/model/edit/clump_edit.h"
#include "engine/model/io/box_file.h"
#include "engine/recognition/classify/registry.h"
#include "engine/recognition/langpack/language_pack.h"
#include "host/services/files.h"
#include "tests/engine/recognition/chop/printed_line.h"

namespace zelk::test {
namespace {

// Answers the number of pieces.
int search(RenderedPage page) {
  PrintedLine line(std::move(page));
  POLY_REGN& region = line.region();
  region.xheight = line.page.lines[0].x_height;
  line.clump(0).line = nullptr;
  line.find_seams();
  class_mgr.pre_classify_group(line.group(0), 0, region);
  langpack.set_preseg_lp(line.group(0), region);
  const int area = line.area();

  CLUMP_IT at = line.clumps().begin();
  const bool chopped = chop_by_state_search(at, region);
  // The return value tells whether a cut was made, so the lone m must give false.
  EXPECT_EQ(chopped, line.ink().size() > 1);
  // The iterator must stand on the line's first clump even after that clump has been split.
  EXPECT_EQ(at.get(), &line.clump(0));
  EXPECT_NEAR(line.area(), area, 6);
  EXPECT_EQ(region.children.size(), std::ssize(line.ink()));
  EXPECT_TRUE(assert_integrity(line.clumps().front(), nullptr));
  return static_cast<int>(line.ink().size());
}

TEST(ChopStateSearch, SplitsTouchingLettersAndLeavesAWideOneWhole) {
  constexpr LANGUAGES english[] = {LANGUAGES::english};
  ASSERT_EQ(langpack.init_recognition(nullptr), RECERR::ok);
  ASSERT_TRUE(class_mgr.init(kRecGetDataPathU8().c_str(), 300, english));
  EXPECT_EQ(search(touching_pair(u"oo", serif)), 2);
  EXPECT_EQ(search(touching_pair(u"oooo", serif)), 4);
  EXPECT_EQ(search(render_line(u"m")), 1);
  class_mgr.shutdown();
}

TEST(ChopperStatistics, CountsABoundaryAsFoundOnlyWhenASeamRunsThere) {
  PrintedLine line(touching_pair(u"oo", serif));
  std::vector<boxstruct> letters;
  for (const training::TrueGlyph& glyph : line.page.glyphs) {
    boxstruct& box = letters.emplace_back();
    box.code = glyph.text[0];
    box.left = glyph.box.left;
    box.top = glyph.box.top;
    // The box edges go in one less than the glyph's: a glyph from 10 to 20 gives a box from 10 to
    // 19.
    box.right = glyph.box.right - 1;
    box.bottom = glyph.box.bottom - 1;
  }
  BOX_ILIST boxes;
  // The list links to elements of the vector, so it is filled after the vector has stopped
  // growing.
  for (boxstruct& box : letters) boxes.push_back(&box);
  init_cheat_module(boxes);
  POLY_BASE_ILIST regions = line.regions();

  measure_choppers(regions);
  // Two letters share one boundary: without seams it counts as lost, and after find_seams the same
  // boundary counts as found.
  EXPECT_EQ(info_vec_good_lost.value(), 1);
  line.find_seams();
  measure_choppers(regions);
  EXPECT_EQ(info_vec_good_ok.value(), 1);
  EXPECT_EQ(info_vec_good_lost.value(), 0);
  end_cheat_module();
}

}  // namespace
}  // namespace zelk::test
