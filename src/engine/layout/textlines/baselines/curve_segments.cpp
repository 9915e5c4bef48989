/*
 * Fits one cubic to a run of boxes and, where that misses by too much, cuts the run in two and
 * fits each half in the same way. fit_segments starts the recursion in fit_chain, which spreads
 * the parameters, fits, looks for a split and keeps the halves only if they lower the mean error.
 * The boxes carry state between these steps: each fit reads their `curve_param` and overwrites it
 * along with `base_dist`, so the order of calls matters. There must be at least one box, and they
 * are expected from left to right.
 */
#include "engine/layout/textlines/baselines/curve_segments.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <vector>

namespace zelk {
namespace {

using Boxes = std::span<BASEBOX* const>;

constexpr int cubic = 3;
constexpr double singular_determinant = 1e-11;
constexpr std::size_t window = 3;  // Boxes on either side of a split.

// Both point into the segment.
struct EndTangents {
  F4COORD start;
  F4COORD end;
};

// The error is a mean over the boxes covered, so joining two chains means weighting each by its
// number of boxes.
struct Chain {
  std::vector<BEZIER> segments;
  double error = 0;
};

F4COORD corner(const BASEBOX* box) { return {box->box.left, box->box.bottom}; }

// Lefts of 100, 150 and 300 give 0, 0.25 and 1. If first and last share a left edge, all get 0.
void spread_parameters(Boxes boxes) {
  const int start = boxes.front()->box.left;
  const double length = boxes.back()->box.left - start;
  for (BASEBOX* box : boxes) box->curve_param = length != 0 ? (box->box.left - start) / length : 0;
}

// The ends and their directions are given; least squares finds how far along these the inner control points lie.
BEZIER least_squares_cubic(Boxes boxes, const EndTangents& tangents) {
  const F4COORD first = corner(boxes.front());
  const F4COORD last = corner(boxes.back());
  double start_start = 0, start_end = 0, end_end = 0, start_miss = 0, end_miss = 0;
  for (const BASEBOX* box : boxes) {
    const auto u = static_cast<float>(box->curve_param);
    const float start_weight = 3 * u * (1 - u) * (1 - u);
    const float end_weight = 3 * u * u * (1 - u);
    const F4COORD start_pull = tangents.start * start_weight;
    const F4COORD end_pull = tangents.end * end_weight;
    // What remains of the corner once both inner control points sit on their ends; the two pulls
    // have to make up for it.
    const F4COORD miss = corner(box) - first - (last - first) * (end_weight + u * u * u);
    start_start += start_pull.dot(start_pull);
    start_end += start_pull.dot(end_pull);
    end_end += end_pull.dot(end_pull);
    start_miss += start_pull.dot(miss);
    end_miss += end_pull.dot(miss);
  }

  const double determinant = start_start * end_end - start_end * start_end;
  // Negative lengths stand for "no solution". One or two boxes end up so, as their parameters of 0
  // and 1 make every weight zero.
  float start_length = -1;
  float end_length = -1;
  if (std::abs(determinant) > singular_determinant) {
    start_length = static_cast<float>((start_miss * end_end - end_miss * start_end) / determinant);
    end_length = static_cast<float>((end_miss * start_start - start_miss * start_end) / determinant);
  }
  // A negative length would put a control point outside its end, so one bad length discards both,
  // and each inner point lies one tangent from its end.
  if (start_length < 0 || end_length < 0) start_length = end_length = 1;
  return {cubic, {first, first + tangents.start * start_length, last + tangents.end * end_length, last}};
}

// Leaves in the boxes their distances from it, and the parameters at which it passes them.
Chain fit_bezier_segment(Boxes boxes, const EndTangents& tangents) {
  const BEZIER segment = least_squares_cubic(boxes, tangents);
  double error = 0;
  for (BASEBOX* box : boxes) {
    box->base_dist = box->box.bottom - segment.evaluate_at_x(box->box.left, &box->curve_param);
    error += std::abs(box->base_dist);
  }
  return {{segment}, error / static_cast<double>(boxes.size())};
}

struct Split {
  std::size_t box = 0;
  F4COORD tangent;
};

// The steepest place at which the bottoms run on in one direction.
std::optional<Split> find_segment_split(Boxes boxes) {
  std::optional<Split> steepest;
  double steepness = -1;
  for (std::size_t middle = window; middle + window < boxes.size(); ++middle) {
    const auto point = [&](std::size_t i) {
      return middle == window ? F4COORD(boxes[i]->box.left, boxes[i]->base_dist) : corner(boxes[i]);
    };
    F4COORD before;
    F4COORD after;
    for (std::size_t i = 1; i <= window; ++i) {
      before += point(middle - i);
      after += point(middle + i);
    }
    // Compared with sums of three bottoms, hence the factor: sums of 30 and 36 admit a middle of
    // 11, which counts as 33.
    const float level = point(middle).y * window;
    const F4COORD change = after - before;
    // Dropping changes that do not run to the right also keeps the division below from meeting
    // zero.
    if (change.x <= 0 || level < std::min(before.y, after.y) || level > std::max(before.y, after.y)) continue;
    if (std::abs(change.y / change.x) > steepness) {
      steepness = std::abs(change.y / change.x);
      steepest = {middle, change / window};
    }
  }
  return steepest;
}

Chain fit_chain(Boxes boxes, const EndTangents& tangents, std::size_t max_segments) {
  spread_parameters(boxes);
  Chain whole = fit_bezier_segment(boxes, tangents);
  if (whole.error >= baseline_curve_tolerance && whole.error < 2 * baseline_curve_tolerance) {
    // Not a repeat: the first fit moved each `curve_param` to where the curve passes its box, so
    // this one solves with better parameters. With a tolerance of 0.5, errors from 0.5 up to 1 get
    // this second try.
    whole = fit_bezier_segment(boxes, tangents);
  }
  if (whole.error < baseline_curve_tolerance) return whole;
  // The halves share a box, so two runs of 5 need 9 boxes.
  if (max_segments < 2 || std::ssize(boxes) < 2 * baseline_segment_boxes - 1) return whole;
  const std::optional<Split> split = find_segment_split(boxes);
  if (!split) return whole;

  // The split box ends the left half and starts the right one, so the segments meet at its corner.
  // The tangent points right, and is negated for the left half to point into it.
  const Boxes left_boxes = boxes.first(split->box + 1);
  const Boxes right_boxes = boxes.subspan(split->box);
  const Chain right = fit_chain(right_boxes, {split->tangent, tangents.end}, max_segments - 1);
  // The right half leaves at least one segment for the left, which gets whatever remains. Of 4,
  // the right may use 3; if it takes 2, the left may have 2.
  Chain chain = fit_chain(left_boxes, {tangents.start, -split->tangent}, max_segments - right.segments.size());
  // The shared box counts twice, hence the 1. Nine boxes split into 5 and 5 with errors 0.2 and
  // 0.4 give 3 / 10 = 0.3.
  chain.error = (chain.error * left_boxes.size() + right.error * right_boxes.size()) / (boxes.size() + 1);
  chain.segments.insert(chain.segments.end(), right.segments.begin(), right.segments.end());
  return chain.error < whole.error ? chain : whole;
}

}  // namespace

BSPLINE fit_segments(std::span<BASEBOX* const> boxes, double slope) {
  const F4COORD tangent(1, slope);
  // The end tangent is reversed because both must point into the curve.
  const Chain chain = fit_chain(boxes, {tangent, -tangent}, BSPLINE::max_segments);
  BSPLINE curve;
  curve.count = static_cast<int>(chain.segments.size());
  curve.fit_error = chain.error;
  std::ranges::copy(chain.segments, curve.segments.begin());
  return curve;
}

}  // namespace zelk
