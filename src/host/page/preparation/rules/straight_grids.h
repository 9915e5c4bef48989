// Mends the hairlines of tables that stand straight.
#pragma once

#include <optional>

#include "host/image/components.h"
#include "host/page/preparation/edited_page.h"

namespace zelk {

// A threshold may leave of the rules of a grid anything from a few gaps to a few specks. Draws them whole where all can
// be told, or wipes off what is left of them. The page is bilevel, and `ink` are the components of its set pixels.
// Returns whether it changed the page; nothing where there is no such grid, or where its rules are bent.
std::optional<bool> mend_straight_grids(EditedPage page, const Components& ink, double text_height);

// Closes the gaps in the sides of a grid's cells and takes nothing away. Through a gap the cells of a table run
// together, and lone letters in them pass for dirt. The page is the same as above. Answers whether there were any gaps.
bool close_straight_grids(EditedPage page, const Components& ink, double text_height);

}  // namespace zelk
