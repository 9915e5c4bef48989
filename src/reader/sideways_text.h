#pragma once

#include <functional>
#include <span>

#include "host/page/page.h"
#include "reader/sideways_lines.h"

namespace zelk::reader {

// Gives each of the lines that were kept from layout a zone, unless it stands in a table's cell.
void add_sideways_zones(CPage& page, std::span<const SidewaysLine> lines);

// Reads what is set sideways on a page that is read otherwise: a note in the margin, the title of a chart's axis, the
// headings of a table's narrow columns. `lines` are those that were kept from layout. The upright lines that were
// missed on a PDF page are read along with it. `read` fills in the letters of a page that holds all this text, turned
// upright.
void read_sideways_text(CPage& page, std::span<const SidewaysLine> lines, const std::function<void(CPage&)>& read);

}  // namespace zelk::reader
