// Every crossing of two lines may be the upper left corner of a cell; the search looks for the nearest two lines that
// close it.

#include "engine/layout/rules/tables/table_cells.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <span>
#include <vector>

#include "engine/layout/axis.h"
#include "host/base/arithmetic.h"

namespace zelk {
namespace {

// Of a cell's side that has a rule.
DOUBLE_THRESHOLD touchline_cell_side_coverage{"touchline_cell_side_coverage", 0.75};
// The same between areas of colour.
DOUBLE_THRESHOLD touchline_cell_side_coverage_colour{"touchline_cell_side_coverage_colour", 0.85};
// Of its rows and columns that a table has rules for.
DOUBLE_THRESHOLD touchline_table_line_share{"touchline_table_line_share", 0.7};
// Of its width or height that the rules span.
DOUBLE_THRESHOLD touchline_table_frame_coverage{"touchline_table_frame_coverage", 0.8};

// A ruling line by its extent along and across itself.
struct GridLine {
  // Start and end are kept as the rule gives them, and the tests below count on start being the
  // smaller. Low and high are sorted, as a skewed line may slope either way: a level rule from
  // (10, 52) to (200, 50) has start 10, end 200, low 50 and high 52.
  GridLine(RULE_LINE& line, bool vertical) : rule(&line), width(line.width) {
    const F4COORD first = along_line(line.start, vertical);
    const F4COORD last = along_line(line.end, vertical);
    start = first.x;
    end = last.x;
    low = std::min(first.y, last.y);
    high = std::max(first.y, last.y);
  }

  // Whether it runs on beyond a line of the other direction.
  bool passes(const GridLine& crossing) const { return crossing.high <= end - width; }

  RULE_LINE* rule;
  float width;
  float start = 0;
  float end = 0;
  float low = 0;
  float high = 0;
};

using GridLines = std::span<const GridLine>;

// The stretch that some parallel lines cover between them.
struct Covered {
  // Keeps one stretch between the outermost ends; gaps between the lines are not remembered.
  void add(const GridLine& line) {
    from = std::min(from, line.start);
    to = std::max(to, line.end);
  }

  // Whether it runs beside `side` from `first` to `last`, or as far as `side` itself does.
  bool spans(const GridLine& side, const GridLine& first, const GridLine& last) const {
    return to >= std::min(last.low - last.width, side.end - side.width) &&
           from <= std::max(first.high + first.width, side.start + side.width);
  }

  bool holds(const GridLine& crossing) const {
    return crossing.low - crossing.width >= from && crossing.high + crossing.width <= to;
  }

  // Inverted, so that the first line added sets both ends and an empty stretch holds nothing.
  float from = max_coordinate;
  float to = -max_coordinate;
};

struct Sides {
  const GridLine& top;
  const GridLine& left;
  const GridLine& bottom;
  const GridLine& right;

  std::array<RULE_LINE*, 4> rules() const { return {top.rule, left.rule, bottom.rule, right.rule}; }
};

struct Corners {
  I2COORD top_left, bottom_left, bottom_right, top_right;
};

enum class Rounding { nearest, outwards };

// A near corner at 10.6 becomes 11 to the nearest but 10 outwards; a far one at 200.2 becomes 200
// or 201. Each coordinate is held only against the limit on its own side.
Corners corners_of(const Sides& sides, const I2BOX& limits, Rounding rounding) {
  const auto place = [&](float value, bool is_far, int near_limit, int far_limit) {
    const float rounded = rounding == Rounding::nearest ? value + 0.5f : is_far ? std::ceil(value) : value;
    return is_far ? std::min(static_cast<int>(rounded), far_limit) : std::max(static_cast<int>(rounded), near_limit);
  };
  const auto corner = [&](bool is_right, bool is_bottom) {
    const RULE_LINE& upright = *(is_right ? sides.right : sides.left).rule;
    const RULE_LINE& level = *(is_bottom ? sides.bottom : sides.top).rule;
    // Uses the lines beyond their ends too, so a corner exists where they stop short of each
    // other.
    const F4COORD point = line_intersection(upright.start, upright.end, level.start, level.end);
    return I2COORD(place(point.x, is_right, limits.left, limits.right),
                   place(point.y, is_bottom, limits.top, limits.bottom));
  };
  return {corner(false, false), corner(false, true), corner(true, true), corner(true, false)};
}

std::unique_ptr<POLY_REGN> make_region(const Corners& corners, REGN_TYPE type) {
  auto region = std::make_unique<POLY_REGN>();
  region->setup_from_vertices(
      std::array{corners.top_left, corners.bottom_left, corners.bottom_right, corners.top_right});
  region->type = type;
  return region;
}

std::unique_ptr<POLY_REGN> make_cell(const Sides& sides, const Corners& corners) {
  std::unique_ptr<POLY_REGN> cell = make_region(corners, REGN_TYPE::CELL);
  const float widths = sides.top.width + sides.bottom.width + sides.left.width + sides.right.width;
  // The mean width, rounded: 1, 2, 2 and 2 give (7 + 2) / 4 = 2.
  cell->unit_width = std::max(static_cast<int>(widths + 2) / 4, 1);
  take_border_colour(*cell, *sides.top.rule);
  // max_lines_bound_cells counts these shapes afterwards. A line that bounds several cells is set
  // again to the same shape.
  sides.top.rule->shape = sides.bottom.rule->shape = POLY_SHAPE::horizontal_border;
  sides.left.rule->shape = sides.right.rule->shape = POLY_SHAPE::vertical_border;
  return cell;
}

struct CellSearch {
  bool draws_side(const GridLine& line, float from, float to) const {
    // For a side from 100 to 300 at a coverage of 0.75 the line must overlap 150 pixels of it, or
    // 120 with a slack of 30. A side without length is refused.
    return from != to && std::min(to, line.end) - std::max(from, line.start) >= (to - from) * coverage - slack;
  }

