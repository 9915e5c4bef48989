// Groups objects into rows, as the letters of a line, and gives each row one colour. Measured alone, the letters of a
// black line come out in several dark shades, and each shade would become a layer.
#pragma once

#include <span>
#include <vector>

#include "engine/colour/mrc/foreground/objects.h"

namespace zelk {

struct ObjectRow {
  std::vector<const FgObject*> members;  // never empty; roughly from left to right
  tagRECT box;
  int color = 0;  // a palette index
};

// Of the objects that are text and were not dropped. `dpi` is the selector's.
std::vector<ObjectRow> chain_objects_into_rows(std::span<const FgObject> objects, int dpi);

// The objects have their palette indexes. With `split`, a row is cut where its colour plainly changes.
void assign_row_colors(std::vector<ObjectRow>& rows, const Palette& palette, int dpi, bool split);

}  // namespace zelk
