// Tells a zero from the capital O where the search for words cannot.
#pragma once

#include "engine/recognition/langpack/word_poset.h"

namespace zelk {

// Reads a ring by its width, if that is clear and no word or number says what it is: in a code such as "OX2" or
// "QKT0RW", in a formula such as "CO2", and where it stands alone, as the Portuguese article does. To the classifiers
// both are one shape: "É 0" was read as "É O", and "O tipo" as "0 tipo".
void settle_rings(const WordPoset& slots, const WORDGRP& word);

// In the narrow faces of thermal printers both are alike, and a page with more zeros than Os teaches the former: the
// names "RESTORAN" and "TONYMOLY" were read as "REST0RAN" and "TONYM0LY".
void settle_zeros_among_capitals(const WordPoset& slots, const WORDGRP& word);

}  // namespace zelk
