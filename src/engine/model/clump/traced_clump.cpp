// Traces the image as a page of its own, and takes the outlines off that page.

#include "engine/model/clump/traced_clump.h"

#include "engine/geometry/outline/chain_outline.h"
#include "engine/geometry/region/region.h"
#include "engine/geometry/region/trace_page.h"
#include "host/image/pixels.h"

namespace zelk {

TracedClump clump_from_image(PIXELS& image, I2COORD offset, const CLUMP* model) {
  POLY_BASE_LIST tree;
  POLY_REGN* page = make_master_outline(image.x_size(), image.y_size(), tree);
  complete_outline_tree(image, tree);

  TracedClump traced{std::move(page->children), model ? std::make_unique<CLUMP>(*model) : std::make_unique<CLUMP>()};
  for (POLY_STEP& outline : only<POLY_STEP>(traced.outlines)) {
    outline.set_parent(nullptr);
    outline.set_flag(POLY_FLAGS::in_clump);
    outline.move(offset);
    traced.clump->box |= outline.box;
    traced.clump->outlines.push_back(&outline);
  }
  return traced;
}

}  // namespace zelk
