// AMM, the adaptive classifier: it learns the shapes of the document from the characters that have been accepted.
#pragma once

#include "engine/recognition/classifier_callbacks.h"

namespace zelk {

CLASSIFIER_NAME amm_init(const ClassifierSetup& setup);
void amm_debug(int level);
int amm_init_classifier();
int amm_adapt_to_pixels(const Glyph& glyph, const CLASS_CH& accepted);
void amm_classify_pixels(const Glyph& glyph, CLASS_CH_LIST& answers);
void amm_classify_pixels_as(const Glyph& glyph, CLASS_CH& proposed, CLASS_CH_LIST& answers);
void amm_end_recog();

}  // namespace zelk
