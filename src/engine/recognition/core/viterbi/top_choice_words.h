// Cheap readings of the clumps from `first` up to `end`, which need no model of words. Null when there is none.
#pragma once

#include <memory>

#include "engine/model/choice/classifier_name.h"
#include "engine/model/model_fwd.h"

namespace zelk {

class POLY_REGN;

// The best segmentation, read by each candidate's best choice.
std::unique_ptr<WORD_CH> top_choice_search(CLUMP* first, CLUMP* end);

// The same by one classifier's choices.
struct MixWeights {
  float segmentation = 0;
  float classification = 0;
  float adaptive = 0;
};
std::unique_ptr<WORD_CH> top_mix_search(CLUMP* first, CLUMP* end, const POLY_REGN& region, CLASSIFIER_NAME classifier,
                                        MixWeights weights);

// Letters only, or capitals only, with as few punctuation marks as will do and at most two on either side.
std::unique_ptr<WORD_CH> top_alpha_search(CLUMP* first, CLUMP* end);
std::unique_ptr<WORD_CH> top_cap_search(CLUMP* first, CLUMP* end);

}  // namespace zelk
