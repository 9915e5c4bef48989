// The slant of a known letter, from where its edges cross an upper and a lower row.

#include <algorithm>
#include <cmath>
#include <optional>
#include <vector>

#include "engine/geometry/outline/chain_outline.h"

namespace zelk {
namespace {

// Measures how far the edges of an outline shift sideways between two rows and turns that into a
// slant vector. get_italic_vector picks the rows, and RowCrossings then follows the outline once
// around, keeping the outermost crossings of edges that run down and up. Its walk must come before
// lean, which combines the edges asked for. The result is scaled, so that tenths of a pixel
// survive, and rounded. If serifs hid the left edge, a second pass tries rows nearer the middle.
constexpr int edge_slant_scale = 10;
constexpr int longest_flat_in_stroke = 3;   // A longer horizontal stretch is a serif or a bar.
constexpr double upright_run_share = 0.38;  // Of the height: so long a vertical stretch proves an upright letter.
constexpr double shortest_upright_run = 3;
constexpr float inner_upper_fraction = 0.6875f;  // Rows that keep clear of serifs, for a second try.
constexpr float inner_lower_fraction = 0.3125f;
constexpr double max_lower_fraction_to_retry = 0.3;
constexpr double min_lean = 0.001;
constexpr double min_stroke_steepness = 1.5;  // Rise over lean.
constexpr double steep_lean_rounding = 0.1;
constexpr double flat_lean_rounding = 0.9;
constexpr float no_crossing = 9999999;

// Where one kind of edge crosses the two rows.
struct EdgePosition {
  float upper;
  float lower;

  float lean() const { return upper - lower; }
};

class RowCrossings {
 public:
  RowCrossings(int upper_row, int lower_row) : upper_(upper_row), lower_(lower_row) {}

  // False when the outline has no point off the two rows to start from.
  bool walk(const POLY_STEP& outline, std::optional<double> longest_vertical_run) {
    // The walk has to begin off both rows. A vertical step then comes before any row is left, so
    // arrival_ and the flat stretch are known at the first crossing. The search starts at the
    // second step and tries the very first one last.
    StepWalk first = outline.steps();
    if (first == first.end()) return false;
    do ++first;
    while (first != first.end() && on_row(*first));
    if (first == first.end()) first = outline.steps();
    if (on_row(*first)) return false;

    int vertical_run = 0;
    StepWalk walk = first;
    for (int left = outline.count; left > 0 && !found_upright_run; --left, ++walk) {
      if (walk == walk.end()) walk = outline.steps();
      const OutlineStep step = *walk;
      take(step);
      vertical_run = step.vertical() && between_rows(step) ? vertical_run + 1 : 0;
      found_upright_run = longest_vertical_run && vertical_run > *longest_vertical_run;
    }
    return true;
  }

  std::optional<float> lean(SlantEdges edges) const {
    // last_up_ is written as a pair, so a right edge that was not found gives a lean of 0 rather
    // than nullopt.
    if (edges == SlantEdges::right) return last_up_.lean();
    if (first_down_.lower == no_crossing) return std::nullopt;
    switch (edges) {
      case SlantEdges::all:
        return (first_down_.lean() + first_up_.lean() + last_down_.lean() + last_up_.lean()) / 4;
      case SlantEdges::left:
        return first_down_.lean();
      case SlantEdges::outer:
        return (first_down_.lean() + last_up_.lean()) / 2;
      default:
        return 0.0f;
    }
  }

  bool met_serif = false;
  bool found_upright_run = false;

 private:
  enum class Stroke { none, going_down, going_up };

  bool on_row(const OutlineStep& step) const { return step.y == upper_ || step.y == lower_; }
  bool between_rows(const OutlineStep& step) const { return upper_ < step.y && step.y < lower_; }

  void take(const OutlineStep& step) {
    if (!step.vertical()) {
      if (flat_length_++ == 0) flat_start_ = step.x;
      return;
    }
    if (on_row(step)) {
      leave_row(step);
    } else if (between_rows(step) && flat_length_ > longest_flat_in_stroke) {
      lose_stroke();
    }
    flat_length_ = 0;
    arrival_ = step.code;
  }

  void leave_row(const OutlineStep& step) {
    const float x = static_cast<float>(step.x);
    if (flat_length_ == 0) return cross(step, x);
    // The outline came to the row and turned back, which is no crossing. It counts only when it
    // leaves again the way the current stroke began, and so restarts that stroke.
    if (step.code != arrival_) {
      if (stroke_ != Stroke::none && stroke_ == stroke_started_by(step)) cross(step, x);
    } else if (std::abs(step.x - flat_start_) <= longest_flat_in_stroke) {
      // A short sideways shift along the row is split evenly: from 20 to 22 the edge crosses at
      // 21.
      cross(step, (x + static_cast<float>(flat_start_)) / 2);
    } else {
      lose_stroke();
    }
  }

