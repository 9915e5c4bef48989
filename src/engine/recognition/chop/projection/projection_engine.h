// Finds one cut through the image of several touching characters, from its column profiles or its contours.
#pragma once

#include <optional>

#include "engine/recognition/csel/segment.h"
#include "host/base/box.h"

namespace zelk {

enum class CHOPPER_NAME {
  min_extent,       // the column whose ink spans the fewest rows
  nearest_slanted,  // the shortest cut near the expected place
  narrowest_gap,    // the shortest cut within half a character of it
  min_ink,          // a column with hardly any ink
  closed_band,      // a thin column between two letters that touch at both the top and the bottom
};

// In the segment's window, from the bottom up. A vertical cut names the last column of the left piece.
struct ProjectionCut {
  I2COORD start;
  I2COORD vector;
};

// `count` is how many characters the segment is thought to hold. The slanted modes need a margin on every side.
std::optional<ProjectionCut> tarvo_vp_one(const segment_struct& segment, int count, CHOPPER_NAME mode);

}  // namespace zelk
