// Offers the letters that look like a classifier's answer once their descender is damaged.
#pragma once

#include "engine/model/model_fwd.h"

namespace zelk {

class POLY_REGN;

// True if it added a choice.
bool add_descender_alternatives(CLUMPGRP& group, int font, const POLY_REGN& region);
// For all its candidates.
bool add_word_descender_alternatives(WORDGRP& word, const POLY_REGN& region);

}  // namespace zelk
