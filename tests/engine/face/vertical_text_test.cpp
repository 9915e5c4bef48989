/*
 * Covers three aids for reading vertical text: rectangles that stand in for text regions, a turned
 * copy of the page, and letters made from the parts of a clump. The first two change shared page
 * structures for a while, so their tests check above all what is left afterwards.
 */
#include <gmock/gmock.h>

#include "engine/face/locate/parse_clumps.h"
#include "engine/face/locate/stand_in_regions.h"
#include "engine/face/locate/vertical_pass.h"
#include "engine/geometry/region/region.h"
#include "engine/model/clump/clump.h"

namespace zelk {
namespace {

using ::testing::ElementsAre;

TEST(StandIns, TakeARegionsPlaceAndLeaveNothingBehind) {
  PageRegions regions;
  const RegionLists lists{regions.tree, regions.text, regions.non_text};
  POLY_BASE* root = regions.tree.push_back(std::make_unique<POLY_REGN>(I2BOX(0, 0, 500, 500)));
  POLY_REGN* column = root->add_child(std::make_unique<POLY_REGN>(I2BOX(), REGN_TYPE::TEXT));
  // Steps from one corner to the next, adding up to zero so that the outline closes. The shape is
  // 50 wide for the upper 100 and 100 wide below.
  const I2COORD l_shape[] = {{0, 200}, {100, 0}, {0, -100}, {-50, 0}, {0, -100}, {-50, 0}};
  column->setup({10, 10}, l_shape);
  column->set_region_flag(REGN_FLAGS::vertical_text);
  POLY_REGN* row = root->add_child(std::make_unique<POLY_REGN>(I2BOX(200, 10, 400, 50), REGN_TYPE::TEXT));
  regions.text.push_back(column);
  regions.text.push_back(row);

  POLY_BASE_LIST held;
  ASSERT_TRUE(replace_text_regions_by_rectangles(lists, held, TextFlow::vertical));
  EXPECT_THAT(regions.text.pointers(), ElementsAre(row));
  // The L is covered by two rectangles, which sit in the non-text list; with the untouched row the
  // root then has three children.
  EXPECT_EQ(regions.non_text.size(), 2);
  EXPECT_EQ(root->children.size(), 3);

  restore_replaced_text_regions(lists, held, TextFlow::vertical);
  // The column returns to its old place before the row, not to the end.
  EXPECT_THAT(root->children.pointers(), ElementsAre(column, row));
  EXPECT_TRUE(regions.text.contains(column) && regions.non_text.empty() && held.empty());
  EXPECT_EQ(column->type, REGN_TYPE::TEXT);

  ASSERT_TRUE(replace_text_regions_by_rectangles(lists, held, TextFlow::horizontal));
  EXPECT_THAT(held.pointers(), ElementsAre(row));
  EXPECT_FALSE(column->region_flag(REGN_FLAGS::vertical_text));
}

TEST(RotatedPage, ShowsTheTurnedInkAndOnlyBorrowsTheRegions) {
  CPage page;
  page.Attach(IMAGEINDEX::bilevel, std::make_shared<CImage>(ImageSize{40, 20}, Resolution{}, 1));
  page.GetImage(IMAGEINDEX::bilevel)->SetPixel(5, 2, 1);
  page.set_engine_data(new_tarvo_face(page, {}));
  TarvoFaceClass& face = *face_of(page);
  face.page_image.invert();
  {
    const std::unique_ptr<CPage> turned = make_rotated_page(face.page_image, {});
    // The pixel (5, 2) of a page 40 wide lands on (2, 39 - 5) = (2, 34), a quarter turn to the
    // left.
    EXPECT_TRUE(face_of(*turned)->page_image.is_black(2, 34));
    EXPECT_FALSE(face_of(*turned)->page_image.is_black(3, 34));
    // Added through the turned page, which dies with this block. The region must still be there in
    // the original's tree, so both faces work on one set of regions.
    face_of(*turned)->regions->tree.push_back(std::make_unique<POLY_REGN>());
  }
  EXPECT_EQ(face.regions->tree.size(), 1);
}

TEST(ClumpLetters, AreThePartsSideBySideWithTheirMarks) {
  POLY_BASE_LIST outlines;
  for (const I2BOX& box : {I2BOX(50, 20, 80, 40),
                           {60, 10, 65, 15},
                           {10, 20, 40, 40},
                           {20, 45, 25, 50},
                           {90, 20, 95, 40},
                           {100, 20, 105, 40},
                           {110, 20, 115, 40}}) {
    auto outline = std::make_unique<POLY_VECT>();
    outline->setup(box);
    outlines.push_back(std::move(outline));
  }
  CLUMP clump;
  for (POLY_BASE& outline : outlines) clump.outlines.push_back(&outline);
  CLetterCont letters;
  add_clump_letters(letters, clump);
  // Each small mark joins the body it stands above or below, and the three bars on the right give
  // just two letters. The outlines are listed out of order, while the letters come from left to
  // right.
  ASSERT_EQ(letters.size(), 4);
  EXPECT_EQ(letters.GetText()[0].rect(), (tagRECT{10, 20, 40, 50}));
  EXPECT_EQ(letters.GetText()[0].style, LetterStyles{mark_below});
  EXPECT_EQ(letters.GetText()[1].style, LetterStyles{mark_above});
  EXPECT_TRUE(letters.GetText()[2].style.none());
}

}  // namespace
}  // namespace zelk
