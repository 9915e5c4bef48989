// Finds where two dots of an Arabic glyph have run together.
#pragma once

#include <optional>

#include "engine/geometry/outline/chain_outline.h"
#include "host/base/threshold.h"
#include "host/image/image.h"

namespace zelk {

// Adds the cuts of Arabic glyphs to the page as zones; 1 also saves it.
inline INT_THRESHOLD enable_arabic_write{"enable_arabic_write", 0};

// Straight down at column x.
struct GlyphCut {
  int x = 0;
  int top = 0;
  int bottom = 0;
};

std::optional<GlyphCut> find_glyph_cut(const POLY_STEP& outline, const CImage& page_image);

}  // namespace zelk
