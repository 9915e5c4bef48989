// Turns what the search found into a short, ordered list of answers.
#pragma once

#include "engine/recognition/csel/answer.h"
#include "engine/recognition/csel/search/context.h"

namespace zelk::csel {

// Never empty: without candidates it holds the reject. The join code comes last when the segment may be two letters.
AnswerList cs_work_finish(cs_work_struct& work, const cs_context_struct& context);

// The score from which a candidate with this code is sure to be cut from the list, given the scores so far.
int score_horizon(Ravlin code, const cs_work_struct& work, const cs_context_struct& context);

}  // namespace zelk::csel
