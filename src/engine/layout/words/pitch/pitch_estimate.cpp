/*
 * Estimates a region's pitch from a histogram of the distances between character boundaries.
 * BoundaryDistances finds the boundaries in the edge profile of each line and pairs each with the
 * next few. find_candidates keeps the pitches whose multiples are also backed by the histogram,
 * most_regular picks the one with the smoothest valleys between its peaks, and keep_near drops
 * those far from it. The median of what is left becomes the pitch, and its best score nearby the
 * periodicity.
 */
#include "engine/layout/words/pitch/pitch_estimate.h"

#include <cmath>
#include <span>
#include <vector>

#include "engine/layout/records/region_record.h"
#include "engine/layout/words/pitch/profile.h"
#include "engine/layout/words/pitch/tunables.h"
#include "host/base/arithmetic.h"
#include "host/base/histogram.h"

namespace zelk {
namespace {

// The tolerance for broken print, in widths of the widest cell.
DOUBLE_THRESHOLD fpdetect_fragmented_window{"fpdetect_fragmented_window", 0.25};
INT_THRESHOLD fpdetect_multiples{"fpdetect_multiples", 5, {1, 20}};  // gaps of up to so many pitches are looked at

// add_valley divides by one less than the pitch, so a pitch of 1 must never reach it.
constexpr int min_pitch = 2;
constexpr int min_window = 2;

// Half open: the column at end no longer belongs to it.
struct Columns {
  int start;
  int end;

  int length() const { return end - start; }
};

// Builds the histogram of the distances from each boundary between characters to the next few.
class BoundaryDistances {
 public:
  // The histogram reaches fpdetect_multiples times the widest cell, so that the multiples of wide
  // pitches can be counted as well.
  BoundaryDistances(const POLY_REGN& region, const BK_REGN& record, bool fragmented)
      : narrowest(std::max(min_pitch, static_cast<int>(record.min_char_width))),
        widest(static_cast<int>(record.max_char_width)),
        distances(static_cast<int>(dblmuldbl(1 - fpdetect_tolerance, record.min_char_width)),
                  static_cast<int>(dblmuldbl(1 + fpdetect_tolerance, record.max_char_width) + 1) * fpdetect_multiples),
        fragmented_(fragmented),
        window_(std::max(min_window,
                         static_cast<int>(dblmuldbl(fragmented ? fpdetect_fragmented_window : fpdetect_tolerance,
                                                    record.max_char_width)))),
        divisor_(region.region_flag(REGN_FLAGS::dot_matrix) ? window_ : 1) {
    for (const BK_LINE& line : bk_lines(region.textlines)) {
      const std::vector<Columns> boundaries = find_boundaries(line.edge_profile);
      // Each boundary is paired only with those after it, so no pair is counted twice.
      for (std::span rest(boundaries); !rest.empty(); rest = rest.subspan(1)) {
        add_followers(line.edge_profile, rest.front(), rest.subspan(1));
      }
    }
  }

  // The pitches that may be.
  const int narrowest;
  const int widest;
  HISTOGRAM distances;

 private:
  // Within broken characters there are edges everywhere, so only white counts.
  std::vector<Columns> find_boundaries(Profile edges) const {
    std::vector<Columns> boundaries;
    for (int x = 0; x < edges.size(); ++x) {
      // In broken print the column two further on must be white as well, which passes over single
      // white columns.
      if (fragmented_ ? edges[x] >= 0 || edges[x + 2] >= 0 : edges[x] == 0) continue;
      boundaries.push_back({x, fragmented_ ? edges.find_non_negative(x) : edges.find_zero(x)});
      // The loop's own step then skips the column that ended the run.
      x = boundaries.back().end;
    }
    return boundaries;
  }

  bool holds_empty_cell(Columns boundary) const { return boundary.length() > narrowest + window_; }

  // Where in the boundary two cells may meet: in a space, that is at the end towards the other boundary.
  Columns window_of(Columns boundary, bool is_follower) const {
    const auto [start, end] = boundary;
    if (boundary.length() <= window_) return boundary;
    if (holds_empty_cell(boundary)) return is_follower ? Columns{start, start + window_} : Columns{end - window_, end};
    // An odd window grows by one: for a boundary from 10 to 20 and a window of 5, half is 3 and
    // the result runs from 12 to 18.
    const int half = (window_ + 1) / 2;
    return {(start + end) / 2 - half, (start + end + 1) / 2 + half};
  }

