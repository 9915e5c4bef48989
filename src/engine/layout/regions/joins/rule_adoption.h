// Horizontal rules that go on from the end of a text line, as the blanks of a form do.
#pragma once

#include "engine/geometry/region/region.h"
#include "engine/layout/regions/tidy_page.h"

namespace zelk {

// Each region takes such rules into its box and its list, unless they are borders or separate blocks of text.
void adopt_underline_rules(const TidyPage& page);

// Rules lead on from (nearly) all lines of one of the two, as in a form or a table of contents.
bool regions_linked_by_rules(const POLY_REGN& left, const POLY_REGN& right, int dpi);

}  // namespace zelk
