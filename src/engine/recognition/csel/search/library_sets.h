// In which order the classes are tried for a segment.
#pragma once

#include <span>

#include "engine/recognition/csel/search/context.h"

namespace zelk::csel {

// Sets the lines at the segment's top and bottom.
void cs_line_codes(cs_work_struct& work, const cs_context_struct& context);

struct SearchOrder {
  ClassList proposed;                // by the quick classifier and the pre-classifier
  std::span<const ClassList> lists;  // of the library set for the segment's lines
};

SearchOrder choose_libset(const cs_work_struct& work, const cs_context_struct& context);

// Appends those classes of a set of marks that the list does not hold yet.
void append_mark_classes(LibrarySet marks, const cs_context_struct& context, ClassList& list);

}  // namespace zelk::csel
