// A traced picture whose outlines have each been made a clump and put through the neighbourhood search.
#pragma once

#include <algorithm>
#include <utility>
#include <vector>

#include "engine/layout/clumplines/neighbourhood/neighbourhood_search.h"
#include "engine/model/clump/candidate.h"
#include "tests/support/outline_trees.h"

namespace zelk::test {

struct SearchedBlock {
  explicit SearchedBlock(PIXELS pixels) : tree(std::move(pixels)) {
    for (POLY_STEP* outline : tree.outlines()) {
      outline->set_flag(POLY_FLAGS::in_clump);
      clumps.emplace_back(outline);
    }
  }
  explicit SearchedBlock(const std::vector<I2BOX>& inked) : SearchedBlock(pixels_from_boxes(1000, 1000, inked)) {}

  GridSetup setup(ParseFlags flags = {}) { return {.area = tree.page().box, .flags = flags}; }
  bool search(ParseFlags flags = {}) {
    return search_clump_neighbourhoods(nullptr, setup(flags), tree.page(), clumps, false);
  }

  void read_all_as(char16_t ch) {
    for (CLUMP& clump : clumps) clump.make_clumpgrp()->choices.emplace_back(CLASSIFIER_NAME::CSEL, 0, ch);
  }
  CLUMP* clump_at(I2COORD point) {
    return std::ranges::find_if(clumps, [&](const CLUMP& clump) { return clump.box.contains(point); }).get();
  }
  RULE_LINE_LIST& lines() { return tree.page().lines; }

  OutlineTree tree;
  CLUMP_LIST clumps;
};

// Appends `count` copies of a box, each a step further on.
inline void repeat_box(std::vector<I2BOX>& boxes, const I2BOX& first, I2COORD step, int count) {
  for (int i = 0; i < count; ++i) boxes.push_back(first.moved(step * i));
}

}  // namespace zelk::test
