// Finds the notches of an outline, where a cut can start, and pairs those that face each other across the ink.

#include <algorithm>
#include <cstdlib>

#include "engine/recognition/chop/vector/chop_geometry.h"
#include "engine/recognition/chop/vector/seam_search.h"
#include "host/base/arithmetic.h"

namespace zelk {
namespace {

// Shares of the x-height: the longest flat stretch of a slope that is no shoulder, and the least outline that a cut
// must cut off.
DOUBLE_THRESHOLD vchop_flat_ratio{"vchop_flat_ratio", 0.125};
DOUBLE_THRESHOLD vchop_silly_ratio{"vchop_silly_ratio", 0.5};

// Walks one outline and notes both ends of the floor of each valley, the inner corner of each shoulder and, on a hole,
// the places where it reaches its leftmost and rightmost columns.
class NotchFinder {
 public:
  NotchFinder(POLY_STEP& outline, bool inner, int flat_limit, CHOP_PT_LIST& points)
      : outline_(outline), inner_(inner), flat_limit_(flat_limit), points_(points), run_start_(outline.start) {}

  void walk() {
    if (outline_.count == 0) return;
    enter_last_run();
    for (const OutlineStep step : outline_.steps()) {
      if (!step.vertical()) {
        go_flat(step);
        continue;
      }
      if (step.dy() != slope_) {
        turn_back(step);
      } else if (run_ > flat_limit_) {
        pass_shoulder(step);
      } else {
        note_if_at_edge(step, -slope_);
      }
      slope_ = step.dy();
      run_ = 0;
    }
  }

 private:
  // The outline may start in the middle of a flat run.
  void enter_last_run() {
    int i = outline_.count - 1;
    for (; i > 0 && outline_.step(i).y == 0; --i, ++run_) run_start_ -= outline_.step(i);
    slope_ = outline_.step(i).y;
    edge_taken_ = run_ > 0 && is_at_edge(run_start_.x);
  }

  void go_flat(const OutlineStep& step) {
    if (run_++ > 0) return;
    run_start_ = step.from();
    edge_taken_ = false;
    note_if_at_edge(step, slope_);
  }

  void turn_back(const OutlineStep& step) {
    if (!is_concave(step)) {
      note_if_at_edge(step, slope_);
      return;
    }
    note_run_start(step);
    note(step.from(), step.index, slope_, true);
    edge_taken_ |= inner_ && is_at_edge(step.x);
  }

  void pass_shoulder(const OutlineStep& step) {
    if (is_concave(step)) {
      note_run_start(step);
    } else {
      note(step.from(), step.index, -slope_, true);
    }
  }

  // Of the corner at which the run began.
  bool is_concave(const OutlineStep& step) const {
    return (slope_ > 0) ^ (step.x > run_start_.x) ^ outline_.is_hole() ^ inner_;
  }
  bool is_at_edge(int x) const { return x == outline_.box.left || x == outline_.box.right; }

  void note_run_start(const OutlineStep& step) {
    if (!edge_taken_) note(run_start_, step.index - run_, slope_, false);
  }

  void note_if_at_edge(const OutlineStep& step, int dir) {
    if (!inner_ || edge_taken_ || !is_at_edge(step.x)) return;
    note(step.from(), step.index, dir, false);
    edge_taken_ = true;
  }

  void note(I2COORD position, int index, int dir, bool ends_flat_run) {
    CHOP_DETAIL::save_minormax(position, dir, ends_flat_run, outline_, index, points_);
  }

  POLY_STEP& outline_;
  const bool inner_;
  const int flat_limit_;
  CHOP_PT_LIST& points_;

