// Two classifiers for the page parse that read no shapes: one looks a candidate up in the text layer of a PDF page,
// and the dummy gives the coarse class of an Arabic clump.
#pragma once

#include "engine/recognition/classifier_callbacks.h"

namespace zelk {

class CLetterCont;

// The letters must outlive their use. Null means that there are none.
void pdf_set_letters(const CLetterCont* letters);

CLASSIFIER_NAME pdf_init(const ClassifierSetup& setup);
void pdf_debug(int level);
int pdf_init_classifier();
void pdf_classify_grp(CLUMPGRP& group, const POLY_BASE_ILIST& outlines, CLASS_CH_LIST& answers);
void pdf_end_recog();

CLASSIFIER_NAME dummy_init(const ClassifierSetup& setup);
void dummy_debug(int level);
int dummy_init_classifier();
void dummy_classify_grp(CLUMPGRP& group, const POLY_BASE_ILIST& outlines, CLASS_CH_LIST& answers);
void dummy_end_recog();

}  // namespace zelk
