// What makes a good cut: it is short and upright, and joins two deep, sharp notches that face each other.

#include "engine/recognition/chop/vector/chop_geometry.h"

#include <algorithm>
#include <cstdlib>

#include "engine/geometry/outline/chain_outline.h"
#include "engine/recognition/langpack/chop_valuer.h"
#include "engine/recognition/langpack/feature_keys.h"
#include "host/base/arithmetic.h"
#include "host/services/log.h"

namespace zelk {
namespace {

// The weight of a seam's part across the upright grows with its length.
INT_THRESHOLD chop_seam_length_weight{
    "chop_seam_length_weight", 40, {0, 1000}};  // times the square of its length in letter sizes
DOUBLE_THRESHOLD chop_min_across_weight{"chop_min_across_weight", 2.0, {0, 1000}};  // but at least this

// The terms of the distance factor.
DOUBLE_THRESHOLD chop_angle_weight{"chop_angle_weight", 0.4, {0, 1000}};              // of a notch from above...
DOUBLE_THRESHOLD chop_lower_angle_weight{"chop_lower_angle_weight", 0.2, {0, 1000}};  // ...and from below
// Deep notches at both ends make a seam cheaper.
DOUBLE_THRESHOLD chop_depth_weight{"chop_depth_weight", 2.0, {0, 1000}};
// A cut that leaves sharp corners costs more. 1 would spare none but right angles and wider ones.
DOUBLE_THRESHOLD chop_direction_tolerance{"chop_direction_tolerance", 0.989, {0, 10}};
DOUBLE_THRESHOLD chop_direction_weight{
    "chop_direction_weight", 5.0, {0, 1000}};  // For a corner of which one side has no length.
DOUBLE_THRESHOLD chop_degenerate_factor{"chop_degenerate_factor", 0.8, {0, 1000}};
// Notches that do not choose each other make a seam dearer.
DOUBLE_THRESHOLD chop_partnership_weight{"chop_partnership_weight", 1.0, {0, 1000}};
// From so many pixels on it costs more when the parts overhang each other.
INT_THRESHOLD chop_overlap_threshold{"chop_overlap_threshold", 1};
DOUBLE_THRESHOLD chop_overlap_weight{"chop_overlap_weight", 8.0, {0, 1000}};
DOUBLE_THRESHOLD chop_hole_factor{"chop_hole_factor", 2.0, {0, 1000}};     // for a seam that ends in a hole
DOUBLE_THRESHOLD chop_final_factor{"chop_final_factor", 0.75, {0, 1000}};  // for every seam but those that opt out

DOUBLE_THRESHOLD chop_value_numerator{"chop_value_numerator", 64.0};  // scales the value of a cut
DOUBLE_THRESHOLD chop_edge_fraction{"chop_edge_fraction", 0.125};     // of the x-height: this near, a cut grazes a hole

constexpr int no_partnership_penalty = 5;
constexpr double max_value = 32767;

// The feature code measures lengths in 25ths of the x-height.
constexpr int kcon_units_per_size = 25;
constexpr int kcon_depth_classes = chop_dims.front();
constexpr int kcon_small_overlap = 2;
constexpr float kcon_sharp_angle = 0.25f;
constexpr int kcon_at_left_edge = 1;
constexpr int kcon_at_right_edge = 2;
constexpr int kcon_single_cut = 4;

// A line without an x-height must not bring a division by zero.
int usable(int size) { return std::max(size, 1); }

int rounded(double distance) { return static_cast<int>(std::min(distance + 0.5, unusable_seam_distance - 1.0)); }

// Positive in a notch.
float concavity(const CHOP_DETAIL& point) { return angle_delta(point.back_tangent, point.forward_tangent); }

double concavity_factor(const CHOP_DETAIL& point) {
  return 1 - concavity(point) * (point.dir == cut_upwards ? chop_lower_angle_weight : chop_angle_weight);
}

// The two ends of a seam, and how deep their notches are: by the lower of their two flanks.
struct Notches {
  const CHOP_DETAIL& upper;
  const CHOP_DETAIL& lower;

  Notches(const CHOP_DETAIL& start, const CHOP_DETAIL& end)
      : upper(start.dir == cut_upwards ? end : start), lower(start.dir == cut_upwards ? start : end) {}

  int upper_depth() const { return std::min<int>(upper.back_tangent.y, -upper.forward_tangent.y); }
  int lower_depth() const { return std::min<int>(-lower.back_tangent.y, lower.forward_tangent.y); }
};

// A corner that cutting would leave. Its slack is negative when it is sharper than a right angle.
struct Corner {
  I2COORD in;
  I2COORD out;

  double slack() const { return angle_delta(in, out) + chop_direction_tolerance; }
  bool is_sharp() const { return slack() < 0; }

