// Teeth are too short to be lines by their shape. What gives them away is that they span the box, and their pitch.

#include "engine/layout/rules/tables/comb_detection.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <optional>
#include <vector>

#include "engine/layout/rules/cutter/subtree_marks.h"
#include "engine/layout/rules/removal/line_debug.h"
#include "engine/layout/rules/shapes/line_shape_tests.h"
#include "host/base/arithmetic.h"

namespace zelk {
namespace {

// Marks which of the pieces left after cutting the rules out of an outline are the dividers of a
// comb. A comb without a top is tried first, at any height; a closed box then goes by flat colours
// or by scanned strokes. For scans the top and bottom rules tell how thick and tall a tooth should
// be, the teeth that fit cleanly give the pitch, and two sweeps in opposite directions pick up
// those that touch something. The comb_tooth flag on the pieces is the state these steps share:
// later ones read what earlier ones have set.
constexpr double min_height_inches = 1 / 7.5;
constexpr int min_teeth = 5;

using Pieces = std::vector<POLY_STEP*>;

Pieces outlines_of(POLY_BASE_LIST& pieces) {
  Pieces outlines;
  for (POLY_STEP& piece : only<POLY_STEP>(pieces)) outlines.push_back(&piece);
  return outlines;
}

bool is_tooth(const POLY_STEP* piece) { return piece->custom_flag(POLY_CUSTOM::comb_tooth); }
// Average ink per row, so a stroke with a small bump still counts as thin: an area of 120 over 40
// rows gives 3.
int mean_thickness(const POLY_STEP& piece) { return std::abs(piece.area) / piece.box.height(); }
double centre_of(const POLY_STEP& piece) { return std::abs(piece.compute_centroid(false).x); }
float horizontal_extent(const RULE_LINE& rule) { return std::abs(rule.end.x - rule.start.x); }

// What a tooth of one comb looks like.
class ToothPattern {
 public:
  // At 300 dpi, rules 3 and 5 wide give a stroke of 4 and a maximum width of 8; in a box 60 high a
  // tooth must then be taller than 60 - 16 - 5 = 39.
  ToothPattern(const I2BOX& comb, const RULE_LINE& top, const RULE_LINE& bottom, int dpi)
      : stroke_((top.width + bottom.width) / 2),
        max_width_(std::max(dpi / 50, round_to_int(2 * stroke_))),
        min_height_(comb.height() - 2 * max_width_ - dpi / 60) {}

  bool is_clean_tooth(const POLY_STEP& piece) const { return fits(piece, max_width_, 1); }

  // One that something touches: it is wider, but most of its ink is where the tooth should be.
  bool is_tooth_at(const POLY_STEP& piece, double x, int tolerance) const {
    constexpr double min_share = 0.8;
    if (!fits(piece, 3 * max_width_, 4) || std::abs(centre_of(piece) - x) >= tolerance) return false;
    const double reach = 0.5 * mean_thickness(piece) + 1;
    // The slot is centred on the expected place, not on the piece, so ink hanging off to one side
    // falls outside it. For x = 100 and a thickness of 4 it runs from 97 to 104.
    const I2BOX slot(static_cast<int>(x - reach), piece.box.top, static_cast<int>(x + reach + 1.5), piece.box.bottom);
    return std::abs(piece.intersect(slot)) > min_share * std::abs(piece.area);
  }

 private:
  bool fits(const POLY_STEP& piece, int max_width, int excess_thickness) const {
    return piece.box.width() <= max_width && piece.box.height() > min_height_ &&
           mean_thickness(piece) < stroke_ + excess_thickness;
  }

