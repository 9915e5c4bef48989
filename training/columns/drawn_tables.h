// Tables of any columns.
#pragma once

#include <string>

#include "training/columns/entries.h"
#include "training/columns/sheet.h"

namespace zelk::training {

// The part of a page that is being filled.
struct Area {
  float left = 0;
  float right = 0;
  float top = 0;  // moves down as it fills

  float width() const { return right - left; }
};

// Returns what kind of table it is.
std::string draw_table(Sheet& sheet, Area& area, const Entries& entries, Random& random);

}  // namespace zelk::training
