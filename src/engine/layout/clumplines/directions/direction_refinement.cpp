// Dot leaders show the direction of a table of contents; elsewhere a clump gives way to the ink around it unless it
// sits in a long, regular run.

#include "engine/layout/clumplines/directions/direction_refinement.h"

#include <algorithm>
#include <cmath>

#include "engine/geometry/region/region.h"
#include "engine/geometry/region/region_tree.h"
#include "engine/layout/clumplines/repeats/dotted_lines.h"
#include "host/base/statistics.h"

namespace zelk {
namespace {

using enum RunAxis;
using Leaders = std::vector<const RULE_LINE*>;

constexpr int min_leaders = 3;
// Serves both as the number of links followed on each side and as the score that gives full
// confidence.
constexpr int full_run = 6;
constexpr int certain = 100;
constexpr int just_turned = 10;
constexpr int min_column_vote_lead = 30;
constexpr int min_vote_window = 30;
constexpr int max_dot_size = 7;
constexpr int max_tiny_minority = 7;
constexpr int tiny_minority_ratio = 25;

Leaders dot_leaders(const POLY_REGN& region, POLY_SHAPE shape) {
  Leaders leaders;
  for (const RULE_LINE& line : region.lines) {
    if (line.shape == shape && line.dash_kind == DashKind::dotted) leaders.push_back(&line);
  }
  // With too few leaders the list comes back empty, and the callers then mark nothing. The
  // pointers refer into the region's own lines.
  if (std::ssize(leaders) < min_leaders) leaders.clear();
  return leaders;
}

void impose_direction(GridWalk clumps, CLUMP_DIR direction) {
  // Overrides whatever the tests found but leaves the confidence alone; the rating that follows
  // the leaders sets it.
  for (CLUMP& clump : clumps) clump.pair->set_direction(direction);
}

void mark_around(const Leaders& leaders, RunAxis axis, EDGES_GRID& grid) {
  for (const RULE_LINE* leader : leaders) {
    // The inner call turns the box so that it grows lengthwise by dpi / 6 and sideways by dpi /
    // 20, and the outer one turns it back. At 300 dpi that is 50 and 15 pixels.
    const I2BOX area = along(axis, along(axis, leader->box).grown(grid.dpi / 6, grid.dpi / 20));
    impose_direction(grid.clumps_in(grid.window_around(area, 0, 0)), direction_along(axis));
  }
}

// Leaders that end at a common margin.
void mark_rows_by_dotted_lines(const POLY_REGN& region, EDGES_GRID& grid) {
  const Leaders leaders = dot_leaders(region, POLY_SHAPE::horizontal_line);
  CMeanf ends;
  for (const RULE_LINE* leader : leaders) ends.Add(leader->end.x);
  const double margin = ends.Get(10, 2);
  const auto ends_at_margin = [&](const RULE_LINE* leader) { return std::abs(leader->end.x - margin) < grid.dpi / 6; };
  // Two leaders at the margin vouch for all, including those that end elsewhere. At 300 dpi they
  // must end less than 50 pixels from it.
  if (std::ranges::count_if(leaders, ends_at_margin) >= 2) mark_around(leaders, row, grid);
}

// Leaders that run side by side.
void mark_columns_by_dotted_lines(const POLY_REGN& region, EDGES_GRID& grid) {
  Leaders leaders = dot_leaders(region, POLY_SHAPE::vertical_line);
  // Sorting keeps the distance in the test below from being negative and puts close leaders next
  // to each other, as adjacent_find compares only direct successors.
  merge_sort(leaders, [](const RULE_LINE* a, const RULE_LINE* b) { return a->start.x < b->start.x; });
  const auto side_by_side = [&](const RULE_LINE* a, const RULE_LINE* b) {
    return b->start.x - a->start.x < grid.dpi / 4 && a->start.y < b->end.y && b->start.y < a->end.y;
  };
  if (std::ranges::adjacent_find(leaders, side_by_side) != leaders.end()) mark_around(leaders, column, grid);
}

// Counts among the clumps that continue a record's line on either side.
struct RunMates {
  int same_direction = 0;
  int aligned = 0;
  int same_size = 0;
  int column_vote_lead = 0;

