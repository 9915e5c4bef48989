// A clump is a repeat when two like shapes follow on either side at a steady pitch, and little else is near.

#include "engine/layout/clumplines/repeats/repeat_runs.h"

#include <algorithm>
#include <array>
#include <cstdlib>

#include "engine/geometry/outline/chain_outline.h"
#include "engine/layout/clumplines/neighbourhood/edges_tunables.h"
#include "engine/layout/clumplines/repeats/nearest_neighbour.h"
#include "engine/model/word/word_debug.h"
#include "host/base/arithmetic.h"
#include "host/image/image.h"

namespace zelk {
namespace {

INT_THRESHOLD edges_repeats_max_size{"edges_repeats_max_size", 16};   // across the run
INT_THRESHOLD edges_repeats_minwidth{"edges_repeats_minwidth", 20};   // of five together, at 300 dpi
INT_THRESHOLD edges_repeats_min_count{"edges_repeats_min_count", 7};  // fewer marks in a row may be letters, as "lllll"
INT_THRESHOLD edges_repeats_pitch_slack{"edges_repeats_pitch_slack", 2};        // pixels by which the pitch may vary
DOUBLE_THRESHOLD edges_repeats_pitch_ratio{"edges_repeats_pitch_ratio", 1.25};  // or the ratio
INT_THRESHOLD edges_repeats_size_slack{"edges_repeats_size_slack", 4};          // pixels by which the marks may differ
DOUBLE_THRESHOLD edges_repeats_size_ratio{"edges_repeats_size_ratio", 3.0};     // and the ratio
DOUBLE_THRESHOLD edges_repeats_compactness_slack{"edges_repeats_compactness_slack", 1.5};  // how ragged a mark may be
DOUBLE_THRESHOLD edges_repeats_min_aspect{"edges_repeats_min_aspect", 0.35};  // a narrower mark is a stroke, not a dot
// From which height over width a mark is a bar.
DOUBLE_THRESHOLD edges_repeats_bar_aspect{"edges_repeats_bar_aspect", 3.0};
// How near a neighbour may end before the row, in sizes of the mark.
DOUBLE_THRESHOLD edges_repeats_probe_before{"edges_repeats_probe_before", 1.0};
DOUBLE_THRESHOLD edges_repeats_probe_after{"edges_repeats_probe_after", 0.5};  // and how near one may begin after it
// Of its steps that a solid bar has on its sides.
DOUBLE_THRESHOLD edges_solid_bar_edge_fraction{"edges_solid_bar_edge_fraction", 0.75};
INT_THRESHOLD edges_show_repeats{"edges_show_repeats", 0};  // draws a debug picture

constexpr double max_bar_hole_share = 0.3;
constexpr int bar_edge_slack = 2;
constexpr int max_intruders = 2;
constexpr int max_intruders_near_dashes = 4;
constexpr int dash_aspect = 4;

// Five clumps in order along an axis.
struct Repeat {
  static constexpr int size = 5;
  static constexpr int middle = 2;

  RunAxis axis;
  std::array<CLUMP*, size> members{};

  I2BOX box(int i) const { return along(axis, members[i]->box); }

  // Twice the distances between centres.
  Extent double_pitches() const {
    Extent pitches;
    for (int i = 1; i < size; ++i) pitches.include(box(i).left + box(i).right - box(i - 1).left - box(i - 1).right);
    return pitches;
  }
  int pitch() const { return double_pitches().high / 2; }

