// The votes by which a word's surroundings correct what its own letters said about its weight. They run in this order.
#pragma once

#include "engine/style/weight/word_context.h"

namespace zelk::style {

// For bold: a word among bold words that is as dark as they are, or too short to tell.
void neighbour_bold_vote(WordContext& context);
// For bold a word with thicker stems than its family's, for regular one with the same. Fills the context's families.
void stem_mode_vote(WordContext& context);
// For regular: a lone bold word that is no darker than the words beside it.
void isolated_bold_vote(WordContext& context);
// For bold: the words that continue a bold run in the same stroke, and the last regular words of a bold line.
void bold_run_vote(WordContext& context);

}  // namespace zelk::style
