// Turns the coloured rows into layers of a single colour each.
#pragma once

#include <span>
#include <vector>

#include "engine/colour/mrc/foreground/object_rows.h"
#include "engine/colour/mrc/page_layer.h"

namespace zelk {

// Erases the dropped objects and the rows that are mere specks, so that they fall to the background.
void remove_small_rows_from_selector(std::vector<ObjectRow>& rows, std::span<const FgObject> objects, CImage& selector);

// The ruling lines among `objects` join the rows. The layers' rectangles are in pixels of the selector.
std::vector<PageLayer> build_row_layers(std::vector<ObjectRow> rows, std::span<const FgObject> objects,
                                        const CImage& selector, const Palette& palette);

}  // namespace zelk
