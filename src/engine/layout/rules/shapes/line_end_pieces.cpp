// Gives the stubs at the ends of ruling lines to those lines, or deletes them.

#include "engine/layout/rules/shapes/line_end_pieces.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "engine/geometry/outline/chain_outline.h"
#include "engine/layout/axis.h"

namespace zelk {
namespace {

constexpr float end_tolerance = 4;
constexpr float min_hairline_perimeter_ratio = 1.5f;

int max_stub_size(const RULE_LINE& line) { return std::max(static_cast<int>(line.width), 5) + 3; }
bool counts_as_vertical(const RULE_LINE& line) { return line.shape != POLY_SHAPE::horizontal_line; }

bool is_at(F4COORD point, F4COORD end) {
  return std::abs(point.x - end.x) < end_tolerance && std::abs(point.y - end.y) < end_tolerance;
}

F4COORD exact_centre(const I2BOX& box) { return {(box.left + box.right) * 0.5f, (box.top + box.bottom) * 0.5f}; }

bool is_hairline(const POLY_BASE& piece) {
  return piece.outer_perimeter() >= min_hairline_perimeter_ratio * static_cast<float>(std::abs(piece.area));
}

// The ends of a line, with x running along it.
struct Ends {
  explicit Ends(const RULE_LINE& line)
      : vertical(counts_as_vertical(line)),
        start(along_line(line.start, vertical)),
        end(along_line(line.end, vertical)) {}

  void extend_over(const POLY_BASE& piece, bool at_start) {
    const I2BOX box = along_line(piece.box, vertical);
    if (at_start) {
      start.x = std::min<float>(start.x, box.left);
    } else {
      end.x = std::max<float>(end.x, box.right);
    }
  }

  // The rounded corners where rules cross leave burrs, which would be read as "_" before the number in the cell.
  bool cover(const I2BOX& piece, float width) const {
    constexpr float burr = 1.5f;
    const I2BOX box = along_line(piece, vertical);
    const F4COORD centre = exact_centre(box);
    if (centre.x <= start.x || centre.x >= end.x) return false;
    const float middle = start.y + (end.y - start.y) * (centre.x - start.x) / (end.x - start.x);
    const float reach = width / 2 + burr;
    return box.top >= middle - reach && box.bottom <= middle + reach;
  }

  bool vertical;
  F4COORD start;
  F4COORD end;
};

// A quarter of a ring as thick as the lines. Letters that touch a line have longer strokes for their size.
bool is_round_corner(const POLY_BASE& piece, float line_width) {
  constexpr float max_stroke = 1.2f;  // in diagonals; that of a quarter ring is 1.11, and of an "L" or an "r" 1.3
  constexpr int min_side = 4;         // in line widths, as the strokes
  const auto* outline = piece.as<POLY_STEP>();
  const auto [shorter, longer] = std::minmax({piece.box.width(), piece.box.height()});
  const auto is_more_than_a_nick = [&](const POLY_BASE& hole) {
    return std::abs(static_cast<float>(hole.area)) > line_width * line_width;
  };
  if (!outline || std::ranges::any_of(piece.children, is_more_than_a_nick) || longer > 2 * shorter ||
      shorter < min_side * line_width)
    return false;
  const float diagonal = std::hypot(static_cast<float>(shorter), static_cast<float>(longer));
  if (static_cast<float>(std::abs(piece.area)) > max_stroke * line_width * diagonal) return false;
  constexpr float min_bend = 0.08f;  // of the sides, from the middle; a slash has none
  const F4COORD bend = outline->compute_centroid(false) - exact_centre(piece.box);
  return std::abs(bend.x) > min_bend * piece.box.width() && std::abs(bend.y) > min_bend * piece.box.height();
}

}  // namespace

std::vector<EndPiece> take_end_pieces(POLY_BASE_LIST& pieces, RULE_LINE_LIST& rules) {
  std::vector<EndPiece> taken;
  for (RULE_LINE& line : rules) {
    if (line.members.empty()) continue;
    Ends ends(line);
    for (POLY_BASE* piece : pieces.pointers()) {
      const I2BOX box = along_line(piece->box, ends.vertical);
      if (!is_hairline(*piece) || box.height() > max_stub_size(line)) continue;
      const float middle = exact_centre(box).y;
      const bool at_start = is_at({box.right, middle}, ends.start);
      if (!at_start && !is_at({box.left, middle}, ends.end)) continue;
      ends.extend_over(*piece, at_start);
      taken.push_back({take_from_list(piece), &line, at_start});
    }
  }
  return taken;
}

void attach_end_pieces_to_rule_lines(std::vector<EndPiece> pieces) {
  for (auto& [outline, line, at_start] : pieces) {
    Ends ends(*line);
    ends.extend_over(*outline, at_start);
    line->start = along_line(ends.start, ends.vertical);
    line->end = along_line(ends.end, ends.vertical);
    line->box |= outline->box;
    outline->set_flag(POLY_FLAGS::rule_piece);
    line->members.push_back(line->members.front()->parent->add_child(std::move(outline)));
  }
}

void delete_line_end_debris(POLY_BASE_LIST& pieces, const RULE_LINE_LIST& rules) {
  for (const RULE_LINE& line : rules) {
    const Ends ends(line);
    pieces.erase_if([&](const POLY_BASE& piece) {
      const F4COORD centre = exact_centre(piece.box);
      return std::max(piece.box.width(), piece.box.height()) <= max_stub_size(line) &&
             (is_at(centre, line.start) || is_at(centre, line.end) || ends.cover(piece.box, line.width));
    });
  }
}

void delete_round_corners(POLY_BASE_LIST& pieces, const RULE_LINE_LIST& rules) {
  pieces.erase_if([&](const POLY_BASE& piece) {
    return std::ranges::any_of(rules, [&](const RULE_LINE& line) {
      const int reach = static_cast<int>(line.width / 2 + end_tolerance);
      return line.box.grown(reach, reach).overlaps(piece.box) && is_round_corner(piece, line.width);
    });
  });
}

}  // namespace zelk
