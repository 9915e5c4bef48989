// The last work on lines and words before the recognition core.
#pragma once

#include "engine/geometry/outline/outline_node.h"
#include "engine/model/clump/clump_flags.h"

namespace zelk {

class BK_WORD;
class CLetterCont;

// Takes the regions as setup_core_structures left them, and leaves them broken into words whose characters have their
// combined choices. `zpx_letters` is another reading of the page, or null. Reports progress from 0 to 30, and stops
// early when the run is cancelled.
void post_blocking(POLY_BASE_ILIST& regions, DLIST<BK_WORD>& height_words, CLetterCont* zpx_letters);

// The class of the spaces that end the first words; none takes the words from the ground truth.
CLUMP_SPACE get_space_type();

// Moves the clumps from the region's list back into their lines, and answers their number. The spaces, the candidates
// of several clumps and the lines that get no clump are deleted.
int return_clumps_to_lines(POLY_REGN& region);

// Deletes the regions that are left without words.
void cleanup_empty_blocks(POLY_BASE_ILIST& regions);

}  // namespace zelk
