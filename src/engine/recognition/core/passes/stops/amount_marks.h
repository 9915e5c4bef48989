// In small scans a comma is often no larger than a point: "6,750.97" would be read as "6.750.97", and the German
// "6.750,97" likewise.
#pragma once

#include "engine/geometry/outline/outline_node.h"

namespace zelk {

// Reads worn marks before cents as all points or all commas, whichever the page's marks together look like.
// `depth_is_known` if restore_hanging_commas has told them.
void tell_worn_marks_together(const POLY_BASE_ILIST& regions, bool depth_is_known);

// No amount has the same mark before its thousands and before its cents. Where it was read so, the sizes of these
// marks tell which is the comma, or the other amounts in the column.
void tell_thousands_from_cents(const POLY_BASE_ILIST& regions);

}  // namespace zelk