  // The distances between the columns of two windows form a trapezoid.
  void add_pair(Columns from, Columns to, int strength) {
    // For windows 0 to 3 and 10 to 15 with a strength of 6, the distances 8 and 9 get 2 and 4,
    // those from 10 to 12 get 6, and 13 and 14 get 4 and 2.
    const int shorter = std::min(from.length(), to.length());
    for (int rise = 1; rise < shorter; ++rise) {
      const int weight = strength * rise / (shorter * divisor_);
      distances.add(to.start - from.end + rise, weight);
      distances.add(to.end - from.start - rise, weight);
    }
    for (int shift = 0; shift <= std::abs(from.length() - to.length()); ++shift) {
      distances.add(to.start - from.start + shift, strength / divisor_);
    }
  }

  // Twice the distance keeps the half columns of centres: 41 is shared between 20 and 21. An odd
  // weight loses 1 by the halving.
  void add_doubled(int doubled_distance, int weight) {
    if (doubled_distance % 2 == 0) return distances.add(doubled_distance / 2, weight);
    distances.add(doubled_distance / 2, weight / 2);
    distances.add(doubled_distance / 2 + 1, weight / 2);
  }

  void add_followers(Profile edges, Columns boundary, std::span<const Columns> followers) {
    const Columns from = window_of(boundary, false);
    const Columns* first = nullptr;
    const Columns* previous = nullptr;
    int pairs = 0;
    for (const Columns& follower : followers) {
      // Followers come from left to right, so once one is out of reach the rest are too.
      if (pairs >= fpdetect_multiples || follower.start - boundary.end >= distances.upper()) return;
      // Boundaries that are too near use up none of the pairs, and do not become first or
      // previous.
      if (follower.start - from.start <= distances.lower()) continue;

      const Columns to = window_of(follower, true);
      // The weaker of the two edges that face each other decides. The profile can be negative,
      // hence the absolute values.
      const int strength = std::min(std::abs(edges[boundary.end - 1]), std::abs(edges[follower.start]));
      add_pair(from, to, strength);
      if (!first) {
        // One character lies between boundary and first, the other between previous and follower.
        // For characters from 10 to 18 and from 30 to 40, the sum is 30 - 10 + 40 - 18 = 42, twice
        // the 21 between their centres.
        first = &follower;
      } else if (follower.start - previous->end <= widest && first->start - boundary.end <= widest) {
        // Between the centres of two single characters.
        add_doubled(previous->end - boundary.end + follower.start - first->start,
                    std::max(from.length(), to.length()) * strength);
      }
      // A space is still paired by its near end, but nothing beyond it is.
      if (holds_empty_cell(follower)) return;
      previous = &follower;
      ++pairs;
    }
  }

  bool fragmented_;
  // Must be declared before divisor_, which is initialised from it.
  int window_;
  int divisor_;
};

// Sums up how unevenly the histogram falls away from a peak.
class Descent {
 public:
  // Depths should only grow on the way down. After 1 and 3, the depths 2 and 2 form a dip of 1 +
  // 1, which the next depth of 3 or more closes and adds as 4.
  void step(double depth) {
    depth_sum += depth;
    if (depth >= deepest_) {
      close_dip();
      deepest_ = depth;
    } else {
      dip_ += deepest_ - depth;
    }
  }
  void close_dip() {
    squared_dips += dip_ * dip_;
    dip_ = 0;
  }

  double depth_sum = 0;
  double squared_dips = 0;

