// The 91 bytes by which the networks know a character. Any number of threads may extract them.
#pragma once

#include <array>
#include <cstdint>
#include <optional>

#include "engine/recognition/zpx/shape/bitmap.h"

namespace zelk {

inline constexpr int zpx_direction_bin_count = 72;  // eight directions of the contour in each of 3 by 3 zones
inline constexpr int zpx_contour_length_feature = 72;
inline constexpr int zpx_first_concavity_feature = 73;
inline constexpr int zpx_feature_count = 91;

using ZPX_FEATURES = std::array<std::uint8_t, zpx_feature_count>;

// Nothing when the bitmap has no contour of any length, or very many.
std::optional<ZPX_FEATURES> zpx_extract_features(const ZPX_BITMAP& bitmap);

// The directions and the contour length. The bitmap is at least 3 by 3.
bool zpx_contour_direction_features(const ZPX_BITMAP& bitmap, ZPX_FEATURES& features);
// How deep the ink lies under the convex hull, in 18 stretches around the character.
void zpx_concavity_features(const ZPX_BITMAP& bitmap, ZPX_FEATURES& features);

}  // namespace zelk
