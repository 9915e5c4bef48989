// Grows the painted cells of a block into connected areas, from which its regions are traced.
#pragma once

#include "engine/layout/records/cell_map.h"
#include "engine/model/model_fwd.h"
#include "engine/run/parse_flags.h"

namespace zelk {

class PIXELS;

// Marks the text, and the space between each text clump and its neighbours, as text_area. It stops at lines,
// pictures, text of the other direction and walls of noise; with a `line_map`, also wherever that is 0.
void spread_text(int dpi, const CLUMP_LIST& clumps, CellMap& map, ParseFlags flags, const ValueMap* line_map = nullptr);

// Marks short gaps between non-text cells as bridged.
void spread_nontext(CellMap& map, bool rows_only = false);

// Makes noise of the bridged cells that lie on noise. The map has one pixel for `scale` of the page, and may be null.
void spread_speckle(CellMap& map, const PIXELS* noise_map, int scale);

}  // namespace zelk