 private:
  double deepest_ = 0;
  double dip_ = 0;
};

struct Periodicity {
  int total = 0;     // The heights of the peaks at the multiples, and the depths of the valleys between them.
  double score = 0;  // 0 when the valleys are smooth.
};

void add_valley(const HISTOGRAM& distances, Columns peaks, int first_level, int second_level, Periodicity& result) {
  const double slope = static_cast<double>(second_level - first_level) / peaks.length();
  // Measured from the straight line between the peaks: with 100 at 20 and 80 at 40 the line is at
  // 90 in the middle, so a count of 15 there has a depth of 75.
  const auto depth = [&](int x) { return first_level + slope * (x - peaks.start) - distances.count(x); };
  int bottom = peaks.start;
  double deepest = 0;
  for (int x = peaks.start + 1; x < peaks.end; ++x) {
    if (depth(x) > deepest) deepest = depth(bottom = x);
  }

  Descent left;
  int x = peaks.start + 1;
  while (x < bottom && distances.count(x) == first_level) ++x;
  for (; x < bottom; ++x) left.step(depth(x));
  // The left side stops before the bottom, so its last dip has to be closed by hand. The right
  // side takes in the bottom, so that this column counts once, and in a real valley its depth
  // closes the dip.
  left.close_dip();

  Descent right;
  x = peaks.end - 1;
  while (x > bottom && distances.count(x) == second_level) --x;
  for (; x >= bottom; --x) right.step(depth(x));

  const int inner_columns = peaks.length() - 1;
  const double roughness = std::sqrt((left.squared_dips + right.squared_dips) / inner_columns);
  result.total += second_level + static_cast<int>(left.depth_sum + right.depth_sum) / inner_columns;
  // Relative to the deepest point, so that strong and weak histograms compare: a roughness of 6 in
  // a valley 60 deep adds 0.1.
  result.score += deepest > 0 ? roughness / deepest : roughness;
}

Periodicity score_periodicity(int pitch, const HISTOGRAM& distances) {
  int level = distances.count(pitch);
  Periodicity result{.total = level};
  for (int multiple = 2; multiple < fpdetect_multiples; ++multiple) {
    // A peak may rise above the one before by no more than the pitch: after 50, a count of 100 at
    // a pitch of 20 is taken as 70.
    const int next_level = std::min(level + pitch, distances.count(multiple * pitch));
    add_valley(distances, {(multiple - 1) * pitch, multiple * pitch}, level, next_level, result);
    level = next_level;
  }
  return result;
}

HISTOGRAM find_candidates(const BoundaryDistances& measured) {
  // The upper end is never below the lower, even if the width range is. The loop then does not run
  // and there are no candidates.
  HISTOGRAM candidates(measured.narrowest, std::max(measured.narrowest, measured.widest));
  for (int pitch = measured.narrowest; pitch <= measured.widest; ++pitch) {
    const int single = measured.distances.count(pitch);
    const int total = score_periodicity(pitch, measured.distances).total;
    // The total must exceed the single count, so a distance without any support from its multiples
    // is no candidate.
    if (single > 0 && total > single) candidates.add(pitch, total);
  }
  return candidates;
}

// Of the strongest candidates.
int most_regular(const HISTOGRAM& candidates, const HISTOGRAM& distances) {
  int best = candidates.mode();
  double best_score = score_periodicity(best, distances).score;
  const int strong = static_cast<int>(dblmuldbl(1 - fpdetect_close_tolerance, candidates.count(best)));
  for (int pitch = candidates.lower(); pitch <= candidates.upper(); ++pitch) {
    if (candidates.count(pitch) < strong) continue;
    if (const double score = score_periodicity(pitch, distances).score; score < best_score) {
      best = pitch;
      best_score = score;
    }
  }
  return best;
}

// Leaves one cluster, as the median of several could fall between them where no pitch is.
void keep_near(HISTOGRAM& candidates, int best) {
  const int too_narrow = static_cast<int>(dblmuldbl(1 - fpdetect_tolerance, best - 1));
  const int too_wide = static_cast<int>(dblmuldbl(1 + fpdetect_tolerance, best + 1));
  for (int pitch = candidates.lower(); pitch <= candidates.upper(); ++pitch) {
    if (pitch <= too_narrow || pitch >= too_wide) candidates.add(pitch, -candidates.count(pitch));
  }
}

}  // namespace

void estimate_region_pitch(POLY_REGN& region, bool fragmented) {
  BK_REGN& record = *bk_regn(region);
  const BoundaryDistances measured(region, record, fragmented);
  HISTOGRAM candidates = find_candidates(measured);
  if (!candidates.empty()) keep_near(candidates, most_regular(candidates, measured.distances));
  if (candidates.empty()) {
    record.pitch = record.repeat_spacing;
    record.periodicity = no_periodicity;
    return;
  }

  record.pitch = candidates.median();
  const int pitch = static_cast<int>(record.pitch);
  const auto score = [&](int near) { return score_periodicity(near, measured.distances).score; };
  // The median may be fractional and is cut to a whole number, so its neighbours are tried too and
  // the most regular counts.
  record.periodicity = std::min({score(pitch), score(pitch + 1), score(std::max(pitch - 1, min_pitch))});
}

}  // namespace zelk
