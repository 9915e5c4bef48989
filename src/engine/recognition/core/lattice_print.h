// Spares a word the searches when its candidates are as they were when its readings were found. A word is read after
// every step that may have changed something, and one time in three nothing has.
#pragma once

#include <cstdint>
#include <optional>

#include "engine/model/model_fwd.h"
#include "engine/recognition/langpack/word_poset.h"
#include "host/language/languages.h"

namespace zelk {

class POLY_REGN;

// Stands for all that the searches look at, if no wildcards are allowed. Never 0.
std::uint64_t lattice_print(const WORDGRP& word, const POLY_REGN& region, std::optional<LANGUAGES> dictionaries);

// Puts the word's readings back in the order in which the searches filed them, and finds their slots.
void refile_readings(WORDGRP& word, WordPoset& slots);

}  // namespace zelk
