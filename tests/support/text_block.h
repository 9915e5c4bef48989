// A rendered page as one text region of loose clumps, each read as the letter that it really is.
#pragma once

#include "engine/layout/records/region_record.h"
#include "tests/support/outline_trees.h"
#include "tests/support/rendered_text.h"

namespace zelk::test {

class TextBlock {
 public:
  explicit TextBlock(RenderedPage rendered);

  // The true line of the clump's first outline; -1 for a speck.
  int true_line_of(const CLUMP& clump) const;

  RenderedPage truth;
  OutlineTree tree;
  POLY_REGN& region = tree.page();
  POLY_BASE_ILIST regions;  // Just that one.

 private:
  int glyph_of(const POLY_BASE& outline) const;
};

}  // namespace zelk::test