  int slope_ = 0;  // dy of the last vertical step
  int run_ = 0;    // horizontal steps since then
  I2COORD run_start_;
  bool edge_taken_ = false;
};

// The points of the holes go into the outline's own list too.
void find_minimaxes(const SeamSearch& search) {
  const int flat_limit = search.length(vchop_flat_ratio);
  CHOP_PT_LIST& points = search.outline.chop_pts();
  NotchFinder(search.outline, false, flat_limit, points).walk();
  for (POLY_STEP& hole : only<POLY_STEP>(search.outline.children)) NotchFinder(hole, true, flat_limit, points).walk();
}

// Whether a cut of that seam distance may yet cost less than the point's present one.
bool may_beat_present(const CHOP_DETAIL& point, int distance) {
  return !point.partner || distance / chop_prefilter_divisor < point.pd;
}

void try_partner(CHOP_DETAIL& point, CHOP_DETAIL& other, const SeamSearch& search) {
  const I2COORD cut = other.pos - point.pos;
  if (other.dir != -point.dir || !may_beat_present(point, cut.squared_length())) return;
  const int distance = chop_seam_distance(cut, point.dir, search.xht, search.italic);
  if (distance == invalid_seam || !may_beat_present(point, distance)) return;
  const double weighted = double{point.distance_factor(search.xht, &other)} * distance;
  const int cost = round_to_int(std::min<double>(weighted, unusable_seam_distance - 1));
  if (cost >= 0 && (!point.partner || cost < point.pd)) point.set_partner(&other, cost);
}

void find_chop_partners(const SeamSearch& search) {
  const I2BOX& box = search.outline.box;
  search.outline.chop_pts().sort(sort_chop_x);
  for (CHOP_DETAIL& point : Details(search.outline)) {
    // No cut leans more than 45 degrees, so the ink beyond the point bounds the search. So does the present cut, since
    // the seam distance is at least the square of the length.
    const int reach = point.dir == cut_downwards ? box.bottom - point.pos.y : point.pos.y - box.top;
    const auto is_in_reach = [&](const CHOP_DETAIL& other) {
      const int offset = std::abs(other.pos.x - point.pos.x);
      return offset <= reach && may_beat_present(point, offset * offset);
    };
    for (const auto onwards : {previous_in_list<CHOP_DETAIL>, next_in_list<CHOP_DETAIL>}) {
      for (CHOP_DETAIL* other = onwards(&point); other && is_in_reach(*other); other = onwards(other)) {
        try_partner(point, *other, search);
      }
    }
  }
}

bool cuts_off_less_than(const CHOP_PT& point, int steps) {
  return point.is_mutual() && point.partner->outline == point.outline &&
         std::min(steps_between(point, *point.partner), steps_between(*point.partner, point)) < steps;
}

void delete_silly_chops(SeamSearch& search) {
  const int min_steps = search.length(vchop_silly_ratio);
  for (CHOP_DETAIL& point : Details(search.outline))
    point.set_flag(CHOP_FLAGS::dead, cuts_off_less_than(point, min_steps));
  for (CHOP_DETAIL* point : Details(search.outline).pointers()) {
    if (point->partner && point->partner->is_dead()) point->set_partner(nullptr, 0);
    if (point->is_dead()) search.discard(*point);
  }
}

bool runs_through_ink(const CHOP_PT& point, bool flip) {
  const CHOP_PT& other = *point.partner;
  const I2COORD cut = other.pos - point.pos;
  if (cut == I2COORD()) return true;
  const bool other_is_pinched = other.partner && other.partner != &point && other.partner->pos == other.pos;
  return point.chop_valid(flip, cut) && other.chop_valid(flip, -cut) && !other_is_pinched;
}

void kill_invalid_chops(POLY_STEP& outline, bool nested) {
  for (CHOP_DETAIL& point : Details(outline)) {
    if (point.is_dead() || !point.partner || runs_through_ink(point, outline.is_hole() != nested)) continue;
    point.set_flag(CHOP_FLAGS::dead);
    point.set_partner(nullptr, 0);
  }
}

}  // namespace

void find_cuts(SeamSearch& search) {
  CHOP_PT_LIST& points = search.outline.chop_pts();
  CHOP_PT_LIST up;
  CHOP_PT_LIST down;
  const auto set_aside = [&](CHOP_PT_LIST settled) {
    down.splice_back(settled.extract_if([](const CHOP_PT& point) { return point.dir == cut_downwards; }));
    up.splice_back(settled);
  };

  find_minimaxes(search);
  for (CHOP_DETAIL& point : Details(points)) point.set_tangents(search.xht);
  find_chop_partners(search);
  delete_silly_chops(search);
  set_aside(points.extract_if([](const CHOP_PT& point) { return point.is_mutual(); }));

  // Those whose first choice preferred another get a second chance among themselves.
  const auto weigh_cuts = [&] {
    for (CHOP_DETAIL& point : Details(points)) point.weigh_cut(search.xht, search.italic);
  };
  weigh_cuts();
  find_chop_partners(search);
  weigh_cuts();
  set_aside(std::move(points));

  CHOP_PT_LIST far_ends = add_vertical_cuts(search, up, down);
  for (CHOP_PT_LIST* list : {&up, &down, &far_ends}) spread_chop_pts(*list);
  for_each_outline(search.outline, [](POLY_STEP& outline) { outline.chop_pts().sort(sort_chop_index); });
  compute_chop_bbox(search.outline);
  compute_chop_overlaps(search.outline);
  for_each_outline(search.outline,
                   [&](POLY_STEP& outline) { kill_invalid_chops(outline, &outline != &search.outline); });
}

}  // namespace zelk
