/*
 * Turns the left and right edges of a region's lines into a closed polygon of vertical and
 * horizontal steps. Lines are first grouped into runs that can share an edge; edge and run link
 * are stored in the lines themselves, so this marking must precede the steps that read them. From
 * there one path steps from line to line, while another collects bands of rows, left side first,
 * and splits the region where the right side would cross the left. Refitting skips the runs and
 * builds its bands from the old polygon and the remeasured lines.
 */
#include "engine/layout/regions/line_outline.h"

#include <algorithm>
#include <ranges>
#include <span>
#include <utility>

#include "engine/geometry/region/polygon_scan.h"
#include "engine/layout/records/region_lines.h"
#include "engine/layout/records/region_relations.h"
#include "engine/layout/regions/rebox.h"
#include "engine/layout/regions/split_join.h"

namespace zelk {
namespace {

// A lower line or band gets no inward step of its own.
INT_THRESHOLD boxize_min_step_height{"boxize_min_step_height", 10};
constexpr int min_band_step_height = 10;

constexpr int min_lines_for_ragged_test = 7;

// A side of the region as the polygon walks it: the left one downwards, the right one upwards. Multiplied by `sign`,
// x grows inwards and y along the walk.
struct Side {
  // 1 for the left side and -1 for the right. It lets one piece of code serve both: of the right
  // edges 900 and 870 the inner one is 870, because -870 is greater than -900.
  int sign;
  std::int16_t I2BOX::*x;
  std::int16_t I2BOX::*entry_y;
  int TEXT_LINE::*limit;
  int TEXT_LINE::*edge;
  // Names the last line of a run in walking order: its bottom line on the left side, its top line
  // on the right.
  TEXT_LINE* TEXT_LINE::*run_link;

  int inner(int a, int b) const { return sign * std::max(sign * a, sign * b); }
  bool is_inside(int a, int b) const { return sign * a > sign * b; }
  std::vector<TEXT_LINE*> walk(POLY_REGN& region) const {
    std::vector<TEXT_LINE*> lines = region.textlines.pointers();
    if (sign < 0) std::ranges::reverse(lines);
    return lines;
  }
};

constexpr Side left_side{
    1, &I2BOX::left, &I2BOX::top, &TEXT_LINE::left_limit, &TEXT_LINE::left_edge, &TEXT_LINE::left_run_end};
constexpr Side right_side{
    -1, &I2BOX::right, &I2BOX::bottom, &TEXT_LINE::right_limit, &TEXT_LINE::right_edge, &TEXT_LINE::right_run_start};

// Where the common edge of some lines may lie, measured inwards.
struct EdgeRange {
  // The edge may lie anywhere from `limit`, the outermost place allowed, to `ink`, where the
  // line's box begins.
  int limit;
  int ink;

  EdgeRange(const TEXT_LINE& line, const Side& side)
      : limit(side.sign * line.*side.limit), ink(side.sign * line.box.*side.x) {}

  // Narrows the range to what both lines accept, or leaves it alone and answers false. 90 to 100
  // and 95 to 120 give 95 to 100; a line whose limit is 110 is then refused.
  bool admit(const EdgeRange& other) {
    if (other.limit > ink || limit > other.ink) return false;
    limit = std::max(limit, other.limit);
    ink = std::min(ink, other.ink);
    return true;
  }
};

// The edge is the outermost ink of the run, so it cuts into none of its lines.
void write_run(std::span<TEXT_LINE* const> run, const Side& side) {
  int ink = max_coordinate;
  for (const TEXT_LINE* line : run) ink = std::min(ink, EdgeRange(*line, side).ink);
  for (TEXT_LINE* line : run) {
    line->*side.edge = side.sign * ink;
    line->*side.run_link = run.back();
  }
}

// Greedy: a run goes on while one edge still suits all its lines. Edges are written only at the
// end, because a later run can still take lines from the one before.
int mark_runs(POLY_REGN& region, const Side& side) {
  const std::vector<TEXT_LINE*> lines = side.walk(region);
  std::vector<std::size_t> starts;
  int previous_limit = 0;
  for (std::size_t end = 0; end < lines.size();) {
    std::size_t start = end++;
    EdgeRange range(*lines[start], side);
    while (end < lines.size() && range.admit({*lines[end], side})) ++end;
    // An indented run takes over the lines before it that fit it too, which keeps the polygon tight.
    if (!starts.empty() && previous_limit < range.limit) {
      while (start - 1 > starts.back() && range.admit({*lines[start - 1], side})) --start;
    }
    starts.push_back(start);
    previous_limit = range.limit;
  }
  for (std::size_t run = 0; run < starts.size(); ++run) {
    const std::size_t end = run + 1 < starts.size() ? starts[run + 1] : lines.size();
    write_run(std::span(lines).subspan(starts[run], end - starts[run]), side);
  }
  return static_cast<int>(starts.size());
}

// Draws the polygon as relative edges, each step going first along y and then along x. The pen
// holds the absolute position, and closing adds the step back to the start.
class Staircase {
 public:
  explicit Staircase(I2COORD start) : start_(start), pen_(start) {}

