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

// Looks for far ends of direction `dir`.
class FarEndSearch {
 public:
  // The notches to serve are sorted by x; `taken` are those of direction `dir`.
  FarEndSearch(const SeamSearch& search, int dir, CHOP_PT_LIST& notches, const CHOP_PT_LIST& taken,
               CHOP_PT_LIST& far_ends)
      : search_(search),
        dir_(dir),
        window_(search.length(vchop_vcut_window_ratio)),
        notches_(Details(notches).pointers()),
        taken_(taken),
        far_ends_(far_ends) {}

  void find_vertical_cuts() {
    if (notches_.empty()) return;
    walk(search_.outline, false);
    for (POLY_STEP& hole : only<POLY_STEP>(search_.outline.children)) walk(hole, true);
  }

 private:
  void walk(POLY_STEP& outline, bool inner) {
    if (outline.count == 0) return;
    const bool flip = outline.is_hole() != inner;
    I2COORD before = outline.step(outline.count - 1);
    CHOP_PT_LIST::const_iterator taken = taken_.begin();
    for (const OutlineStep step : outline.steps()) {
      const int run = before.x + step.dx();
      const int bend = step.dy() - before.y;
      before = {step.dx(), step.dy()};
      const bool faces_notches = run != 0 && (run * dir_ < 0) != flip;
      const bool convex = bend * dir_ > 0;
      if (!faces_notches || convex) continue;
      while (taken && (taken->outline != &outline || taken->index < step.index)) ++taken;
      if (!taken || taken->index != step.index) offer_vertex(outline, step);
    }
  }

  void offer_vertex(POLY_STEP& outline, const OutlineStep& step) {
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
        made->outline = &outline;
        notch.ov = cost;
        made->set_vpartner(&notch, cost);
        continue;
      }
      if (!made) made = CHOP_DETAIL::save_minormax(step.from(), dir_, false, outline, step.index, far_ends_);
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
  const CHOP_PT_LIST& taken_;  // sorted by index
  CHOP_PT_LIST& far_ends_;
};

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
  CHOP_PT_LIST far_ends;
  const auto serve = [&](CHOP_PT_LIST& notches, CHOP_PT_LIST& opposite, int dir) {
    notches.sort(sort_chop_x);
    opposite.sort(sort_chop_index);
    FarEndSearch(search, dir, notches, opposite, far_ends).find_vertical_cuts();
  };
  serve(up, down, cut_downwards);
  serve(down, up, cut_upwards);
  cleaup_vertical_cuts(far_ends, search.xht);
  qualify_vertical_cuts(up, search);
  qualify_vertical_cuts(down, search);
  return far_ends;
}

}  // namespace zelk
