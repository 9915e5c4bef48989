// The colour parse: from a picture to boxes and a map of colour edges.
#include <gmock/gmock.h>

#include <vector>

#include "engine/colour/colour_distance.h"
#include "engine/colour/parse/colour_decomposition.h"
#include "engine/colour/parse/colour_tree.h"
#include "engine/colour/parse/edge_map.h"
#include "engine/face/locate/colour_parse_step.h"
#include "tests/support/colour_page.h"

namespace zelk::test {
namespace {

// Below the page, outer ones first.
std::vector<const POLY_BASE*> boxes_in(const POLY_BASE& root) {
  std::vector<const POLY_BASE*> boxes;
  for_each_in_tree(root, [&](const POLY_BASE& node) {
    // The root has no parent and stands for the page, so it is left out even if it counts as a
    // colour box.
    if (node.parent && is_colour_box(node)) boxes.push_back(&node);
  });
  return boxes;
}

// Holding the truth between a larger and a smaller rectangle allows each side to be off by up to 8
// pixels, inwards or outwards.
bool lies_on(const POLY_BASE& node, const tagRECT& truth) {
  return truth.grown(8, 8).contains(to_rect(node.box)) && to_rect(node.box).contains(truth.grown(-8, -8));
}

TEST(ColourParse, FindsNestedBoxesInEveryKindOfImage) {
  constexpr tagRECT panel{60, 60, 660, 460}, inset{400, 200, 620, 420};
  ColourPage page({1000, 520});
  page.fill(panel, {250, 200, 120});
  page.fill(inset, navy_ground);
  page.fill({700, 60, 800, 460}, green_ink);  // an L, which is no box
  page.fill({700, 360, 960, 460}, green_ink);
  page.write({80, 80, 640, 190}, sample_text);

  CImage grey;
  grey.ConvertImageArea(page.scan(), 8);
  // A colour scan, a grey scan, a clean picture with a palette, and a clean one that claims to
  // come from a textual PDF.
  const std::pair<CImage, ColourOrigin> cases[] = {{page.scan(), {}},
                                                   {grey, {}},
                                                   {ImgTransformPalette(page.image), {.paletted = true}},
                                                   {page.image, {.textual_pdf = true}}};
  for (const auto& [image, origin] : cases) {
    SCOPED_TRACE(testing::Message() << image.bits_per_pixel() << origin.paletted << origin.textual_pdf);
    const ColourDecomposition found = color_decomp_image(image, origin, 1);
    const std::vector<const POLY_BASE*> boxes = boxes_in(*found.outlines);
    ASSERT_GE(boxes.size(), 2u);  // a blurred rim may be a box of its own
    EXPECT_TRUE(lies_on(*boxes.front(), panel) && lies_on(*boxes.back(), inset));
    // A single chain of parents also proves that the L gave no box, since a box there would hang
    // beside the panel and not inside it.
    for (std::size_t inner = 1; inner < boxes.size(); ++inner) EXPECT_EQ(boxes[inner]->parent, boxes[inner - 1]);
    EXPECT_EQ(found.palette[found.outlines->color()], white_paper);
    EXPECT_NEAR(found.palette[boxes.back()->color()].grey(), navy_ground.grey(), 12);
    // The edge map is left empty for a textual PDF and filled for the other origins.
    EXPECT_EQ(found.edges.empty(), origin.textual_pdf);
  }
  // A bilevel image, or one just 7 pixels wide, yields no outlines at all.
  EXPECT_FALSE(color_decomp_image(CImage({99, 99}, Resolution{}, 1), {}, 1).outlines);
  EXPECT_FALSE(color_decomp_image(CImage({7, 99}, Resolution{}, 24), {}, 1).outlines);
}

// The notch of 100 by 40 counts as part of the box. The last argument of 2 doubles the outline's
// scale, so a side of 400 measures 800.
TEST(ColourParse, StraightensTheNotchOfABox) {
  ColourPage page({600, 600});
  page.fill({100, 100, 500, 500}, blue_ink);
  page.fill({240, 100, 340, 140}, white_paper);
  const ColourDecomposition found = color_decomp_image(page.image, {.textual_pdf = true}, 2);
  ASSERT_EQ(boxes_in(*found.outlines).size(), 1u);
  EXPECT_EQ(boxes_in(*found.outlines)[0]->area, 800 * 800);
}

TEST(ColourParse, TakesTheStripesOfAGradientForOneBox) {
  ColourPage page({1000, 400});
  for (int stripe = 0; stripe < 20; ++stripe) {
    // Each stripe adds 2 to green and 3 to blue. After 19 steps these have grown by 38 and 57, so
    // neighbours are almost alike while the two ends clearly differ.
    page.fill(tagRECT{100, 80, 140, 320}.moved(40 * stripe, 0), RGB8::from_packed(0xF0C080 + 0x0203 * stripe));
  }
  const ColourDecomposition found = color_decomp_image(page.image, {.textual_pdf = true}, 1);
  ASSERT_EQ(boxes_in(*found.outlines).size(), 1u);
  EXPECT_TRUE(lies_on(*boxes_in(*found.outlines)[0], {100, 80, 900, 320}));
}

TEST(ColourMap, KeepsPicturesButNoLinesAndNothingInZones) {
  constexpr tagRECT picture{40, 40, 360, 360}, in_zone{440, 40, 760, 360}, ruled{0, 400, 800, 800};
  // The lower half holds a flat tint and a red bar 20 pixels high. Neither is a picture, so almost
  // no cell may stay marked there.
  ColourPage drawn({800, 800});
  drawn.photograph(picture);
  drawn.photograph(in_zone);
  drawn.fill({100, 480, 700, 700}, yellow_tint);
  drawn.fill({40, 740, 760, 760}, red_ink);
  CPage page;
  // The zone reaches 16 pixels beyond the photograph, which keeps the cells along its rim inside
  // the zone too.
  page.InsertOCRZone(-1, CZone(ZONETYPE::table, in_zone.grown(16, 16)));

  ColourParse parse = run_color_page_parse({&drawn.image, {800, 800}, Resolution{}, false});
  const PageCellMap map = finish_colour_map(parse, page);
  const auto marked = [&](const tagRECT& area) {
    const int columns = page_cell_counts({800, 800}).width;
    int count = 0;
    // Turns a cell's number into the pixel at its top left corner: with 100 cells to a row, cell
    // 205 lies at (40, 16).
    for (int cell = 0; cell < std::ssize(map); ++cell)
      count += map[cell] && area.contains_pixel(cell % columns * 8, cell / columns * 8);
    return count;
  };
  EXPECT_GT(marked(picture), 100);
  EXPECT_EQ(marked(in_zone), 0);
  EXPECT_LE(marked(ruled), 4);
}

// The lines run along the map's border, close to it, or free in the middle, and are 1 to 4 cells
// thick.
TEST(ColourMap, ErasesLinesOfAnyThicknessUpToItsBorder) {
  for (const tagRECT& line : {tagRECT{0, 0, 30, 3}, {2, 18, 28, 20}, {26, 0, 30, 20}, {7, 3, 8, 17}}) {
    CImage map({30, 20}, {37, 37}, 8);
    map.FillRect(&line, colour_edge_cell | 1);
    remove_lines_from_map(map);
    // Erasing clears the edge flag and leaves the lowest bit, so the line's cells must now hold
    // exactly 1.
    EXPECT_EQ(ImageHistogram(map)[1], line.area());
  }
}

// Each dot stands alone in its row and changes the index twice, on the way in and out: 100 changes
// among 1000 pixels are not yet a scan. The dot at (0, 0) adds one more along its row and tips the
// result.
TEST(ColourParse, KnowsAScanByItsChangesOfIndex) {
  CImage image({100, 10}, Resolution{}, 8);
  image.SetPalette(grey_ramp());
  for (int dot = 0; dot < 50; ++dot) image.SetPixel(10 + dot % 5 * 10, dot / 5, 1);
  EXPECT_FALSE(is_scanned_palette_image(image));
  image.SetPixel(0, 0, 1);
  EXPECT_TRUE(is_scanned_palette_image(image));
}

}  // namespace
}  // namespace zelk::test
