// What the steps of region tidying work on.
#pragma once

#include "engine/geometry/outline/outline_node.h"
#include "engine/run/parse_flags.h"

namespace zelk {

// The two pointer lists point into the tree; a step that deletes a region takes it out of them first.
struct TidyPage {
  POLY_BASE_LIST& tree;
  POLY_BASE_ILIST& text;
  POLY_BASE_ILIST& other;
  POLY_BASE_LIST& columns;  // Empty until they are estimated, and on most pages of one column.
  int width = 0;
  int height = 0;
  int dpi = 0;
  double skew = 0;
  ParseFlags flags{};
  bool colour_parse = false;  // The regions come from a palette page, and their `order` is their reading order.
  bool textual_pdf = false;
  bool table_text_apart = false;
  bool vertical = false;  // The pass on the turned page.

  bool is_asian() const { return flags.has_any(asian_parse); }
};

}  // namespace zelk
