// Cuts clumps along their seams.
#pragma once

#include "engine/model/model_fwd.h"

namespace zelk {

class CLASSAPI;
class POLY_REGN;
class TEXT_LINE;

// Cuts the clump at `it`, which must have a successor, and leaves `it` on the last piece. The classifier may be null.
void vchop_prechop_clump(CLUMP_IT& it, CLUMP_LIST& clumps, TEXT_LINE& line, CLASSAPI* classifier, POLY_REGN& region);

}  // namespace zelk
