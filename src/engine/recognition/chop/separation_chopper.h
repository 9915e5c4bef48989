// The chopper that parts a clump between its outlines, without cutting any.
#pragma once

#include "engine/model/model_fwd.h"

namespace zelk {

bool test_for_sep_chop(CLUMPGRP& group);

}  // namespace zelk
