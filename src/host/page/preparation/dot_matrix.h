// Joins the dots of a dot-matrix printer into strokes. Left apart they pass for tiny letters, or for dithering.
#pragma once

#include <optional>

#include "host/image/components.h"

namespace zelk {

// A full stop, the dot of an i, or one of a printer, of a leader or of a halftone.
bool is_round_dot(const Component& shape);

// The page in grey, its letters whole and their strokes smooth; nothing unless it is printed in dots. `page` is
// bilevel, and `ink` are its components.
std::optional<CImage> with_dots_joined(const CImage& page, const Components& ink);

}  // namespace zelk
