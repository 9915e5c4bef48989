// Reads a word afresh from its candidates, and counts the readings that the dictionaries know.
#pragma once

#include <vector>

#include "engine/model/word/hypothesis.h"
#include "engine/recognition/langpack/model_tables.h"

namespace zelk {

class PFSM_FACTORY;
class POLY_REGN;

inline constexpr int no_reading = -1;

// Replaces the word's readings, valued for that stage, and chops its clumps to fit the characters that only a
// dictionary proposed. Answers the number of dictionary readings, or no_reading. `wildcards` may be null.
int watch_dict(WORDGRP& word, const PFSM_FACTORY& factory, const char* wildcards, WTREE_TYPES stage, POLY_REGN& region);

// The same without chopping; it answers 0 for a word without readings.
int watch_dict_plain(WORDGRP& word, const PFSM_FACTORY& factory, const char* wildcards, WTREE_TYPES stage,
                     POLY_REGN& region);

// The characters of its dictionary readings that no classifier saw and that nobody has chopped for yet.
std::vector<GRPNCH> open_proposals(const WORDGRP& word);
// Chops for those. True if there were any; the word must then be read again.
bool chop_for_proposals(WORDGRP& word, POLY_REGN& region);

}  // namespace zelk
