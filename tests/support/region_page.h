// A page of text regions made of bare boxes, as region tidying finds it: 2500 by 3300 pixels at 300 dpi.
#pragma once

#include <vector>

#include "engine/layout/regions/tidy_page.h"
#include "tests/support/blocking_lines.h"

namespace zelk::test {

// A line of `letter_boxes`, which advance by 16 pixels.
struct LineSpec {
  int left = 0;
  int baseline = 0;
  int letters = 40;
  int height = 20;
};

// `count` lines like `first`, 50 pixels apart.
std::vector<LineSpec> paragraph(LineSpec first, int count);

class RegionPage {
 public:
  RegionPage();

  POLY_REGN& root() { return *tree.front()->as<POLY_REGN>(); }
  // Listed, boxed and measured.
  POLY_REGN& add_text(const std::vector<LineSpec>& lines);
  // Listed, with one plain line.
  POLY_REGN& add_other(const I2BOX& box, REGN_TYPE type);
  // Along the longer side of the box.
  RULE_LINE& add_rule(const I2BOX& box, POLY_SHAPE kind);

  // Of the listed text regions, from top to bottom and then from left to right.
  std::vector<int> line_counts() const;

  POLY_BASE_LIST tree;
  POLY_BASE_LIST columns;
  POLY_BASE_ILIST text;
  POLY_BASE_ILIST other;
  TidyPage page{
      .tree = tree, .text = text, .other = other, .columns = columns, .width = 2500, .height = 3300, .dpi = 300};
};

}  // namespace zelk::test
