// Cuts clumps where the letters of another reading of the page say that two characters meet.
#pragma once

#include <string_view>

#include "engine/model/model_fwd.h"
#include "host/base/threshold.h"

namespace zelk {

class POLY_REGN;
struct LETTER;

// Pixels by which a letter's edge may miss that of its ink.
inline INT_THRESHOLD precore_letter_margin{"precore_letter_margin", 3};

// Prefers the character among the candidate's equal choices, and notes the letter's style.
void confirm_by_letter(CLUMPGRP& group, char16_t ch, const LETTER& letter);

// Cuts between the two, or after `left` if they are the same letter. `it` stays on the left piece. `take_first` is
// content with any seam in the right place.
bool chop_between_letters(CLUMP_IT& it, const LETTER& left, const LETTER& right, bool take_first, POLY_REGN& region);

// Chops and joins the clumps from `first` up to `end` so that they spell the text, if they can be made to.
void spell_letter_string(CLUMP* first, CLUMP* end, std::u16string_view text, const LETTER& letter, POLY_REGN& region);

}  // namespace zelk
