// Gathers the outlines above one rule that might be strokes of a pen.
#pragma once

#include <vector>

#include "engine/geometry/outline/outline_node.h"
#include "engine/layout/records/cell_map.h"
#include "engine/model/model_fwd.h"
#include "host/base/threshold.h"

namespace zelk {

// The least size of a signature in pixels, by which its strokes are measured too.
inline INT_THRESHOLD pparse_signature_width{"pparse_signature_width", 100};
inline INT_THRESHOLD pparse_signature_height{"pparse_signature_height", 50};

struct SignatureStrokes {
  std::vector<POLY_BASE*> outlines;  // marked long_stroke and large_stroke as they deserve
  std::vector<CLUMP*> clumps;        // those that they belong to, marked in_signature
};

// `seed` is a strip along the top of the rule, and ends where the rule does.
SignatureStrokes collect_signature_strokes(POLY_REGN& block, const CellMap& map, const I2BOX& seed);

}  // namespace zelk
