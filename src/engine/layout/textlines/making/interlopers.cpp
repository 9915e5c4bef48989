#include "engine/layout/textlines/making/interlopers.h"

#include <cmath>

#include "engine/layout/records/ditto_marks.h"
#include "engine/layout/records/region_record.h"

namespace zelk {
namespace {

// A line of marks belongs to one that is nearer than this, in line spacings.
DOUBLE_THRESHOLD makeline_interloper_distance{"makeline_interloper_distance", 0.75};
// A line this much lower than its neighbour is made of that one's accents and dots.
DOUBLE_THRESHOLD makeline_interloper_height{"makeline_interloper_height", 0.5};

struct Neighbour {
  BK_LINE* line = nullptr;
  double distance = 0;
};

// Among the lines after this one (`direction` 1) or before it (-1) that share columns with it.
Neighbour nearest_neighbour(const BK_LINE& line, int direction) {
  const auto step = direction > 0 ? next_in_list<TEXT_LINE> : previous_in_list<TEXT_LINE>;
  Neighbour nearest;
  for (TEXT_LINE* text_line = step(line.line); text_line; text_line = step(text_line)) {
    BK_LINE* other = bk_line(*text_line);
    if (line.right <= other->left || line.left >= other->right) continue;
    const double distance = direction * (other->bottom_offset - line.bottom_offset);
    if (!nearest.line || distance < nearest.distance) nearest = {other, distance};
  }
  return nearest;
}

bool dwarfs(const Neighbour& neighbour, const BK_LINE& line, double max_distance) {
  return neighbour.line && neighbour.distance < max_distance &&
         makeline_interloper_height * neighbour.line->mean_height > line.mean_height;
}

// The line of the entries between which the marks stand: over its baseline or about it. An "11" in old-style figures
// stands on it.
BK_LINE* row_around(const BK_LINE& marks, POLY_REGN& region) {
  // In heights of the line.
  constexpr double middle = 0.5;
  constexpr double farthest = 0.8;
  constexpr double highest_marks = 0.6;
  constexpr double least_rise = 0.25;
  const I2BOX& box = marks.clumps.front()->box;
  BK_LINE* nearest = nullptr;
  double least = farthest;
  for (BK_LINE& row : bk_lines(region.textlines)) {
    if (&row == &marks || row.alnum_count == 0 || box.height() > highest_marks * row.mean_height) continue;
    const double baseline = row.bottom_at(box.centre_x());
    const double distance = std::abs((baseline - box.centre_y()) / row.mean_height - middle);
    const bool is_clear_of_baseline =
        baseline - box.bottom >= least_rise * row.mean_height || baseline - box.top <= least_rise * row.mean_height;
    if (distance >= least || !is_clear_of_baseline) continue;
    nearest = &row;
    least = distance;
  }
  return nearest;
}

}  // namespace

void put_ditto_marks_into_rows(POLY_REGN& region) {
  for (TEXT_LINE* text_line : region.textlines.pointers()) {
    BK_LINE& line = *bk_line(*text_line);
    BK_LINE* row = are_ditto_marks(line.clumps) ? row_around(line, region) : nullptr;
    if (!row) continue;
    row->add_clumps(std::move(line.clumps));
    region.textlines.erase(text_line);
  }
}

void remove_interlopers(POLY_REGN& region) {
  put_ditto_marks_into_rows(region);
  BK_REGN& info = *bk_regn(region);
  info.estimate_line_spacing(region);
  const double max_distance = makeline_interloper_distance * info.line_spacing;

  bool spacing_is_stale = false;
  for (TEXT_LINE* text_line : region.textlines.pointers()) {
    BK_LINE& line = *bk_line(*text_line);
    if (line.alnum_count > 0 || line.holds_only_nil_signs()) continue;
    const Neighbour below = nearest_neighbour(line, 1);
    if (!dwarfs(below, line, max_distance) && !dwarfs(nearest_neighbour(line, -1), line, max_distance)) continue;

    if (below.line) below.line->steal_punctuation2(line);
    region.noise_clumps.splice_back(line.clumps);
    spacing_is_stale |= &line == info.first_line || &line == info.last_line;
    region.textlines.erase(text_line);
  }
  if (spacing_is_stale) info.estimate_line_spacing(region);
}

}  // namespace zelk
