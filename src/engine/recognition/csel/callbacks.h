// CSEL, the main shape classifier, as the classifier registry calls it. It keeps one engine for the process.
#pragma once

#include "engine/recognition/classifier_callbacks.h"

namespace zelk {

// Starts the engine afresh. A `dpi` of 0 and an empty list keep what was set before; the files are always those of the
// host's data folder. UNKNOWN, after a warning, when the files are unusable;
// the classify callbacks then do nothing.
CLASSIFIER_NAME csel_init(const ClassifierSetup& setup);

// After csel_init: whether it can work, and could also in each of these languages alone. Warns of unusable files.
bool csel_can_read(std::span<const LANGUAGES> languages);

void csel_debug(int level);

// Inserts its choices into `answers` and sets the candidate's slant votes and bad_sublines. The image is not changed.
void csel_classify_pixels(const Glyph& glyph, CLASS_CH_LIST& answers);

// Sets the choice's csel_rating, from 0 for a perfect match to 124.
void csel_classify_pixels_as(const Glyph& glyph, CLASS_CH& choice, CLASS_CH_LIST& answers);

// Releases the engine and its data, until the next csel_init.
void csel_end_recog();

}  // namespace zelk
