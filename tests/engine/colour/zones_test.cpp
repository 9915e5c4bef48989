// Colour boxes become containers in the region tree, and give the regions their colours.
#include <gmock/gmock.h>

#include <tuple>
#include <vector>

#include "engine/colour/parse/colour_tree.h"
#include "engine/colour/zones/combine_outlines.h"
#include "engine/colour/zones/letter_fit.h"
#include "engine/colour/zones/rectangle_fit.h"
#include "engine/colour/zones/zone_merge.h"
#include "engine/geometry/region/region.h"
#include "host/page/page.h"
#include "tests/support/colour_page.h"

namespace zelk::test {
namespace {

// The flag is what makes the outline count as a colour box; the colour is an index into a palette.
std::unique_ptr<POLY_VECT> colour_box(const I2BOX& box, int colour = 1) {
  auto outline = std::make_unique<POLY_VECT>();
  outline->setup(box);
  outline->set_color(colour);
  outline->set_custom_flag(POLY_CUSTOM::color_box);
  return outline;
}

// Types and colours, with children in brackets.
std::string spelled(const POLY_BASE& node) {
  // Every node in the tree has to be a region, because the cast is used without a check. Children
  // are spelled in list order, so the expected strings also fix the order of siblings.
  std::string text = region_type_name(node.as<POLY_REGN>()->type);
  if (has_palette_colour(node)) text += std::to_string(node.color());
  for (const POLY_BASE& child : node.children) text += "[" + spelled(child) + "]";
  return text;
}

class ColourZones : public testing::Test {
 protected:
  static constexpr I2BOX whole{0, 0, 2000, 2000};

  POLY_REGN& add_region(const I2BOX& box, REGN_TYPE type) {
    return append_to_node(root, std::make_unique<POLY_REGN>(box, type));
  }
  // Boxes are added as siblings below the paper, even where one lies inside another, so any
  // nesting in a result comes from the merge.
  POLY_VECT& add_box(const I2BOX& box, int colour) { return append_to_node(paper, colour_box(box, colour)); }
  void merge() { merge_color_regions_into_zones(page, tree, outlines, Resolution{}, nullptr); }

