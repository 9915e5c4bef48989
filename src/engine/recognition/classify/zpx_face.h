// Makes the ZPX engine one of the classifiers.
#pragma once

#include "engine/recognition/classify/callbacks.h"

namespace zelk {

CLASSIFIER_NAME zpx_init(const ClassifierSetup& setup);
void zpx_debug(int level);
void zpx_classify_pixels(const Glyph& glyph, CLASS_CH_LIST& answers);
void zpx_end_recog();

}  // namespace zelk
