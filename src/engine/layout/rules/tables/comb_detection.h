// A comb field of a form is a box that short upright teeth divide into a box for each character.
#pragma once

#include "engine/layout/rules/removal/search_context.h"

namespace zelk {

// If the outline was such a field, marks as comb_tooth the teeth among the pieces that cutting out `rules` has left.
void mark_comb_teeth(const LineSearch& search, const POLY_STEP& outline, bool is_rectangular,
                     const RULE_LINE_LIST& rules, POLY_BASE_LIST& pieces);

}  // namespace zelk