  Stroke stroke_started_by(const OutlineStep& step) const {
    if (step.code == SOUTH) return step.y == upper_ ? Stroke::going_down : Stroke::none;
    return step.y == lower_ ? Stroke::going_up : Stroke::none;
  }

  // The outer edges count only if they run from one row to the other undisturbed.
  void cross(const OutlineStep& step, float x) {
    const Stroke started = stroke_started_by(step);
    if (started == Stroke::going_down) {
      stroke_start_ = std::min(first_down_.upper, x);
      last_down_.upper = std::max(last_down_.upper, x);
    } else if (started == Stroke::going_up) {
      stroke_start_ = std::max(last_up_.lower, x);
      first_up_.lower = std::min(first_up_.lower, x);
    } else if (step.code == SOUTH) {
      last_down_.lower = std::max(last_down_.lower, x);
      // The outer pair is stored only here, when the stroke reaches the second row, so one broken
      // off on the way leaves the earlier pair intact. Starting at 12 and ending at 8 gives a lean
      // of 4.
      if (stroke_ == Stroke::going_down) first_down_ = {stroke_start_, std::min(first_down_.lower, x)};
    } else {
      first_up_.upper = std::min(first_up_.upper, x);
      if (stroke_ == Stroke::going_up) last_up_ = {std::max(last_up_.upper, x), stroke_start_};
    }
    stroke_ = started;
  }

  void lose_stroke() {
    met_serif = true;
    stroke_ = Stroke::none;
  }

  int upper_;
  int lower_;
  // The leftmost and rightmost of the edges that run down, and of those that run up.
  EdgePosition first_down_{no_crossing, no_crossing};
  EdgePosition last_down_{-no_crossing, -no_crossing};
  EdgePosition first_up_{no_crossing, no_crossing};
  EdgePosition last_up_{-no_crossing, -no_crossing};
  Stroke stroke_ = Stroke::none;
  // Where the current stroke left its first row, already merged with the outermost start stored so
  // far.
  float stroke_start_ = 0;
  POLY_STEP_DIR arrival_ = EAST;
  int flat_length_ = 0;
  int flat_start_ = 0;
};

// A steep lean rounds down and any other up; one too flat for a stroke is none.
int rounded_lean(float lean, int height, int steep_limit) {
  if (std::abs(lean) < min_lean) return 0;
  const bool steep = static_cast<float>(height) / lean > static_cast<float>(steep_limit);
  // A lean of 12.5 becomes 12 when steep and 13 otherwise. Negative leans are not steep here, so
  // -12.5 becomes -12.
  const int rounded = static_cast<int>(std::floor(lean + (steep ? steep_lean_rounding : flat_lean_rounding)));
  return min_stroke_steepness * rounded > height ? 0 : rounded;
}

}  // namespace

int POLY_STEP::get_italic_vector(int top, int bottom, SlantVector& slant, int steep_limit, SlantEdges edges,
                                 float upper_fraction, float lower_fraction, bool check_runs) const {
  if (edges == SlantEdges::none) return 0;
  slant.x = 0;
  slant.y = 1;
  const auto row_at = [&](float fraction) {
    return (1 - fraction) * static_cast<float>(bottom) + fraction * static_cast<float>(top);
  };
  // The two rows round away from each other: with top 0 and bottom 100, fractions of 0.6875 and
  // 0.3125 give 31.25 and 68.75, hence rows 31 and 69.
  const int upper_row = static_cast<int>(std::floor(row_at(upper_fraction)));
  const int lower_row = static_cast<int>(std::floor(row_at(lower_fraction) + 0.999));
  const double upright_run = std::max(shortest_upright_run, (bottom - top) * upright_run_share);

  RowCrossings crossings(upper_row, lower_row);
  // slant already holds the upright (0, 1) at this point, and keeps it when no starting step is
  // found.
  if (!crossings.walk(*this, check_runs ? std::optional(upright_run) : std::nullopt)) return -1;
  int answer = 1;
  if (const std::optional<float> lean = crossings.lean(edges)) {
    slant.y = edge_slant_scale * (upper_row - lower_row);
    slant.x = rounded_lean(edge_slant_scale * *lean, -slant.y, steep_limit);
  } else if (crossings.met_serif && lower_fraction <= max_lower_fraction_to_retry) {
    // This cannot recurse again, since inner_lower_fraction is above the limit for a retry.
    answer = get_italic_vector(top, bottom, slant, steep_limit, edges, inner_upper_fraction, inner_lower_fraction,
                               check_runs);
  }
  if (crossings.found_upright_run) slant.x = 0;
  return answer;
}

}  // namespace zelk
