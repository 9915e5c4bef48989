// The whole bilevel page is enlarged, and the text is picked from it once more.
#include "engine/face/mrc/big_selector.h"

#include <utility>

#include "engine/colour/mrc/mask_ops.h"
#include "engine/colour/mrc/mrc_debug.h"
#include "engine/colour/mrc/tree_rendering.h"
#include "engine/face/mrc/text_areas.h"
#include "host/image/image_ops.h"
#include "host/page/binarise.h"

namespace zelk {
namespace {

// Enlarges the state's bilevel image and copies the text areas from it into a finer selector. The
// areas come from the state's regions, then from the page's engine object, then from its zones,
// whichever has some first. Leftover ink is then erased and flagged outlines are added. The
// selector's resolution picks the factor, though another image is enlarged: 390 dpi gives three,
// 391 gives two.
constexpr int finest_tripled_dpi = 390;

RECERR find_text_areas(const MrcClass& state, const CPage& page, std::vector<TextArea>& areas) {
  areas = text_areas_of_regions(state.regions->text);
  if (areas.empty() && face_of(page)) areas = text_areas_of_regions(face_of(page)->regions->text);
  if (!areas.empty()) return RECERR::ok;
  if (!state.zone_mode(page)) return RECERR::no_region_data;
  areas = text_areas_of_zones(page);
  // Zones that yield no text area still count as success, with an empty list; only a page without
  // zones is an error.
  return page.OCRZoneCount() > 0 ? RECERR::ok : RECERR::no_ocr_zones;
}

}  // namespace

RECERR build_big_selector(const MrcClass& state, const CPage& page, const CImage& selector, CImage& big) {
  std::vector<TextArea> areas;
  if (const RECERR result = find_text_areas(state, page, areas); result != RECERR::ok) return result;
  const bool triple = selector.resolution().x <= finest_tripled_dpi;
  const CImage enlarged = triple ? ImgTripling(state.bwImage) : ImgDoubling(state.bwImage);
  if (enlarged.empty()) return RECERR::image_too_large;
  save_layer_picture("bigbw", enlarged);

  // The areas are scaled by the real ratio of widths, not by 2 or 3, as bwImage need not be as
  // wide as the selector.
  big = copy_text_regions_to_selector(enlarged, areas, static_cast<double>(enlarged.width()) / selector.width());
  save_layer_picture("selector_big", big);
  if (!state.leftoverImage.empty()) erase_from_mask(big, stretched(state.leftoverImage, big.size(), Stretch::nearest));
  save_layer_picture("selector_ocr1", big);

  CImage rules = blank_mask_like(selector);
  paint_flagged_outlines(rules, state.regions->tree);
  save_layer_picture("selector_line_only", rules);
  // Comes after the leftovers are erased, so a flagged outline that is also in the leftover image
  // survives.
  OrImgs(big, stretched(rules, big.size(), Stretch::nearest));
  return RECERR::ok;
}

}  // namespace zelk
