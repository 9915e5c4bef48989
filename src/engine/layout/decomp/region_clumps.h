// Hands a region the clumps of its block that lie inside it.
#pragma once

#include <optional>
#include <vector>

#include "engine/model/model_fwd.h"
#include "host/base/band_index.h"

namespace zelk {

class POLY_REGN;

// Moves the clumps whose centres lie in the region, and their outlines, into it; sets its inverse flag, and sets and
// answers its text tally. Unless told to `keep` it, a region with nothing but specks is refused: the answer is then
// empty and the clumps are back at the front of `clumps`.
std::optional<int> find_clumps_in_block(CLUMP_LIST& clumps, POLY_REGN& region, bool keep);

// The same for the thousands of regions that a block of labels has: each looks at the clumps in its rows only.
class BlockClumps {
 public:
  explicit BlockClumps(CLUMP_LIST& clumps);

  // For a region that has no clumps yet and need not be kept. Nobody else may change the list meanwhile.
  std::optional<int> find_in(POLY_REGN& region);

 private:
  struct Place {
    CLUMP* clump;  // Null once a region has it.
    int order;     // Rises along the list.
  };

  CLUMP_LIST& clumps_;
  std::vector<Place> places_;
  BandIndex rows_;
  int first_order_ = 0;
};

// Gives the clumps of a text region the region's direction of writing.
void align_clump_orientation(POLY_REGN& region);

}  // namespace zelk
