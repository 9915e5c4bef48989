// Makes the ZPX engine one of the classifiers.
#pragma once

#include <string>

#include "engine/recognition/classifier_callbacks.h"
#include "engine/recognition/zpx/passes/char_record.h"

namespace zelk {

// The data comes from the host's data folder, whatever path the setup names.
CLASSIFIER_NAME zpx_init(const ClassifierSetup& setup);
void zpx_debug(int level);
void zpx_classify_pixels(const Glyph& glyph, CLASS_CH_LIST& answers);
void zpx_end_recog();

// A record for the engine of a bilevel image (1 for ink) that lies at (left, top) on the page.
ZPX_CHAR zpx_char_of(const PIXELS& image, int left, int top);
// A reading of the engine in Unicode; may be empty.
std::u16string zpx_text_of(const ZPX_GUESS& guess);

}  // namespace zelk
