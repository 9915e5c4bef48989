// Takes the ruling lines out of one outline.
#pragma once

#include "engine/layout/rules/removal/search_context.h"

namespace zelk {

// Replaces the chain-code outline at `walk` by its strokes, its other ink, what lay inside it and the regions that
// its lines enclose; with no line in it, only its inside is searched. The walk then stands on what is to be examined
// next. Lines of `direction` are looked for first. They go to `upper_rules` if given, and else into the tree.
void attempt_line_removal(const LineSearch& search, POLY_STEP_DIR direction, POLY_BASE_IT& walk,
                          RULE_LINE_LIST* upper_rules = nullptr);

}  // namespace zelk
