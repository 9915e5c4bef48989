// Reads the text band of a small clump from the row profile of its surroundings.

#include "engine/layout/clumplines/neighbourhood/text_bands.h"

#include <algorithm>

#include "engine/layout/clumplines/neighbourhood/edges_tunables.h"
#include "engine/run/global_info.h"
#include "host/base/arithmetic.h"

namespace zelk {
namespace {

// The band ends where the ink falls to this share of its peak.
DOUBLE_THRESHOLD edges_band_profile_drop{"edges_band_profile_drop", 0.33};
// The same for a second try that gives a wider band.
DOUBLE_THRESHOLD edges_band_profile_drop_retry{"edges_band_profile_drop_retry", 0.25};
DOUBLE_THRESHOLD edges_band_max_ratio{"edges_band_max_ratio", 10.0};  // no band is this much higher than its clump
// A speck's row has less ink than this many widths of it.
INT_THRESHOLD edges_band_peak_width_factor{"edges_band_peak_width_factor", 2};
INT_THRESHOLD makeline_fix_29{"_makeline_fix_29", 0};  // an accepted band shrinks to the clump's own rows

constexpr int up = -1;
constexpr int down = 1;

struct Band {
  int top;
  int bottom;

  int height() const { return bottom - top; }
};

struct EmptyRun {
  int start = 0;  // its row nearest the clump
  int length = 0;
};

// Whether `row` has not yet reached the end of the profile that `step` leads to.
bool before_end(const RowProfile& profile, int row, int step) {
  return step == up ? row > profile.first : row < profile.last;
}
bool past_end(const RowProfile& profile, int row, int step) { return !before_end(profile, row - step, step); }

int peak_within(const RowProfile& profile, const I2BOX& box) {
  int peak = 0;
  for (int row = box.top; row < std::min<int>(box.bottom, profile.last); ++row) peak = std::max(peak, profile.at(row));
  return peak;
}

int ink_between(const RowProfile& profile, int first, int last) {
  int ink = 0;
  for (int row = first; row <= last; ++row) ink += profile.at(row);
  return ink;
}

// The first run of `length` empty rows; a shorter one if there is none.
EmptyRun find_gap(const RowProfile& profile, int row, int step, int length) {
  EmptyRun run;
  for (; before_end(profile, row, step) && run.length < length; row += step) {
    if (profile.at(row) != 0) {
      run.length = 0;
    } else if (run.length++ == 0) {
      run.start = row;
    }
  }
  return run;
}

// Between two clear gaps that are no more than a line apart.
bool lies_on_island(const EDGES_GRID& grid, const RowProfile& profile, const I2BOX& box) {
  const EmptyRun above = find_gap(profile, box.top, up, grid.band_gap);
  const EmptyRun below = find_gap(profile, box.bottom, down, grid.band_gap);
  return std::min(above.length, below.length) >= grid.band_gap && below.start - above.start < grid.band_island_max;
}

// The row where the ink drops away, or rises steeply into something else; one past the profile if it does neither.
// With a reference of 0 only an empty row is a drop.
int scan_to_edge(const RowProfile& profile, int row, int step, int peak, int reference, double drop) {
  const float floor = dblmuldbl(reference, drop);
  int lowest = 2 * peak;
  for (; !past_end(profile, row, step); row += step) {
    const int ink = profile.at(row);
    if (ink <= floor || ink >= 2 * lowest) break;
    if (reference > 0) lowest = std::min(lowest, ink);
  }
  return row;
}

int find_edge(const RowProfile& profile, int start, int step, int peak, int reference) {
  const int edge = scan_to_edge(profile, start, step, peak, reference, edges_band_profile_drop);
  if (!past_end(profile, edge, step)) return edge;
  return scan_to_edge(profile, start, step, peak, reference, edges_band_profile_drop_retry);
}

bool is_implausible(const EDGES_GRID& grid, const RowProfile& profile, const I2BOX& box, Band band, int peak) {
  const bool too_high =
      band.height() > dblmuldbl(edges_band_max_ratio, box.height()) && band.height() > grid.band_max_extent;
  const bool unbounded = band.top < profile.first && band.bottom > profile.last;
  const bool lone_speck = peak < grid.band_min_peak && peak < box.width() * edges_band_peak_width_factor;
  return too_high || unbounded || lone_speck;
}

Band widened_towards_ink(const RowProfile& profile, Band band, int height) {
  if (band.height() >= height) return band;
  const int top = std::max(band.bottom - height, profile.first);
  const int bottom = std::min(band.top + height, profile.last);
  if (ink_between(profile, top, band.top - 1) > ink_between(profile, band.bottom + 1, bottom)) {
    return {top, band.bottom};
  }
  return {band.top, bottom};
}

void set_band(CLUMP& clump, Band band) {
  clump.band_top = clump.sublines.cap_line = band.top;
  clump.band_bottom = clump.sublines.descender_line = band.bottom;
}

void deny_band(CLUMP& clump) {
  clump.band_top = clump.band_bottom = clump.box.centre_y();
  clump.hline_vote = clump.line_vote = -1;
  clump.band_quarter = 0;
}

}  // namespace

void find_clump_band(EDGES_GRID& grid, CLUMP& clump) {
  const I2BOX& box = clump.box;
  const int small = grid.band_max_height;
  if (box.height() > small || (box.height() > small / 2 && box.width() > small)) {
    set_band(clump, {box.top, box.bottom});
    return;
  }

  const RowProfile& profile = grid.profile(grid.window_around(box, edges_band_window_x, edges_band_window_y).cells);
  const int peak = peak_within(profile, box);
  const int reference = lies_on_island(grid, profile, box) ? 0 : peak;
  const Band band{find_edge(profile, box.top, up, peak, reference),
                  find_edge(profile, box.bottom, down, peak, reference)};
  if (is_implausible(grid, profile, box, band, peak)) {
    set_band(clump, {box.centre_y(), box.centre_y()});
    deny_band(clump);
    return;
  }

  set_band(clump, widened_towards_ink(profile, band, small));
  if (peak < grid.band_min_peak) {
    // The sublines keep the faint band, so that the dots of a leader are still searched for repeats.
    deny_band(clump);
  } else if (makeline_fix_29 && has_band(clump)) {
    clump.band_top = box.top;
    clump.band_bottom = box.bottom;
  }
}

void find_bands(EDGES_GRID& grid) {
  for (CLUMP_LIST& cell : grid.cells()) {
    if (cell.empty()) continue;
    for (CLUMP& clump : cell) {
      if (clump.band_quarter == EDGES_GRID::band_unmeasured) find_clump_band(grid, clump);
    }
    if (GlobalInfo::cancel) return;
  }
}

}  // namespace zelk
