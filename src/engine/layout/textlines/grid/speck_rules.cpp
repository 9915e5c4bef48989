/*
 * Finds horizontal rules in a clump grid in two stages: cells are marked with the level of a
 * ruling line or of a flat row of specks, then the marks are strung together, column by column,
 * into rules. Ruling lines must be marked before specks, since specks in or close to a marked cell
 * are passed over. The strung rules are fitted, tested against the look of a dot leader and
 * refitted with a common slope. Erasing follows such a fitted rule through the grid and reads its
 * `dotted` flag, which the test decides. The grid's cells are the state that the stages share.
 */
#include "engine/layout/textlines/grid/speck_rules.h"

#include <cmath>
#include <unordered_map>
#include <vector>

#include "engine/geometry/region/region.h"
#include "host/base/arithmetic.h"

namespace zelk {
namespace {

DOUBLE_THRESHOLD speckrule_min_aspect{"speckrule_min_aspect", 2.5};  // a shorter row of specks is no rule
// Nor is one that is higher, in heights of its specks.
DOUBLE_THRESHOLD speckrule_max_waviness{"speckrule_max_waviness", 2.0};
INT_THRESHOLD speckrule_min_parts{"speckrule_min_parts", 5};  // nor is one of fewer cells
INT_THRESHOLD speckrule_max_gap{"speckrule_max_gap", 4};      // columns without specks that a rule may have

constexpr int max_specks_in_cell = 5;
constexpr int white_beside_rule = 3;   // In typical heights.
constexpr int gap_that_ends_dots = 3;  // Columns.
constexpr int accents_per_height = 3;  // An accent hangs no higher over its letter than this part of a typical height.

// The line must run from left to right, or the loop has nothing to step over. Its y is
// interpolated at each step: from (0, 100) to (200, 110), x = 60 gives 100 + 60 * 10 / 200 = 103.
// A line without width takes the y of its start, which avoids a division by zero.
void mark_horizontal(BK_GRID& grid, const RULE_LINE& line) {
  const F4COORD run = line.end - line.start;
  for (int x = round_to_int(line.start.x); x <= round_to_int(line.end.x); x += grid_cell_size) {
    const int y = round_to_int(line.start.y + (run.x > 0 ? (x - line.start.x) * run.y / run.x : 0));
    grid.cell_at(x, y).rule_y = y;
    grid.cell_at(x, y).rule_height = round_to_int(line.width);
  }
}

void mark_vertical(BK_GRID& grid, const RULE_LINE& line) {
  const F4COORD run = line.end - line.start;
  for (int y = round_to_int(line.start.y); y <= round_to_int(line.end.y); y += grid_cell_size) {
    const int x = round_to_int(line.start.x + (run.y > 0 ? (y - line.start.y) * run.x / run.y : 0));
    // The line may bound text on both of its sides, so the same x is stored as a left and as a
    // right edge.
    for (const Feature edge : {Feature::left_edge, Feature::right_edge}) {
      grid.cell_at(x, y).mark(edge).set(x, white_beside_rule * grid.typical_height);
    }
  }
}

void mark_lines_of(BK_GRID& grid, const POLY_BASE& node) {
  using enum POLY_SHAPE;
  const POLY_REGN* region = node.as<POLY_REGN>();
  // Ancestors are collected whatever their kind, so those that are no POLY_REGN drop out here.
  if (!region) return;
  for (const RULE_LINE& line : region->lines) {
    if (line.is_horizontal() && line.shape != horizontal_border) mark_horizontal(grid, line);
    if (line.shape == vertical_through_text || line.shape == vertical_line || line.shape == vertical_rule) {
      mark_vertical(grid, line);
    }
  }
}

// Distances are taken from the first speck, not between neighbours: left edges at 100, 112 and 124
// give 12. The first speck compares with itself and leaves 0, which the next flagged one replaces.
// The result stays 0 if the first speck has no flag. The list must not be empty.
int dot_spacing_of(const CLUMP_LIST& specks) {
  const CLUMP& first = *specks.front();
  if (!first.flag(CLUMP_FLAGS::row_repeat_run)) return 0;
  int spacing = 0;
  for (const CLUMP& speck : specks) {
    const int distance = std::abs(speck.box.left - first.box.left);
    if (speck.flag(CLUMP_FLAGS::row_repeat_run) && (spacing == 0 || distance < spacing)) spacing = distance;
  }
  return spacing;
}

// Their box, or an unset one. Small clumps that are all flat are dashes rather than dots.
I2BOX flat_row_of(const CLUMP_LIST& specks, bool tiny) {
  I2BOX bounds;
  STAT_1D heights;
  bool has_dot = tiny;
  for (const CLUMP& speck : specks) {
    bounds |= speck.box;
    heights.add(speck.box.height());
    // A clump 10 wide and 6 high is a dot, as 12 > 10; one 10 wide and 5 high is not.
    has_dot |= 2 * speck.box.height() > speck.box.width();
  }
  // Specks with a mean height of 4 may fill a band up to 4 * 2.0 = 8 high, and a band of that
  // height must be at least 8 * 2.5 = 20 wide.
  const bool flat = bounds.width() >= dblmuldbl(speckrule_min_aspect, bounds.height()) &&
                    dblmuldbl(heights.mean(), speckrule_max_waviness) >= bounds.height();
  return flat && has_dot ? bounds : I2BOX{};
}

void mark_speck_rule(BK_GRID& grid, int column, int row) {
  BK_CELL& cell = grid.cell(column, row);
  const CLUMP_LIST& specks = cell.tiny.empty() ? cell.small : cell.tiny;
  if (specks.empty() || cell.has_rule() || cell.tiny_count > max_specks_in_cell) return;
  cell.dot_spacing = dot_spacing_of(specks);
  const I2BOX band = flat_row_of(specks, !cell.tiny.empty());
  if (band.is_unset()) return;

  // The macrons of a Latvian line are thin and level, as the dashes of a rule are.
  const int accent_gap = grid.typical_height / accents_per_height;
  bool near_letter = false;
  grid.for_each_cell({column, row - 1, column, row + 1}, [&](const BK_CELL& near) {
    for (const CLUMP& letter : near.normal) {
      // An overlap below zero is the gap between the boxes. With a typical height of 30 and a band
      // 4 high, a letter under the band rules it out up to 10 away, but one above it only up to 4.
      const int reach = letter.box.top >= band.bottom ? std::max(band.height(), accent_gap) : band.height();
      near_letter |= letter.box.h_overlap(band) > 0 && -letter.box.v_overlap(band) <= reach;
    }
  });
  const BK_CELL* other = grid.find_cell(column, row - 1);
  if (!other || !other->has_rule()) other = grid.find_cell(column, row + 1);
  // Without this, specks on the border of two rows could be marked in both cells and be strung
  // into two rules.
  const bool known = other && other->has_rule() && std::abs(other->rule_y - band.centre_y()) <= 2 * grid.tiny_limit;
  if (near_letter || known) return;
  cell.rule_y = band.centre_y();
  cell.rule_height = band.height();
}

using RuleSlots = std::vector<std::unique_ptr<BrokenRule>>;

// The slot of the row itself wins without a look at the level. Failing that, a rule one row up or
// down is taken if it is level enough, so that a rule crossing a row border is not started anew.
// `level` must include the drift, because it becomes the reference of a new rule.
BrokenRule& rule_for(RuleSlots& slots, int row, double level, int tolerance) {
  if (slots[row]) return *slots[row];
  for (const int other : {row - 1, row + 1}) {
    BrokenRule* rule = other >= 0 && other < std::ssize(slots) ? slots[other].get() : nullptr;
    if (rule && std::abs(level - rule->reference) <= tolerance) return *rule;
  }
  return *(slots[row] = std::make_unique<BrokenRule>(level));
}

// All rules share one drift, by which they follow the skew across their gaps.
RuleSlots trace_rules(BK_GRID& grid) {
  RuleSlots slots(grid.rows);
  double drift = 0;
  int marks = 0;
  for (int column = 0; column < grid.cols; ++column) {
    const int previous_marks = std::exchange(marks, 0);
    for (int row = 0; row < grid.rows; ++row) {
      if (const BK_CELL& cell = grid.cell(column, row); cell.has_rule()) {
        BrokenRule& rule = rule_for(slots, row, cell.rule_y + drift, 2 * grid.tiny_limit);
        rule.add_rule_part({cell.rule_y, grid.x_of(column), column, cell.rule_height}, cell.dot_spacing);
        // The drift is what must be added to a y here to get the reference. The more marks the
        // previous column had, the less one mark moves it: with reference 200, a mark at 206,
        // drift -3 and 2 previous marks it becomes -3 + (200 - 206 + 3) / 3 = -4.
        drift += (rule.reference - cell.rule_y - drift) / (previous_marks + 1);
        ++marks;
      }
      // Taking the drift off turns the reference back into a y at this column, 200 + 4 = 204, so
      // the slot follows the rule into the row where the next column should show it.
      if (slots[row]) move_slot_towards(slots, row, grid.row_of(round_to_int(slots[row]->reference - drift)));
    }
  }
  return slots;
}

int row_passed(const BK_GRID& grid, const BrokenRule& rule, int column) {
  return grid.row_of(round_to_int(rule.at(grid.x_of(column))));
}

const CLUMP* crossing_clump(const BrokenRule& rule, const BK_CELL& cell) {
  return std::ranges::find_if(cell.normal, [&](const CLUMP& clump) { return rule.is_crossed_by(clump.box); }).get();
}

// Tells a dotted rule from a dot leader, which belongs to the text that it leads to.
class RuleTest {
 public:
  RuleTest(BK_GRID& grid, BrokenRule& rule) : grid_(grid), rule_(rule), parts_(rule.parts) {}

