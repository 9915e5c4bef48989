// Tells a zero from the capital O where the search for words cannot.
#pragma once

#include "engine/recognition/langpack/word_poset.h"

namespace zelk {

// Of a lone ring, which in Portuguese may be an article. Penalises the readings that do not fit its width. To the
// classifiers both are one shape, and among letters the sequence decides, but here there is none: "É 0" was read as "É
// O", and "O tipo" as "0 tipo".
void settle_lone_ring(const WordPoset& slots, const WORDGRP& word);

// In codes such as "OX2" and "QKT0RW", and in formulas such as "CO2", where no other character tells what a ring is.
// Reads each ring by its width, if that is clear.
void settle_rings_in_codes(const WordPoset& slots, const WORDGRP& word);

// In the narrow faces of thermal printers both are alike, and a page with more zeros than Os teaches the former: the
// names "RESTORAN" and "TONYMOLY" were read as "REST0RAN" and "TONYM0LY".
void settle_zeros_among_capitals(const WordPoset& slots, const WORDGRP& word);

}  // namespace zelk