  // The constructor fills these in the order of declaration, and each is derived from the one
  // before; do not reorder them.
  float stroke_;
  int max_width_;
  int min_height_;
};

// A low quantile, since every missed tooth doubles a distance.
double tooth_pitch(const Pieces& pieces) {
  std::vector<double> distances;
  const POLY_STEP* previous = nullptr;
  for (const POLY_STEP* piece : pieces) {
    if (!is_tooth(piece)) continue;
    if (previous) distances.push_back(std::abs(centre_of(*piece) - centre_of(*previous)));
    previous = piece;
  }
  std::ranges::sort(distances);
  // Needs at least two teeth, sorted from side to side; the minimum of five in mark_scanned_teeth
  // sees to that. Distances of 20, 21, 40 and 41 give index 1, thus 21, where the mean would be
  // about 30.
  return distances[distances.size() / 3];
}

// `step` leads from one tooth to the next in the order of the pieces.
void mark_missed_teeth(const Pieces& pieces, const ToothPattern& pattern, double step) {
  // Lets the centre lie almost a whole pitch off, since a touching stroke can pull it far aside;
  // the share of ink in the slot is the stricter test.
  const int tolerance = std::max(4, static_cast<int>(std::abs(step)));
  double previous = 0;
  for (POLY_STEP* piece : pieces) {
    // Zero means no tooth so far, so pieces ahead of the first marked one are left to the sweep
    // from the other side. A tooth marked here becomes the start for the next, so a run of missed
    // ones is filled one by one.
    if (!is_tooth(piece) && previous > 0 && pattern.is_tooth_at(*piece, previous + step, tolerance)) {
      piece->set_custom_flag(POLY_CUSTOM::comb_tooth);
    }
    if (is_tooth(piece)) previous = centre_of(*piece);
  }
}

// Nothing unless the box is flat, and has long rules along its top and its bottom.
std::optional<ToothPattern> pattern_of_comb(const I2BOX& box, const RULE_LINE_LIST& rules, int dpi) {
  if (box.height() > dpi || box.width() < 2 * box.height()) return std::nullopt;
  const int margin = box.width() / 500 + dpi / 30;
  const int min_length = 3 * box.width() / 4;
  const RULE_LINE* top = nullptr;
  const RULE_LINE* bottom = nullptr;
  for (const RULE_LINE& rule : rules) {
    if (rule.shape != POLY_SHAPE::horizontal_line || horizontal_extent(rule) <= min_length) continue;
    const float row = (rule.start.y + rule.end.y) / 2;
    if (row < box.top + margin) top = &rule;
    if (row > box.bottom - margin) bottom = &rule;
  }
  if (!top || !bottom) return std::nullopt;
  return ToothPattern(box, *top, *bottom, dpi);
}

// True when there are enough of them for a comb.
bool mark_scanned_teeth(const I2BOX& box, const RULE_LINE_LIST& rules, POLY_BASE_LIST& pieces, int dpi) {
  const std::optional<ToothPattern> pattern = pattern_of_comb(box, rules, dpi);
  if (!pattern) return false;
  for (POLY_STEP& piece : only<POLY_STEP>(pieces)) {
    if (pattern->is_clean_tooth(piece)) piece.set_custom_flag(POLY_CUSTOM::comb_tooth);
  }
  if (std::ranges::count_if(outlines_of(pieces), is_tooth) < min_teeth) return false;

  pieces.sort(compare_left_ascending);
  const double pitch = tooth_pitch(outlines_of(pieces));
  mark_missed_teeth(outlines_of(pieces), *pattern, pitch);
  // Going leftwards needs the opposite order and a negative step. The pieces stay in this order
  // for the caller.
  pieces.sort(compare_left_descending);
  mark_missed_teeth(outlines_of(pieces), *pattern, -pitch);
  return true;
}

// A comb in flat colours falls into nothing but teeth and the boxes between them.
void mark_rendered_teeth(const I2BOX& box, const RULE_LINE_LIST& rules, const Pieces& pieces, int dpi) {
  float longest = 0;
  int thickest = 0;
  for (const RULE_LINE& rule : rules) {
    longest = std::max(longest, horizontal_extent(rule));
    thickest = std::max(thickest, round_to_int(rule.width));
  }
  const int slack = dpi / 30;
  const int min_length = box.width() - dpi / 10;
  if (box.width() < dpi || longest < min_length) return;

  const auto is_narrow_and_tall = [&](const POLY_STEP* piece) {
    return piece->box.width() < std::max(slack, 2 * thickest) &&
           piece->box.height() > box.height() - 2 * thickest - slack;
  };
  const auto belongs_to_comb = [&](const POLY_STEP* piece) {
    return is_narrow_and_tall(piece) || piece->check_box_shape(slope_tolerances(box, 50));
  };
  if (!std::ranges::all_of(pieces, belongs_to_comb)) return;
  for (POLY_STEP* piece : pieces) {
    if (is_narrow_and_tall(piece)) piece->set_custom_flag(POLY_CUSTOM::comb_tooth);
  }
}

// A comb without a top: a line with nothing on it but short strokes of one height, at one pitch.
bool mark_open_comb(const I2BOX& box, const RULE_LINE_LIST& rules, const Pieces& pieces, int dpi) {
  constexpr int max_uneven = 3;
  if (!rules.has_one_member() || std::ssize(pieces) < min_teeth ||
      horizontal_extent(*rules.front()) < 3 * box.width() / 4) {
    return false;
  }
  std::vector<int> places;
  for (const POLY_STEP* piece : pieces) {
    if (piece->box.width() > dpi / 50 || piece->box.height() < 3 * piece->box.width() ||
        std::abs(piece->box.height() - pieces.front()->box.height()) > max_uneven) {
      return false;
    }
    places.push_back(piece->box.left);
  }
  std::ranges::sort(places);
  // Left edges at 10, 30, 51, 70 and 90 give a pitch of 20 and gaps of 20, 21, 19 and 20. With
  // min_teeth pieces the divisor is at least 4.
  const int pitch = (places.back() - places.front()) / (std::ssize(places) - 1);
  for (std::size_t i = 1; i < places.size(); ++i) {
    if (std::abs(places[i] - places[i - 1] - pitch) > max_uneven) return false;
  }
  // Waits until every test has passed, so a refusal leaves no piece marked.
  for (POLY_STEP* piece : pieces) piece->set_custom_flag(POLY_CUSTOM::comb_tooth);
  return true;
}

}  // namespace

void mark_comb_teeth(const LineSearch& search, const POLY_STEP& outline, bool is_rectangular,
                     const RULE_LINE_LIST& rules, POLY_BASE_LIST& pieces) {
  if (mark_open_comb(outline.box, rules, outlines_of(pieces), search.dpi())) return;
  // This asks for 40 pixels at 300 dpi; an open comb has been dealt with above and may be lower.
  if (outline.box.height() < dblmuldbl(search.dpi(), min_height_inches)) return;
  if (search.in_mode(LineMode::palette)) {
    mark_rendered_teeth(outline.box, rules, outlines_of(pieces), search.dpi());
  } else if (is_rectangular && rules.size() > 1 && mark_scanned_teeth(outline.box, rules, pieces, search.dpi())) {
    search.windows.display_comb(outline.box);
  }
}

}  // namespace zelk
