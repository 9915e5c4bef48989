// Letters of the Greek and Cyrillic alphabets that no Latin one has.
#pragma once

#include "engine/model/clump/candidate.h"

namespace zelk {

// Whether two classifiers agree on such a letter. The first one, CSEL, knows few of them, and without its vote a wide
// one seems to be several: "Ще" became "IЦе", and "Юдин" "I-Один".
bool is_clear_foreign_letter(const CLUMPGRP& group);

}  // namespace zelk
