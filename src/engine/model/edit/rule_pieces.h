// A piece of a ruling line can end up in a clump, as where a rule runs through text.
#pragma once

#include "engine/geometry/outline/outline_node.h"

namespace zelk {

// Takes the outline, and all inside it, out of the ruling lines of its tree. Due before a clump's outline is cut or
// deleted, and while it is still in the tree.
void forget_rule_pieces(POLY_BASE& outline);

// Takes out of the ruling lines what is no longer in their tree. Due after steps that delete whole regions, as a piece
// can also lie inside an outline of such a region, and before anyone looks at the pieces again.
void forget_lost_rule_pieces(POLY_BASE_LIST& tree);

}  // namespace zelk
