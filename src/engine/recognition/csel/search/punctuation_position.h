// Hyphens, commas and periods have too little shape for the prototypes; their size and position decide.
#pragma once

#include "engine/recognition/csel/search/context.h"

namespace zelk::csel {

// True when the segment is such a mark, whether or not that gave an answer. Otherwise it has ruled out the classes of
// those marks that the segment cannot be.
bool cs_punct_by_position(cs_work_struct& work, cs_context_struct& context, SizeTable sizes);

}  // namespace zelk::csel
