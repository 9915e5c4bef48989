// Tests of the line cutter that judge an outline as a whole.
#pragma once

#include "engine/geometry/outline/chain_outline.h"

namespace zelk {

// Whether an outline is a bar that carries upward teeth, or else the first reason why not.
enum class DashProfile { toothed_bar, wrong_height, no_low_bar, thin_bar, few_teeth };

DashProfile short_dash_profile_code(const POLY_STEP& outline);
inline bool has_short_dash_profile(const POLY_STEP& outline) {
  return short_dash_profile_code(outline) == DashProfile::toothed_bar;
}

// Such a bar of the size of a word, as in Arabic.
bool is_short_dash_outline(const POLY_STEP& outline, int dpi);

}  // namespace zelk