  bool passes() {
    if (rule_.weighted_parts == 0) return true;
    // A rule without an empty stretch is judged over its whole length. With one, it is enough that
    // the run of specks from either end holds.
    rule_.dotted = !has_empty_stretch();
    if (rule_.dotted) return extent_holds(parts_.front().step, parts_.back().step);
    return extent_holds(parts_.front().step, end_of_run(parts_.begin(), parts_.end(), 1)) ||
           extent_holds(end_of_run(parts_.rbegin(), parts_.rend(), -1), parts_.back().step);
  }

 private:
  struct Probe {
    int plain = 0;
    int repeats = 0;
    const CLUMP* crossing = nullptr;

    bool has_specks() const { return plain + repeats > 0; }
    bool found_any() const { return has_specks() || crossing; }
  };

  void count_clumps_on_line(const CLUMP_LIST& clumps, Probe& probe) const {
    for (const CLUMP& clump : clumps) {
      if (rule_.carries(clump.box)) ++(clump.flag(CLUMP_FLAGS::row_repeat) ? probe.repeats : probe.plain);
    }
  }

  // Tries the row that the fitted rule passes, then the one above and the one below, and stops at
  // the first in which anything turns up. Normal clumps are counted only where there is neither a
  // speck nor a crossing letter.
  Probe probe(int column) const {
    Probe found;
    const int row = row_passed(grid_, rule_, column);
    for (const int near : {row, row - 1, row + 1}) {
      const BK_CELL* cell = grid_.find_cell(column, near);
      if (!cell || found.found_any()) continue;
      count_clumps_on_line(cell->tiny, found);
      count_clumps_on_line(cell->small, found);
      found.crossing = crossing_clump(rule_, *cell);
      if (!found.found_any()) count_clumps_on_line(cell->normal, found);
    }
    return found;
  }

