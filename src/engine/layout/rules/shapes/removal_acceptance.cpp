// A cut that has joined the wrong segments shows in the boxes, the ink and the contour length of its pieces.

#include "engine/layout/rules/shapes/removal_acceptance.h"

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <vector>

#include "engine/geometry/outline/chain_outline.h"
#include "engine/geometry/outline/shares.h"
#include "host/base/threshold.h"

namespace zelk {
namespace {

// A letter that loses more of its edge has been damaged...
DOUBLE_THRESHOLD touchline_removal_max_shrink{"touchline_removal_max_shrink", 1.27};
// As has one that gains so much; the line then stays.
DOUBLE_THRESHOLD touchline_removal_max_growth{"touchline_removal_max_growth", 1.33};

// A sound cut moves ink and adds a few pixels for each joint: up to 1 % in large tables, and 41 pixels in the strokes
// of a chart. One that takes cells of a table for ink adds thousands, and the text in them would be lost.
constexpr double max_ink_growth = 1.02;
constexpr int max_ink_in_joints = 500;

constexpr int max_small_box_area = 200 * 200;
constexpr int remains_margin = 2;

// Adds the steps of all in and below the list, unless one of them leaves the box.
bool pieces_outside_outline_box(const I2BOX& box, const POLY_BASE_LIST& pieces, int& steps) {
  for (const POLY_BASE& piece : pieces) {
    if (piece.box.left < 0 || piece.box.top < 0 || !box.contains(piece.box)) return true;
    steps += piece.count;
    if (pieces_outside_outline_box(box, piece.children, steps)) return true;
  }
  return false;
}

bool large_pieces_coincide(const POLY_BASE_LIST& pieces) {
  std::vector<const POLY_BASE*> large;
  for (const POLY_BASE& piece : pieces) {
    if (piece.box.area() <= max_small_box_area) continue;
    for (const POLY_BASE* other : large) {
      const std::int64_t room = (piece.box | other->box).area();
      if (std::int64_t{std::abs(piece.area)} + std::abs(other->area) > 3 * room / 2) return true;
    }
    large.push_back(&piece);
  }
  return false;
}

std::int64_t ink_of(const POLY_BASE_LIST& outlines) {
  std::int64_t ink = 0;
  for (const POLY_BASE& outline : outlines) ink += outline.area;  // that of a hole is negative
  return ink;
}

// Where a rule is ragged or broken, its edges can be joined to those of the next.
bool takes_paper_for_ink(const POLY_BASE& outline, const CutPieces& cut) {
  const std::int64_t before = outline.area + ink_of(cut.used_holes);
  const std::int64_t after = ink_of(cut.remains) + ink_of(cut.strokes);
  return static_cast<double>(after) > max_ink_growth * static_cast<double>(before) + max_ink_in_joints;
}

constexpr int max_text_height = 60;  // in pixels

// An underline that touches a word runs on through all of its box, and the edges of serifs are rounded.
bool has_full_row(const POLY_BASE& stroke) {
  constexpr double min_share = 0.98;
  const POLY_STEP* contour = stroke.as<POLY_STEP>();
  if (!contour || stroke.box.height() <= 0) return false;
  std::vector<int> inked(stroke.box.height());
  contour->horizontal_profile(stroke.box.top, stroke.box.bottom, false, inked);
  return std::ranges::max(inked) >= min_share * stroke.box.width();
}

// In small heavy type the serifs of a word touch. Together with the full stop they passed for an underline, and the
// word lost them. But they leave gaps under the letters, where an underline has none.
bool is_row_of_serifs(const POLY_BASE& outline, const CutPieces& cut) {
  constexpr int max_height = 40;  // in pixels; the serifs of larger type keep apart
  constexpr int max_width = 5;    // in heights
  constexpr double min_fill = 0.4;
  constexpr double max_fill = 0.72;
  const I2BOX& word = outline.box;
  if (word.height() > max_height || word.width() > max_width * word.height() || cut.strokes.empty()) return false;
  return std::ranges::all_of(cut.strokes, [&](const POLY_BASE& stroke) {
    const double fill = stroke.area / static_cast<double>(stroke.box.area());
    return stroke.box.width() > stroke.box.height() && stroke.box.bottom >= word.bottom - 1 &&
           5 * stroke.box.height() >= word.height() && fill > min_fill && fill < max_fill && !has_full_row(stroke);
  });
}

bool is_as_high_as_neighbour(const POLY_BASE& outline) {
  constexpr double widest_gap = 0.5;  // in heights, as is the next
  constexpr double max_shift = 0.08;
  if (!outline.parent) return false;
  const I2BOX& own = outline.box;
  return std::ranges::any_of(outline.parent->children, [&](const POLY_BASE& other) {
    const int gap = std::max(other.box.left - own.right, own.left - other.box.right);
    const int shift = std::max(std::abs(other.box.top - own.top), std::abs(other.box.bottom - own.bottom));
    return gap >= 0 && gap < widest_gap * own.height() && shift <= max_shift * own.height();
  });
}

// A dash that touches a figure passes for a line, and "44–6" would lose it, as would "COMMITTEE" the bars of its T's
// where they touch. Lines that strike out or underline a word are longer than that or run below it, and one above a sum
// rises above the characters beside it.
bool is_part_of_characters(const POLY_BASE& outline, const CutPieces& cut) {
  constexpr double widest = 3;      // in heights
  constexpr double highest = 0.35;  // of a dash; both as shares of the height
  constexpr double lowest = 0.73;   // the underline of "my" may be at 0.78
  const I2BOX& box = outline.box;
  const double height = box.height();
  if (height > max_text_height || box.width() > widest * height || cut.strokes.empty()) return false;
  return std::ranges::all_of(cut.strokes, [&](const POLY_BASE& stroke) {
    const double place = (stroke.box.centre_y() - box.top) / height;
    return stroke.box.width() > stroke.box.height() && place < lowest &&
           (place > highest || is_as_high_as_neighbour(outline));
  });
}

}  // namespace

bool line_removal_failed(const POLY_BASE& outline, const CutPieces& cut, LineModes modes) {
  int steps_before = outline.count;
  for (const POLY_BASE& hole : cut.used_holes) {
    if (!outline.box.contains(hole.box)) return true;
    steps_before += hole.count;
  }
  int steps_after = 0;
  if (large_pieces_coincide(cut.remains) ||
      pieces_outside_outline_box(outline.box.grown(remains_margin, remains_margin), cut.remains, steps_after) ||
      pieces_outside_outline_box(outline.box, cut.strokes, steps_after)) {
    return true;
  }
  if (is_part_of_characters(outline, cut) || is_row_of_serifs(outline, cut)) return true;
  if (modes.has(LineMode::palette)) return false;
  return takes_paper_for_ink(outline, cut) || exceeds_share(steps_before, steps_after, touchline_removal_max_shrink) ||
         exceeds_share(steps_after, steps_before, touchline_removal_max_growth);
}

}  // namespace zelk
