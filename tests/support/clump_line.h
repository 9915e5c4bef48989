// One line of clumps traced from a picture, in the state in which blocking hands a region to recognition.
#pragma once

#include <string_view>
#include <vector>

#include "engine/model/word/word_group.h"
#include "tests/support/outline_trees.h"

namespace zelk::test {

class ClumpLine {
 public:
  // A clump for each shape from left to right, with its one-clump candidate; a shape that lies mostly above or below
  // another, as the dot of "i", shares its clump. A definite space closes the line.
  explicit ClumpLine(PIXELS pixels, const Sublines& lines = {});
  explicit ClumpLine(const Art& art, int scale = 1, const Sublines& lines = {})
      : ClumpLine(pixels_from_art(art, scale), lines) {}
  static ClumpLine of_boxes(const std::vector<I2BOX>& inked, const Sublines& lines = {});

  POLY_REGN& region() { return tree_.page(); }
  POLY_BASE_LIST& tree() { return tree_.list(); }
  POLY_BASE_ILIST regions();
  TEXT_LINE& text_line() { return *region().textlines.front(); }
  CLUMP_LIST& clumps() { return region().clumps; }

  // The ink clumps as they are now, and their one-clump candidates.
  std::vector<CLUMP*> ink();
  CLUMP& clump(int index) { return *ink().at(index); }
  CLUMPGRP& group(int index) { return *clump(index).single_group(); }

  // Gives each ink clump in turn one character as its only choice and top choice, from CSEL at distance 0.
  void read_as(std::u16string_view text);

  // Puts a space of that class into every gap of at least `min_gap`, and makes the word breaks and their words. Once.
  void break_words(int min_gap, CLUMP_SPACE space = CLUMP_SPACE::definite);
  WORDBRK& word_break(int index) { return *region().wordbrks.pointers().at(index); }
  WORDGRP& word(int index) { return *word_break(index).words.pointers().at(0); }

 private:
  OutlineTree tree_;
};

}  // namespace zelk::test