  bool has_empty_stretch() const {
    int empty = 0;
    for (std::size_t i = 1; i < parts_.size(); ++i) {
      if (parts_[i].step - parts_[i - 1].step < gap_that_ends_dots) continue;
      for (int column = parts_[i - 1].step + 1; column < parts_[i].step; ++column) {
        empty = probe(column).found_any() ? 0 : empty + 1;
        if (empty == gap_that_ends_dots) return true;
      }
    }
    return false;
  }

  // The last column that the specks reach without a break from one end of the rule.
  template <class Iterator>
  int end_of_run(Iterator part, Iterator end, int direction) const {
    // Parts in adjoining columns need no probe. With parts in columns 3, 4, 5 and 9 and direction
    // 1, they lead to 5, and probing goes on from 6.
    int column = part->step;
    while (++part != end && part->step == column + direction) column = part->step;
    for (Probe next = probe(column + direction); next.has_specks() && !next.crossing;
         next = probe(column + direction)) {
      column += direction;
    }
    return column;
  }

  // A leader stops short of a letter, while a rule runs up to it.
  bool runs_up_to(const CLUMP& glyph) const {
    const int column = grid_.column_of(glyph.box.centre_x());
    const int row = grid_.row_of(glyph.box.centre_y());
    int specks = 0;
    grid_.for_each_cell({column - 1, row, column + 1, row}, [&](const BK_CELL& cell) {
      specks += rule_.count_clumps_on_line_in_range(cell.tiny, glyph.box.left, glyph.box.right) +
                rule_.count_clumps_on_line_in_range(cell.small, glyph.box.left, glyph.box.right);
    });
    return specks > 0;
  }

  // A letter that the specks run up to settles for a rule at once. Otherwise plain specks count
  // for a rule and repeating ones against it, and beyond the ends an excess of 2 or a letter
  // decides, whichever comes first. With neither, the extent holds.
  bool extent_holds(int first, int last) const {
    int plain_excess = 0;
    for (int column = first; column <= last; ++column) {
      const Probe found = probe(column);
      if (found.crossing && runs_up_to(*found.crossing)) return true;
      plain_excess += found.plain - found.repeats;
    }
    for (auto [reached, direction] : {std::pair(first, -1), std::pair(last, 1)}) {
      // Specks move `reached` outwards and so prolong the search: from column 40 it looks as far
      // as 45, across 4 empty columns, and specks in 43 take it on to 48.
      for (int column = reached + direction; std::abs(column - reached) <= speckrule_max_gap + 1; column += direction) {
        const Probe found = probe(column);
        plain_excess += found.plain - found.repeats;
        if (plain_excess > 1) return true;
        if (found.crossing) return false;
        if (found.has_specks()) reached = column;
      }
    }
    return true;
  }

