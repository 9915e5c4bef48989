// Small underlined letters stand on their line, and hang together.
#pragma once

#include <optional>

#include "host/image/components.h"

namespace zelk {

// The ink without its underlines, if most letters hang together, as on a list of links. Their lines would pass for
// large letters. Only good for measuring: what touched the underline is cut off.
std::optional<Components> without_underlines(const CImage& draft, const Components& ink);

}  // namespace zelk
