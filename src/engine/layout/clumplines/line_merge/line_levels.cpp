// Finds the mean line and the baseline of each line, and joins neighbours that agree in them.
#include <cstdlib>

#include "engine/layout/clumplines/line_merge/clump_line_debug.h"
#include "engine/layout/clumplines/line_merge/clump_line_tunables.h"
#include "engine/layout/clumplines/line_merge/line_neighbours.h"
#include "engine/layout/clumplines/line_merge/line_passes.h"
#include "host/base/statistics.h"

namespace zelk {
namespace {

constexpr int min_chars_for_spread = 4;
constexpr int level_slack = 3;
constexpr int search_above = 10;

// One of the two levels, in each record that has it.
struct Level {
  std::optional<int> CLUMPLINE::*of_line;
  std::int16_t I2BOX::*edge;
  LevelEstimate LevelEstimates::*estimate;
  int inwards;  // the sign of y from the edge into the box
};
constexpr Level levels[] = {{&CLUMPLINE::top_level, &I2BOX::top, &LevelEstimates::top, 1},
                            {&CLUMPLINE::bottom_level, &I2BOX::bottom, &LevelEstimates::bottom, -1}};

// By the classes of the characters, or else by those whose edges lie a little inside the line's.
std::optional<int> measure_level(const CLUMPLINE& line, const Level& level) {
  const int height = line.box.height();
  int sum = 0;
  int weight = 0;
  CMean inner_edges;
  for (const CLUMPCHAR* character : line.chars) {
    const LevelEstimate estimate = clumpchar_levels(*character).*level.estimate;
    sum += estimate.y * estimate.weight;
    weight += estimate.weight;
    const int depth = (character->box.*level.edge - line.box.*level.edge) * level.inwards;
    if (depth > height / 8 && depth <= 2 * height / 5) inner_edges.Add(character->box.*level.edge);
  }
  if (weight > 0) return (sum + weight / 2) / weight;
  if (line.char_count() < min_chars_for_spread || inner_edges.count() == 0) return std::nullopt;
  return inner_edges.Get(10, 2);
}

// The edge of a character that lies at the level of a neighbouring line.
std::optional<int> borrow_level(const CLUMPLINE_SET& set, const CLUMPLINE& line, const Level& level) {
  const int height = line.box.height();
  for (const RowSide side : both_row_sides) {
    const CLUMPLINE* other = find_neighbour_line(set, line, side);
    if (!other || !(other->*level.of_line) || gap_towards(side, line.box, other->box) >= 3 * height / 2) continue;
    for (const CLUMPCHAR* character : line.chars) {
      const int edge = character->box.*level.edge;
      if (std::abs(edge - *(other->*level.of_line)) < height / 6) return edge;
    }
  }
  return std::nullopt;
}

// The edge of a box may stand in for its level.
bool levels_agree(const CLUMPLINE& a, const CLUMPLINE& b) {
  return std::ranges::all_of(levels, [&](const Level& level) {
    const auto near_b = [&](int y) {
      const int edge = b.box.*level.edge;
      return std::abs(y - edge) <= level_slack || std::abs(y - (b.*level.of_line).value_or(edge)) <= level_slack;
    };
    const int edge = a.box.*level.edge;
    return near_b(edge) || near_b((a.*level.of_line).value_or(edge));
  });
}

CLUMPLINE* partner_by_levels(const CLUMPLINE_SET& set, const CLUMPLINE& line) {
  const I2BOX& box = line.box;
  const std::vector<CLUMPLINE*> around =
      other_lines_ending_in(set, line, box.top - search_above, box.bottom + box.height() / 2);
  for (const RowSide side : both_row_sides) {
    Closest<CLUMPLINE> closest;
    for (CLUMPLINE* other : around) {
      const int gap = gap_towards(side, box, other->box);
      if (box.v_overlap(other->box) > 0 && gap > -box.width()) closest.offer(other, gap);
    }
    if (closest.distance <= 2 * box.height() / 3 && levels_agree(line, *closest.record)) return closest.record;
  }
  return nullptr;
}

}  // namespace

void set_clumpline_levels(const CLUMPLINE_SET& set, CLUMPLINE& line) {
  for (const Level& level : levels) {
    line.*level.of_line = set.box_levels ? std::optional<int>(line.box.*level.edge) : measure_level(line, level);
  }
}

void find_clumpline_levels(CLUMPLINE_SET& set) {
  for (CLUMPLINE* line : set.lines) set_clumpline_levels(set, *line);
  for (CLUMPLINE* line : set.lines) {
    for (const Level& level : levels) {
      if (!(line->*level.of_line)) line->*level.of_line = borrow_level(set, *line, level);
    }
  }
  if (clumpline_display_baselines) show_clumpline_levels(set.lines);
}

int merge_by_baselines(CLUMPLINE_SET& set) {
  MergePicture picture(clumpline_display_merge_baselines, "merge_by_baselines", set.lines);
  return merge_partners(set, picture, [&](const CLUMPLINE& line) { return partner_by_levels(set, line); });
}

}  // namespace zelk
