// Compares fonts, merges those that are the same, and decides which are bold.
#pragma once

#include "engine/geometry/outline/outline_node.h"
#include "engine/model/model_fwd.h"

namespace zelk {

// Positive when more of the language pack's classes agree in weight than differ. `with_drift` lets darker or lighter
// print explain a difference.
int compare_font_boldness(const FONT_STAT& a, const FONT_STAT& b, bool with_drift);

// Merges a font into the most similar master before it in its list, if there is one. It stays in the list.
bool try_merge_font(FONT_STAT& font, bool with_drift);
void merge_initial_fonts(FONT_STAT_LIST& fonts, bool with_drift);

// Tells the fonts how much wider than designed the page's print is. A blurred scan has heavier regular type than the
// bold type of a sharp one.
void measure_ink_spread(FONT_STAT_LIST& fonts);

// Gives every master a bold vote, such that the bold fonts are heavier than the regular ones.
void unify_boldness(FONT_STAT_LIST& fonts);
// In a book the main font is regular, and so are those that share lines with others.
void fonts4books(FONT_STAT_LIST& fonts, const POLY_BASE_ILIST& regions);

}  // namespace zelk
