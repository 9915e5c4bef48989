// Finds the coloured areas of a scan, beside the pipeline of zone location.
#pragma once

#include "engine/face/page_engine.h"

namespace zelk {

// What the parse needs to know of a page that another thread is changing.
struct ColourParseRequest {
  const CImage* colour_image = nullptr;
  ImageSize page_size;
  Resolution page_resolution;
  bool textual_pdf = false;
};

struct ColourParse {
  POLY_BASE_LIST regions;
  std::optional<Palette> colour_table;
  CImage edge_cells;  // a pixel for each page cell; may be empty
};

// Touches nothing but the colour image, which it only reads.
ColourParse run_color_page_parse(const ColourParseRequest& request);

// The colour edges that decomposition is to know of: no lines, and none in the zones that the page has by now.
PageCellMap finish_colour_map(ColourParse& parse, const CPage& page);

// Whether a palette image changes its index so often that it must be a dithered or noisy scan.
bool is_scanned_palette_image(const CImage& image, const tagRECT* area = nullptr);

}  // namespace zelk
