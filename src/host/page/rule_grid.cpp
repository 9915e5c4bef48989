// The lines of each direction are gathered into boundaries. Those cut the area into a plain grid, whose units are then
// joined wherever no line parts them.
#include "host/page/rule_grid.h"

#include <algorithm>
#include <functional>
#include <optional>

#include "host/image/line_search.h"

namespace zelk {
namespace {

// In inches.
constexpr double meeting_distance = 0.04;
constexpr double narrowest_cell = 0.07;  // lines closer than this are one double line

constexpr double min_ruled_share = 0.6;   // of the side of a unit
constexpr double min_double_share = 1.5;  // of the length that is ruled at all

int pixels(double inches, int dpi) { return static_cast<int>(inches * dpi); }

struct LooseLine {
  const RLINE* line;
  tagRECT ink;
};

// Parallel lines meet only end to end.
bool meet(const RLINE& a, const RLINE& b, int reach) {
  const int reach_x = a.vertical() && b.vertical() ? 0 : reach;
  const int reach_y = !a.vertical() && !b.vertical() ? 0 : reach;
  return ink_box(a).grown(reach_x, reach_y).overlaps(ink_box(b));
}

// Moves the last line of `loose`, and all that hang together with it, into a net.
RuleNet take_net(std::vector<LooseLine>& loose, int reach) {
  RuleNet net{{*loose.back().line}, {}};
  loose.pop_back();
  for (std::size_t i = 0; i < net.lines.size(); ++i) {
    const RLINE line = net.lines[i];
    const tagRECT around = ink_box(line).grown(reach, reach);
    const auto met = std::ranges::partition(
        loose, [&](const LooseLine& other) { return !around.overlaps(other.ink) || !meet(line, *other.line, reach); });
    for (const LooseLine& other : met) net.lines.push_back(*other.line);
    loose.erase(met.begin(), met.end());
  }
  return net;
}

// How far the lines of one direction reach, leaving out a single one that overshoots all the others.
std::optional<std::pair<int, int>> common_extent(std::span<const RLINE> lines, LineDirection direction) {
  const bool vertical = direction == LineDirection::vertical;
  std::vector<int> starts;
  std::vector<int> ends;
  for (const RLINE& line : lines) {
    if (line.vertical() != vertical) continue;
    starts.push_back(vertical ? line.y1 : line.x1);
    ends.push_back(vertical ? line.y2 : line.x2);
  }
  if (starts.empty()) return std::nullopt;
  std::ranges::sort(starts);
  std::ranges::sort(ends, std::greater());
  const std::size_t second = starts.size() > 1 ? 1 : 0;
  return std::pair(starts[second], ends[second]);
}

std::optional<tagRECT> bounds_of_net(std::span<const RLINE> lines) {
  const auto across = common_extent(lines, LineDirection::horizontal);
  const auto down = common_extent(lines, LineDirection::vertical);
  if (!across || !down) return std::nullopt;
  tagRECT bounds{across->first, down->first, across->second, down->second};
  for (const RLINE& line : lines) {
    const tagRECT ink = ink_box(line);
    if (line.vertical()) {
      bounds.left = std::min(bounds.left, ink.left);
      bounds.right = std::max(bounds.right, ink.right);
    } else {
      bounds.top = std::min(bounds.top, ink.top);
      bounds.bottom = std::max(bounds.bottom, ink.bottom);
    }
  }
  return bounds;
}

// A line seen as horizontal.
struct Rule {
  int position = 0;
  int start = 0;
  int end = 0;
  Border border;
};

struct Boundary {
  int position = 0;
  std::vector<Rule> rules;  // by their starts

  // How the stretch is drawn; without a style when it is not.
  Border border_along(int start, int end) const {
    Border border;
    int covered = 0;
    int drawn = 0;
    int reached = start;
    for (const Rule& rule : rules) {
      const int stop = std::min(rule.end, end);
      if (stop <= std::max(rule.start, start)) continue;
      drawn += stop - std::max(rule.start, start);
      if (stop <= reached) continue;
      covered += stop - std::max(rule.start, reached);
      reached = stop;
      border = rule.border;
    }
    if (covered < min_ruled_share * (end - start)) return {};
    if (drawn > min_double_share * covered) border.style = LineStyle::doubled;
    return border;
  }
};

std::vector<Rule> rules_in(std::span<const RLINE> lines, const tagRECT& area, LineDirection direction) {
  const bool vertical = direction == LineDirection::vertical;
  std::vector<Rule> rules;
  for (const RLINE& line : lines) {
    if (line.vertical() != vertical || !ink_box(line).overlaps(area)) continue;
    const Border border{line.style == LineStyle::none ? LineStyle::single : line.style,
                        static_cast<std::uint8_t>(std::clamp(line.width, 1, 255)), line.colour};
    rules.push_back(vertical ? Rule{(line.x1 + line.x2) / 2, line.y1, line.y2, border}
                             : Rule{(line.y1 + line.y2) / 2, line.x1, line.x2, border});
  }
  std::ranges::stable_sort(rules, {}, &Rule::position);
  return rules;
}

// The first and the last lie at `low` and `high`.
std::vector<Boundary> gather_boundaries(const std::vector<Rule>& rules, int low, int high, int min_distance) {
  std::vector<Boundary> boundaries{{low, {}}};
  Boundary last{high, {}};
  for (const Rule& rule : rules) {
    const int distance = min_distance + rule.border.width / 2;
    if (high - rule.position < distance) {
      last.rules.push_back(rule);
    } else if (rule.position - boundaries.back().position < distance) {
      boundaries.back().rules.push_back(rule);
    } else {
      boundaries.push_back({rule.position, {rule}});
    }
  }
  boundaries.push_back(std::move(last));
  for (Boundary& boundary : boundaries) std::ranges::stable_sort(boundary.rules, {}, &Rule::start);
  return boundaries;
}

// Whether the boundary is drawn along any of the units from `first` up to `end` that `crossing` cuts it into.
bool parts_units(const Boundary& boundary, const std::vector<Boundary>& crossing, int first, int end) {
  for (int unit = first; unit < end; ++unit) {
    if (boundary.border_along(crossing[unit].position, crossing[unit + 1].position).style != LineStyle::none) {
      return true;
    }
  }
  return false;
}

// An underline or the stem of a large letter is no boundary, since it does not run from one to the next.
void drop_idle_boundaries(std::vector<Boundary>& boundaries, const std::vector<Boundary>& crossing) {
  const auto last = boundaries.end() - 1;
  const auto is_idle = [&](const Boundary& boundary) {
    return !parts_units(boundary, crossing, 0, static_cast<int>(crossing.size()) - 1);
  };
  boundaries.erase(std::remove_if(boundaries.begin() + 1, last, is_idle), last);
}

class Grid {
 public:
  Grid(std::span<const RLINE> lines, const tagRECT& area, int min_distance)
      : rows_(gather_boundaries(rules_in(lines, area, LineDirection::horizontal), area.top, area.bottom, min_distance)),
        columns_(
            gather_boundaries(rules_in(lines, area, LineDirection::vertical), area.left, area.right, min_distance)) {
    drop_idle_boundaries(rows_, columns_);
    drop_idle_boundaries(columns_, rows_);
  }

