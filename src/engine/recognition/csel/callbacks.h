// CSEL, the main shape classifier, as the classifier registry calls it. It keeps one engine for the process.
#pragma once

#include <span>

#include "engine/geometry/outline/outline_node.h"
#include "engine/model/choice/classifier_name.h"
#include "engine/model/model_fwd.h"
#include "host/language/languages.h"

namespace zelk {

class PIXELS;

// Starts the engine afresh. A `dpi` of 0 and an empty list keep what was set before; the files are always those of the
// host's data folder, and the last two arguments are not used. UNKNOWN, after a warning, when the files are unusable;
// the classify callbacks then do nothing.
CLASSIFIER_NAME csel_init(const char* path, int dpi, std::span<const LANGUAGES> languages, bool first_call,
                          const char16_t* characters);

void csel_debug(int level);

// Inserts its choices into `answers` and sets the candidate's slant votes and bad_sublines. `image` is the candidate's
// box with 1 as ink, and is not changed. Returns the number of answers that it considered.
int csel_classify_pixels(PIXELS& image, CLUMPGRP& group, int font, CLUMP_LIST* region_clumps, POLY_BASE_ILIST* outlines,
                         CLASS_CH_LIST& answers, CLASS_CH_LIST* current_choices);

// Sets the choice's csel_rating, from 0 for a perfect match to 124.
int csel_classify_pixels_as(PIXELS& image, CLUMPGRP& group, int font, CLASS_CH& choice, CLUMP_LIST* region_clumps,
                            POLY_BASE_ILIST* outlines, CLASS_CH_LIST& answers);

// Releases the engine and its data, until the next csel_init.
void csel_end_recog();

}  // namespace zelk