  I2COORD pen() const { return pen_; }
  void step_to(int x, int y) {
    edges_.insert(edges_.end(), {I2COORD(0, y - pen_.y), I2COORD(x - pen_.x, 0)});
    pen_ = {x, y};
  }
  void close_around(POLY_REGN& region) {
    step_to(start_.x, start_.y);
    region.setup(start_, edges_);
  }

 private:
  I2COORD start_;
  I2COORD pen_;
  std::vector<I2COORD> edges_;
};

template <class Bands>
void follow_bands(Staircase& stairs, const Bands& bands, const Side& side) {
  const BOX1* last = &*std::prev(bands.end());
  for (const BOX1& band : bands) {
    const int x = band.*side.x;
    // Only inward steps are dropped, as leaving out an outward one would cut off what the band
    // holds. The last band of a walk gets its step even if it is low, since no later band could
    // make up for it.
    const bool levelled = band.height() < min_band_step_height && side.is_inside(x, stairs.pen().x) && &band != last;
    if (!levelled && x != stairs.pen().x) stairs.step_to(x, band.*side.entry_y);
  }
}

void set_outline_from_bands(POLY_REGN& region, const BOX1_LIST& bands) {
  if (bands.empty()) return;
  Staircase stairs(bands.front().min_corner());
  follow_bands(stairs, bands, left_side);
  // The right walk begins with the bottom band, so its first step goes down to the bottom and
  // across, which draws the lower edge.
  follow_bands(stairs, std::views::reverse(bands), right_side);
  stairs.close_around(region);
}

void follow_lines(Staircase& stairs, POLY_REGN& region, const Side& side) {
  const std::vector<TEXT_LINE*> lines = side.walk(region);
  int previous_y = lines.front()->box.*side.entry_y;
  // Starts at the second line of the walk, because the pen already stands at the edge of the
  // first.
  for (std::size_t i = 1; i < lines.size(); ++i) {
    int& edge = lines[i]->*side.edge;
    const int y = lines[i]->box.*side.entry_y;
    // A line that starts no further along than the one before, such as another piece of the same
    // row, gets no step.
    const bool advances = side.sign * y > side.sign * previous_y;
    previous_y = y;
    if (edge == stairs.pen().x || !advances) continue;

    const bool is_low = i + 1 < lines.size() && lines[i]->box.height() < boxize_min_step_height;
    // On the left side, with the pen at 100, a low line at 130 and the next at 110, the low line's
    // edge becomes 110 and no step is drawn. The next line then steps to 110 at its own top.
    const int levelled_edge = is_low ? side.inner(stairs.pen().x, lines[i + 1]->*side.edge) : edge;
    if (side.is_inside(edge, levelled_edge)) {
      edge = levelled_edge;
      // No step was made, so the next line is compared with the place where the pen really is.
      previous_y = stairs.pen().y;
    } else {
      stairs.step_to(edge, y);
    }
  }
}

void add_left_side(BOX1_LIST& bands, POLY_REGN& region, const I2BOX& bounds) {
  TEXT_LINE* run_end = region.textlines.front()->left_run_end;
  const int first_run_bottom = run_end->box.bottom;
  int y = bounds.top;
  for (TEXT_LINE* next = next_in_list(run_end); next; next = next_in_list(next->left_run_end)) {
    const bool steps_out = next->left_edge < run_end->left_edge;
    // A run that is further in and ends no lower lies beside the present one and needs no band.
    if (!steps_out && next->left_run_end->box.bottom <= run_end->box.bottom) continue;
    // An outward step is made at the top of the new run, an inward one only at the bottom of the
    // old. After a run that ends at 500, one starting at 510 further left puts the boundary at
    // 510, one further right at 500.
    const int step_y = steps_out ? next->box.top : std::max<int>(run_end->box.bottom, first_run_bottom);
    band_list_add(bands, y, step_y, run_end->left_edge, BandEdge::either_side);
    y = step_y;
    run_end = next->left_run_end;
  }
  band_list_add(bands, y, bounds.bottom, run_end->left_edge, BandEdge::either_side);
}

// Answers the parts that had to be split off, from the bottom up.
POLY_BASE_ILIST add_right_side(BOX1_LIST& bands, POLY_REGN& region, const I2BOX& bounds, double skew) {
  POLY_BASE_ILIST parts;
  POLY_REGN* top_part = &region;
  const auto split = [&](TEXT_LINE& from, const TEXT_LINE* to) {
    // Later splits cut the upper part, as the walk goes upwards. If no part comes back, the walk
    // goes on in the same one.
    if (POLY_REGN* upper = split_region_at_line(from, *top_part, to, skew)) parts.push_back(top_part = upper);
  };

  TEXT_LINE& first = *region.textlines.front();
  TEXT_LINE* run_top = region.textlines.back()->right_run_start;
  const TEXT_LINE* lower_run_top = nullptr;
  int y = bounds.bottom;
  for (TEXT_LINE* above = previous_in_list(run_top); above; above = previous_in_list(above->right_run_start)) {
    const bool steps_out = above->right_edge > run_top->right_edge;
    if (!steps_out && above->right_run_start->box.top >= run_top->box.top) continue;
    const int step_y = steps_out ? above->box.bottom : run_top->box.top;
    if (!band_list_add(bands, y, step_y, run_top->right_edge, BandEdge::right_side)) split(*above, run_top);
    y = step_y;
    lower_run_top = std::exchange(run_top, above->right_run_start);
  }
  if (!band_list_add(bands, y, bounds.top, run_top->right_edge, BandEdge::right_side)) {
    // When the top run is the first line alone, `from` and `to` would be the same line, so the run
    // below is passed instead; it is null if there is none.
    split(first, run_top == &first ? lower_run_top : run_top);
  }
  return parts;
}

// The line goes to the band that holds most of it.
int boundary_clear_of_lines(int y, const TEXT_LINE_LIST& lines) {
  // The first line cut decides. For a line from 100 to 140, a boundary at 110 moves up to 99 and
  // one at 130 moves down to 141.
  for (const TEXT_LINE& line : lines) {
    if (line.box.top < y && y < line.box.bottom) {
      return y < line.box.centre_y() ? line.box.top - 1 : line.box.bottom + 1;
    }
  }
  return y;
}

}  // namespace

bool band_list_add(BOX1_LIST& bands, int ya, int yb, int x, BandEdge edge) {
  const auto [top, bottom] = std::minmax(ya, yb);
  if (top == bottom) return true;
  // From here on the bands cover the rows without a hole: new ones begin or end where the present
  // ones stop, and have no width until they are widened.
  if (bands.empty()) bands.emplace_back(x, top, x, bottom);
  if (top < bands.front().top) bands.insert(bands.begin(), BOX1(x, top, x, bands.front().top));
  if (bottom > bands.back().bottom) bands.push_back(BOX1(x, bands.back().bottom, x, bottom));

  // Splits the bands at both rows, so that only the rows asked for are widened. Adding 40 to 60 to
  // one band from 0 to 100 leaves 0 to 40, 40 to 60 and 60 to 100.
  for (const int y : {top, bottom}) {
    auto band = std::ranges::find_if(bands, [y](const BOX1& band) { return band.top < y && y < band.bottom; });
    if (band == bands.end()) continue;
    band = bands.insert(band, BOX1(*band));
    band[0].bottom = band[1].top = y;
  }
  for (auto band = bands.begin(); band != bands.end() && band->top < bottom; ++band) {
    if (band->bottom <= top) continue;
    if (edge == BandEdge::right_side && x < band->left) {
      bands.erase(band, bands.end());
      return false;
    }
    *band |= I2COORD(x, band->top);
  }
  return true;
}

void band_list_fill_gaps(BOX1_LIST& bands) {
  for (std::size_t i = 1; i + 1 < bands.size(); ++i) {
    // Rows between two lines were added without width. Between columns 100 to 500 above and 200 to
    // 700 below, they get 200 to 500. The first and last band have just one neighbour and are left
    // out.
    if (bands[i].width() != 0) continue;
    bands[i].left = std::max(bands[i - 1].left, bands[i + 1].left);
    bands[i].right = std::min(bands[i - 1].right, bands[i + 1].right);
  }
}

BOX1_LIST region_band_boxes(const POLY_REGN& region) {
  BOX1_LIST bands;
  for (const TEXT_LINE& line : region.textlines) {
    const I2BOX& box = line.box;
    for (const int x : {box.left, box.right}) band_list_add(bands, box.top, box.bottom, x, BandEdge::either_side);
  }
  band_list_fill_gaps(bands);
  return bands;
}

int mark_left_runs(POLY_REGN& region) { return mark_runs(region, left_side); }
int mark_right_runs(POLY_REGN& region) { return mark_runs(region, right_side); }

POLY_BASE_ILIST make_region_outline(double skew, bool colour_parse, POLY_REGN& region) {
  const int line_count = region.textlines.size();
  if (line_count == 0) return {};
  const int runs = std::max(mark_left_runs(region), mark_right_runs(region));
  // With 9 lines, 5 runs are enough to leave the polygon as it was. The lines have their new edges
  // and links by then.
  if (colour_parse && line_count >= min_lines_for_ragged_test && runs > line_count / 2) return {};

  I2BOX bounds;
  for (const TEXT_LINE& line : region.textlines) bounds |= line.box;
  BOX1_LIST bands;
  add_left_side(bands, region, bounds);
  POLY_BASE_ILIST parts = add_right_side(bands, region, bounds, skew);
  // The last part split off is the topmost, and the bands left in the list are its own.
  set_outline_from_bands(parts.empty() ? region : region_at(parts.last()), bands);
  return parts;
}

void make_line_outline(POLY_REGN& region) {
  if (region.textlines.empty()) return;
  mark_left_runs(region);
  mark_right_runs(region);
  const TEXT_LINE& first = *region.textlines.front();
  const TEXT_LINE& last = *region.textlines.back();

  Staircase stairs({first.left_edge, first.box.top});
  follow_lines(stairs, region, left_side);
  // Draws the lower edge with the width of the last line, from wherever the left walk ended. The
  // last line may have made no step, so the pen need not be at its left edge.
  stairs.step_to(stairs.pen().x + last.right_edge - last.left_edge, last.box.bottom);
  follow_lines(stairs, region, right_side);
  stairs.close_around(region);
}

void refit_region_outline(const POLY_BASE_ILIST& text, const POLY_BASE_ILIST& other, POLY_REGN& region) {
  const auto overlaps = [&](const POLY_REGN& neighbour) {
    return &neighbour != &region && neighbour.box.overlaps(region.box);
  };
  if (region.textlines.empty()) return;
  if (!region.is_rectangle() && (any_region(text, overlaps) || any_region(other, overlaps))) return;
  sort_region_lines(region.textlines);
  remeasure_region_lines(text, region);

  BOX1_LIST bands;
  // Lets the first band also take lines that start above the old polygon.
  int top = -max_coordinate;
  for (const I2BOX& old_band : poly_to_boxlist(region)) {
    const int bottom = boundary_clear_of_lines(old_band.bottom, region.textlines);
    BOX1 band;
    for (const TEXT_LINE& line : region.textlines) {
      if (line.box.top >= top && line.box.top < bottom) band |= line.box;
    }
    top = bottom;
    if (band.is_empty()) continue;
    // Closes the gap to the band above, so the outline has no hole between lines. A band that is
    // used up by this is dropped.
    if (!bands.empty()) band.top = bands.back().bottom;
    if (!band.is_empty()) bands.push_back(band);
  }
  set_outline_from_bands(region, bands);
}

}  // namespace zelk
