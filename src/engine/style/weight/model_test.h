// Judges the weight of a single letter by the bold model.
#pragma once

#include "engine/style/weight/bold_pass_state.h"

namespace zelk::style {

// Gives all letters of a style group the face that recognition found in twice as many of them, or none. The face picks
// the model's tables.
void vote_class_face_bits(PageAnalysis& analysis);

// Marks the letter at `position` bold when it is nearer to the model's bold samples than to its regular ones.
void model_bold_test(const BoldPassState& state, int position);

}  // namespace zelk::style
