// Gives the new ruling lines of an outline their final kinds and their place in the tree.
#pragma once

#include "engine/layout/rules/removal/search_context.h"

namespace zelk {

// A vertical line that passes through several characters is a streak or a fold, not a rule.
void mark_lines_through_text(RULE_LINE_LIST& rules, const POLY_BASE_LIST& characters);

// The lines along the sides of a rectangular outline are its borders.
void mark_border_lines(RULE_LINE_LIST& rules, const I2BOX& rectangle, Resolution dpi);

// Moves each line, and each line outline, to the first of `target` and its ancestors that it lies in. A line in the
// margin of the page is dropped. What finds no place stays in `results`.
void place_rule_lines(const LineSearch& search, POLY_BASE* target, RemovalResults& results);

}  // namespace zelk
