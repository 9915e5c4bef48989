// Mends a stroke that the scan has broken, by drawing across the narrow notch that the break leaves in an edge.
#pragma once

#include "engine/style/glyph/profiles.h"

namespace zelk::style {

// The longest line that is drawn in a small glyph, in 512ths of a pixel. It grows with the glyph.
enum class NotchReach { normal = 1792, wide = 2304 };

// Needs that side's profile, and leaves it as it was. True when a line was drawn.
bool profile_close_notch(MeasuredGlyph& glyph, GlyphSide side, NotchReach reach = NotchReach::normal);

}  // namespace zelk::style
