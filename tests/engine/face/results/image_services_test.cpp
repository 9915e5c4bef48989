/*
 * Runs the services that work on a bare image: finding and erasing lines, removing cut objects,
 * listing components and telling generated from scanned print. Bilevel inputs are drawn as lists
 * of rectangles, and the result is compared pixel by pixel with another such list, so a stray
 * change anywhere fails the test. The last test applies the same comparison to bitmaps drawn from
 * a tree of traced outlines.
 */
#include <gmock/gmock.h>

#include "engine/colour/mrc/tree_rendering.h"
#include "engine/colour/mrc/tree_walkers.h"
#include "engine/face/zelk.h"
#include "engine/geometry/measure/render.h"
#include "engine/geometry/region/region.h"
#include "engine/geometry/region/trace_page.h"
#include "host/image/image_ops.h"
#include "tests/support/rendered_text.h"

namespace zelk {
namespace {

using Rects = std::vector<tagRECT>;

// Each rectangle inverts what is there.
CImage picture(const Rects& rects) {
  CImage image({1000, 400}, {}, 1);
  for (const tagRECT& rect : rects) image.InvertRect(&rect);
  return image;
}

// Takes the image by value because XorImgs overwrites it. After the XOR, a set pixel is one that
// differs, so an empty bin 1 means the two are equal.
bool shows(CImage image, const Rects& rects) {
  XorImgs(image, picture(rects));
  return ImageHistogram(image)[1] == 0;
}

TEST(ImageServices, LinesAreFoundAndErasedWithinTheArea) {
  constexpr unsigned detect_only = 0x10;
  const tagRECT outside{100, 20, 900, 24}, rule{100, 200, 900, 204}, blob{300, 300, 320, 330}, area{50, 100, 950, 400};
  CImage image = picture({outside, rule, blob});
  std::vector<RLINE> found;
  EXPECT_EQ(TarvoLineRemoval(&image, nullptr, &found, detect_only, 0, nullptr, 0), RECERR::ok);
  // Both long strips count as lines and the 20 by 30 blob does not. With this flag the image must
  // come back unchanged.
  EXPECT_EQ(found.size(), 2u);
  EXPECT_TRUE(shows(image, {outside, rule, blob}));

  EXPECT_EQ(TarvoLineRemoval(&image, &area, &found, 0, 0, nullptr, 0), RECERR::ok);
  // The list held two lines before this call, so it is refilled and not added to. The strip at 20
  // lies above the area and is neither reported nor erased.
  ASSERT_EQ(found.size(), 1u);
  EXPECT_TRUE(found[0].horizontal());
  // Positions refer to the image, not to the area: relative to the area's corner this would be 50.
  // The line's y is the middle of 200 to 204.
  EXPECT_NEAR(found[0].x1, 100, 1);
  EXPECT_NEAR(found[0].y1, 202, 1);
  EXPECT_TRUE(shows(image, {outside, blob}));
}

TEST(ImageServices, AKnownLineIsErasedWhereItWasSaidToBe) {
  const tagRECT rule{100, 200, 900, 204}, blob{300, 300, 320, 330}, area{50, 100, 950, 400};
  const RLINE known{.x1 = 100, .y1 = 202, .x2 = 900, .y2 = 202, .width = 4, .flags = LineFlag::horizontal};
  CImage image = picture({rule, blob});
  // No list is passed for results; the one known line, 4 wide around y = 202, tells where to
  // erase.
  EXPECT_EQ(TarvoLineRemoval(&image, &area, nullptr, 0, 0, &known, 1), RECERR::ok);
  EXPECT_TRUE(shows(image, {blob}));
}

TEST(ImageServices, LinesOfAGreyImageHaveTheirShadeAndStay) {
  // The table turns background into 255 and ink into 64, the shade that the line has to report.
  CImage grey = ImgConvert1to8LUT(picture({{100, 200, 900, 204}}), {255, 64});
  std::vector<RLINE> found;
  EXPECT_EQ(TarvoLineRemoval(&grey, nullptr, &found, 0, 0, nullptr, 0), RECERR::ok);
  ASSERT_EQ(found.size(), 1u);
  EXPECT_EQ(found[0].colour, grey_colour(64));
  // The flags are the same as in the call that erased a bilevel line, yet the grey pixel keeps its
  // value.
  EXPECT_EQ(grey.GetPixel(500, 202), 64);
}

TEST(ImageServices, AnObjectCutByTheBorderGoesButWhatItEnclosesStays) {
  const tagRECT area{100, 100, 500, 300}, dot{150, 150, 160, 160}, ring{300, 101, 400, 299}, hole{310, 110, 390, 290};
  CImage image = picture({{90, 120, 250, 250}, {110, 130, 240, 240}, dot, ring, hole});
  EXPECT_EQ(RemoveIncompleteObjects(&image, &area, 10), RECERR::ok);
  // The big object crosses the left border at 100, so its part inside the area goes and the strip
  // from 90 to 100 outside stays. The dot in its hole is an object of its own. The ring comes
  // within one pixel of the border and counts as complete.
  EXPECT_TRUE(shows(image, {{90, 120, 100, 250}, dot, ring, hole}));
}

TEST(ImageServices, SegmentationReportsComponentsRelativeToTheArea) {
  const Rects letters{{200, 200, 220, 230}, {225, 200, 245, 230}, {250, 200, 270, 230}};
  CImage image = picture(letters);
  const tagRECT area{100, 100, 500, 300};
  Rects reported;
  const auto collect = [](tagRECT* box, int, int, int, void* boxes) {
    // Boxes arrive relative to the area's corner, so (100, 100) is added back. The lambda captures
    // nothing, as it has to convert to a plain function pointer; the list travels through the last
    // argument.
    static_cast<Rects*>(boxes)->push_back(box->moved(100, 100));
    return 1;
  };
  EXPECT_EQ(TarvoSegmentation(&image, &area, collect, &reported), RECERR::ok);
  EXPECT_THAT(reported, ::testing::UnorderedElementsAreArray(letters));
}

TEST(ImageServices, RepeatedGlyphsLookGeneratedAndScannedOnesDoNot) {
  Rects glyphs;
  // Thirty identical glyphs to a row and ten rows. The last one ends at 29 * 32 + 30 = 958 and 9 *
  // 38 + 35 = 377, within the 1000 by 400 picture.
  for (int index = 0; index < 300; ++index)
    glyphs.push_back(tagRECT{10, 10, 30, 35}.moved(index % 30 * 32, index / 30 * 38));
  CImage generated = picture(glyphs);
  EXPECT_TRUE(GeneratedChars(&generated));
  PIXELS scan = test::bilevel_pixels(test::render_page(test::sample_text, {.degradation = test::worn_print}));
  EXPECT_FALSE(GeneratedChars(scan.get_cimage()));
}

TEST(ImageServices, UnfitImagesAndAreasAreRefused) {
  CImage colour({10, 10}, {}, 24), grey({10, 10}, {}, 8), wide({32768, 2}, {}, 1), image = picture({});
  const tagRECT beyond{900, 0, 1100, 100};
  EXPECT_EQ(TarvoLineRemoval(&colour, nullptr, nullptr, 0, 0, nullptr, 0), RECERR::wrong_image_depth);
  EXPECT_EQ(RemoveIncompleteObjects(&grey, nullptr, 0), RECERR::wrong_image_depth);
  EXPECT_EQ(TarvoSegmentation(&wide, nullptr, nullptr, nullptr), RECERR::image_too_large);
  // The area ends at 1100 on an image 1000 wide; it is refused rather than clipped.
  EXPECT_EQ(RemoveIncompleteObjects(&image, &beyond, 0), RECERR::bad_parameter);
  EXPECT_FALSE(GeneratedChars(nullptr));
}

TEST(TreeRendering, DrawsTextAndWhatIsKeptOutApart) {
  const tagRECT ring{100, 100, 200, 200}, hole{110, 110, 190, 190}, speck{500, 100, 502, 102};
  CImage image = picture({ring, hole, speck});
  PIXELS pixels(&image);
  POLY_BASE_LIST tree;
  POLY_REGN& root = *make_master_outline(image.width(), image.height(), tree);
  complete_outline_tree(pixels, tree);

  mark_text_by_area(tree, true, 4);
  PIXELS text(image.width(), image.height(), 1);
  render_flagged_outline_mask(tree, text);
  // The speck covers 2 * 2 = 4 pixels, which does not get past the limit of 4, so the ring alone
  // is drawn.
  EXPECT_TRUE(shows(*text.get_cimage(), {ring, hole}));

  for (POLY_BASE& outline : root.children) exclude_outline(outline);
  paint_flagged_outlines(*text.get_cimage(), tree);
  EXPECT_TRUE(shows(*text.get_cimage(), {ring, hole, speck}));

  set_text_marks(tree, true);
  // The ring has its hole as a child, so just the speck is vetoed, and it is all that the fresh
  // bitmap shows.
  for (POLY_BASE& outline : root.children) outline.set_custom_flag(text_veto, outline.children.empty());
  demote_children(tree);
  PIXELS vetoed(image.width(), image.height(), 1);
  put_flagged_step_contours(tree, vetoed);
  fill_contour_image(vetoed);
  EXPECT_TRUE(shows(*vetoed.get_cimage(), {speck}));
  // The root spans the entire picture and is uniform because its child outlines do not count. The
  // plain box below it has no children and so sees both ring and hole.
  EXPECT_TRUE(is_uniform_area(root, image));
  EXPECT_FALSE(is_uniform_area(POLY_REGN(I2BOX(100, 100, 200, 200)), image));
}

}  // namespace
}  // namespace zelk
