// Each text clump claims a rectangle of cells, which shrinks until it holds no barrier and ends on text.

#include "engine/layout/decomp/maps/spreading.h"

#include <algorithm>
#include <array>
#include <optional>

#include "engine/layout/clumplines/neighbourhood/edges_tunables.h"
#include "engine/layout/decomp/tunables.h"
#include "engine/model/clump/clump.h"
#include "host/image/pixels.h"

namespace zelk {
namespace {

using enum CellBit;

INT_THRESHOLD pparse_noise_wall_cells{"pparse_noise_wall_cells", 4};     // right beside text; fewer do further away
INT_THRESHOLD pparse_nontext_gap_limit{"pparse_nontext_gap_limit", 20};  // in cells; wider gaps in a drawing stay open

// The pixels in which the clump's neighbours lie: further up and down where it is known to have a line there.
tagRECT search_window(const CLUMP& clump, int dpi, ParseFlags flags) {
  const bool chinese = flags.has_any(chinese_parse);
  const bool upright = clump.flag(CLUMP_FLAGS::vertical_text);
  // Vertical text is laid on its side here and the window is turned back on return, so that one
  // set of sums serves both directions.
  const I2BOX box = upright ? clump.box.transposed() : clump.box;
  // The height of the line sets the scale, with a floor for flat clumps such as a dash. Chinese
  // parsing raises the floor to a tenth of an inch, 30 pixels at 300 dpi.
  const int size = std::max<int>({box.height(), edges_min_size, chinese ? dpi / 10 : 0});

  const double along = size * (chinese ? edges_neighbour_search_Chinese_x : edges_neighbour_search_Latin_x);
  // What is known on that side decides the reach: one factor of the size for a similar line,
  // another for any line, and without either a margin in inches that ignores the size of the
  // clump.
  const auto across = [&](CLUMP_FLAGS similar_line, CLUMP_FLAGS any_line) -> double {
    if (clump.flag(similar_line)) {
      return size * (chinese ? edges_neighbour_search_Chinese_y : edges_neighbour_search_Latin_y);
    }
    if (!clump.flag(any_line)) return dpi * pparse_line_margin_inches;
    return size * (chinese ? edges_neighbour_search_narrow_Chinese : edges_neighbour_search_narrow_Latin);
  };
  const tagRECT window{static_cast<int>(box.left - along),
                       static_cast<int>(box.top - across(CLUMP_FLAGS::similar_line_above, CLUMP_FLAGS::line_above)),
                       static_cast<int>(box.right + along),
                       static_cast<int>(box.bottom + across(CLUMP_FLAGS::similar_line_below, CLUMP_FLAGS::line_below))};
  return upright ? window.transposed() : window;
}

// A way out from the centre of a clump, across columns or across rows.
struct Side {
  // True if the lines met on the way are columns; a position along such a line is then a row.
  bool columns;
  int step;
};
constexpr Side leftwards{true, -1}, rightwards{true, 1}, upwards{false, -1}, downwards{false, 1};
using Sides = std::array<Side, 4>;

// The rectangle of cells that one text clump spreads over. A "line" is a column or a row of it.
class TextSpread {
 public:
  // The window is cut to the map, and the centre is clamped into it, so that a clump partly
  // outside the map still reads valid cells.
  TextSpread(const CLUMP& clump, const tagRECT& window, const CellMap& map) : map_(map) {
    const bool upright = clump.flag(CLUMP_FLAGS::vertical_text);
    // The two ends of the text line come first, because the earlier side gives way when two cuts
    // cost the same.
    sides_ =
        upright ? Sides{upwards, downwards, leftwards, rightwards} : Sides{leftwards, rightwards, upwards, downwards};
    // Only marks across the clump's own direction bar it, so clumps of one direction may overlap
    // in what they claim.
    barrier_ = {graphics, picture, upright ? horizontal : vertical};
    range_ = map.bounds() & map.cells_touched(window);
    centre_ = {std::clamp(map.column_of(clump.box.centre_x()), 0, map.width() - 1),
               std::clamp(map.row_of(clump.box.centre_y()), 0, map.height() - 1)};
  }

  // Lines blocked from end to end go first, then single barriers, one side at a time. Each round
  // that returns true has shrunk the range, so both loops end. An empty range means that the clump
  // claims nothing.
  tagRECT find_range() {
    if (has_obstacle()) {
      while (!range_.is_empty() && stop_at_blocked_lines()) {
      }
      while (!range_.is_empty() && stop_at_cheapest_barrier()) {
      }
    }
    if (range_.is_empty()) return {};
    for (const Side side : sides_) trim_to_text(side);
    return range_;
  }

