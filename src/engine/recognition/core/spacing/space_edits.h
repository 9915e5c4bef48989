// Inserts and removes spaces, and measures gaps.
#pragma once

#include "engine/model/model_fwd.h"

namespace zelk {

// Along the slant when both fonts are italic, else between the boxes.
int italic_or_normal_gap(const CLUMPGRP& left, int left_font, const CLUMPGRP& right, int right_font);

}  // namespace zelk
