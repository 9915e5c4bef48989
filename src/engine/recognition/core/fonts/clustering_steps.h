// The steps of cluster_word_fonts that lie in files of their own, and the walk that they share.
#pragma once

#include "engine/model/font/font_manager.h"
#include "engine/recognition/core/fonts/drift_grid.h"

namespace zelk {

// Over the fonts of font_mgr, in the order of their numbers.
template <class Visit>
void for_each_font(Visit visit) {
  for (int index = 1; index < font_mgr.slot_count(); ++index) visit(*font_mgr.nfont_from_index(index));
}

// One pass in reading order: a word stays with the font of the word before, finds an earlier one or opens a new one.
// A font's index is its place in the list, from 1.
FONT_STAT_LIST make_initial_fonts(const POLY_BASE_ILIST& regions, CLASSIND& classes, DRIFT_GRID& grid);

// These two choose among the fonts of font_mgr. The first reconsiders the words that differ from a neighbour.
void fix_odd_words(const POLY_BASE_ILIST& regions, DRIFT_GRID& grid);
void assign_fontless_words(const POLY_BASE_ILIST& regions, DRIFT_GRID& grid);

// Measures the kerns, spaces and digit pitch of each font, and notes on a text line where its own differ.
void compute_font_spacing(const POLY_BASE_ILIST& regions);

}  // namespace zelk
