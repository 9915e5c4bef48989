// Letters that seem to be several: those of the Greek and Cyrillic alphabets that no Latin one has, and the "œ".
#pragma once

#include "engine/model/clump/candidate.h"

namespace zelk {

// Whether two classifiers agree on such a letter. The first one, CSEL, knows few of them, and without its vote a wide
// one seems to be several: "Ще" would become "IЦе", and "Юдин" "I-Один".
bool is_clear_foreign_letter(const CLUMPGRP& group);

// An "œ" of a French page that CSEL sees, and PCC at least among others. Its halves are sound letters, too, and make
// words: "sœur" would become "soeur" or "sceur".
bool is_ligature(const CLUMPGRP& group);

}  // namespace zelk
