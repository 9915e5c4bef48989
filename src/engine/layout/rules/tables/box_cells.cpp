// Completes a frame from its outline and from the thin pieces along its sides.

#include "engine/layout/rules/tables/box_cells.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <optional>
#include <vector>

#include "engine/layout/axis.h"
#include "engine/layout/outlines/metrics.h"
#include "engine/layout/rules/removal/rule_line_joining.h"
#include "engine/layout/rules/shapes/rule_shapes.h"
#include "engine/layout/rules/tables/table_cells.h"
#include "host/base/arithmetic.h"

namespace zelk {
namespace {

// Turns an outline with two parallel lines into a single cell and deals with the pieces left along
// its sides and in its corners. The order matters: round corners are looked up while the lines
// still have their line shape, then the cell is built, which turns those lines into borders. Only
// then can thin pieces along the open sides become borders too, as that step tells drawn sides by
// their border shape.
constexpr int min_box_side = 26;
constexpr int side_margin = 8;
constexpr int corner_size = 50;
// Catches line ends that stop just short of a square piece, and widens the strip in which a round
// corner counts as touching a side.
constexpr int corner_piece_reach = 3;

int box_tolerance(const RULE_LINE_LIST& rules) {
  int tolerance = 1;
  for (const RULE_LINE& rule : rules) {
    if (!is_line_shape(rule.shape)) continue;
    const float drift = std::abs(along_line(rule.end - rule.start, rule.is_vertical()).y);
    tolerance = std::max(tolerance, static_cast<int>(rule.width + std::ceil(drift)));
  }
  return tolerance;
}

const POLY_BASE* larger(const POLY_BASE* a, const POLY_BASE* b) {
  return !a || (b && std::abs(b->area) > std::abs(a->area)) ? b : a;
}

// The largest outline inside gives the colour. A colourless child does not compete itself, but its
// children do.
int background_colour(const POLY_BASE& frame) {
  const POLY_BASE* largest = nullptr;
  for (const POLY_BASE& child : frame.children) {
    if (child.flag(POLY_FLAGS::colorless)) {
      for (const POLY_BASE& grandchild : child.children) largest = larger(largest, &grandchild);
    } else {
      largest = larger(largest, &child);
    }
  }
  return largest ? largest->color() : no_outline_color;
}

// The two sides of a frame that run one way, and whether they have a border.
class SidePair {
 public:
  // For the vertical pair, near is left and far is right. A border further inside the frame than
  // the margin counts for neither side.
  SidePair(const I2BOX& frame, bool vertical, const RULE_LINE_LIST& rules)
      : vertical_(vertical), interior_(along_line(frame, vertical).grown(-side_margin, -side_margin)) {
    for (const RULE_LINE& rule : rules) {
      if (rule.shape != border_shape(vertical)) continue;
      const I2BOX box = along_line(rule.box, vertical);
      if (box.bottom < interior_.top) {
        near_drawn_ = true;
      } else if (box.top > interior_.bottom) {
        far_drawn_ = true;
      }
    }
  }

  bool is_missing_side(const POLY_BASE& piece) const {
    constexpr int max_height = 6;
    constexpr int min_aspect = 6;
    constexpr int thickness_limit = 5;
    const I2BOX box = along_line(piece.box, vertical_);
    // A piece 200 wide and 6 high passes with an area of 900, which is below 5 * 200, but not when
    // it is solid, at 1200.
    const bool is_thin = box.height() <= max_height && box.width() > min_aspect * box.height() &&
                         std::abs(piece.area) < thickness_limit * box.width();
    const bool spans_frame = box.left < interior_.left && box.right > interior_.right;
    const bool on_open_side =
        (!near_drawn_ && box.bottom < interior_.top) || (!far_drawn_ && box.top > interior_.bottom);
    return is_thin && spans_frame && on_open_side;
  }