  bool is_in_line(const CLUMP& clump) const {
    I2BOX all;
    for (int i = 0; i < size; ++i) all |= box(i);
    const int position = along(axis, clump.box).centre_y();
    return all.top <= position && position <= all.bottom;
  }
};

bool is_compact(const CLUMP* clump) {
  const double width = clump->box.width();
  const double height = clump->box.height();
  return width >= dblmuldbl(edges_repeats_min_aspect, height) &&
         clump->evaluate_perimeter_metric() <= width / height + edges_repeats_compactness_slack;
}

bool is_bar(const CLUMP* clump) {
  return clump->box.height() >= dblmuldbl(edges_repeats_bar_aspect, clump->box.width()) || is_solid_bar(*clump);
}

// The band search leaves even a faint band in the sublines.
int measured_band_height(const CLUMP& clump) { return clump.sublines.descender_line - clump.sublines.cap_line; }

std::optional<Repeat> gather_five(EDGES_GRID& grid, RunAxis axis, CLUMP& clump, int reach) {
  if (clump.flag(CLUMP_FLAGS::nil_sign)) return std::nullopt;
  Repeat repeat{axis};
  repeat.members[Repeat::middle] = &clump;
  for (const int step : {-1, 1}) {
    for (int i = Repeat::middle; i != Repeat::middle + 2 * step; i += step) {
      const I2BOX box = repeat.box(i);
      const int edge = step < 0 ? box.left : box.right;
      CLUMP* next = find_neighbour(grid, *repeat.members[i], {axis, edge, edge + step * reach, box.top, box.bottom});
      if (!next || next->flag(CLUMP_FLAGS::nil_sign)) return std::nullopt;
      repeat.members[i + step] = next;
    }
  }
  const int extent = repeat.box(Repeat::size - 1).right - repeat.box(0).left;
  if (extent < grid.dpi * edges_repeats_minwidth / standard_dpi) return std::nullopt;
  return repeat;
}

bool are_alike(Extent sizes) {
  return sizes.high - sizes.low <= edges_repeats_size_slack &&
         sizes.high <= dblmuldbl(edges_repeats_size_ratio, sizes.low);
}

bool is_regular(const Repeat& repeat) {
  const Extent pitches = repeat.double_pitches();
  if (pitches.high - pitches.low > edges_repeats_pitch_slack &&
      pitches.high > dblmuldbl(edges_repeats_pitch_ratio, pitches.low)) {
    return false;
  }
  Extent lengths;
  Extent thicknesses;
  for (int i = 0; i < Repeat::size; ++i) {
    lengths.include(repeat.box(i).width());
    thicknesses.include(repeat.box(i).height());
  }
  return are_alike(lengths) && are_alike(thicknesses) && thicknesses.high <= pitches.low;
}

// Whether something lies close to one side of the run, level with the gap after member `gap`.
bool has_intruder(EDGES_GRID& grid, const Repeat& repeat, int gap, int side) {
  const int inner = gap < Repeat::middle ? gap + 1 : gap;
  const int edge = side < 0 ? repeat.box(inner).top : repeat.box(inner).bottom;
  const bool in_row = repeat.axis == RunAxis::row;
  const CLUMP* found = find_neighbour(grid, *repeat.members[inner],
                                      {.axis = across(repeat.axis),
                                       .from = edge,
                                       .to = edge + side * repeat.pitch(),
                                       .low = in_row ? repeat.box(gap).right : repeat.box(gap).left,
                                       .high = in_row ? repeat.box(gap + 1).left : repeat.box(gap + 1).right,
                                       .must_overlap = false});
  if (!found) return false;
  const I2BOX box = along(repeat.axis, found->box);
  const int size = std::max<int>(box.height(), edges_min_size);
  return side < 0 ? edge - box.bottom < dblmuldbl(edges_repeats_probe_before, size)
                  : box.top - edge < dblmuldbl(edges_repeats_probe_after, size);
}

// Whether a letter stands in the run, after member `gap`. In the italic "4e:98:21:d8:61:10" the lower dots of the
// colons lean into the gaps between the upper ones, and are nearer to them than the letters are.
bool is_filled(EDGES_GRID& grid, const Repeat& repeat, int gap) {
  const I2BOX before = repeat.box(gap);
  const I2BOX after = repeat.box(gap + 1);
  const int pitch = repeat.pitch();
  const I2BOX reach = along(repeat.axis, I2BOX(before.right, before.top - pitch, after.left, before.bottom + pitch));
  const CellRange cells{grid.column_of(reach.left), grid.column_of(reach.right), grid.row_of(reach.top),
                        grid.row_of(reach.bottom)};
  for (const CLUMP& clump : grid.clumps_in(cells)) {
    const I2BOX box = along(repeat.axis, clump.box);
    if (before.right <= box.left && box.right <= after.left && box.top < before.top && before.bottom < box.bottom)
      return true;
  }
  return false;
}

// The dots of a halftone, or of dot-matrix print, are regular too, but have more of their kind beside them.
bool stands_clear(EDGES_GRID& grid, const Repeat& repeat) {
  int intruders = 0;
  for (int gap = 0; gap + 1 < Repeat::size; ++gap) {
    const int beside = has_intruder(grid, repeat, gap, -1) + has_intruder(grid, repeat, gap, 1);
    intruders += beside > 0 ? beside : is_filled(grid, repeat, gap);
  }
  const auto is_dash = [&](int i) { return repeat.box(i).width() >= dash_aspect * repeat.box(i).height(); };
  const bool dashes = is_dash(Repeat::middle - 1) && is_dash(Repeat::middle) && is_dash(Repeat::middle + 1);
  return intruders <= (dashes ? max_intruders_near_dashes : max_intruders);
}

// Marks the five. True if the window holds enough marked clumps in line with them to make a run.
bool mark_repeat(EDGES_GRID& grid, MANWIN* debug, const Repeat& repeat, CLUMP_FLAGS mark, const SearchWindow& window) {
  for (CLUMP* member : repeat.members) {
    member->set_flag(mark);
    if (debug) plot_clump(*member, *debug, MW_COLOR::red);
  }
  int count = 0;
  for (const CLUMP& other : grid.clumps_in(window)) count += other.flag(mark) && repeat.is_in_line(other);
  return count >= edges_repeats_min_count;
}

// As high as the pitch. Dashes lie in the middle of their band, dots at its foot.
Extent band_of_run(const I2BOX& box, int pitch) {
  const int pad = std::max(pitch - box.height(), 0);
  if (2 * box.height() < box.width()) return {box.top - pad / 2, box.bottom + pad / 2};
  return {box.top - pad, box.bottom};
}

}  // namespace

bool is_solid_bar(const CLUMP& clump) {
  const POLY_STEP* outline = outline_cast<POLY_STEP>(clump.first_outline());
  if (!outline) return false;
  for (const POLY_BASE& hole : outline->children) {
    if (std::abs(hole.area) > max_bar_hole_share * std::abs(outline->area)) return false;
  }
  int vertical_steps = 0;
  int edge_steps = 0;
  int x = outline->start.x;
  for (int i = 0; i < outline->count; ++i) {
    const I2COORD step = outline->step(i);
    x += step.x;
    if (step.y == 0) continue;
    ++vertical_steps;
    edge_steps += x <= outline->box.left + bar_edge_slack || x >= outline->box.right - bar_edge_slack;
  }
  return dblmuldbl(edges_solid_bar_edge_fraction, vertical_steps) < edge_steps;
}

void find_row_repeats(EDGES_GRID& grid, MANWIN* debug, CLUMP& clump) {
  const I2BOX& box = clump.box;
  if (measured_band_height(clump) == 0 || box.height() > edges_repeats_max_size || !is_compact(&clump)) return;
  int unit = std::max<int>(edges_min_size, measured_band_height(clump));
  if (unit <= box.width() / 2) unit = box.width();
  const int reach = static_cast<int>(dblmuldbl(unit, edges_repeats_reach) / 2);
  const std::optional<Repeat> repeat = gather_five(grid, RunAxis::row, clump, reach);
  if (!repeat || !is_regular(*repeat) || !std::ranges::all_of(repeat->members, is_compact)) return;
  if (!stands_clear(grid, *repeat)) return;

  const I2BOX measured_band{box.left, clump.sublines.cap_line, box.right, clump.sublines.descender_line};
  const SearchWindow window = grid.window_around(measured_band, 2 * edges_repeats_reach, grid.search_y / 2);
  if (!mark_repeat(grid, debug, *repeat, CLUMP_FLAGS::row_repeat, window)) return;

  // Members that had no band are searched in their turn, and may mark more clumps of this window on the way.
  const Extent band = band_of_run(box, repeat->pitch());
  for (CLUMP& member : grid.clumps_in(window)) {
    if (!member.flag(CLUMP_FLAGS::row_repeat) || !repeat->is_in_line(member)) continue;
    member.set_flag(CLUMP_FLAGS::row_repeat_run);
    if (measured_band_height(member) == 0) {
      member.sublines.cap_line = band.low;
      member.sublines.descender_line = band.high;
      find_row_repeats(grid, debug, member);
    }
    member.band_top = band.low;
    member.band_bottom = band.high;
  }
}

void find_column_repeats(EDGES_GRID& grid, MANWIN* debug, CLUMP& clump) {
  if (clump.box.width() > edges_repeats_max_size || !is_solid_bar(clump)) return;
  // Dashes may stand as far apart as they are long, which puts the next centre beyond one length.
  const int reach = 2 * std::max<int>(edges_min_size, clump.box.height());
  const std::optional<Repeat> repeat = gather_five(grid, RunAxis::column, clump, reach);
  if (!repeat || !is_regular(*repeat) || !std::ranges::all_of(repeat->members, is_bar)) return;
  if (!stands_clear(grid, *repeat)) return;

  const SearchWindow window = grid.window_around(clump.box, grid.search_y / 2, 2 * edges_repeats_reach);
  if (!mark_repeat(grid, debug, *repeat, CLUMP_FLAGS::column_repeat, window)) return;
  for (CLUMP& member : grid.clumps_in(window)) {
    if (member.flag(CLUMP_FLAGS::column_repeat) && repeat->is_in_line(member)) {
      member.set_flag(CLUMP_FLAGS::column_repeat_run);
    }
  }
}

void find_bucket_repeats(const PIXELS* image, EDGES_GRID& grid) {
  const std::unique_ptr<MANWIN> debug =
      image && edges_show_repeats ? MANWIN::create_window("find_bucket_repeats", *image) : nullptr;
  for (CLUMP& clump : grid.clumps()) {
    find_row_repeats(grid, debug.get(), clump);
    find_column_repeats(grid, debug.get(), clump);
  }
  if (debug) debug->update();
}

}  // namespace zelk