  bool draw_cell(const Sides& sides, const Corners& at) const {
    return draws_side(sides.left, at.top_left.y, at.bottom_left.y) &&
           draws_side(sides.right, at.top_right.y, at.bottom_right.y) &&
           draws_side(sides.top, at.top_left.x, at.top_right.x) &&
           draws_side(sides.bottom, at.bottom_left.x, at.bottom_right.x);
  }

  // Lines that lie behind those already tried cannot bound the cell.
  std::unique_ptr<POLY_REGN> cell_at(const GridLine& top, const GridLine& left, GridLines lower,
                                     GridLines further_right) const {
    // What the bottoms tried so far cover; together they can shut off the corner even if none of
    // them closed a cell.
    Covered by_bottoms;
    for (const GridLine& bottom : lower) {
      if (!bottom.passes(left)) continue;
      Covered by_rights;
      // Remembers the furthest column looked at, which tells how far the bottoms need to reach.
      // all_cells guarantees that there is one.
      const GridLine* last_right = &further_right.front();
      for (const GridLine& right : further_right) {
        last_right = &right;
        if (!right.passes(top)) continue;
        // A right line is worth trying only if it sticks out beyond those already tried, and if
        // the earlier bottoms do not already run past its place.
        const bool reaches_further =
            right.end - right.width > by_rights.to || right.start + right.width < by_rights.from;
        if (reaches_further && !by_bottoms.holds(right)) {
          const Sides sides{top, left, bottom, right};
          const Corners corners = corners_of(sides, limits, Rounding::nearest);
          // Both loops go outwards from the corner, so the first fit is the nearest.
          if (draw_cell(sides, corners)) return make_cell(sides, corners);
        }
        by_rights.add(right);
        if (by_rights.spans(left, top, bottom)) break;
      }
      by_bottoms.add(bottom);
      // Stops when the bottoms wall off the whole width looked at, or run out on both sides of the
      // left line.
      if (by_bottoms.spans(top, left, *last_right) || by_bottoms.holds(left)) break;
    }
    return nullptr;
  }

  DLIST<POLY_REGN> all_cells(GridLines rows, GridLines columns) const {
    DLIST<POLY_REGN> cells;
    // The last row and column can only close cells, and cell_at needs at least one line of each
    // kind ahead.
    for (std::size_t row = 0; row + 1 < rows.size(); ++row) {
      for (std::size_t column = 0; column + 1 < columns.size(); ++column) {
        if (!columns[column].passes(rows[row])) continue;
        auto cell = cell_at(rows[row], columns[column], rows.subspan(row + 1), columns.subspan(column + 1));
        if (cell) cells.push_back(std::move(cell));
      }
    }
    return cells;
  }

