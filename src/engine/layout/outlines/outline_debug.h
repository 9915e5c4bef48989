// Pictures of the page that is being decomposed, for the debug windows of several steps.
#pragma once

#include <memory>
#include <string_view>

#include "engine/geometry/outline/outline_node.h"
#include "host/services/debug_window.h"

namespace zelk {

// The page that display_decomp_image shows; null for none. It must outlive its use.
void hold_decomp_image(const PIXELS* image);
// A new window with that page in it; null when none is held.
std::unique_ptr<MANWIN> display_decomp_image(std::string_view title);

// Characters green, ruling lines red, regions blue, the rest cyan.
void show_outline_kinds(std::string_view title, const PIXELS& image, const POLY_BASE_LIST& tree);

}  // namespace zelk
