// Makes one quotation mark of two ticks, commas or angles, and curls straight quotes where the host asks for that.
#pragma once

#include "engine/model/word/hypothesis.h"
#include "engine/recognition/core/core_page.h"

namespace zelk {

// Leaves every region with a fresh path.
void fix_quotes_c(const CorePage& page);

// Merges two adjacent marks into one clump if they are the halves of a quotation mark. That deletes their candidates,
// so the word must be read again. `next` is the choice that follows in the word, or null.
bool join_quote_pair(GRPNCH first, GRPNCH second, const CLASS_CH* next, const WordContext& context);

// Turns a straight quote into an opening or closing one if its shape tells which; true if it did.
bool curl_quote_choice(const CLUMPGRP& group, CLASS_CH& choice);

// Reads all words of the region again and chooses its path.
void rewatch_region_words(POLY_REGN& region, const PFSM_FACTORY& factory);

}  // namespace zelk
