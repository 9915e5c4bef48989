// Mends the hairlines of tables.
#pragma once

#include "host/image/components.h"
#include "host/page/preparation/edited_page.h"

namespace zelk {

// Closes the gaps in the thin rules of a grid, which a threshold leaves as rows of dots and dashes, or wipes off what
// is left of them if that is too little. The page is bilevel, and `ink` are the components of its set pixels. False
// where there is no such grid.
bool mend_broken_grids(EditedPage page, const Components& ink, double text_height);

}  // namespace zelk
