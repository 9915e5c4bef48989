// Full stops and commas that stand under the arm of the letter before them, as in "r.", "y," and an italic "f.".
#pragma once

#include "engine/model/model_fwd.h"

namespace zelk {

class POLY_STEP;

// The mark may be an outline of the letter's own clump, or lie in the next one. The letter's sublines must be known.
bool stands_under_arm(const POLY_STEP& mark, const CLUMP& letter);

// Whether the letter reads as another one, or better, with the mark than alone. A broken "L" does, but not "y,".
bool needs_mark(const CLUMPGRP& letter, const CLUMPGRP& with_mark);

}  // namespace zelk
