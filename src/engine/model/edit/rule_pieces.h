// A piece of a ruling line can end up in a clump, as where a rule runs through text.
#pragma once

namespace zelk {

class POLY_BASE;

// Takes the outline, and all inside it, out of the ruling lines of its tree. Due before a clump's outline is cut or
// deleted, and while it is still in the tree.
void forget_rule_pieces(POLY_BASE& outline);

}  // namespace zelk
