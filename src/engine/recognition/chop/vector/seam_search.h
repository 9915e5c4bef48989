// The stages of the vector chopper, in the order in which they run on one outline with its holes.
#pragma once

#include "engine/model/model_fwd.h"
#include "engine/recognition/chop/vector/point_walks.h"

namespace zelk {

// Keeps dead points on their outlines, to be looked at. A few letters may then be cut at other places.
inline INT_THRESHOLD vchop_keep_dead{"vchop_keep_dead", 0};

struct SeamSearch {
  POLY_STEP& outline;
  const CLUMP& clump;
  int xht;                   // the scale of all lengths
  I2COORD italic;            // the direction that cuts should follow
  CHOP_PT_LIST discarded{};  // others may still link to these

  // That share of the x-height, in whole pixels.
  int length(double share) const;
  // Joins two points by a cut, and gives both its cost.
  void make_partners(CHOP_DETAIL& lower, CHOP_DETAIL& upper) const;
  // Takes the point out of its list.
  void discard(CHOP_DETAIL& point);
};

// Leaves candidate points on the outlines in the order of their steps, each with its best partner if it has any.
void find_cuts(SeamSearch& search);
// Gives the points of both lists, which hold those of either direction, a cut straight across the stroke where that is
// cheaper than the one they have. Answers the far ends of those cuts.
CHOP_PT_LIST add_vertical_cuts(SeamSearch& search, CHOP_PT_LIST& up, CHOP_PT_LIST& down);
void compute_chop_bbox(POLY_STEP& outline);
void compute_chop_overlaps(POLY_STEP& outline);
void value_chops(const SeamSearch& search);

// Of a row of like cuts across one thin stroke, keeps one or two.
void tie_breaker(const SeamSearch& search);

// Gives points that lie close together the same group index.
void cluster_groups(const SeamSearch& search);

// Chain cuts into seams: through holes, and across the white between two strokes of the outline itself.
void find_seams(const SeamSearch& search);
void find_so_seams(const SeamSearch& search);
void value_seams(const SeamSearch& search);

// Keeps the best seam of each group if it parts two substantial pieces, and marks those sure enough to be cut at once.
void thin_seams(SeamSearch& search);

}  // namespace zelk
