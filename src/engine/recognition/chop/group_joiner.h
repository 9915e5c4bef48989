// Joins neighbouring candidate characters that may be the pieces of one broken letter.
#pragma once

#include "engine/model/model_fwd.h"

namespace zelk {

class CLASS_MGR;
class POLY_REGN;

// The new candidate over both, classified and scored; null when joining is off or it scores too badly.
CLUMPGRP* make_joined_group(CLUMPGRP& left, CLUMPGRP& right, int font, int vintage, POLY_REGN& region,
                            CLASS_MGR& classifiers);

}  // namespace zelk
