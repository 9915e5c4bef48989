// Tools for measuring the engine, which take the boxes in pxy_grid as the truth.
#pragma once

#include "engine/recognition/classify/callbacks.h"

namespace zelk {

// The classifier that answers with the true character of a candidate.
CLASSIFIER_NAME pclass_init(const ClassifierSetup& setup);
void pclass_classify_pixels(const Glyph& glyph, CLASS_CH_LIST& answers);
void pclass_end_recog();

}  // namespace zelk
