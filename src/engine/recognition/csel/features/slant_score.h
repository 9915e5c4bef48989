// Judges whether a recognised letter leans more or less than that letter usually does.
#pragma once

#include "engine/model/characters/ravlin.h"

namespace zelk::csel {

bool cs_is_ascii_alnum(Ravlin code);

// In 256ths of a deviation: positive votes for italic, negative for upright.
int cs_slant_score(int slant_class, Ravlin code);

}  // namespace zelk::csel
