// Carries the removal of specks, tried out on copies, over to the real clumps.
#pragma once

#include "engine/model/model_fwd.h"

namespace zelk {

class POLY_REGN;

// `kept` is what nr_clump_range made of the clumps from `first` up to `end`. Each outline that it lacks goes to
// `removed` as a clump of its own, clumps left empty are destroyed, and the candidates take over the choices of their
// copies. Returns the range's first clump, or null if none is left.
CLUMP* remove_missing_outlines(CLUMP_LIST& kept, CLUMP* first, CLUMP* end, POLY_REGN& region, CLUMP_LIST& removed);

}  // namespace zelk
