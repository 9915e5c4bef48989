#include "tests/support/decomposed_page.h"

#include <algorithm>

#include "engine/model/clump/clump.h"

namespace zelk::test {

POLY_REGN* DecomposedPage::text_at(I2COORD point) {
  for (POLY_REGN& region : only<POLY_REGN>(text)) {
    if (std::ranges::any_of(region.clumps, [&](const CLUMP& clump) { return clump.box.contains(point); }))
      return &region;
  }
  return nullptr;
}

}  // namespace zelk::test
