// Cuts the accent off the top of a letter.
#pragma once

#include <optional>

#include "engine/recognition/zpx/shape/bitmap.h"

namespace zelk {

// What stands above a gap or a waist in the upper half, cropped; nothing when there is neither. The horn of a
// Vietnamese letter reaches up beside its accent, and is taken out.
std::optional<ZPX_BITMAP> zpx_accent_zone_image(const ZPX_BITMAP& letter, bool has_horn);

}  // namespace zelk
