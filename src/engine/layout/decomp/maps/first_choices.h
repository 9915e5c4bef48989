// A first reading of each clump by itself, which helps to tell letters from noise before there are lines.
#pragma once

#include "engine/model/model_fwd.h"
#include "engine/run/parse_flags.h"

namespace zelk {

class CLASSAPI;

// Gives each clump that has no candidate character one of its own. A sure reading marks a descender, and makes a ragged
// clump smooth. Without a classifier the choice is "." or "X" by shape alone, and there is none if no flag is set.
void classify_clumps(CLUMP_LIST& clumps, CLASSAPI* classifier, ParseFlags flags);

}  // namespace zelk
