// Finds the photographs and drawings that the layout would mistake for something else.
#pragma once

#include <vector>

#include "host/page/figures/artwork.h"
#include "host/page/page.h"
#include "host/page/shape.h"

namespace zelk {

// The areas of a page that are plainly artwork. They do not overlap, and hold no line of text, though they may hold a
// few short labels.
std::vector<Vorn_Shape> find_figures(const PageImages& page);

// Makes a graphic zone of each, unless the descriptor, the page's zones or a PDF file say what lies there.
void add_figure_zones(CPage& page, PageDescriptor descriptor);

}  // namespace zelk
