// The steps before and after the spaces are placed, whoever places them.
#pragma once

namespace zelk {

class POLY_REGN;

// Deletes the region's own clumps and word breaks, and the lines that have no clumps.
void prepare_for_words(POLY_REGN& region);

// Links each candidate to the clump that follows it, and makes a word of each run of clumps between spaces. The lines
// must know their end clumps.
void make_word_records(POLY_REGN& region);

}  // namespace zelk
