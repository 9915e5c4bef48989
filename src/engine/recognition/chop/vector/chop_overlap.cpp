// How far the ink on one side of a cut reaches over to the other side. Letters seldom overhang each other much.

#include <algorithm>
#include <utility>

#include "engine/geometry/outline/chain_outline.h"
#include "engine/recognition/chop/vector/chop_geometry.h"

namespace zelk {
namespace {

enum class Side { left, right };

// The side towards which the stretch of outline that follows a point can overhang.
Side side_after(const CHOP_PT& point) {
  return point.outline->is_hole() == (point.dir == cut_upwards) ? Side::right : Side::left;
}

Side opposite(Side side) { return side == Side::left ? Side::right : Side::left; }

// Takes in the box of `from` and of the points after it on its outline, up to `to` or the partner of `from`, whose own
// boxes lie beyond the seam.
void include_boxes(const CHOP_DETAIL& from, const CHOP_PT& to, Extent& ink) {
  if (from.outline != to.outline) return;
  const CHOP_PT_LIST& ring = from.outline->chop_pts();
  const CHOP_PT* point = &from;
  bool wrapped = false;
  do {
    const I2BOX& box = static_cast<const CHOP_DETAIL*>(point)->box;
    ink.low = std::min<int>(ink.low, box.left);
    ink.high = std::max<int>(ink.high, box.right);
    point = next_in_list(const_cast<CHOP_PT*>(point));
    if (!point && !std::exchange(wrapped, true)) point = ring.front();
  } while (point && point != &to && point != from.partner && point != &from);
}

// The columns that a seam spans, and those of the ink on one of its sides.
class Overhang {
 public:
  void trace(const CHOP_DETAIL& from, const CHOP_PT& to) {
    seam_.include(from.pos.x);
    seam_.include(to.pos.x);
    traced_ |= from.outline == to.outline;
    include_boxes(from, to, ink_);
  }

  int towards(Side side) const {
    if (!traced_) return 0;
    return side == Side::right ? ink_.high - seam_.high : seam_.low - ink_.low;
  }

 private:
  Extent seam_;
  Extent ink_;
  bool traced_ = false;
};

}  // namespace

int CHOP_DETAIL::trace_chopbox_left(const CHOP_PT* other, int& edge) const {
  Extent ink{.low = edge};
  include_boxes(*this, *other, ink);
  edge = ink.low;
  return std::min(pos.x, other->pos.x);
}

int CHOP_DETAIL::trace_chopbox_right(const CHOP_PT* other, int& edge) const {
  Extent ink{.high = edge};
  include_boxes(*this, *other, ink);
  edge = ink.high;
  return std::max(pos.x, other->pos.x);
}

int CHOP_DETAIL::compute_overlap(const CHOP_PT* other) const {
  if (!other || other->outline != outline) return 0;
  Overhang overhang;
  overhang.trace(*this, *other);
  for (const CHOP_DETAIL* end = detailed_partner(); end && end != other && end->next_chop;) {
    const CHOP_DETAIL& next = *end->detailed_next();
    if (next.outline == end->outline) overhang.trace(next, *end);
    end = next.detailed_partner();
  }
  return overhang.towards(side_after(*this));
}

int CHOP_DETAIL::array_overlap(std::span<CHOP_DETAIL* const> seam) {
  Overhang after_first;
  Overhang after_last;
  after_first.trace(*seam.front(), *seam.back());
  after_last.trace(*seam.back(), *seam.front());
  for (std::size_t start = 2; start < seam.size(); start += 2) {
    after_first.trace(*seam[start], *seam[start - 1]);
    after_last.trace(*seam[start - 1], *seam[start]);
  }
  const Side side = side_after(*seam.front());
  return after_first.towards(side) + after_last.towards(opposite(side));
}

}  // namespace zelk