 private:
  int centre(Side side) const { return side.columns ? centre_.x : centre_.y; }
  int first_cell(Side side) const { return side.columns ? range_.top : range_.left; }
  int end_cell(Side side) const { return side.columns ? range_.bottom : range_.right; }
  // The cell at `position` in the line that lies `distance` from the centre.
  Cell cell(Side side, int distance, int position) const {
    const int line = centre(side) + side.step * distance;
    return side.columns ? map_.at(line, position) : map_.at(position, line);
  }

  // From the centre line, which counts, to the edge.
  int line_count(Side side) const {
    // The centre line counts for both sides. With the centre at 5 and columns 2 to 8 in the range,
    // whose right edge is 9, there are four lines rightwards (9 - 5) and four leftwards (5 + 1 -
    // 2).
    if (side.step > 0) return (side.columns ? range_.right : range_.bottom) - centre(side);
    return centre(side) + 1 - (side.columns ? range_.left : range_.top);
  }
  // The inverse of line_count. Keeping 0 lines both ways puts the right edge at the centre and the
  // left edge one beyond it, which leaves the range empty.
  void keep_lines(Side side, int count) {
    if (side.step > 0) {
      (side.columns ? range_.right : range_.bottom) = centre(side) + count;
    } else {
      (side.columns ? range_.left : range_.top) = centre(side) + 1 - count;
    }
  }

  // The distance of the first line that passes the test; the line count when none does.
  template <class Test>
  int first_line(Side side, Test test) const {
    int distance = 0;
    while (distance < line_count(side) && !test(distance)) ++distance;
    // A side whose edge falls short of the centre has a count below zero; the minimum passes it
    // on, so that keep_lines leaves that edge where it is.
    return std::min(distance, line_count(side));
  }

  // Merges the bits of the whole range into one cell, which spares a clump with nothing in its way
  // both loops of cutting.
  bool has_obstacle() const {
    Cell all;
    map_.for_each(range_, [&](Cell cell) { all |= cell; });
    return all.has_any(barrier_ | noise);
  }

  // One free cell is enough to let the line through. A line blocked here stays blocked however
  // much the other sides shrink, so this cut cannot be avoided.
  bool is_blocked(Side side, int distance) const {
    for (int position = first_cell(side); position < end_cell(side); ++position) {
      if (!cell(side, distance, position).has_any(barrier_ | noise)) return false;
    }
    return true;
  }

  // All four counts are taken before any side is cut, so the result does not depend on the order
  // of the sides. A cut shortens the lines across it, which may block more of them; hence the
  // repetition by the caller.
  bool stop_at_blocked_lines() {
    std::array<int, 4> free_lines{};
    for (std::size_t i = 0; i < sides_.size(); ++i) {
      free_lines[i] = first_line(sides_[i], [&](int distance) { return is_blocked(sides_[i], distance); });
    }
    const tagRECT before = range_;
    for (std::size_t i = 0; i < sides_.size(); ++i) keep_lines(sides_[i], free_lines[i]);
    return range_ != before;
  }

  // Counts the cells without text between this one and the nearest text towards the centre. At
  // distance 3 with text at distance 1 the result is 1; with no text on the way it is the distance
  // itself.
  int cells_back_to_text(Side side, int distance, int position) const {
    int between = 0;
    while (between < distance && !cell(side, distance - between - 1, position).has(text)) ++between;
    return between;
  }

  // A single cell of the barrier kinds bars the line, but noise must form a run. With a wall of 4,
  // a run touching text needs 4 cells, one with a gap of 1 needs 3, and at a gap of 3 a single
  // cell will do.
  bool is_barrier(Side side, int distance) const {
    int noise_run = 0;
    int gap_to_text = distance;
    for (int position = first_cell(side); position < end_cell(side); ++position) {
      const Cell here = cell(side, distance, position);
      if (here.has_any(barrier_)) return true;
      if (!here.has(noise)) {
        noise_run = 0;
        gap_to_text = distance;
        continue;
      }
      // The smallest gap within the run counts, so noise that touches text anywhere, as rough
      // letter edges do, is judged by the strictest length.
      gap_to_text = std::min(gap_to_text, cells_back_to_text(side, distance, position));
      if (++noise_run >= pparse_noise_wall_cells - gap_to_text) return true;
    }
    return false;
  }

  // An obstacle in a corner bars two sides; giving up the fewest lines may clear the other.
  bool stop_at_cheapest_barrier() {
    std::optional<Side> cheapest;
    int min_cut = 0;
    for (const Side side : sides_) {
      // The cut is all that lies from the first barrier outwards, not just the barrier line, since
      // the range must stay one rectangle.
      const int cut = line_count(side) - first_line(side, [&](int distance) { return is_barrier(side, distance); });
      if (cut == 0 || (cheapest && cut >= min_cut)) continue;
      cheapest = side;
      min_cut = cut;
    }
    if (cheapest) keep_lines(*cheapest, line_count(*cheapest) - min_cut);
    return cheapest.has_value();
  }

