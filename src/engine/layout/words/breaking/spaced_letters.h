// Finds words that are printed with spaces between their l e t t e r s, and takes those spaces out.
#pragma once

#include "engine/model/model_fwd.h"
#include "host/base/threshold.h"

namespace zelk {

// The fewest single letters in a row that make a spaced word.
inline INT_THRESHOLD spacing_spacedmin{"spacing_spacedmin", 4};

// Follows one line as its clumps and spaces are appended to the region's list.
class SpacedLetterRuns {
 public:
  // Call these before `clump` or the space in front of it is appended after `previous`.
  void note_no_break(const CLUMP& clump);
  void note_break(const CLUMP& previous, const CLUMP& clump);

  // If the line holds a long enough run, deletes the spaces between its single letters.
  void collapse(CLUMP& first, CLUMP& last);

 private:
  void count_letter(const CLUMP& letter);

  bool after_break = true;
  int run = 0;
  int longest_run = 0;
  int run_gap_sum = 0;
  int run_gap_count = 0;
};

}  // namespace zelk
