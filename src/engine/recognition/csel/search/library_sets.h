// In which order the classes are tried for a segment.
#pragma once

#include <span>

#include "engine/recognition/csel/search/context.h"

namespace zelk::csel {

struct LineCodes {
  LineCode top = LineCode::none;
  LineCode bottom = LineCode::none;
};

LineCodes cs_line_codes(const cs_segment_struct& segment, int resolution_factor);

// The set for general text; `single` when the segment is known to be one character.
LibrarySet set_by_lines(LineCodes lines, bool single);

struct SearchOrder {
  ClassList proposed;                // by the quick classifier and the pre-classifier
  std::span<const ClassList> lists;  // of the library set for the segment's lines
};

SearchOrder choose_libset(const cs_work_struct& work, const cs_context_struct& context);

// Each appends those classes of its kind of mark that the list does not hold yet.
void cs_dash_classes(const cs_context_struct& context, ClassList& list);
void cs_high_mark_classes(const cs_context_struct& context, ClassList& list);
void cs_low_mark_classes(const cs_context_struct& context, ClassList& list);
void cs_comma_classes(bool is_high, const cs_context_struct& context, ClassList& list);

}  // namespace zelk::csel
