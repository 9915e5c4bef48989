// Makes one quotation mark of two ticks, commas or angles, and curls straight quotes where the host asks for that.
#pragma once

#include "engine/model/word/hypothesis.h"
#include "engine/recognition/core/core_page.h"

namespace zelk {

// Leaves every region with a fresh path.
void fix_quotes_c(const CorePage& page);

// Gives a quote the form that it is printed in, if that can be told; true if it had another.
bool curl_quote_choice(const CLUMPGRP& group, CLASS_CH& choice);

// Does that along the paths of all regions if the host asks for it. Words that were classified anew need it again.
void curl_path_quotes(const CorePage& page);

// Reads all words of the region again and chooses its path.
void rewatch_region_words(POLY_REGN& region, const PFSM_FACTORY& factory);

}  // namespace zelk
