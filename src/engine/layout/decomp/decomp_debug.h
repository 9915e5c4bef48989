// Traces and pictures of page decomposition. None of them changes anything.
#pragma once

#include <memory>
#include <source_location>
#include <string_view>

#include "host/services/debug_window.h"

namespace zelk {

// Logs the caller's position while decomposition is being traced.
void trace_point(std::source_location where = std::source_location::current());

// The page that display_decomp_image shows; null for none. It must outlive its use.
void hold_decomp_image(const PIXELS* image);
// A new window with that page in it; null when none is held.
std::unique_ptr<MANWIN> display_decomp_image(std::string_view title);

}  // namespace zelk
