// The first filling of a block's maps: each clump gets a kind from its shape and its neighbours, and is painted so.
#pragma once

#include "engine/geometry/outline/outline_node.h"
#include "engine/layout/records/cell_map.h"
#include "engine/model/model_fwd.h"
#include "engine/run/parse_flags.h"

namespace zelk {

class CPage;
class PIXELS;

// What is known about the page beyond its outlines.
struct PageEvidence {
  int dpi = 0;
  ParseFlags flags = {};
  bool prepared_tree = false;
  const PIXELS* noise_map = nullptr;
  int noise_map_scale = 1;            // page pixels for each of its own
  const CellMap* pdf_text = nullptr;  // of a PDF page with a text layer, which then decides what is text
};

// `children` and `clumps` are the block's; the neighbourhood search must have run.
void compute_maps(const POLY_BASE_LIST& children, CLUMP_LIST& clumps, const PageEvidence& page, TTBK_INFO& maps);

// A map of the whole page with the cells under the letters of its text layer marked.
CellMap compute_maps_from_PDF_text(const CPage& page, I2COORD cells);

}  // namespace zelk
