// Reduces the many cuts of an outline to a few seams, and marks those that are sure enough to be cut before
// recognition.

#include <algorithm>
#include <span>

#include "engine/model/edit/clump_edit.h"
#include "engine/recognition/chop/vector/chop_geometry.h"
#include "engine/recognition/chop/vector/seam_cutting.h"
#include "engine/recognition/chop/vector/seam_search.h"
#include "engine/recognition/langpack/chop_valuer.h"
#include "host/base/arithmetic.h"

namespace zelk {
namespace {

using enum CHOP_FLAGS;

// Scores of a best seam: the least, the one below which it is compared with its neighbours, and the least for a seam
// of several cuts that has neighbours.
INT_THRESHOLD vchop_value_floor{"vchop_value_floor", -12689};
INT_THRESHOLD vchop_crowd_ceiling{"vchop_crowd_ceiling", -24660};
INT_THRESHOLD vchop_crowd_floor{"vchop_crowd_floor", -1824};

// In x-heights: how wide an outline must be for an untrained score to count, if read as "m" or "w" and otherwise...
DOUBLE_THRESHOLD vchop_wide_ratio{"vchop_wide_ratio", 2.0};
DOUBLE_THRESHOLD vchop_width_ratio{"vchop_width_ratio", 1.5};
// ...and within what distance another seam is a rival, and a neighbour.
DOUBLE_THRESHOLD vchop_near_ratio{"vchop_near_ratio", 0.7};
DOUBLE_THRESHOLD vchop_far_ratio{"vchop_far_ratio", 0.85};

// Bits of chop_tree_value_level.
constexpr int marks_no_best_seams = 1;
constexpr int scores_by_tree = 2;

void kill(CHOP_PT& point) {
  point.set_flag(dead);
  point.set_flag(in_seam, false);
}

void kill_seam(CHOP_PT& end) {
  for (CHOP_PT* point : seam_points(end)) kill(*point);
}

// A cut that ends on a hole and goes no farther parts nothing.
bool parts_outline(const CHOP_PT& point) {
  return point.partner && (point.partner->outline == point.outline || point.partner->next_chop);
}

// The member of the point's group that its partner prefers, if that should give up its own cut for this one.
CHOP_DETAIL* better_end_for_partner(const CHOP_DETAIL& point, const CHOP_DETAIL& best) {
  const CHOP_DETAIL& partner = *point.detailed_partner();
  CHOP_DETAIL* preferred = partner.detailed_partner();
  if (partner.outline != point.outline || !preferred || preferred->partner == &partner) return nullptr;
  if (preferred->gi != point.gi || preferred->outline != point.outline || !partner.better_than(best)) return nullptr;
  return !parts_outline(*preferred) || partner.better_than(*preferred) ? preferred : nullptr;
}

CHOP_DETAIL* best_of_group(std::span<CHOP_DETAIL* const> group) {
  CHOP_DETAIL* best = nullptr;
  for (CHOP_DETAIL* point : group) {
    if (point->evaluate_partnership() == no_partnership || !parts_outline(*point)) continue;
    if (!best || point->better_than(*best)) best = point;
    if (CHOP_DETAIL* other = better_end_for_partner(*point, *best)) {
      other->set_partner(point->detailed_partner(), point->detailed_partner()->pd);
      best = other;
    }
  }
  return best;
}

// A tie may have been broken in two places that lie close together.
bool survives(const CHOP_DETAIL& point, const CHOP_DETAIL& best) {
  if (&point == &best || &point == best.partner) return point.partner != nullptr;
  return point.flag(tie_winner) && best.flag(tie_winner) && !point.is_dead() && point.is_mutual() &&
         point.partner != best.partner;
}

void confirm_cut(CHOP_DETAIL& point) {
  CHOP_DETAIL& partner = *point.detailed_partner();
  if (!point.is_mutual()) {
    if (partner.flag(tie_winner) && !point.flag(tie_winner)) {
      if (CHOP_PT* displaced = partner.partner) {
        displaced->set_flag(tie_winner, false);
        displaced->set_flag(dead);
      }
      point.set_flag(tie_winner);
    }
    partner.set_partner(&point, point.pd);
  }
  for (CHOP_DETAIL* end : {&point, &partner}) {
    end->set_flag(in_seam);
    end->set_flag(dead, false);
  }
}

void thin_group(std::span<CHOP_DETAIL* const> group) {
  const CHOP_DETAIL* best = best_of_group(group);
  for (CHOP_DETAIL* point : group) {
    if (!best) {
      point->set_partner(nullptr, 0);
    } else if (survives(*point, *best)) {
      confirm_cut(*point);
    } else if (!point->partner || !point->partner->flag(in_seam)) {
      kill(*point);
    }
  }
}

void thin_by_grouping(POLY_STEP& outline) {
  const std::vector<CHOP_DETAIL*> points = Details(outline).pointers();
  for (auto first = points.begin(); first != points.end();) {
    const auto end =
        std::find_if(first, points.end(), [&](const CHOP_DETAIL* point) { return point->gi != (*first)->gi; });
    thin_group({first, end});
    first = end;
  }
}

void kill_injured_seams(POLY_STEP& outline) {
  for (CHOP_PT& point : outline.chop_pts()) {
    if (point.next_chop || !point.is_mutual()) continue;
    if (point.partner->next_chop) {
      if (point.dir == cut_upwards && std::ranges::any_of(seam_points(point), &CHOP_PT::is_dead)) kill_seam(point);
    } else if (point.is_dead() && !point.partner->is_dead()) {
      point.partner->set_flag(dead);
      point.set_flag(in_seam, false);
    }
  }
}

bool ends_in_group_of(const CHOP_DETAIL& point, const CHOP_DETAIL& far_end) {
  const CHOP_DETAIL* end = point.detailed_partner();
  return end && end->outline == far_end.outline && end->gi == far_end.gi;
}

// Twins join the same two groups.
void thin_out_twins(POLY_STEP& outline) {
  for (CHOP_DETAIL& point : Details(outline)) {
    const CHOP_DETAIL* far_end = point.detailed_partner();
    if (!point.flag(in_seam) || !far_end) continue;
    for (CHOP_DETAIL* other = next_in_list(&point); other && other->gi == point.gi; other = next_in_list(other)) {
      if (!other->flag(in_seam) || !ends_in_group_of(*other, *far_end)) continue;
      CHOP_DETAIL& loser = other->value < point.value ? *other : point;
      if (!loser.next_chop) kill_seam(loser);
      if (&loser == &point) break;
    }
  }
}

struct Neighbourhood {
  bool has_better_rival = false;
  bool is_open = false;  // a whole letter fits between the seam and whatever comes next
};

// `side` is -1 for the left and 1 for the right.
Neighbourhood look_beside(CHOP_DETAIL& point, int side, const SeamSearch& search) {
  const int near = round_to_int(search.xht * vchop_near_ratio);
  const int far = round_to_int(search.xht * vchop_far_ratio);
  const auto onwards = side < 0 ? previous_round : next_round;
  bool occupied = false;
  for (CHOP_DETAIL* other = onwards(&point); other != &point; other = onwards(other)) {
    if (!other->flag(in_seam)) continue;
    const int distance = side * (other->pos.x - point.pos.x);
    if (distance < 0 || distance > far) break;
    if (distance <= near && other->lp > point.lp) return {.has_better_rival = true};
    occupied |= distance > near;
  }
  const int edge = side < 0 ? search.outline.box.left : search.outline.box.right;
  return {.is_open = !occupied && side * (edge - point.pos.x) > far};
}

bool is_crowded_out(CHOP_DETAIL& point, int score, const SeamSearch& search) {
  if (point.dir != cut_upwards || score >= vchop_crowd_ceiling) return false;
  const Neighbourhood left = look_beside(point, -1, search);
  const Neighbourhood right = look_beside(point, 1, search);
  if (left.is_open || right.is_open) return false;
  const bool several_cuts = point.partner && point.partner->next_chop;
  return left.has_better_rival || right.has_better_rival || (several_cuts && score < vchop_crowd_floor);
}

int seam_score(const CHOP_PT& point, const SeamSearch& search) {
  if ((chop_tree_value_level & scores_by_tree) != 0) return point.lp;
  const double ratio = is_one_of(search.clump.first_char(), u"MWmw") ? vchop_wide_ratio : vchop_width_ratio;
  return search.outline.box.width() > search.xht * ratio ? point.value : 0;
}

void thin_out_values(const SeamSearch& search) {
  for (CHOP_DETAIL& point : Details(search.outline)) {
    if (point.next_chop) continue;
    if (point.flag(in_seam) && point.value <= 0) {
      kill_seam(point);
    } else if ((chop_tree_value_level & marks_no_best_seams) == 0) {
      point.set_flag(best_seam);
      const int score = seam_score(point, search);
      if (!point.flag(in_seam) || (score >= vchop_value_floor && !is_crowded_out(point, score, search))) continue;
      for (CHOP_DETAIL* member : seam_points(point)) member->set_flag(best_seam, false);
    }
  }
}

// The stretch of outline after a deleted point falls to the point before it.
template <class Predicate>
void delete_points(POLY_STEP& outline, SeamSearch& search, Predicate unwanted) {
  for (CHOP_DETAIL* point : Details(outline).pointers()) {
    if (!unwanted(*point)) continue;
    point->set_flag(dead);
    previous_round(point)->box |= point->box;
    search.discard(*point);
  }
}

void delete_dead_chops(SeamSearch& search) {
  delete_points(search.outline, search, [](const CHOP_PT& point) { return point.is_dead() || !point.is_mutual(); });
  for (POLY_STEP& hole : only<POLY_STEP>(search.outline.children)) {
    delete_points(hole, search, [](const CHOP_PT& point) { return point.is_dead(); });
  }
}

// Each piece must be more than twice as wide as the stretch in which the two overlap. Just twice is enough if one leans
// over the other, as a slash does over the 1 that it touches: without a cut, "/1987" would become "h987". Nothing that
// is low and narrow leans so, such as the foot of a 2.
void find_useful_chops(POLY_STEP& outline, int x_height) {
  const bool is_wide = outline.box.width() > x_height;
  for (CHOP_DETAIL& point : Details(outline)) {
    if (point.flag({dead, useful_cut, useful_seam}) || !starts_seam(point)) continue;
    const CHOP_DETAIL* end = seam_end(point);
    if (!end || end->outline != &outline) continue;
    const I2BOX span(point.pos, end->pos);
    const int overhang = point.ov + end->ov;
    const bool leans = is_wide && overhang > 2 * span.width() && span.bottom <= outline.box.centre_y();
    const int min_width = 2 * (overhang + span.width()) - leans;
    if (min_width >= outline.box.right - span.left + point.ov) continue;
    if (min_width >= span.right - outline.box.left + end->ov) continue;
    for (CHOP_DETAIL* member : seam_points(point)) member->set_flag(end == point.partner ? useful_cut : useful_seam);
  }
}

void mark_useless_chops(POLY_STEP& outline) {
  const auto is_useful = [](const CHOP_PT& point) { return point.flag({useful_cut, useful_seam}); };
  for (CHOP_PT& point : outline.chop_pts()) {
    if (!point.is_mutual() || !(is_useful(point) || is_useful(*point.partner))) point.partner = nullptr;
  }
}

void delete_useless_chops(SeamSearch& search) {
  for_each_outline(search.outline, mark_useless_chops);
  for_each_outline(search.outline, [&](POLY_STEP& outline) {
    delete_points(outline, search, [](const CHOP_PT& point) { return !point.partner; });
  });
  // Nothing that outlives the search may lead to a discarded point.
  search.outline.markup_bad_chops(false);
  search.outline.remove_bad_chops();
}

// They lose their direction and their links, so that nobody takes one for the start of a seam.
void put_back_for_show(CHOP_PT_LIST& discarded) {
  for (CHOP_PT& point : discarded) {
    point.partner = point.next_chop = nullptr;
    point.dir = 0;
  }
  spread_chop_pts(discarded);
}

}  // namespace

void thin_seams(SeamSearch& search) {
  thin_by_grouping(search.outline);
  kill_injured_seams(search.outline);
  thin_out_twins(search.outline);
  thin_out_values(search);
  delete_dead_chops(search);
  compute_chop_overlaps(search.outline);
  find_useful_chops(search.outline, search.xht);
  delete_useless_chops(search);
  assert_mutual_chops(search.outline);
  if (vchop_keep_dead != 0) put_back_for_show(search.discarded);
}

}  // namespace zelk
