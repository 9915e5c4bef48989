// The fixed order of steps from a page image to its zones.
#pragma once

#include "engine/face/page_engine.h"

namespace zelk {

// `face` is new, stored with its page and has its classifier chosen. Answers the first failure of a step, or what
// made the run stop: the progress callback's answer or the cancel code.
RECERR decomposition_pipeline(TarvoFaceClass& face);

// Decomposes the page image into regions and blocks their text into lines. `cell_map` may be empty.
RECERR text_decomp_step(TarvoFaceClass& face, PageCellMap& cell_map, bool table_text_apart);

// Deletes the page's graphic zones, and marks the cells they covered in the zone cell map.
void build_zone_cell_map(TarvoFaceClass& face);
// Moves the zone cell map, if there is one, into `cell_map`.
void merge_zone_cell_map(TarvoFaceClass& face, PageCellMap& cell_map);

}  // namespace zelk