  double factor(float allowance) const {
    const double slack = this->slack();
    const double excess = slack < 0 ? slack + allowance : 0;
    if (excess < 0) return 1 - chop_direction_weight * excess;
    return in == I2COORD() || out == I2COORD() ? chop_degenerate_factor.value() : 1;
  }
};

// Over the four corners. A point that won a tie may lean as far as the opposite notch is concave.
double direction_factor(const CHOP_DETAIL& start, const CHOP_DETAIL& end, I2COORD first_cut, I2COORD last_cut,
                        I2COORD way_back) {
  const bool lenient = start.flag(CHOP_FLAGS::tie_winner);
  const float at_start = lenient ? concavity(end) : 0;
  const float at_end = lenient ? concavity(start) : 0;
  return Corner{start.back_tangent, first_cut}.factor(at_start) * Corner{last_cut, end.forward_tangent}.factor(at_end) *
         Corner{end.back_tangent, -last_cut}.factor(at_end) * Corner{way_back, start.forward_tangent}.factor(at_start);
}

bool is_nested(const CHOP_PT& point) { return outline_cast<POLY_STEP>(point.outline->parent) != nullptr; }

int weighted_distance(int seam_distance, float factor) {
  return seam_distance == invalid_seam ? unusable_seam_distance : rounded(double{factor} * seam_distance);
}

// What the feature code notes of the way from one end of a seam to the other.
struct SeamCourse {
  const CHOP_DETAIL* end = nullptr;
  bool has_empty_cut = false;
  int links = 0;
  int edges = kcon_at_left_edge | kcon_at_right_edge;  // those that it grazes of all the holes it crosses
};

void follow_links(SeamCourse& course, int tolerance) {
  while (course.end && course.end->next_chop) {
    const CHOP_DETAIL& next = *course.end->detailed_next();
    const I2BOX& hole = course.end->outline->box;
    const auto [left, right] = std::minmax(course.end->pos.x, next.pos.x);
    if (hole.right - left > tolerance) course.edges &= ~kcon_at_right_edge;
    if (right - hole.left > tolerance) course.edges &= ~kcon_at_left_edge;
    course.end = next.detailed_partner();
    course.has_empty_cut |= course.end && course.end->pos == next.pos;
    ++course.links;
  }
}

int depth_class(int depth, int size) {
  return std::clamp(depth * kcon_units_per_size / size + 1, 0, kcon_depth_classes - 1);
}

int concavity_class(const CHOP_DETAIL& point) {
  const float angle = concavity(point);
  return angle <= 0 ? 0 : angle < kcon_sharp_angle ? 1 : 2;
}

}  // namespace

float angle_delta(I2COORD a, I2COORD b) {
  const double cross = b.cross(a);
  const double dot = a.dot(b);
  if (cross == 0 && dot == 0) return 0;
  const double squared_sine = cross * cross / (cross * cross + dot * dot);
  const double angle = dot < 0 ? 2 - squared_sine : squared_sine;
  return static_cast<float>(cross > 0 ? -angle : angle);
}

int chop_seam_distance(I2COORD cut, int dir, int size, I2COORD upright) {
  const double along = dir == cut_downwards ? -upright.dot(cut) : upright.dot(cut);
  const double across = std::abs(upright.cross(cut));
  if (across > along || upright == I2COORD()) return invalid_seam;
  const double relative_length = static_cast<double>(cut.squared_length()) / usable(size) / usable(size);
  const double across_weight = std::max<double>(chop_min_across_weight, chop_seam_length_weight * relative_length);
  return rounded((across_weight * across * across + along * along) / upright.squared_length());
}

int CHOP_DETAIL::evaluate_partnership() const {
  const CHOP_DETAIL* mine = detailed_partner();
  if (!mine) return no_partnership;
  const CHOP_DETAIL* rival = mine->detailed_partner();
  if (rival == this) return mine->is_dead() ? dead_partner : mutual_partner;
  if (!rival) return mine->is_dead() ? no_partnership : partner_without_partner;
  if (rival->flag(CHOP_FLAGS::in_seam)) return no_partnership;
  if (!mine->is_dead() && rival->gi == gi && rival->outline == outline) return partner_of_same_group;
  return 2 * std::int64_t{mine->pd} > pd ? partner_nearly_mutual : no_partnership;
}

bool CHOP_DETAIL::better_than(const CHOP_DETAIL& other) const {
  if (flag(CHOP_FLAGS::tie_winner) && other.flag(CHOP_FLAGS::tie_loser)) return true;
  if (flag(CHOP_FLAGS::tie_loser) && other.flag(CHOP_FLAGS::tie_winner)) return false;
  if (value != other.value) return value > other.value;
  if (pd != other.pd) return pd < other.pd;
  const auto goes_on = [](const CHOP_PT& point) { return point.partner && point.partner->next_chop; };
  return goes_on(*this) && !goes_on(other);
}

float CHOP_DETAIL::distance_factor(int size, const CHOP_DETAIL* other, std::optional<int> overlap,
                                   const I2COORD* first_end, const I2COORD* last_start) const {
  const int partnership = other ? mutual_partner : evaluate_partnership();
  const CHOP_DETAIL* end = other ? other : seam_end(*this);
  if (!end) return 1;

  const Notches notches(*this, *end);
  const double depth = chop_depth_weight * std::min(notches.upper_depth(), notches.lower_depth());
  double factor = (1 - depth / usable(size)) * concavity_factor(*end) * concavity_factor(*this);

  const I2COORD first_cut = (first_end ? *first_end : end->pos) - pos;
  const I2COORD last_cut = last_start ? end->pos - *last_start : first_cut;
  factor *= direction_factor(*this, *end, first_cut, last_cut, first_end ? -first_cut : -last_cut);

  factor *= 1 + chop_partnership_weight * (partnership == no_partnership ? no_partnership_penalty : partnership);
  if (const int overhang = overlap.value_or(ov + end->ov); overhang >= chop_overlap_threshold) {
    factor *= 1 + chop_overlap_weight * overhang / usable(size);
  }
  if (is_nested(*this) || is_nested(*end)) factor *= chop_hole_factor;
  if (!flag(CHOP_FLAGS::no_final_factor)) factor *= chop_final_factor;
  return static_cast<float>(factor);
}

int CHOP_DETAIL::full_distance(int size, I2COORD upright, const CHOP_DETAIL* other) const {
  const CHOP_PT* end = other ? other : partner;
  const int distance = end ? chop_seam_distance(end->pos - pos, dir, size, upright) : invalid_seam;
  return distance == invalid_seam ? invalid_seam : rounded(double{distance_factor(size, other)} * distance);
}

int CHOP_DETAIL::seam_internal_dist(int size, I2COORD upright, int& cost) const {
  const CHOP_DETAIL* end = seam_end(*this);
  cost = pd;
  if (!end) return unusable_seam_distance;
  for (const CHOP_DETAIL* point = detailed_partner(); point != end;
       point = point->detailed_next()->detailed_partner()) {
    cost += point->pd + point->detailed_next()->pd;
  }
  cost += end->pd;
  return weighted_distance(chop_seam_distance(end->pos - pos, dir, size, upright),
                           distance_factor(size, end, compute_overlap(end)));
}

int CHOP_DETAIL::seam_array_dist(std::span<CHOP_DETAIL* const> seam, int size, I2COORD upright, int& cost) {
  cost = 0;
  for (const CHOP_DETAIL* point : seam) cost += point->pd;
  const CHOP_DETAIL& start = *seam.front();
  const CHOP_DETAIL& end = *seam.back();
  return weighted_distance(
      chop_seam_distance(end.pos - start.pos, start.dir, size, upright),
      start.distance_factor(size, &end, array_overlap(seam), &seam[1]->pos, &seam[seam.size() - 2]->pos));
}

int CHOP_DETAIL::compute_kcon(int size, const CHOP_DETAIL* other, std::optional<int> overlap) {
  size = usable(size);
  SeamCourse course{.end = other ? other : detailed_partner(), .has_empty_cut = partner && partner->pos == pos};
  if (!other) follow_links(course, round_to_int(chop_edge_fraction * size));
  if (!course.end) return 0;

  const Notches notches(*this, *course.end);
  const CHOP_DETAIL& upper = notches.upper;
  const CHOP_DETAIL& lower = notches.lower;
  const I2COORD down = lower.pos - upper.pos;
  const int overhang = overlap.value_or(ov + course.end->ov) * kcon_units_per_size / size;

  // Trained trees depend on this order.
  return kcon = pack_key(chop_dims, {
                                        depth_class(notches.upper_depth(), size),
                                        depth_class(notches.lower_depth(), size),
                                        concavity_class(upper),
                                        concavity_class(lower),
                                        course.links > 0 ? course.edges : kcon_single_cut,
                                        course.links,
                                        overhang > kcon_small_overlap,
                                        course.has_empty_cut,
                                        flag(CHOP_FLAGS::tie_loser),
                                        Corner{-down, upper.forward_tangent}.is_sharp(),
                                        Corner{upper.back_tangent, down}.is_sharp(),
                                        Corner{lower.back_tangent, -down}.is_sharp(),
                                        Corner{down, lower.forward_tangent}.is_sharp(),
                                    });
}

int CHOP_DETAIL::simple_value(int size, I2COORD upright) {
  if (seam_end(*this)) compute_kcon(size, nullptr);
  return weigh_cut(size, upright);
}

int CHOP_DETAIL::weigh_cut(int size, I2COORD upright) {
  const CHOP_DETAIL* end = seam_end(*this);
  if (!end) return value = 0;
  const float factor = end == partner
                           ? distance_factor(size, nullptr)
                           : distance_factor(size, end, {}, &partner->pos, end->partner ? &end->partner->pos : nullptr);
  const int distance = chop_seam_distance(end->pos - pos, dir, size, upright);
  if (distance != invalid_seam) pd = weighted_distance(distance, factor);
  return value = static_cast<std::int16_t>(std::clamp(chop_value_numerator / factor, -max_value, max_value));
}

std::string CHOP_DETAIL::debug_str(int size) const {
  return formatted("%s: bx(%d,%d)(%d,%d), gi=%d, pd=%d, ov=%d, t=(%d,%d/%d,%d), df=%g", CHOP_PT::debug_str().c_str(),
                   box.left, box.top, box.right, box.bottom, gi, pd, ov, back_tangent.x, back_tangent.y,
                   forward_tangent.x, forward_tangent.y, distance_factor(size, nullptr));
}

}  // namespace zelk
