// Debug files and pictures of zone location. Each does nothing while its tunable is empty or 0.
#pragma once

#include <span>

#include "engine/face/page_engine.h"
#include "host/base/threshold.h"

namespace zelk {

// `name` is a template for the file's name. The image may be null.
void save_debug_image(const ARRAY_THRESHOLD& name, const CPage& page, const CImage* image);
void save_debug_tree(const ARRAY_THRESHOLD& name, POLY_BASE_LIST& tree);
void save_cell_map(PageCellMap& map, ImageSize cells);
// The image and zones that the check of a PDF page went by.
void save_pdf_parse_check(const CPage& page, std::span<const tagRECT> merged_zones);
// The baseline of every clump, line by line.
void save_baselines(const CPage* page, const POLY_BASE_ILIST& regions);
void show_colour_regions(TarvoFaceClass& face);

}  // namespace zelk
