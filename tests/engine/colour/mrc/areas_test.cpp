// The colour map and the imagettes, and the names of the debug files.

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "engine/colour/mrc/colour_map.h"
#include "engine/colour/mrc/imagettes.h"
#include "engine/colour/save_names.h"
#include "engine/geometry/region/region.h"

namespace zelk {
namespace {

using testing::ElementsAre;
using testing::Field;

TEST(ColourMap, HoldsTheGraphicsLessTheTextAndShrinksToMarkedCells) {
  POLY_REGN picture({0, 0, 100, 100}, REGN_TYPE::PICT);
  picture.add_child(std::make_unique<POLY_REGN>(I2BOX{10, 10, 30, 20}, REGN_TYPE::CGRR));
  POLY_REGN overlapping({50, 0, 150, 60}, REGN_TYPE::GRPH);
  POLY_REGN noise({0, 120, 50, 150}, REGN_TYPE::NOIS);
  POLY_REGN caption({0, 60, 100, 100}, REGN_TYPE::TEXT);
  POLY_BASE_ILIST text, other;
  text.push_back(&caption);
  for (POLY_REGN* region : {&picture, &overlapping, &noise}) other.push_back(region);

  PIXELS page(160, 160, 1);
  CImage cells;
  std::vector<tagRECT> areas;
  build_mrc_color_map(page, text, other, cells, areas);
  EXPECT_THAT(areas, ElementsAre(tagRECT{0, 0, 100, 60}, tagRECT{100, 0, 150, 60}));

  cells.Create({22, 22}, {}, 8);
  cells.SetPixel(11, 7, 255);  // reaches under the caption
  build_mrc_color_map(page, text, other, cells, areas);
  EXPECT_THAT(areas, ElementsAre(tagRECT{8, 8, 32, 24}));
}

TEST(Imagettes, AreMadeOfNarrowColourBarsAndOfSolidLeftovers) {
  POLY_REGN bar({0, 0, 15, 100}, REGN_TYPE::BOXR);
  POLY_REGN tint({20, 0, 35, 200}, REGN_TYPE::BOXR);
  POLY_BASE_ILIST regions;
  for (POLY_REGN* region : {&bar, &tint}) {
    region->set_region_flag(REGN_FLAGS::color_container);
    regions.push_back(region);
  }
  std::vector<Imagette> imagettes = imagettes_of_regions(regions, {{50, 0, 51, 90}});

  CImage leftover({200, 200}, {}, 1);
  const tagRECT blot{100, 100, 130, 130};
  for (const tagRECT& ink : {blot, tagRECT{0, 0, 15, 100}, tagRECT{60, 0, 70, 90}}) leftover.nsW32_SetRect(&ink);
  add_leftover_imagettes(leftover, imagettes);
  EXPECT_THAT(imagettes, ElementsAre(Field(&Imagette::bounds, to_rect(bar.box)), Field(&Imagette::bounds, blot)));
}

TEST(SaveNames, ExpandTheirFields) {
  const std::pair<const char*, const char*> cases[] = {{"*/*_%00%.*", "scans/doc_03.tif"},
                                                       {"x%/p/5%", "xp8"},
                                                       {"%/p///%", "p5"},
                                                       {"%001%", "004"},
                                                       {"%00000*%", "00doc"},
                                                       {"a%b", "a%b"},
                                                       {"", ""}};
  for (const auto& [pattern, name] : cases) EXPECT_EQ(expand_save_name_template(pattern, "scans/doc.tif", 3), name);
  EXPECT_EQ(expand_save_name_template("a%/p/%%%.*", "doc", 0), "a.");
  const int first = std::stoi(expand_save_name_template("%0++%", "", 7));
  EXPECT_EQ(std::stoi(expand_save_name_template("%0+%", "", 7)), first + 2);
}

}  // namespace
}  // namespace zelk
