// Finds the bold letters of style groups that are darker than their page, such as a heading's.
#pragma once

#include "engine/style/weight/bold_pass_state.h"

namespace zelk::style {

// Needs the word table.
void vote_class_stroke(BoldPassState& state);

}  // namespace zelk::style