  // Works inwards from the edge and gives back lines without text or undecided cells. If there are
  // none at all on this side, the edge stays. Later sides see the range already trimmed by earlier
  // ones.
  void trim_to_text(Side side) {
    for (int distance = line_count(side) - 1; distance >= 0; --distance) {
      for (int position = first_cell(side); position < end_cell(side); ++position) {
        if (cell(side, distance, position).has_any({text, undecided})) return keep_lines(side, distance + 1);
      }
    }
  }

  const CellMap& map_;
  Sides sides_;  // in the order in which they give way
  Cell barrier_;
  tagRECT range_;
  I2COORD centre_;
};

// Cells that hold text are passed over, so the direction is written only on the space around them.
// There it bars later clumps of the other direction, which makes the order of the clumps matter.
void mark_text_area(const tagRECT& range, Cell marks, CellMap& map, const ValueMap* line_map) {
  if (!line_map) return map.for_each(range, [&](Cell& cell) { cell |= cell.has(text) ? Cell{} : marks; });
  for (int y = range.top; y < range.bottom; ++y) {
    for (int x = range.left; x < range.right; ++x) {
      if (!map.at(x, y).has(text) && line_map->at(x, y) != 0) map.set(x, y, marks);
    }
  }
}

// Along one row or column: `length` cells, `stride` apart, from the first of `cells`.
void bridge_gaps(std::span<Cell> cells, int length, int stride) {
  constexpr Cell non_text{undecided, noise, graphics, bridged};
  constexpr Cell stopping{text, picture, text_area};

  const auto at = [&](int i) -> Cell& { return cells[i * stride]; };
  for (int start = 0; start + 2 < length; ++start) {
    // A gap must begin right after a non-text cell; a horizontal mark left by text spreading does
    // not count as filling it.
    if (!at(start).has_any(non_text) || at(start + 1).without(horizontal).any()) continue;
    // The furthest cell at which the gap may end. With a limit of 20 and a start at 0 this is cell
    // 19, so at most 18 cells are bridged.
    const int last = std::min<int>(start + pparse_nontext_gap_limit, length) - 1;
    int end = start + 2;
    while (end < last && !at(end).has_any(non_text | stopping)) ++end;
    // The search may also have run out of cells or met text or a picture; in those cases nothing
    // is bridged.
    if (at(end).has_any(non_text) && !at(end).has_any(stopping)) {
      for (int i = start + 1; i < end; ++i) at(i).set(bridged);
    }
    start = end;
  }
}

}  // namespace

void spread_text(int dpi, const CLUMP_LIST& clumps, CellMap& map, ParseFlags flags, const ValueMap* line_map) {
  if (map.empty()) return;
  for (const CLUMP& clump : clumps) {
    if (clump.map_type() != MAP_TYPE::text) continue;
    const tagRECT range = TextSpread(clump, search_window(clump, dpi, flags), map).find_range();
    mark_text_area(range, {text_area, clump.flag(CLUMP_FLAGS::vertical_text) ? vertical : horizontal}, map, line_map);
  }
  // Done after the loop, so that text which no range covered becomes text_area as well.
  for (Cell& cell : map.cells()) cell |= cell.has(text) ? Cell{text_area} : Cell{};
}

void spread_nontext(CellMap& map, bool rows_only) {
  // Two ends and one cell between them need a limit of 3. A smaller one would put the last cell
  // before the first possible end.
  if (pparse_nontext_gap_limit < 3 || map.empty()) return;
  for (int y = 0; y < map.height(); ++y) bridge_gaps(map.row(y), map.width(), 1);
  if (rows_only) return;
  // Cells bridged by the pass over the rows serve as ends for the columns, so the two passes are
  // not interchangeable. Column x begins at cell x and steps by the width.
  for (int x = 0; x < map.width(); ++x) bridge_gaps(map.cells().subspan(x), map.height(), map.width());
}

// Looks only at bridged cells, so spread_nontext must have run before it. A scale of 0 is turned
// away because it divides below.
void spread_speckle(CellMap& map, const PIXELS* noise_map, int scale) {
  if (!noise_map || scale == 0) return;
  const I2COORD origin = map.origin();
  for (int y = 0; y < map.height(); ++y) {
    for (int x = 0; x < map.width(); ++x) {
      if (!map.at(x, y).has(bridged)) continue;
      // The first pixel of the cell stands for all of it. At a scale of 8, page pixel 160 is
      // looked up at 20.
      if (noise_map->pixel((origin.x + cell_size * x) / scale, (origin.y + cell_size * y) / scale) > 0) {
        map.set(x, y, noise);
      }
    }
  }
}

}  // namespace zelk
