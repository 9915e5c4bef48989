// A cut that has joined the wrong segments shows in the boxes and the contour length of its pieces.

#include "engine/layout/rules/shapes/removal_acceptance.h"

#include <cstdint>
#include <cstdlib>
#include <vector>

#include "engine/geometry/outline/shares.h"
#include "host/base/threshold.h"

namespace zelk {
namespace {

// A letter that loses more of its edge has been damaged...
DOUBLE_THRESHOLD touchline_removal_max_shrink{"touchline_removal_max_shrink", 1.27};
// As has one that gains so much; the line then stays.
DOUBLE_THRESHOLD touchline_removal_max_growth{"touchline_removal_max_growth", 1.33};

constexpr int max_small_box_area = 200 * 200;
constexpr int remains_margin = 2;

// Adds the steps of all in and below the list, unless one of them leaves the box.
bool pieces_outside_outline_box(const I2BOX& box, const POLY_BASE_LIST& pieces, int& steps) {
  for (const POLY_BASE& piece : pieces) {
    if (piece.box.left < 0 || piece.box.top < 0 || !box.contains(piece.box)) return true;
    steps += piece.count;
    if (pieces_outside_outline_box(box, piece.children, steps)) return true;
  }
  return false;
}

bool large_pieces_coincide(const POLY_BASE_LIST& pieces) {
  std::vector<const POLY_BASE*> large;
  for (const POLY_BASE& piece : pieces) {
    if (piece.box.area() <= max_small_box_area) continue;
    for (const POLY_BASE* other : large) {
      const std::int64_t room = (piece.box | other->box).area();
      if (std::int64_t{std::abs(piece.area)} + std::abs(other->area) > 3 * room / 2) return true;
    }
    large.push_back(&piece);
  }
  return false;
}

}  // namespace

bool line_removal_failed(const POLY_BASE& outline, const CutPieces& cut, LineModes modes) {
  int steps_before = outline.count;
  for (const POLY_BASE& hole : cut.used_holes) {
    if (!outline.box.contains(hole.box)) return true;
    steps_before += hole.count;
  }
  int steps_after = 0;
  if (large_pieces_coincide(cut.remains) ||
      pieces_outside_outline_box(outline.box.grown(remains_margin, remains_margin), cut.remains, steps_after) ||
      pieces_outside_outline_box(outline.box, cut.strokes, steps_after)) {
    return true;
  }
  if (modes.has(LineMode::palette)) return false;
  return exceeds_share(steps_before, steps_after, touchline_removal_max_shrink) ||
         exceeds_share(steps_after, steps_before, touchline_removal_max_growth);
}

}  // namespace zelk
