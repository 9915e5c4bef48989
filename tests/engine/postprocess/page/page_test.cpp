/*
 * Checks how page content is redrawn and restored: a traced outline is filled back into pixels,
 * text regions are drawn into the recognition image, and lines and frames kept as originals are
 * merged with newly found ones. The drawing tests share one small shape and compare its rows after
 * filling. The merging test keeps originals first, deletes the live ones, adds the engine's
 * results and then merges twice, before and after a user zone exists.
 */
#include <gtest/gtest.h>

#include "engine/face/page_engine.h"
#include "engine/face/zelk.h"
#include "engine/geometry/measure/parity_fill.h"
#include "engine/postprocess/page/original_lines.h"
#include "tests/support/outlines.h"
#include "tests/support/typed_page.h"

namespace zelk {
namespace {

// The contours nest three deep, outer edge, hole and dot, so filling has to switch ink on, off and
// on again.
const test::InkRows ring{"#####", "#...#", "#.#.#", "#...#", "#####"};

TEST(ParityFill, RestoresAnOutlineWithItsHoles) {
  const auto outline = test::trace_shape(ring, {6, 0});
  PIXELS image(16, 5, 1);
  put_outline_tree_contours(*outline, image);
  parity_fill_rect(image, to_rect(outline->box));
  const test::InkRows rows = test::rows_from_pixels(image);
  for (std::size_t y = 0; y < ring.size(); ++y) EXPECT_EQ(rows[y], "......" + ring[y] + ".....");
}

TEST(RenderOCRImage, DrawsTheInkOfTextZonesOnly) {
  CPage page;
  for (const IMAGEINDEX index : {IMAGEINDEX::bilevel, IMAGEINDEX::recognition}) {
    page.Attach(index, std::make_shared<CImage>(ImageSize{15, 5}, Resolution{}, 1));
  }
  EXPECT_EQ(RenderOCRImage(&page, 0), RECERR::ok);
  EXPECT_EQ(RenderOCRImage(nullptr, 0), RECERR::invalid_page_handle);

  page.set_engine_data(new_tarvo_face(page, {}));
  PageRegions& regions = *face_of(page)->regions;
  for (const int left : {0, 5, 10}) {
    POLY_BASE* region = regions.tree.push_back(std::make_unique<POLY_REGN>(I2BOX{left, 0, left + 5, 5}));
    region->add_child(test::trace_shape(ring, {left, 0}));
    regions.text.push_back(region);
    // The middle region gets no zone at all, the left one a graphic zone and the right one a text
    // zone.
    if (left == 5) continue;
    CZone zone(left == 0 ? ZONETYPE::graphic : ZONETYPE::text, to_rect(region->box));
    zone.region = region;
    page.InsertOCRZone(0, zone);
  }
  const PIXELS image(page.GetImage(IMAGEINDEX::recognition));

  EXPECT_EQ(RenderOCRImage(&page, 1), RECERR::ok);
  // Inserting at index 0 puts the zone of the last region first, and the list now follows the
  // zones. The region without a zone has left it.
  EXPECT_EQ(regions.text.pointers(), (std::vector{regions.tree.back(), regions.tree.front()}));
  EXPECT_EQ(image.pixel(10, 0), 0);

  EXPECT_EQ(RenderOCRImage(&page, 0), RECERR::ok);
  const test::InkRows rows = test::rows_from_pixels(image);
  for (std::size_t y = 0; y < ring.size(); ++y) EXPECT_EQ(rows[y], ".........." + ring[y]);
}

TEST(Originals, ComeBackUnlessTheEngineFoundThemToo) {
  test::TypedPage typed;
  CPage& page = typed.page;
  const auto add_frame = [&](const tagRECT& rect) {
    CELL_INFO frame;
    frame.rect = rect;
    page.InsertFrame(-1, frame);
  };
  page.SetOCRZoneRect(0, {1000, 100, 1200, 200});
  // The engine's line will lie at 100, so the original at 104 counts as found again, while the one
  // at 105, five away, comes back.
  for (const int y : {104, 105}) typed.add_page_line({100, y}, {500, y});
  for (const int left : {109, 600, 900}) add_frame({left, 100, left + 200, 300});
  page.keep_lines_and_frames_as_originals();
  page.DeleteLine(-1);
  page.DeleteFrame(-1);
  typed.add_page_line({100, 100}, {500, 100});
  add_frame({100, 100, 300, 300});

  merge_original_rulelines(page, automatic_page);
  MergeOriginalFrames(page);
  EXPECT_EQ(page.LineCount() + page.FrameCount(), 2) << "a page without user zones keeps the engine's results";

  // The originals must outlive the first merge, because this second one restores from them. The
  // frame at 109 matches the engine's at 100, and the one from 900 to 1100, which straddles the
  // zone's left edge at 1000, stays out.
  page.InsertUserZone(-1, page.OCRZone(0));
  merge_original_rulelines(page, automatic_page);
  MergeOriginalFrames(page);
  ASSERT_EQ(page.LineCount(), 2);
  EXPECT_EQ(page.Line(1).y1, 105);
  ASSERT_EQ(page.FrameCount(), 2);
  EXPECT_EQ(page.Frame(1).rect.left, 600);
}

}  // namespace
}  // namespace zelk
