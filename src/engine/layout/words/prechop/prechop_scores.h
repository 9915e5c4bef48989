// Chops the clumps that score as several characters, and joins those that score as pieces of one. The candidates must
// have their segmentation scores.
#pragma once

#include "engine/model/model_fwd.h"

namespace zelk {

class LETTER_GRID;
class POLY_REGN;

// What became of the characters of a region.
struct PrechopCounts {
  void add_untouched(const CLUMPGRP& group);
  // A cell of fixed-pitch text is not segmented again, but shows whether that would have been needed.
  void count_sliced_clump(const CLUMP& clump);

  int joins = 0;
  int chops = 0;
  int untouched = 0;
  int width_sum = 0;  // of the untouched
};

PrechopCounts prechop_by_scores(POLY_REGN& region);

// The same for the clumps around `it` that no usable letter covers. Leaves `it` on the last of them.
void prechop_letterless_run(POLY_REGN& region, const LETTER_GRID& letters, CLUMP_IT& it, PrechopCounts& counts);

// Joins the clump with the next one or two if they score better so. `it` stays on it.
bool join_by_scores(CLUMP_IT& it, POLY_REGN& region);

// Classifies a new candidate and scores its segmentation.
void classify_and_score(CLUMPGRP& group, POLY_REGN& region);

}  // namespace zelk
