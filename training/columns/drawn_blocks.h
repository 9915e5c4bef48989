// Texts, lists and addresses that stand beside each other.
#pragma once

#include <string>

#include "training/columns/drawn_tables.h"

namespace zelk::training {

// Both return what they have drawn.

// Lists of their own lengths, or blocks of a few lines such as addresses, most of one make.
std::string draw_blocks(Sheet& sheet, Area& area, const Entries& entries, Random& random);
// One list or text that goes on from column to column.
std::string draw_folded(Sheet& sheet, Area& area, const Entries& entries, Random& random);

}  // namespace zelk::training
