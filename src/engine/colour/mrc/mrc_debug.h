// Debug pictures of the MRC steps.
#pragma once

#include <span>
#include <string_view>

#include "host/image/image.h"

namespace zelk {

class CPage;

// These write NAME.png into the debug folder, while imf_MRC_savelayers or mrc_showsteps is set.
void save_layer_picture(std::string_view name, const CImage& image);
void save_step_picture(std::string_view name, const CImage& image);

// The callers of these keep the switches.
void save_leftover_picture(const CPage& page, const CImage& leftover);
void show_rects(std::string_view title, const CImage& image, std::span<const tagRECT> rects);

}  // namespace zelk