  CPage page;
  POLY_BASE_LIST tree, outlines;
  // These references point into the lists, so the lists must be declared before them.
  POLY_BASE& root = *tree.push_back(std::make_unique<POLY_REGN>(whole));
  POLY_BASE& paper = *outlines.push_back(colour_box(whole, 0));
};

// The inner box is added before the outer one, so order can't decide the nesting. Three boxes give
// no container: one inside the forced table, one across its border, and one that is just 37 high.
TEST_F(ColourZones, NestRoundTheZonesTheyHold) {
  add_region({150, 150, 300, 300}, REGN_TYPE::TEXT);
  add_region({1000, 1000, 1900, 1900}, REGN_TYPE::TABL).set_table_flag(PARSE_CONTROL::forced);
  add_box({500, 500, 700, 700}, 2);
  POLY_VECT& outer = add_box({100, 100, 900, 900}, 1);
  const POLY_VECT& in_table = add_box({1100, 1100, 1500, 1300}, 3);
  add_box({1800, 500, 1950, 1200}, 4);  // across the table's border
  add_box({100, 1000, 900, 1037}, 5);   // too low
  merge();
  EXPECT_EQ(spelled(root), "CONT[TABL][CONT1[TEXT][CONT2]]");
  EXPECT_TRUE(outer.flag(POLY_FLAGS::decomposed));
  EXPECT_FALSE(in_table.flag(POLY_FLAGS::decomposed));
}

// The second box nearly repeats the first and loses its flag. The third overlaps the first from
// 880 to 900, so the two are parted in the middle, at 890 and 891. The fourth sticks out by 20 of
// its 120 pixels and is trimmed to 900, then nested.
TEST_F(ColourZones, SettleTheirOverlaps) {
  add_box({100, 100, 900, 900}, 1);
  const POLY_VECT& duplicate = add_box({110, 110, 910, 900}, 2);
  add_box({100, 880, 900, 1500}, 3);
  add_box({800, 200, 920, 400}, 4);
  merge();
  ASSERT_EQ(spelled(root), "CONT[CONT1[CONT4]][CONT3]");
  EXPECT_FALSE(is_colour_box(duplicate));
  EXPECT_EQ(root.children.front()->box, I2BOX(100, 100, 900, 890));
  EXPECT_EQ(root.children.back()->box, I2BOX(100, 891, 900, 1500));
  EXPECT_EQ(root.children.front()->children.front()->box, I2BOX(800, 200, 900, 400));
}

TEST_F(ColourZones, LeaveRuledFramesAndWindowsInInkToDecomposition) {
  const POLY_VECT& ruled = add_box({100, 100, 900, 900}, 1);
  for (const PolygonEdge side : ruled.edges()) {
    RLINE line;
    // The rules lie 5 units to the left of the box's sides, so a frame needn't match the outline
    // exactly to be recognised.
    std::tie(line.x1, line.y1, line.x2, line.y2) =
        std::tuple(side.from.x - 5, side.from.y, side.to().x - 5, side.to().y);
    page.InsertLine(-1, line);
  }
  const tagRECT window = to_rect(add_box({1100, 100, 1900, 900}, 2).box), surround = window.grown(20, 20);
  const auto ink = std::make_shared<CImage>(ImageSize{2000, 2000}, Resolution{}, 1);
  // Setting the larger rectangle and then clearing the window leaves a black frame 20 pixels wide.
  // In the other order the window would be filled again.
  ink->nsW32_SetRect(&surround);
  ink->ClearRect(&window);
  page.Attach(IMAGEINDEX::bilevel, ink);
  merge();
  EXPECT_EQ(spelled(root), "CONT");
}

// A side that would cut a letter moves by a few pixels: the bottom goes up from 900 to 895 and
// leaves its letter outside, and the left side goes out from 100 to 97 and takes its letter in.
TEST_F(ColourZones, CutNoInkOfAScan) {
  const auto ink = std::make_shared<CImage>(ImageSize{2000, 2000}, Resolution{}, 1);
  for (const tagRECT& letter : {tagRECT{300, 895, 320, 925},
                                {97, 400, 117, 430},
                                {1400, 480, 1420, 520},
                                {880, 1200, 896, 1230},
                                {904, 1200, 920, 1230}}) {
    ink->nsW32_SetRect(&letter);
  }
  page.Attach(IMAGEINDEX::bilevel, ink);
  add_box({100, 100, 900, 900}, 1);
  // The lower side at 500 runs through the middle of the letter from 480 to 520, so this box is
  // given up. The third box inside it still becomes a container, directly below the page.
  const POLY_VECT& through_a_letter = add_box({1100, 100, 1900, 500}, 2);
  add_box({1200, 200, 1800, 400}, 3);
  add_box({100, 1100, 900, 1500}, 4);  // between two letters
  merge();
  ASSERT_EQ(spelled(root), "CONT[CONT1][CONT3]");
  EXPECT_EQ(root.children.front()->box, I2BOX(97, 100, 900, 895));
  EXPECT_FALSE(through_a_letter.flag(POLY_FLAGS::decomposed));
}

// Text that fills its box takes the colour itself, and a noise region of the same size turns into
// a coloured BOXR. A box with two smaller regions encloses them and passes its colour on, an empty
// one becomes a container, and the one without its flag leaves no trace.
TEST_F(ColourZones, ColourOrEncloseTheRegionsOfTheLayout) {
  add_region({105, 105, 895, 495}, REGN_TYPE::TEXT);
  add_box({100, 100, 900, 500}, 1);
  add_region({1100, 100, 1900, 500}, REGN_TYPE::NOIS);
  add_box({1100, 100, 1900, 500}, 2);
  add_region({150, 650, 400, 900}, REGN_TYPE::TEXT);
  add_region({500, 650, 850, 900}, REGN_TYPE::GRPH);
  add_box({100, 600, 900, 1000}, 3);
  add_box({100, 1100, 900, 1500}, 4);
  add_box({1100, 1100, 1900, 1500}, 5).set_custom_flag(POLY_CUSTOM::color_box, false);
  add_region({100, 1600, 900, 1900}, REGN_TYPE::TEXT);

  POLY_BASE_ILIST others;
  combine_parser_outlines(tree, others, false, outlines);
  EXPECT_EQ(spelled(root), "CONT0[TEXT1][BOXR2][TEXT0][CONT3[TEXT3][GRPH3]][CONT4]");
  EXPECT_EQ(others.size(), 4);
  // The outlines are used up by the call, so they can't be read afterwards.
  EXPECT_TRUE(outlines.empty());
}

// The polygon's bounding box would be 80, 70, 600, 400. The fit ignores the bump 20 deep on the
// left and the one 30 high on top, and it fills the two corners cut by 10.
TEST(RectangleFit, IgnoresCutCornersAndBumps) {
  POLY_VECT polygon;
  polygon.setup_from_vertices(std::vector<I2COORD>{{100, 110},
                                                   {100, 200},
                                                   {80, 200},
                                                   {80, 212},
                                                   {100, 212},
                                                   {100, 400},
                                                   {590, 400},
                                                   {600, 390},
                                                   {600, 100},
                                                   {300, 100},
                                                   {300, 70},
                                                   {280, 70},
                                                   {280, 100},
                                                   {110, 100}});
  EXPECT_EQ(fit_region_rectangle(polygon), I2BOX(100, 100, 600, 400));
  // A low, plain rectangle has nothing to correct and keeps its own box.
  polygon.setup(I2BOX(5, 5, 300, 20));
  EXPECT_EQ(fit_region_rectangle(polygon), polygon.box);
}

// Sides 2 or 3 pixels away from the edge of the colour move onto it. In the second call they are
// 10 to 20 pixels off, which is out of reach, so the rectangle comes back unchanged.
TEST(RectangleFit, MovesSidesToTheEdgesOfTheColour) {
  ColourPage page({300, 200});
  page.fill({1, 50, 250, 150}, blue_tint);
  EXPECT_EQ(refine_zone_sides(page.image, {3, 47, 253, 148}, blue_tint), I2BOX(1, 50, 250, 150));
  EXPECT_EQ(refine_zone_sides(page.image, {20, 60, 270, 170}, blue_tint), I2BOX(20, 60, 270, 170));
}

// A letter mostly outside is left out: one ending at 104 pushes the left side to 105. A letter
// mostly inside is taken in with a pixel to spare, as 504 gives 505 and 88 gives 87. One split 16
// to 16 can't be settled.
TEST(LetterFit, MovesSidesOffTheLetters) {
  constexpr I2BOX box{100, 100, 500, 300};
  const std::pair<tagRECT, std::optional<I2BOX>> cases[] = {
      {{200, 150, 220, 180}, box},
      {{85, 150, 104, 180}, I2BOX(105, 100, 500, 300)},
      {{484, 150, 504, 180}, I2BOX(100, 100, 505, 300)},
      {{200, 88, 220, 130}, I2BOX(100, 87, 500, 300)},
      {{200, 284, 220, 316}, std::nullopt},
  };
  for (const auto& [rect, expected] : cases) {
    LETTER letter;
    letter.set_rect(rect);
    CLetterCont letters;
    letters.AddLetter(letter);
    const std::unique_ptr<POLY_VECT> outline = colour_box(box);
    EXPECT_EQ(fit_region_box_to_letters(*outline, letters), expected.has_value());
    // When the fit fails, the outline must keep its original box.
    EXPECT_EQ(outline->box, expected.value_or(box));
  }
}

}  // namespace
}  // namespace zelk::test
