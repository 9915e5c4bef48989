// Makes the host's PCC one of the engine's classifiers.
#pragma once

#include "engine/recognition/classifier_callbacks.h"

namespace zelk {

CLASSIFIER_NAME pcc_init(const ClassifierSetup& setup);
void pcc_debug(int level);
// Also marks the candidate as pcc_fragment or pcc_certain.
void pcc_classify_pixels(const Glyph& glyph, CLASS_CH_LIST& answers);
// The rating comes as an answer; `proposed` is not changed.
void pcc_classify_pixels_as(const Glyph& glyph, CLASS_CH& proposed, CLASS_CH_LIST& answers);
void pcc_end_recog();

struct JoinedStrokes {
  bool changed = false;
  bool pcc_reserved = false;  // a further bit of PCC's answer, which nothing reads
};

// Has PCC join the broken strokes in the candidate's image.
JoinedStrokes join_image(PIXELS& image, const CLUMPGRP& group);

}  // namespace zelk