  I2BOX limits;
  float coverage;  // the share of a side that its line must draw...
  float slack;     // ...less this many pixels
};

std::vector<GridLine> sorted_lines(RULE_LINE_LIST& rules, POLY_SHAPE kind) {
  std::vector<GridLine> lines;
  for (RULE_LINE& rule : rules) {
    if (rule.shape == kind) lines.emplace_back(rule, rule.is_vertical());
  }
  // With the stable sort, lines at the same place come out in the reverse of their order in the
  // list.
  std::ranges::reverse(lines);
  std::ranges::stable_sort(lines, {}, [](const GridLine& line) { return line.low + line.high; });
  return lines;
}

bool max_lines_bound_cells(GridLines rows, GridLines columns) {
  const auto borders = [](GridLines lines, POLY_SHAPE kind) {
    return std::ranges::count(lines, kind, [](const GridLine& line) { return line.rule->shape; });
  };
  const auto count = borders(rows, POLY_SHAPE::horizontal_border) + borders(columns, POLY_SHAPE::vertical_border);
  // Counts lines, not cells: of ten lines about seven must be borders, however many cells each one
  // bounds.
  return static_cast<float>(count) >= dblmuldbl(rows.size() + columns.size(), touchline_table_line_share);
}

std::unique_ptr<POLY_REGN> make_table(const Sides& frame, const I2BOX& limits) {
  // Rounded outwards, so the table does not cut into cells that share its corners.
  const Corners corners = corners_of(frame, limits, Rounding::outwards);
  const I2COORD size = corners.bottom_right - corners.top_left;
  const auto draw = [](const GridLine& a, const GridLine& b, int extent) {
    return std::min(a.rule->length, b.rule->length) >= dblmuldbl(extent, touchline_table_frame_coverage);
  };
  // In a frame 400 wide, top and bottom must each be about 320 long.
  if (!draw(frame.left, frame.right, size.y) || !draw(frame.top, frame.bottom, size.x)) return nullptr;
  return make_region(corners, REGN_TYPE::CTAB);
}

}  // namespace

RuledCells make_table_cells(const I2BOX& box, RULE_LINE_LIST& rules, bool rounded_corners, int dpi, LineModes modes) {
  // Both lists are taken before the search, which changes the shapes they are chosen by.
  const std::vector<GridLine> rows = sorted_lines(rules, POLY_SHAPE::horizontal_line);
  const std::vector<GridLine> columns = sorted_lines(rules, POLY_SHAPE::vertical_line);
  // Leaves the shapes as they are, unlike the refusal below.
  if (rows.size() < 2 || columns.size() < 2) return {};

  const double coverage =
      modes.has(LineMode::palette) ? touchline_cell_side_coverage_colour : touchline_cell_side_coverage;
  const int slack = rounded_corners ? dpi / 10 : 0;
  RuledCells grid;
  grid.cells = CellSearch{box, static_cast<float>(coverage), static_cast<float>(slack)}.all_cells(rows, columns);

  // Must follow the search, which sets the borders. The cells found are dropped with `grid`.
  if (!max_lines_bound_cells(rows, columns)) {
    for (const GridLine& line : rows) line.rule->shape = POLY_SHAPE::horizontal_rule;
    for (const GridLine& line : columns) line.rule->shape = POLY_SHAPE::vertical_rule;
    return {};
  }

  // A frame with a side that was only inferred is the body of a table, however few its cells.
  const Sides frame{rows.front(), columns.front(), rows.back(), columns.back()};
  const bool is_drawn = std::ranges::none_of(frame.rules(), [](RULE_LINE* rule) { return rule->members.empty(); });
  // A lone drawn cell gets no table around it; make_table may also answer null, and the cells then
  // stand alone.
  if (grid.cells.size() > 1 || !is_drawn) {
    grid.table = make_table(frame, box);
  } else if (rounded_corners && !grid.cells.empty()) {
    grid.cells.front()->set_custom_flag(POLY_CUSTOM::single_cell);
  }
  return grid;
}

F4COORD line_intersection(F4COORD a0, F4COORD a1, F4COORD b0, F4COORD b1) {
  // How far along the first line the crossing lies: (0, 0) to (10, 0) and (4, -5) to (4, 5) give
  // 40 / 100, thus the point (4, 0).
  const double share = static_cast<double>((b0 - a0).cross(b1 - b0)) / (a1 - a0).cross(b1 - b0);
  return a0 + (a1 - a0) * static_cast<float>(share);
}

void take_border_colour(POLY_REGN& cell, const RULE_LINE& line) {
  // A cell under an inferred top keeps the colour it had.
  if (line.members.empty()) return;
  cell.border_colour = line.members.front()->color();
  cell.set_region_flag(REGN_FLAGS::inverse, line.members.front()->is_hole());
}

}  // namespace zelk