 private:
  bool vertical_;
  I2BOX interior_;
  bool near_drawn_ = false;
  bool far_drawn_ = false;
};

// The ninth of the box at which the line ends, if that is a corner: (0, 0) for the upper left, (1, 1) the lower right.
std::optional<I2COORD> rule_line_corner_code(const I2BOX& box, const RULE_LINE& line) {
  // Tests for an outer third without dividing. In a box from 30 to 60, position 38 gives 114 - 60
  // = 54 for the near third, which is in range, and 114 - 120 = -6 for the far one, which is not.
  const auto in_third = [](float position, int from, int to, bool far) {
    const int stretched = static_cast<int>(3 * position + 0.5f) - 2 * (far ? to : from);
    return from <= stretched && stretched <= to;
  };
  for (const I2COORD corner : {I2COORD(1, 0), I2COORD(0, 0), I2COORD(0, 1), I2COORD(1, 1)}) {
    for (const F4COORD end : {line.start, line.end}) {
      if (in_third(end.x, box.left, box.right, corner.x) && in_third(end.y, box.top, box.bottom, corner.y)) {
        return corner;
      }
    }
  }
  return std::nullopt;
}

bool is_corner_piece(POLY_BASE& piece, const RULE_LINE_LIST& rules) {
  if (!piece.flag(POLY_FLAGS::square_piece) || subtree_has_line_outline(piece)) return false;
  const I2BOX box = piece.box.grown(corner_piece_reach, corner_piece_reach);
  int line_ends = 0;
  int vertical_ends = 0;
  I2COORD corner_sum;
  for (const RULE_LINE& rule : rules) {
    const std::optional<I2COORD> corner = rule_line_corner_code(box, rule);
    if (!corner) continue;
    ++line_ends;
    vertical_ends += rule.is_vertical();
    corner_sum += *corner;
  }
  // A rounded corner links two sides at opposite corners of its box. At the upper left of a frame
  // the horizontal side starts at the piece's upper right, (1, 0), and the vertical one at its
  // lower left, (0, 1), which add up to (1, 1). Two ends in the same corner never do.
  const bool joins_two_sides = line_ends == 2 && vertical_ends == 1 && corner_sum == I2COORD(1, 1);
  return joins_two_sides || (line_ends > 0 && clear_shape_in_region_corner(piece));
}

}  // namespace

std::vector<const POLY_BASE*> round_corners_of(const POLY_STEP& outline, const RemovalResults& results) {
  constexpr double min_fill = 0.6;  // of its box, by a pill that leans a little; an open bracket encloses nothing
  constexpr std::size_t min_corners = 2;
  if (results.rules.empty() || std::abs(outline.area) < min_fill * outline.box.area()) return {};
  const int reach = box_tolerance(results.rules) + corner_piece_reach;
  const I2BOX interior = outline.box.grown(-reach, -reach);
  const auto at_side = [&](const I2BOX& box) { return box.left <= interior.left || box.right >= interior.right; };
  const auto at_end = [&](const I2BOX& box) { return box.top <= interior.top || box.bottom >= interior.bottom; };

  // A line away from the sides it runs parallel to splits the frame into several fields, and then
  // no corners are reported.
  const auto divides_field = [&](const RULE_LINE& rule) {
    return !(rule.is_vertical() ? at_side(rule.box) : at_end(rule.box));
  };
  if (std::ranges::any_of(results.rules, divides_field)) return {};
  std::vector<const POLY_BASE*> corners;
  for (const POLY_BASE& piece : results.characters) {
    if (at_side(piece.box) && at_end(piece.box)) corners.push_back(&piece);
  }
  return corners.size() < min_corners ? std::vector<const POLY_BASE*>{} : corners;
}

std::unique_ptr<POLY_REGN> make_box_cell_region(const POLY_STEP& outline, bool has_round_corners,
                                                RULE_LINE_LIST& rules) {
  const auto horizontals = std::ranges::count(rules, POLY_SHAPE::horizontal_line, &RULE_LINE::shape);
  const auto verticals = std::ranges::count(rules, POLY_SHAPE::vertical_line, &RULE_LINE::shape);
  const int tolerance = box_tolerance(rules);
  // Round corners can make an outline fail the box test, so it is skipped for them.
  if (std::max(horizontals, verticals) < 2 || std::min(outline.box.width(), outline.box.height()) < min_box_side ||
      !(has_round_corners || outline.check_box_shape({tolerance, tolerance}))) {
    return nullptr;
  }

  auto cell = std::make_unique<POLY_REGN>();
  cell->setup_simplified(outline, 1, tolerance);
  cell->set_flag(POLY_FLAGS::rule_piece, false);
  cell->type = REGN_TYPE::CELL;
  double widths = 0;
  for (RULE_LINE& rule : rules) {
    if (is_line_shape(rule.shape)) rule.shape = border_shape(rule.is_vertical());
    take_border_colour(*cell, rule);
    widths += rule.width;
  }
  cell->unit_width = std::max(round_to_int(widths / static_cast<double>(horizontals + verticals)), 1);
  cell->set_color(background_colour(outline));
  return cell;
}

void frame_pieces_to_rule_lines(const I2BOX& frame, RemovalResults& results, LineModes modes) {
  for (const bool vertical : {false, true}) {
    if (modes.has(vertical ? LineMode::horizontal_only : LineMode::vertical_only)) continue;
    // Built once, before pieces are taken, so two parallel pieces on the same open side both
    // become borders.
    const SidePair sides(frame, vertical, results.rules);
    for (POLY_BASE* piece : results.characters.pointers()) {
      if (!sides.is_missing_side(*piece)) continue;
      add_rule_of_stroke(rule_along_outline(*piece, border_shape(vertical)), take_from_list(piece), results);
    }
  }
}

bool clear_shape_in_region_corner(POLY_BASE& outline) {
  POLY_BASE* frame = outline.parent;
  while (frame && !region_of_type(frame, REGN_TYPE::TABL) && !region_of_type(frame, REGN_TYPE::BOXR)) {
    frame = frame->parent;
  }
  if (!frame) return false;
  // The outline must lie wholly within corner_size of a side and of an end. In a frame from 0 to
  // 400 by 0 to 300, a box from 5 to 45 both ways does; one that reaches 50 does not.
  const I2BOX middle = frame->box.grown(-corner_size, -corner_size);
  const I2BOX& box = outline.box;
  const bool in_corner =
      (box.right < middle.left || box.left > middle.right) && (box.bottom < middle.top || box.top > middle.bottom);
  if (in_corner) outline.set_shape(POLY_SHAPE::ragged);
  return in_corner;
}

// The extracted pieces die at the end of the statement, so no pointer to them may be in use here.
int delete_corner_pieces(POLY_BASE_LIST& characters, const RULE_LINE_LIST& rules) {
  return characters.extract_if([&](POLY_BASE& piece) { return is_corner_piece(piece, rules); }).size();
}

}  // namespace zelk
