// Where only one side of a stroke has a notch, the cut runs from there straight across to a point made for it.
// Meanwhile next_chop holds a point's vertical partner, and ov the cost of that cut.

#include <algorithm>
#include <utility>

#include "engine/recognition/chop/vector/chop_geometry.h"
#include "engine/recognition/chop/vector/seam_search.h"

namespace zelk {
namespace {

DOUBLE_THRESHOLD vchop_vcut_window_ratio{"vchop_vcut_window_ratio", 0.2};  // of the x-height, to either side
INT_THRESHOLD vchop_vcut_slope{"vchop_vcut_slope", 4};                     // the least dy squared over dx squared

// Makes the far ends of one direction, for notches of the other.
class FarEndSearch {
 public:
  // The notches are sorted by x; `taken` are the points of direction `dir`, sorted by index.
  FarEndSearch(const SeamSearch& search, int dir, std::vector<CHOP_DETAIL*> notches, std::vector<CHOP_DETAIL*> taken)
      : search_(search),
        dir_(dir),
        window_(search.length(vchop_vcut_window_ratio)),
        notches_(std::move(notches)),
        taken_(std::move(taken)) {}

  bool is_idle() const { return notches_.empty(); }
  void start(POLY_STEP& outline) {
    outline_ = &outline;
    next_taken_ = taken_.begin();
  }

  // For a vertex from which the notches can be seen across the ink. `bend` is the outline's turn there.
  void offer_vertex(const OutlineStep& step, int bend) {
    const bool convex = bend * dir_ > 0;
    if (convex || is_idle()) return;
    while (next_taken_ != taken_.end() && !reaches((**next_taken_), step.index)) ++next_taken_;
    if (next_taken_ == taken_.end() || (*next_taken_)->index != step.index) serve_notches_near(step);
  }

  CHOP_PT_LIST take_far_ends() { return std::move(far_ends_); }

 private:
  bool reaches(const CHOP_PT& point, int index) const { return point.outline == outline_ && point.index >= index; }

  void serve_notches_near(const OutlineStep& step) {
    CHOP_DETAIL* made = nullptr;
    auto it =
        std::ranges::partition_point(notches_, [&](const CHOP_PT* notch) { return notch->pos.x < step.x - window_; });
    for (; it != notches_.end() && (*it)->pos.x <= step.x + window_; ++it) {
      CHOP_DETAIL& notch = **it;
      const int cost = cost_if_better(notch, step.from());
      if (cost == invalid_seam) continue;

      CHOP_DETAIL* unshared = notch.next_chop && notch.detailed_next()->vrefs < 2 ? notch.detailed_next() : nullptr;
      if (unshared && !made) {
        made = unshared;
        made->pos = step.from();
        made->index = step.index;
        made->outline = outline_;
        notch.ov = cost;
        made->set_vpartner(&notch, cost);
        continue;
      }
      if (!made) made = CHOP_DETAIL::save_minormax(step.from(), dir_, false, *outline_, step.index, far_ends_);
      notch.set_vpartner(made, cost);
      if (unshared) far_ends_.erase(unshared);
    }
  }

  int cost_if_better(const CHOP_DETAIL& notch, I2COORD vertex) const {
    const I2COORD cut = notch.pos - vertex;
    if (cut.y * dir_ < 0 || vchop_vcut_slope * cut.x * cut.x > cut.y * cut.y) return invalid_seam;
    if (notch.next_chop && notch.ov <= cut.squared_length()) return invalid_seam;
    const int cost = chop_seam_distance(cut, dir_, search_.xht, search_.italic);
    return notch.next_chop && notch.ov <= cost ? invalid_seam : cost;
  }

  const SeamSearch& search_;
  const int dir_;
  const int window_;
  const std::vector<CHOP_DETAIL*> notches_;
  const std::vector<CHOP_DETAIL*> taken_;
  std::vector<CHOP_DETAIL*>::const_iterator next_taken_;
  POLY_STEP* outline_ = nullptr;
  CHOP_PT_LIST far_ends_;
};

// The ink lies above one side of an outline and below the other, so each vertex concerns one search at most.
void walk(POLY_STEP& outline, bool inner, FarEndSearch& from_above, FarEndSearch& from_below) {
  if (outline.count == 0) return;
  from_above.start(outline);
  from_below.start(outline);
  const bool flip = outline.is_hole() != inner;
  I2COORD before = outline.step(outline.count - 1);
  for (const OutlineStep step : outline.steps()) {
    const int run = before.x + step.dx();
    const int bend = step.dy() - before.y;
    before = {step.dx(), step.dy()};
    if (run != 0) ((run < 0) != flip ? from_above : from_below).offer_vertex(step, bend);
  }
}

void cleaup_vertical_cuts(CHOP_PT_LIST& far_ends, int xht) {
  for (CHOP_DETAIL& point : Details(far_ends)) {
    point.set_tangents(xht);
    point.partner = std::exchange(point.next_chop, nullptr);
    point.pd = std::exchange(point.ov, 0);
  }
}

void qualify_vertical_cuts(CHOP_PT_LIST& notches, SeamSearch& search) {
  for (CHOP_DETAIL& notch : Details(notches)) {
    notch.ov = 0;
    CHOP_DETAIL* far_end = notch.detailed_next();
    if (!far_end) continue;
    notch.next_chop = nullptr;
    const int cost = notch.full_distance(search.xht, search.italic, far_end);
    if (!notch.partner || cost < notch.pd) {
      notch.set_partner(far_end, cost);
      if (far_end->partner == &notch) far_end->pd = cost;
    } else if (--far_end->vrefs == 0) {
      search.discard(*far_end);
    }
  }
}

}  // namespace

CHOP_PT_LIST add_vertical_cuts(SeamSearch& search, CHOP_PT_LIST& up, CHOP_PT_LIST& down) {
  up.sort(sort_chop_x);
  down.sort(sort_chop_index);
  FarEndSearch from_above(search, cut_downwards, Details(up).pointers(), Details(down).pointers());
  down.sort(sort_chop_x);
  up.sort(sort_chop_index);
  FarEndSearch from_below(search, cut_upwards, Details(down).pointers(), Details(up).pointers());

  if (!from_above.is_idle() || !from_below.is_idle()) {
    walk(search.outline, false, from_above, from_below);
    for (POLY_STEP& hole : only<POLY_STEP>(search.outline.children)) walk(hole, true, from_above, from_below);
  }
  CHOP_PT_LIST far_ends = from_above.take_far_ends();
  far_ends.splice_back(from_below.take_far_ends());
  cleaup_vertical_cuts(far_ends, search.xht);
  qualify_vertical_cuts(up, search);
  qualify_vertical_cuts(down, search);
  return far_ends;
}

}  // namespace zelk
