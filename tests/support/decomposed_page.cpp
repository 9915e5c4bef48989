/*
 * Puts a classifier into the request before a run, and looks up text regions by a point.
 */
#include "tests/support/decomposed_page.h"

#include <algorithm>
#include <string>

#include "engine/model/clump/clump.h"
#include "engine/recognition/classify/registry.h"
#include "tests/support/paths.h"

namespace zelk::test {

void DecomposedPage::use_classifier() {
  const LANGUAGES languages[] = {LANGUAGES::english};
  const std::string data = source_folder() / "data";
  // The image's resolution goes into the choice, so it must be right before this call.
  request.classifier = class_mgr.get_classifier(class_mgr.init_backup(data.c_str(), image.x_resolution(), languages));
}

POLY_REGN* DecomposedPage::text_at(I2COORD point) {
  for (POLY_REGN& region : only<POLY_REGN>(text)) {
    // A point between clumps finds nothing, even inside the region.
    if (std::ranges::any_of(region.clumps, [&](const CLUMP& clump) { return clump.box.contains(point); }))
      return &region;
  }
  return nullptr;
}

}  // namespace zelk::test
