// Word readings point at choices, and are only remade some time after the choices have changed. So a combined choice
// that any reading has used outlives its removal, until the document ends.
#pragma once

#include "engine/model/model_fwd.h"

namespace zelk {

// Takes the choice from the candidate.
void retire_choice(CLUMPGRP& group, CLASS_CH& choice);
void release_retired_choices();

}  // namespace zelk
