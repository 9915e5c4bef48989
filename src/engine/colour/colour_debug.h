// Debug pictures of the colour steps; all go into the debug folder. A palette, where given, replaces the image's own.
#pragma once

#include <string_view>

#include "host/base/threshold.h"
#include "host/image/image.h"

namespace zelk {

inline BOOL_THRESHOLD cpparse_saveedgeimage{"cpparse_saveedgeimage", false};  // writes a debug file

bool save_pixels_image(const CImage& image, const Palette* palette, std::string_view name);
// Like a debug window: numbered through the run.
void display_pixels_image(const CImage& image, const Palette* palette, std::string_view title);
// Inverted, so that empty cells are white.
bool save_byte_map_image(const CImage& map, std::string_view name, const Palette* palette);

// One stage of a palette's reduction, when cpparse_savepalettaimage or cpparse_displaypalettaimage asks for it.
void show_palette_stage(const CImage& indexes, const Palette& palette, std::string_view stage);

}  // namespace zelk
