// Cheap readings of the clumps from `first` up to `end`, which need no model of words. Null when there is none.
#pragma once

#include <memory>

#include "engine/model/model_fwd.h"

namespace zelk {

std::unique_ptr<WORD_CH> top_choice_search(CLUMP* first, CLUMP* end);
std::unique_ptr<WORD_CH> top_alpha_search(CLUMP* first, CLUMP* end);
std::unique_ptr<WORD_CH> top_cap_search(CLUMP* first, CLUMP* end);

}  // namespace zelk
