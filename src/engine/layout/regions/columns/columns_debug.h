// Pictures of column estimation, drawn while `regntidy_display_layers` is set.
#pragma once

#include "engine/layout/regions/columns/segments.h"

namespace zelk {

// Each line's box and band.
void show_text_lines(const ColumnSegments& segments);
// The columns with the floating segments, the normal ones and the overlap boxes.
void show_layers(const COLUMN_LIST& columns, const ColumnSegments& segments);
void show_layer_lists(const COLUMN_LIST& aligned, const COLUMN_LIST& floating, const COLUMN_LIST& main);

}  // namespace zelk