  BK_GRID& grid_;
  BrokenRule& rule_;
  const std::vector<LINE_PART>& parts_;
};

// Specks beside a letter that stands on the rule are its punctuation. True if any were deleted.
bool erase_in_column(BK_GRID& grid, const BrokenRule& rule, int column) {
  if (column < 0 || column >= grid.cols) return false;
  const int row = row_passed(grid, rule, column);
  bool among_letters = false;
  // On a dotted rule or in a marked cell, specks are deleted even beside letters.
  if (!rule.dotted && !grid.cell(column, row).has_rule()) {
    grid.for_each_cell({column - 1, row - 1, column + 1, row + 1},
                       [&](const BK_CELL& cell) { among_letters |= !cell.has_rule() && crossing_clump(rule, cell); });
  }
  if (among_letters) return false;

  int erased = 0;
  grid.for_each_cell({column, row - 1, column, row + 1}, [&](BK_CELL& cell) {
    const int tiny = rule.delete_clumps_on_line(cell.tiny);
    // mark_speck_rule reads this count, so it must shrink along with the list.
    cell.tiny_count -= tiny;
    erased += tiny + rule.delete_clumps_on_line(cell.small);
  });
  return erased > 0;
}

}  // namespace

void mark_ruling_lines(BK_GRID& grid, const POLY_BASE_ILIST& regions) {
  std::vector<const POLY_BASE*> holders;
  const POLY_BASE* last_parent = nullptr;
  for (const POLY_BASE& region : regions) {
    holders.push_back(&region);
    // Neighbours in the list with the same parent add its ancestors once. Boxes A and B under
    // parents P and Q on page G give A P G B Q G, which is marked in the order A P B Q G.
    if (std::exchange(last_parent, region.parent) == region.parent) continue;
    for (const POLY_BASE* ancestor = region.parent; ancestor; ancestor = ancestor->parent) {
      holders.push_back(ancestor);
    }
  }
  // The page comes again for every box on it. A later mark replaces an earlier one, so only its last turn counts.
  std::unordered_map<const POLY_BASE*, int> turns_left;
  for (const POLY_BASE* holder : holders) ++turns_left[holder];
  for (const POLY_BASE* holder : holders) {
    if (--turns_left[holder] == 0) mark_lines_of(grid, *holder);
  }
}

void mark_speck_rules(BK_GRID& grid) {
  // The rows are taken from the last one up, so mark_speck_rule finds the cell below already
  // judged, while the one above can only bear an earlier mark.
  for (int row = grid.rows - 1; row >= 0; --row) {
    for (int column = grid.cols - 1; column >= 0; --column) mark_speck_rule(grid, column, row);
  }
}

DLIST<BrokenRule> build_rule_lines(BK_GRID& grid) {
  DLIST<BrokenRule> rules;
  STAT_1D slopes;
  for (std::unique_ptr<BrokenRule>& rule : trace_rules(grid)) {
    if (!rule || rule->part_count() < speckrule_min_parts || !rule->trim_sparse_ends()) continue;
    // The test asks the rule for its y in each column that it probes, so the fit must come first.
    rule->fit_rule();
    if (!RuleTest(grid, *rule).passes()) continue;
    // Long rules weigh more: slopes of 0.01 over 40 parts and 0.02 over 10 average 0.012.
    slopes.add(rule->slope, rule->part_count());
    rules.push_back(std::move(rule));
  }
  for (BrokenRule& rule : rules) rule.fit_with_slope(slopes.mean());
  return rules;
}

void erase_rule_specks(BK_GRID& grid, const BrokenRule& rule) {
  const int first = rule.parts.front().step;
  const int last = rule.parts.back().step;
  for (int column = first; column <= last; ++column) erase_in_column(grid, rule, column);
  for (auto [reached, direction] : {std::pair(first, -1), std::pair(last, 1)}) {
    for (int column = reached + direction; std::abs(column - reached) <= speckrule_max_gap + 1; column += direction) {
      // Only a column in which something was deleted extends the reach; one whose specks are
      // spared beside a letter counts as empty.
      if (erase_in_column(grid, rule, column)) reached = column;
    }
  }
}

}  // namespace zelk
