// The two tree walks that rebuild the nesting after a cut.

#include "engine/layout/rules/cutter/subtree_marks.h"

#include "engine/layout/outlines/outline_nesting.h"

namespace zelk {

void mark_subtree(POLY_BASE_LIST& outlines) {
  for (POLY_BASE& outline : outlines) {
    for_each_in_tree(outline, [](POLY_BASE& node) { node.set_custom_flag(POLY_CUSTOM::working_mark); });
  }
}

void reparent_marked(POLY_BASE_LIST& outlines, POLY_BASE_LIST& candidates) {
  for (POLY_BASE& outline : outlines) {
    if (!outline.custom_flag(POLY_CUSTOM::working_mark)) continue;
    reparent_marked(outline.children, candidates);
    adopt_contained(outline, candidates);
  }
}

}  // namespace zelk