  // Alignment and size count only if nearly the whole run has them.
  int score() const {
    constexpr int min_run = 3;
    constexpr int max_exceptions = 1;
    int total = same_direction;
    for (const int regular : {aligned, same_size}) {
      // Each bonus raises the bar for the next. With 4 of the same direction, 3 aligned and 4 of
      // the same size, 3 >= 3 makes it 5, then 4 >= 4 makes it 7.
      if (total >= min_run && regular >= total - max_exceptions) total += regular / 2;
    }
    return total;
  }
};

RunMates count_run_mates(const CLUMP2& record, RunAxis axis) {
  const I2BOX own = along(axis, record.clump->box);
  RunMates mates;
  for (const LinkSide side : sides_along(axis)) {
    const CLUMP2* next = side.of(record);
    // Undecided clumps are passed and can count as aligned or of the same size, but a clump of the
    // other direction ends the run.
    for (int i = 0; i < full_run && next && !runs_along(next, across(axis)); ++i, next = side.of(*next)) {
      const I2BOX box = along(axis, next->start_box);
      mates.same_direction += runs_along(next, axis);
      // The tolerance is rounded down, so for a clump less than 6 high it is 0 and nothing counts
      // as aligned.
      mates.aligned += std::max(std::abs(box.top - own.top), std::abs(box.bottom - own.bottom)) < own.height() / 6;
      mates.same_size += std::abs(box.width() - own.width()) < own.width() / 5;
      mates.column_vote_lead += next->transposed->line_vote - next->clump->line_vote;
    }
  }
  return mates;
}

void rate_direction_run(CLUMP2& record) {
  if (!is_decided(record)) return;
  const RunAxis axis = axis_of(record.direction());
  const RunMates mates = count_run_mates(record, axis);
  // Scores of 1, 2, 3 and 5 give 16, 33, 50 and 83; from 6 on the clump is certain.
  record.confidence = std::min(mates.score(), full_run) * certain / full_run;
  // A vertical run whose column votes do not clearly lead stays at 99 or less, which keeps it open
  // to the vote by area.
  if (axis == column && mates.column_vote_lead < min_column_vote_lead) {
    record.confidence = std::min(record.confidence, certain - 1);
  }
}

// The ink around the clump, but only on those sides where more lines of text lie.
DirectionTally surrounding_areas(EDGES_GRID& grid, const CLUMP2& record, bool small_cell) {
  const I2BOX& box = record.clump->box;
  const bool all_open = small_cell || std::max(box.width(), box.height()) <= max_dot_size;
  const auto reach = [&](const CLUMP* clump, CLUMP_FLAGS line, int edge, int open_edge) {
    return all_open || clump->flag(line) ? open_edge : edge;
  };
  // The transposed copy answers for left and right, as its line above is the column to the left. A
  // closed side stops at the clump's own edge, so ink wholly beyond it is not heard.
  const I2BOX heard{reach(record.transposed, CLUMP_FLAGS::line_above, box.left, -max_coordinate),
                    reach(record.clump, CLUMP_FLAGS::line_above, box.top, -max_coordinate),
                    reach(record.transposed, CLUMP_FLAGS::line_below, box.right, max_coordinate),
                    reach(record.clump, CLUMP_FLAGS::line_below, box.bottom, max_coordinate)};
  // Pads small clumps to at least 30 each way: one 10 wide grows by 10 on both sides.
  const I2BOX core =
      box.grown(std::max((min_vote_window - box.width()) / 2, 0), std::max((min_vote_window - box.height()) / 2, 0));
  DirectionTally areas;
  for (const CLUMP& other : grid.clumps_in(grid.window_around(core, 2.0, 2.0))) {
    // Weighing by area lets one large character outweigh several specks.
    if (heard.touches(other.box)) areas.add(other.pair->direction(), other.box.area());
  }
  return areas;
}

// How many times its own ink must speak against a clump to turn it.
int odds_to_turn(int confidence) {
  constexpr int doubtful = 30;
  constexpr int likely = 50;
  return confidence < doubtful ? 2 : confidence < likely ? 3 : 5;
}

// True if the clump turned.
bool vote_by_area(EDGES_GRID& grid, CLUMP2& record, bool small_cell) {
  if (record.confidence == certain) return false;
  const DirectionTally areas = surrounding_areas(grid, record, small_cell);
  const CLUMP_DIR majority = areas.majority();
  if (majority == CLUMP_DIR::undecided || majority == record.direction()) return false;
  const long long against = areas.along(axis_of(majority));
  // Undecided ink counts in the clump's favour. At confidence 33, with 1000 not against it, more
  // than 3000 must be against. An undecided clump follows a plain majority.
  if (is_decided(record) && against <= odds_to_turn(record.confidence) * (areas.total() - against)) return false;
  record.set_direction(majority);
  // The low value lets the second pass turn the clump again at odds of 2.
  record.confidence = just_turned;
  return true;
}

void fill_undecided(DirectionRecords records) {
  // A tie, including a block where nothing is decided, becomes horizontal.
  const bool vertical = tally_directions(records).majority() == CLUMP_DIR::vertical;
  for (CLUMP2* record : records) {
    if (!is_decided(*record)) record->set_direction(vertical ? CLUMP_DIR::vertical : CLUMP_DIR::horizontal);
  }
}

// Of a handful against a whole block, those that have no mate beside them give in.
void flip_minority(DirectionRecords records, RunAxis axis) {
  const DirectionTally tally = tally_directions(records);
  // The division rounds down: against 100 horizontal clumps, 100 / 25 = 4, so 3 vertical ones may
  // be turned but 4 may not. All 7 need at least 200 against them.
  if (tally.along(axis) > max_tiny_minority || tally.along(axis) >= tally.along(across(axis)) / tiny_minority_ratio) {
    return;
  }
  for (CLUMP2* record : records) {
    const auto has_mate = [&](LinkSide side) { return runs_along(side.of(*record), axis); };
    if (runs_along(record, axis) && std::ranges::none_of(sides_along(axis), has_mate)) {
      record->set_direction(direction_along(across(axis)));
    }
  }
}

}  // namespace

void mark_window_direction(EDGES_GRID& grid, I2COORD point, CLUMP_DIR direction) {
  // The area extends to the right of the point and equally far up and down; at 300 dpi it is 100
  // by 100 pixels. Clumps in the grid must have their records by then.
  const I2BOX area{point.x, point.y - grid.dpi / 6, point.x + grid.dpi / 3, point.y + grid.dpi / 6};
  impose_direction(grid.clumps_in(grid.window_around(area, 1.0, 0)), direction);
}

void refine_directions(DirectionRecords records, EDGES_GRID& grid, bool small_cell) {
  if (records.empty()) return;
  // The first clump stands for the whole block when its region is looked up. Without a region the
  // leaders are skipped.
  if (const POLY_REGN* region = enclosing_region(*records.front()->clump->first_outline())) {
    mark_rows_by_dotted_lines(*region, grid);
    mark_columns_by_dotted_lines(*region, grid);
  }
  for (CLUMP2* record : records) rate_direction_run(*record);
  const auto vote_all_by_area = [&] {
    bool turned = false;
    // The vote is called for every record even after one has turned; a short-circuiting "or" would
    // skip the others.
    for (CLUMP2* record : records) turned |= vote_by_area(grid, *record, small_cell);
    return turned;
  };
  // Clumps see the turns of those before them, so a second pass lets the earlier ones respond. It
  // runs once at most, which rules out endless turning back and forth.
  if (vote_all_by_area()) vote_all_by_area();
  fill_undecided(records);
  // Undecided clumps must be filled in first, since the minority is measured against decided ones
  // only.
  flip_minority(records, row);
  flip_minority(records, column);
}

}  // namespace zelk
