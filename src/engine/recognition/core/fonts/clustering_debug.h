// Follows the fonts through the steps of clustering. Nothing here changes a result.
#pragma once

#include "engine/geometry/outline/outline_node.h"
#include "engine/model/model_fwd.h"

namespace zelk {

// These append to "font_boldness.txt" in the debug folder while fontmgr_debug_bold is set.
void dump_initial_fonts(const FONT_STAT_LIST& fonts);
void dump_fonts(const char* caption, const FONT_STAT_LIST& fonts);
// The font of the word at the corner of the area of interest: from `fonts`, or from font_mgr once that list is empty.
void dump_watched_word(const POLY_BASE_ILIST& regions, const FONT_STAT_LIST& fonts);
void finish_font_dump();

void log_final_fonts();

}  // namespace zelk
