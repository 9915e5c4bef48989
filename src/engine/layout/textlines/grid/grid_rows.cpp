/*
 * Decides which text line takes a clump. The clump is scored against lines of its home row and of
 * the rows above and below; the best one takes it if the score is good enough, otherwise a new
 * line is started where the sweep allows it, or the clump stays in its cell. Each placement resets
 * the line's band, limits it against the neighbouring rows and may shift the row's slot, so later
 * clumps meet changed lines. The offsets of a line hold at x = 0 and must be moved by its slope
 * before they are compared with a clump.
 */
#include "engine/layout/textlines/grid/grid_rows.h"

#include "engine/layout/records/clump_heights.h"

namespace zelk {
namespace {

INT_THRESHOLD bkbuild_reach{"bkbuild_reach", 4};                // the widest gap within a line, in typical heights
INT_THRESHOLD bkbuild_search_depth{"bkbuild_search_depth", 8};  // how far up and down a clump looks, in its heights
// A row must fit to this part of the clump's height.
INT_THRESHOLD bkbuild_score_divisor{"bkbuild_score_divisor", 8, {1, 1000}};
// Clumps that stand further apart, in their heights, are on different levels.
DOUBLE_THRESHOLD bkbuild_level_gap{"bkbuild_level_gap", 0.125};
DOUBLE_THRESHOLD bkbuild_band_height{"bkbuild_band_height", 2.5};  // of the rows that a line claims, in line heights
DOUBLE_THRESHOLD bkbuild_share_below{"bkbuild_share_below", 0.4};  // of the claim that lies under the line

// What a row of a clump outside the band costs.
constexpr double cost_below = 0.125;
constexpr double cost_above = 0.5;

// A fitted height of 20 claims 50 by default, 30 more than the line itself: reset_band puts 18 of
// them above and 12 below.
double extension(const BK_LINE& line) { return (bkbuild_band_height - 1) * line.fitted_height(); }

// The rows that they share, within the height of the lower one from the top of the taller.
int shared_rows(const CLUMP& a, const CLUMP& b) {
  const CLUMP& taller = band_height(a) > band_height(b) ? a : b;
  // Bands of 0 to 40 and 10 to 30 share 10 rows, not 20, as the limit is 20: the lower part of the
  // taller clump does not count.
  const int limit = taller.band_top + std::min(band_height(a), band_height(b));
  return std::max(0, std::min({a.band_bottom, b.band_bottom, limit}) - std::max(a.band_top, b.band_top));
}

bool on_different_levels(const I2BOX& box, const I2BOX& other) {
  // The overlap is negative across a gap. By default a box 24 high needs a gap of more than 3, and
  // clumps of very different height are not compared, such as a dot beside a letter.
  return -box.v_overlap(other) > bkbuild_level_gap * box.height() && box.height() < 2 * other.height() &&
         other.height() < 2 * box.height();
}

}  // namespace

void reset_band(BK_LINE& line) {
  line.band_top = line.top_offset - (1 - bkbuild_share_below) * extension(line);
  line.band_bottom = line.bottom_offset + bkbuild_share_below * extension(line);
}

bool share_space(BK_LINE& upper, BK_LINE& lower) {
  const double gap = lower.top_offset - upper.bottom_offset;
  const double down = bkbuild_share_below * extension(upper);
  const double up = (1 - bkbuild_share_below) * extension(lower);
  // Where the claims do not fit into the gap, both shrink alike and the bands meet: 12 and 18 in a
  // gap of 15 become 6 and 9. Overlapping lines get nothing beyond their fitted lines.
  const double scale = down + up > std::max(gap, 0.0) ? std::max(gap, 0.0) / (down + up) : 1;
  upper.band_bottom = upper.bottom_offset + scale * down;
  lower.band_top = lower.top_offset - scale * up;
  return gap >= 0;
}

GridRows::GridRows(BK_GRID& grid, POLY_REGN& region)
    : rows(grid.rows), reach(bkbuild_reach * grid.typical_height), grid_(grid), region_(region) {}

void GridRows::refit_with_skew(double new_skew) {
  skew = new_skew;
  BK_LINE* above = nullptr;
  for_each_row([&](BK_ROW& row) {
    for (BK_LINE& line : bk_lines(row.lines)) {
      line.constrained_refit(skew);
      reset_band(line);
    }
    if (!row.current) return;
    if (above) share_space(*above, *row.current);
    above = row.current;
  });
}

double GridRows::score_on_line(const BK_ROW& row, const BK_LINE& line, const CLUMP& clump, Sweep sweep) const {
  const I2BOX& box = clump.box;
  // The first sweep has no such limit, as row_in_first_sweep deals with long gaps.
  if (sweep != Sweep::first && (box.left >= line.right + reach || box.right <= line.left - reach)) return 0;

  // Only marks may use the space between the lines.
  const bool alnum = clump.believable_alnum();
  const bool is_mark = !alnum && line.mean_height > 2 * band_height(clump);
  const double shift = box.left * line.slope;
  const double top = (is_mark ? line.band_top : std::max(line.band_top, line.top_offset)) + shift;
  const double bottom = (is_mark ? line.band_bottom : std::min(line.band_bottom, line.bottom_offset)) + shift;
  const auto overlap = [&](double from, double to) { return std::min(bottom, to) - std::max(top, from); };

  double score = overlap(clump.band_top, clump.band_bottom);
  if (sweep != Sweep::last) {
    // Sticking out above costs four times as much as hanging below. On a line from 100 to 120, a
    // clump from 95 to 130 scores 20 - 1.25 - 2.5 = 16.25.
    score -= cost_below * std::max(0.0, clump.band_bottom - bottom) + cost_above * std::max(0.0, top - clump.band_top);
  }
  // For an alnum clump a negative overlap counts too and lowers the score.
  if (const double shared = overlap(box.top, box.bottom); shared > 0 || alnum) score += shared;
  if (row.last && -box.h_overlap(row.last->box) < reach) score += shared_rows(clump, *row.last);
  return score;
}

GridRows::Fit GridRows::score_clump(BK_ROW& row, const CLUMP& clump, Sweep sweep) const {
  if (sweep == Sweep::first) return {row.current, score_on_line(row, *row.current, clump, sweep)};

  // The row keeps the place found here even if the clump goes elsewhere. The walk can pass the
  // line that suits the clump, which is why the one before is offered as well.
  TEXT_LINE_IT place = row.lines.at(row.current->line);
  while (!place.at_last() && bk_line(*place)->right < clump.box.left + reach) ++place;
  row.current = bk_line(*place);
  Fit best{row.current, score_on_line(row, *row.current, clump, sweep)};

  const auto merit = [&](const Fit& fit) {
    // Lines taller than the clump lose ground in the choice between neighbours, but the score
    // handed on is free of this.
    return fit.score - std::max(0.0, fit.line->mean_height - band_height(clump));
  };
  const auto offer = [&](BK_LINE& line) {
    const Fit fit{&line, score_on_line(row, line, clump, Sweep::cautious)};
    if (merit(fit) > merit(best)) best = fit;
  };
  if (place[1] && clump.box.right + reach > bk_line(*place[1])->left) offer(*bk_line(*place[1]));
  if (place[-1] && clump.box.left - reach < bk_line(*place[-1])->right) offer(*bk_line(*place[-1]));
  return best;
}

GridRows::Search GridRows::search_rows(const CLUMP& clump, int home, Sweep sweep) const {
  const auto open_row = [&](int index) {
    return index >= 0 && index < grid_.rows && rows[index] && rows[index]->current ? rows[index].get() : nullptr;
  };
  Search search;
  search.row = home;
  if (BK_ROW* row = open_row(home)) search.fit = score_clump(*row, clump, sweep);

  const int depth = std::max(band_height(clump), grid_.typical_height) * bkbuild_search_depth / grid_cell_size + 1;
  // In each direction the search goes on past rows that beat the best score so far; the first open
  // row that does not becomes the neighbour there. With no open row at home, the score to beat
  // starts at 0.
  for (const int direction : {-1, 1}) {
    BK_ROW*& neighbour = direction < 0 ? search.above : search.below;
    for (int distance = 1; distance <= depth && !neighbour; ++distance) {
      BK_ROW* row = open_row(home + direction * distance);
      if (!row) continue;
      if (const Fit fit = score_clump(*row, clump, sweep); fit.score > search.fit.score) {
        search.fit = fit;
        search.row = home + direction * distance;
        ++search.steps;
      } else {
        neighbour = row;
      }
    }
  }
  return search;
}

void GridRows::start_line(BK_ROW& row) const {
  row.current = bk_line(*row.lines.push_back(make_text_line(&region_)));
  // Until the line is fitted to its own clumps, it leans like the rest of the region.
  row.current->slope = skew;
}

void GridRows::add_clump(BK_ROW& row, std::unique_ptr<CLUMP> clump) const {
  BK_LINE& line = *row.current;
  if (line.clumps.empty()) line.band_floor = clump->band_bottom;
  const bool alnum = clump->believable_alnum();
  row.last = line.add_clump_pretend(std::move(clump), alnum, grid_.small_limit, grid_.tall_limit);
  reset_band(line);
}

void GridRows::give_own_line(CLUMP& clump, BK_ROW& row) const {
  std::unique_ptr<CLUMP> taken = clump.blocking_line->remove_clump(&clump);
  start_line(row);
  add_clump(row, std::move(taken));
}

// The best row may yet need a new line for the clump: after a long gap, or if its last clump turns out to be a stray.
BK_ROW* GridRows::row_in_first_sweep(const CLUMP& clump, int home, Search& search) {
  BK_ROW& row = *rows[search.row];
  if (!row.last) return &row;
  const BK_LINE& line = *row.current;
  const int gap = clump.box.left - line.right;
  const int half_height = band_height(clump) / 2;
  const bool alnum = clump.believable_alnum();
  const bool fits_badly = half_height > search.fit.score;
  const bool other_size = half_height > line.mean_height || line.mean_height > 4 * half_height;

  // With a reach of 80, an alnum clump 20 high starts a line after a gap of 50 if it scores under
  // 10, or if the line's mean height is under 10 or over 40.
  if ((gap > reach && (fits_badly || line.alnum_count == 0)) ||
      (alnum && gap > reach / 2 && (fits_badly || other_size))) {
    start_line(row);
  } else if (alnum && on_different_levels(clump.box, row.last->box)) {
    CLUMP& stray = *row.last;
    if (clump.box.top > stray.box.top) {
      // The new clump is the lower one: the stray gets a new line in this row, and the clump one
      // at home if there is room.
      give_own_line(stray, row);
      return row_with_new_line(clump, home, search);
    }
    if (search.steps == 1 && !rows[home]) {
      // The new clump is the higher one: the row moves to the home slot with its lines, and the
      // stray goes to a fresh row in the old slot. `row` still names the moved one, since only the
      // pointer has changed place.
      rows[home] = std::exchange(rows[search.row], std::make_unique<BK_ROW>());
      give_own_line(stray, *rows[search.row]);
      search.row = home;
      start_line(row);
    }
  }
  return &row;
}

// Null if there is no room for one between the neighbours.
BK_ROW* GridRows::row_with_new_line(const CLUMP& clump, int home, const Search& search) {
  if (search.above && search.below &&
      search.below->current->top_offset - search.above->current->bottom_offset <= band_height(clump)) {
    return nullptr;
  }
  if (!rows[home]) rows[home] = std::make_unique<BK_ROW>();
  start_line(*rows[home]);
  return rows[home].get();
}

// A neighbour that a new line overlaps, and that ended long before, takes no more clumps.
void GridRows::settle_between(BK_LINE& line, const CLUMP& clump, const Search& search) const {
  for (BK_ROW* row : {search.above, search.below}) {
    if (!row) continue;
    BK_LINE& other = *row->current;
    const bool apart = row == search.above ? share_space(other, line) : share_space(line, other);
    if (!apart && line.clump_count == 1 && clump.box.left - reach > other.right && other.line == row->lines.back()) {
      // Searches now pass over the row until a line is started in it or later_sweeps sets its
      // current line again.
      row->current = nullptr;
    }
  }
}

BK_LINE* GridRows::assign_clump(CLUMP& clump, int home, Sweep sweep) {
  if (sweep != Sweep::first && is_proxy(clump)) return nullptr;
  Search search = search_rows(clump, home, sweep);
  BK_ROW* row = nullptr;
  // By default a clump 40 high needs a score of 5, and none gets by with less than 1.
  if (search.fit.score >= std::max(1, band_height(clump) / bkbuild_score_divisor)) {
    // The best fit may be a neighbour of the current line, and add_clump works on the current one.
    rows[search.row]->current = search.fit.line;
    row = sweep == Sweep::first ? row_in_first_sweep(clump, home, search) : rows[search.row].get();
  } else if (sweep != Sweep::cautious) {
    row = row_with_new_line(clump, home, search);
  }
  if (!row) return nullptr;

  add_clump(*row, take_from_list(&clump));
  settle_between(*row->current, clump, search);
  // A leaning line drifts away from its row. Moving the slot towards home lets the next clumps
  // find it sooner; if the clump got a new line at home instead, the slot stays.
  if (search.steps == 1 && row == rows[search.row].get()) move_slot_towards(rows, search.row, home);
  return row->current;
}

}  // namespace zelk
