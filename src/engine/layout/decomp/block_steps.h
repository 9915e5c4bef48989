// From the clumps of one block, by way of its cell maps, to the text and non-text regions inside it.
#pragma once

#include "engine/layout/decomp/block_sequence.h"

namespace zelk {

// The block's maps; new and empty unless it has maps that fit its box.
TTBK_INFO& maps_of_block(POLY_REGN& block);

// With a callback in the request the clumps are reported to it and no regions are made. Stops early on a cancel.
void run_block_steps(POLY_REGN& block, const DecompPage& page);

}  // namespace zelk
