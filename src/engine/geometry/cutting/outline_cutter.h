// Cutting a chain-code outline and its holes in two. The outline is taken apart into segments, and the segments of each
// side are closed into new outlines, which keep the chop points whose seams are still whole.
//
// What is not cut goes, with its subtree, to the side of its box centre: to `first` if the centre is to the left of
// `side_vector` as seen along it on the page, which for a vector that points down is the right of the page. If all
// pieces would land on one side, the outline stays as it was. New outlines carry the parent pointer of the old one.
#pragma once

#include <memory>

#include "engine/geometry/outline/chain_outline.h"

namespace zelk {

// Along the segment from `start` to `start + vector`. Holes that are not cut come back as members of the lists.
void chop_outline(std::unique_ptr<POLY_BASE> outline, I2COORD start, I2COORD vector, I2COORD side_vector,
                  POLY_BASE_LIST& first, POLY_BASE_LIST& second);

// Along a seam: points on the outline and its holes, in the order of the cut. Their values become their places in the
// list. Holes that are not cut become children of their pieces. False when the seam does not start on this outline.
bool chop_pt_outline(std::unique_ptr<POLY_BASE> outline, CHOP_PT_LIST& seam, I2COORD side_vector, POLY_BASE_LIST& first,
                     POLY_BASE_LIST& second);

}  // namespace zelk
