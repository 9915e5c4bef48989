// Whether a character can lie where a candidate does. The checks of whole choices are members of CLASS_CH.
#pragma once

#include "engine/model/characters/ravlin.h"
#include "engine/model/model_fwd.h"

namespace zelk {

// True if the character does NOT fit the sublines of the candidate's start clump.
bool verify_sublines(Ravlin code, const CLUMPGRP& group);

}  // namespace zelk
