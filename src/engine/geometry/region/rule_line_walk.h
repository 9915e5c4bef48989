// A walk over the ruling lines of a whole page.
#pragma once

#include "engine/geometry/region/region.h"

namespace zelk {

// A region's own lines come before those of its children.
template <class Visit>
void for_each_rule_line(const POLY_BASE& root, Visit visit) {
  for_each_in_tree(root, [&](const POLY_BASE& node) {
    const POLY_REGN* region = node.as<POLY_REGN>();
    if (!region) return;
    for (const RULE_LINE& rule : region->lines) visit(rule);
  });
}

template <class Visit>
void for_each_rule_line(const POLY_BASE_LIST& tree, Visit visit) {
  for (const POLY_BASE& root : tree) for_each_rule_line(root, visit);
}

}  // namespace zelk
