// Finds the coloured areas of a scan.
#pragma once

#include "engine/face/control/page_engine.h"

namespace zelk {

struct ColourParse {
  PageCellMap cell_map;
  std::optional<Palette> colour_table;
};

// Runs beside the pipeline, which changes the pixels of `page_image` meanwhile: only its measures may be read.
ColourParse run_color_page_parse(const CImage& colour_image, const PIXELS& page_image, POLY_BASE_LIST& colour_regions);

}  // namespace zelk
