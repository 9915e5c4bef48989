// The second pass of blocking, and the turned page it works on.
#include "engine/face/locate/vertical_pass.h"

#include "engine/face/locate/stand_in_regions.h"
#include "engine/face/page_engine.h"
#include "engine/geometry/region/region.h"
#include "engine/layout/blocking/finish.h"
#include "engine/layout/records/line_record.h"
#include "engine/model/word/word_debug.h"

namespace zelk {
namespace {

BlockingPage seen_as(const BlockingPage& page, PIXELS& image, TarvoFaceClass& turned) {
  return {image,
          page.classifier,
          page.region_tree,
          page.text_regions,
          page.other_regions,
          turned.word_boxes,
          turned.page_regions,
          page.palette,
          page.skew};
}

void retire_stand_ins(POLY_BASE_ILIST& text_regions) {
  for (auto it = text_regions.begin(); it;) {
    POLY_REGN* region = it->as<POLY_REGN>();
    if (region && region->region_flag(REGN_FLAGS::set_aside)) {
      region->type = REGN_TYPE::IGN;
      it.remove();
    } else {
      ++it;
    }
  }
}

void turn_results_back(const BlockingPage& page, POLY_BASE_LIST& turned_page_regions, I2COORD turned_frame) {
  for (POLY_REGN& region : only<POLY_REGN>(page.text_regions)) {
    region.set_region_flag(REGN_FLAGS::vertical_text);
    for (TEXT_LINE& line : region.textlines) {
      if (BK_LINE* record = bk_line(line)) rotate_bk_line_right(*record, turned_frame);
    }
  }
  for (POLY_BASE& node : page.region_tree) node.rotate_right(turned_frame, true);
  for (POLY_REGN& region : only<POLY_REGN>(turned_page_regions)) {
    region.rotate_right(turned_frame, false);
    region.set_region_flag(REGN_FLAGS::vertical_text);
  }
  // Regions A and B, found in that order, end up as B, A in front of the regions the page already
  // had. Splicing also takes them out of the turned page, which is destroyed soon after.
  turned_page_regions.reverse();
  page.page_regions.splice_front(turned_page_regions);
}

}  // namespace

void block_vertical_text(const BlockingPage& page, BlockingOptions options) {
  const RegionLists lists{page.region_tree, page.text_regions, page.other_regions};
  POLY_BASE_LIST horizontal_regions;
  // Must precede the turn of the tree: held regions are outside it and so keep their upright
  // coordinates.
  replace_text_regions_by_rectangles(lists, horizontal_regions, TextFlow::horizontal);

  std::unique_ptr<CPage> turned_page = make_rotated_page(page.image, options.parse_flags);
  TarvoFaceClass& turned = *face_of(*turned_page);
  set_debug_page_image(&turned.page_image);
  const I2COORD frame(page.image.x_size(), page.image.y_size());
  for (POLY_BASE& node : page.region_tree) node.rotate_left(frame, true);
  show_brk(2, "Make Lines", "Vertical\n-", DLG_TYPE{3});

  // The options are a copy, so the caller's own stay as they were.
  options.vertical = true;
  block_text_regions(seen_as(page, turned.page_image, turned), options);
  rect_regions_to_text_regions(lists);
  finish_blocking(seen_as(page, page.image, turned), options);

  retire_stand_ins(page.text_regions);
  // The way back starts from the turned page, whose sides are swapped: for an image of 2000 by
  // 3000 it is 3000 by 2000.
  turn_results_back(page, turned.page_regions, frame.transposed());
  restore_replaced_text_regions(lists, horizontal_regions, TextFlow::horizontal);
  // `turned` and its image die here, so the debug image has to go back to the real page's.
  turned_page.reset();
  set_debug_page_image(&page.image);
}

std::unique_ptr<CPage> make_rotated_page(const PIXELS& image, ParseFlags flags) {
  const auto turned = std::make_shared<CImage>();
  turned->RotateImageArea(*image.get_cimage(), nullptr, IMG_ROTATE::left);
  turned->SetParentPage(nullptr);
  // After this black is 1 in the turned copy, whichever value it had in the source.
  if (image.black_pixel_value() == 0) turned->InvertRect();

  auto page = std::make_unique<CPage>();
  page->Attach(IMAGEINDEX::preprocessed, turned);
  page->Attach(IMAGEINDEX::bilevel, turned);
  std::unique_ptr<TarvoFaceClass> face = new_tarvo_face(*page, {text_only_page, flags});
  // Without a page, or without an engine object on it, the new face keeps the regions it was
  // created with.
  if (const TarvoFaceClass* real = image.get_cpage() ? face_of(*image.get_cpage()) : nullptr)
    face->regions = real->regions;
  page->set_engine_data(std::move(face));
  return page;
}

}  // namespace zelk