  std::vector<CELL_INFO> cells() const {
    std::vector<CELL_INFO> cells;
    std::vector<int> first_free_row(column_count(), 0);
    for (int row = 0; row < row_count(); ++row) {
      for (int column = 0; column < column_count(); ++column) {
        if (first_free_row[column] > row) continue;
        const tagRECT units = widest_cell_at(column, row, first_free_row);
        std::fill_n(first_free_row.begin() + column, units.width(), units.bottom);
        cells.push_back(cell_of(units));
      }
    }
    return cells;
  }

 private:
  int row_count() const { return static_cast<int>(rows_.size()) - 1; }
  int column_count() const { return static_cast<int>(columns_.size()) - 1; }

  tagRECT widest_cell_at(int column, int row, const std::vector<int>& first_free_row) const {
    tagRECT units{column, row, column + 1, row + 1};
    while (units.right < column_count() && first_free_row[units.right] <= row &&
           !parts_units(columns_[units.right], rows_, row, row + 1)) {
      ++units.right;
    }
    while (units.bottom < row_count() && continues_below(units)) ++units.bottom;
    if (const std::optional<int> corner = inner_corner(units)) {
      units.right = *corner;
      while (units.bottom < row_count() && continues_below(units)) ++units.bottom;
    }
    return units;
  }

  // No cell has the shape of an L. Its left part is a cell beside several rows, and the rule between the two was too
  // pale to be found above the last of them.
  std::optional<int> inner_corner(const tagRECT& units) const {
    if (units.bottom == row_count()) return std::nullopt;
    for (int column = units.left + 1; column < units.right; ++column) {
      if (parts_units(columns_[column], rows_, units.bottom, units.bottom + 1)) {
        const Boundary& below = rows_[units.bottom];
        const bool is_corner =
            !parts_units(below, columns_, units.left, column) && parts_units(below, columns_, column, units.right);
        return is_corner ? std::optional(column) : std::nullopt;
      }
    }
    return std::nullopt;
  }

  bool continues_below(const tagRECT& units) const {
    for (int column = units.left + 1; column < units.right; ++column) {
      if (parts_units(columns_[column], rows_, units.bottom, units.bottom + 1)) return false;
    }
    return !parts_units(rows_[units.bottom], columns_, units.left, units.right);
  }

  CELL_INFO cell_of(const tagRECT& units) const {
    CELL_INFO cell;
    const tagRECT& rect = cell.rect = {columns_[units.left].position, rows_[units.top].position,
                                       columns_[units.right].position, rows_[units.bottom].position};
    cell.left = columns_[units.left].border_along(rect.top, rect.bottom);
    cell.right = columns_[units.right].border_along(rect.top, rect.bottom);
    cell.top = rows_[units.top].border_along(rect.left, rect.right);
    cell.bottom = rows_[units.bottom].border_along(rect.left, rect.right);
    return cell;
  }

  std::vector<Boundary> rows_;
  std::vector<Boundary> columns_;
};

}  // namespace

tagRECT ink_box(const RLINE& line) {
  const int half = line.width / 2 + 1;
  return to_rect(I2BOX(I2COORD(line.x1, line.y1), I2COORD(line.x2, line.y2))).grown(half, half);
}

std::vector<RuleNet> find_rule_nets(std::span<const RLINE> lines, int dpi) {
  std::vector<RuleNet> nets;
  std::vector<LooseLine> loose;
  for (const RLINE& line : lines) loose.push_back({&line, ink_box(line)});
  while (!loose.empty()) {
    RuleNet net = take_net(loose, pixels(meeting_distance, dpi));
    if (const std::optional<tagRECT> bounds = bounds_of_net(net.lines)) nets.push_back({std::move(net.lines), *bounds});
  }
  return nets;
}

std::vector<CELL_INFO> cells_between(std::span<const RLINE> lines, const tagRECT& area, int dpi) {
  return Grid(lines, area, pixels(narrowest_cell, dpi)).cells();
}

}  // namespace zelk
