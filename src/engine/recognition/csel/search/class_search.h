// Compares a segment with the library's classes, until one is certain or all likely ones have a score.
#pragma once

#include <span>

#include "engine/recognition/csel/search/context.h"

namespace zelk::csel {

// The search through the segment's library set.
void cs_search_candidates(cs_work_struct& work, const cs_context_struct& context);

// Tests those of the classes that are still open and whose aspect range admits the segment.
void cs_test_class_list(std::span<const ClassId> classes, cs_work_struct& work, const cs_context_struct& context);

// Tests the quick prototypes of the classes and of their groups, whatever the aspect.
void cs_search_groups(std::span<const ClassId> classes, cs_work_struct& work, const cs_context_struct& context);

// A last, lenient search for a rejected segment that must be a character.
void cs_search_all(cs_work_struct& work, const cs_context_struct& context);

}  // namespace zelk::csel
