// Letters that touch in several places come apart only along a chain of cuts that lie above one another.

#include <algorithm>
#include <compare>
#include <cstdlib>
#include <optional>

#include "engine/recognition/chop/vector/seam_search.h"
#include "host/base/arithmetic.h"

namespace zelk {
namespace {

// How far a seam may lean to the left and to the right, per unit of height, from one cut to the next.
DOUBLE_THRESHOLD vchop_seam_ratio_a{"vchop_seam_ratio_a", 0.35};
DOUBLE_THRESHOLD vchop_seam_ratio_b{"vchop_seam_ratio_b", 0.35};

constexpr std::size_t max_seam_points = 8;
constexpr int min_overhang = 3;  // beyond a cut's own width, for it to need a second one

// The lower and the upper end of each cut, from the bottom up.
using Seam = std::vector<CHOP_DETAIL*>;

// Smaller is better.
struct SeamCost {
  int distance = 0;
  int of_cuts = 0;

  auto operator<=>(const SeamCost&) const = default;
};

// The best of the seams that start in one group.
struct BestSeam {
  Seam points;
  SeamCost cost;

  void offer(const Seam& seam, const SeamSearch& search) {
    SeamCost offered;
    offered.distance = CHOP_DETAIL::seam_array_dist(seam, search.xht, search.italic, offered.of_cuts);
    if (points.empty() || offered < cost) *this = {seam, offered};
  }
};

bool is_nearly_above(const CHOP_PT& point, const CHOP_PT& base) {
  const I2COORD offset = point.pos - base.pos;
  return dblmuldbl(vchop_seam_ratio_a, offset.y) <= static_cast<float>(offset.x + 1) &&
         static_cast<float>(offset.x - 1) <= dblmuldbl(vchop_seam_ratio_b, -offset.y);
}

bool can_follow(const CHOP_PT& top_so_far, const CHOP_PT& lower, const CHOP_PT& upper) {
  return lower.pos.y <= top_so_far.pos.y && is_nearly_above(lower, top_so_far) && is_nearly_above(upper, top_so_far);
}

// Extends a seam that has reached a hole in every way that leads back to the outer outline.
void evaluate_seam(Seam& seam, BestSeam& best, const SeamSearch& search) {
  const CHOP_DETAIL& top = *seam.back();
  for (CHOP_DETAIL& lower : Details(*top.outline)) {
    CHOP_DETAIL* upper = lower.detailed_partner();
    if (lower.dir != cut_upwards || !upper || !can_follow(top, lower, *upper)) continue;
    if (std::ranges::find(seam, upper) != seam.end()) continue;
    seam.insert(seam.end(), {&lower, upper});
    if (upper->outline == &search.outline) {
      best.offer(seam, search);
    } else if (seam.size() < max_seam_points) {
      evaluate_seam(seam, best, search);
    }
    seam.resize(seam.size() - 2);
  }
}

// An end of the seam that the point is part of already, or null.
CHOP_DETAIL* end_of_present_seam(const CHOP_DETAIL& point) {
  return point.flag(CHOP_FLAGS::in_seam) ? seam_end(point) : nullptr;
}

bool has_cheaper_single_cut(const CHOP_DETAIL& point, const SeamCost& cost) {
  const CHOP_DETAIL* present_end = end_of_present_seam(point);
  const CHOP_DETAIL& end = present_end ? *present_end : point;
  return end.pd < cost.distance && end.is_mutual() && end.partner->outline == end.outline;
}

bool beats_present_seams(const BestSeam& best, const SeamSearch& search) {
  return std::ranges::all_of(best.points, [&](const CHOP_DETAIL* point) {
    const CHOP_DETAIL* end = end_of_present_seam(*point);
    if (!end) return true;
    SeamCost present;
    present.distance = end->seam_internal_dist(search.xht, search.italic, present.of_cuts);
    return best.cost < present;
  });
}

void dissolve_present_seam(const CHOP_DETAIL& member) {
  CHOP_DETAIL* end = end_of_present_seam(member);
  if (!end) return;
  for (CHOP_DETAIL* point : seam_points(*end)) {
    point->set_flag(CHOP_FLAGS::in_seam, false);
    point->next_chop = nullptr;
  }
}

void link_if_better(const BestSeam& best, const SeamSearch& search) {
  if (!beats_present_seams(best, search)) return;
  const Seam& seam = best.points;
  for (const CHOP_DETAIL* point : seam) dissolve_present_seam(*point);
  for (std::size_t i = 0; i < seam.size(); i += 2) {
    CHOP_DETAIL& lower = *seam[i];
    CHOP_DETAIL& upper = *seam[i + 1];
    if (i > 0) {
      lower.next_chop = seam[i - 1];
      seam[i - 1]->next_chop = &lower;
    }
    search.make_partners(lower, upper);
  }
  for (CHOP_DETAIL* point : seam) {
    point->set_flag(CHOP_FLAGS::in_seam);
    point->set_flag(CHOP_FLAGS::dead, false);
  }
}

// Tries the points of a hole from `point` on that join the same two groups, and answers the one after them.
CHOP_DETAIL* find_seam_from_run(CHOP_DETAIL* point, const SeamSearch& search) {
  BestSeam best;
  std::optional<int> partner_group;
  for (const int group = point->gi; point && point->gi == group; point = next_in_list(point)) {
    CHOP_DETAIL* lower = point->detailed_partner();
    if (!lower) continue;
    if (partner_group.value_or(lower->gi) != lower->gi) break;
    partner_group = lower->gi;
    Seam seam{lower, point};
    if (lower->outline == &search.outline) evaluate_seam(seam, best, search);
  }
  if (!best.points.empty() && !has_cheaper_single_cut(*best.points.front(), best.cost) &&
      !has_cheaper_single_cut(*best.points.back(), best.cost)) {
    link_if_better(best, search);
  }
  return point;
}

// A deep notch whose cut alone would leave the pieces reaching past each other.
bool needs_second_cut(const CHOP_DETAIL& point) {
  const CHOP_DETAIL* other = point.detailed_partner();
  if (point.is_dead() || !other || other->is_dead() || other->outline != point.outline) return false;
  const int depth = std::min(point.dir * point.back_tangent.y, -point.dir * point.forward_tangent.y);
  return depth > 1 && std::abs(point.pos.x - other->pos.x) + min_overhang < point.ov + other->ov;
}

void evaluate_so_seam(CHOP_DETAIL& bottom, CHOP_DETAIL& top, BestSeam& best, const SeamSearch& search) {
  if (bottom.partner == &top || top.partner == &bottom || !can_follow(*bottom.partner, *top.partner, top)) return;
  best.offer({&bottom, bottom.detailed_partner(), top.detailed_partner(), &top}, search);
}

}  // namespace

void find_seams(const SeamSearch& search) {
  for (POLY_STEP& hole : only<POLY_STEP>(search.outline.children)) {
    for (CHOP_DETAIL* point = first_point(hole); point;) {
      point =
          point->dir == cut_downwards && !point->is_dead() ? find_seam_from_run(point, search) : next_in_list(point);
    }
  }
  for (POLY_STEP& hole : only<POLY_STEP>(search.outline.children)) {
    for (CHOP_PT& point : hole.chop_pts()) {
      if (!point.flag(CHOP_FLAGS::in_seam)) point.set_flag(CHOP_FLAGS::dead);
    }
  }
}

void find_so_seams(const SeamSearch& search) {
  std::vector<CHOP_DETAIL*> bottoms;
  std::vector<CHOP_DETAIL*> tops;
  for (CHOP_DETAIL& point : Details(search.outline)) {
    if (needs_second_cut(point)) (point.dir == cut_upwards ? bottoms : tops).push_back(&point);
  }
  for (auto bottom = bottoms.begin(); bottom != bottoms.end();) {
    BestSeam best;
    for (const int group = (*bottom)->gi; bottom != bottoms.end() && (*bottom)->gi == group; ++bottom) {
      for (CHOP_DETAIL* top : tops) evaluate_so_seam(**bottom, *top, best, search);
    }
    link_if_better(best, search);
  }
}

void value_seams(const SeamSearch& search) {
  for (CHOP_DETAIL& point : Details(search.outline)) {
    if (point.next_chop || !point.is_mutual() || !point.partner->next_chop) continue;
    CHOP_DETAIL& end = *seam_end(point);
    point.ov = point.compute_overlap(&end);
    end.ov = end.compute_overlap(&point);
    point.simple_value(search.xht, search.italic);
  }
}

}  // namespace zelk
