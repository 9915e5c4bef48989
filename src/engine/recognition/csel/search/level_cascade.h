// The four levels of prototypes that a class may have in front of its quick ones. A segment must pass every level.
#pragma once

#include "engine/recognition/csel/search/context.h"

namespace zelk::csel {

// May answer directly, lower the class's score, or rule out this class and others.
void cs_test_class(ClassId id, cs_work_struct& work, const cs_context_struct& context);

// The same cascade with wider limits and no side effects, for a segment that nothing else would take.
bool passes_loosely(const ShapeClass& shape_class, const ShapeVector& shape);

}  // namespace zelk::csel
