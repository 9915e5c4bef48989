/*
 * Looks for lines whose clumps keep an even step about twice the usual one, and gives each of them
 * a pitch and cuts. A first walk over the regions takes the median step of each line and then the
 * median of those. A second walk measures each line by itself in even_pitch, and set_pitch marks
 * the ones that pass.
 */
#include "engine/layout/words/pitch/double_width.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <vector>

#include "engine/layout/records/region_record.h"
#include "engine/model/clump/clump.h"
#include "host/base/arithmetic.h"

namespace zelk {
namespace {

constexpr std::ptrdiff_t min_steps = 4;
constexpr int min_wide_letters = 3;
constexpr int steps_per_odd_one = 8;  // such as beside two letters that touch

// In pitches.
constexpr double narrowest_wide_letter = 0.6;
// "Total" keeps a pitch by chance in many proportional faces, but its letters are wider than that.
constexpr double widest_letter = 1.05;
constexpr double narrowest_touching_letters = 1.5;
constexpr double room_beside_touching_letters = 0.1;
constexpr double centre_tolerance = 0.12;

constexpr double likeness_to_double = 1.15;  // of a pitch to twice the usual one

// The room is added before rounding, as touching letters fall short of whole cells: at a pitch of
// 20, a clump 49 wide gives 2.45 + 0.1 and so 3 cells.
int cells_in(const CLUMP& clump, double pitch) {
  return std::max(1, round_to_int(clump.box.width() / pitch + room_beside_touching_letters));
}

double step_from(const CLUMP& clump) { return clump.next()->box.centre_x() - clump.box.centre_x(); }

// From the middle of a clump to that of the next.
double cells_from(const CLUMP& clump, double pitch) {
  const double side_by_side = (cells_in(clump, pitch) + cells_in(*clump.next(), pitch)) / 2.0;
  // Only whole blank cells are added: two single letters 61 apart at a pitch of 20 give 1 +
  // round(2.05), so 3 cells.
  return side_by_side + std::max(0.0, std::round(step_from(clump) / pitch - side_by_side));
}

// Reorders the values. Of an even count it takes the upper of the two in the middle.
double median(std::vector<double>& values) {
  if (values.empty()) return 0;
  const auto middle = values.begin() + std::ssize(values) / 2;
  std::ranges::nth_element(values, middle);
  return *middle;
}

double usual_step(const BK_LINE& line) {
  std::vector<double> steps;
  for (const CLUMP& clump : line.clumps) {
    if (clump.next()) steps.push_back(step_from(clump));
  }
  return std::ssize(steps) < min_steps ? 0 : median(steps);
}

std::optional<double> even_pitch(const BK_LINE& line) {
  const double usual = usual_step(line);
  if (usual <= 0) return std::nullopt;

  double length = 0;
  double cells = 0;
  for (const CLUMP& clump : line.clumps) {
    if (!clump.next()) break;
    length += step_from(clump);
    cells += cells_from(clump, usual);
  }
  // Blank cells count too: steps of 20, 20, 41 and 20 make 101 over 5 cells, so 20.2. There are at
  // least min_steps steps by now, so cells is not 0.
  const double pitch = length / cells;

  int wide = 0;
  int odd = 0;
  for (const CLUMP& clump : line.clumps) {
    const double width = clump.box.width() / pitch;
    if (width > widest_letter && width < narrowest_touching_letters) return std::nullopt;
    wide += width >= narrowest_wide_letter;
    if (!clump.next()) break;
    if (std::abs(step_from(clump) / pitch - cells_from(clump, pitch)) <= centre_tolerance) continue;
    // Only a clump of several cells excuses a step that is off the grid.
    if (cells_in(clump, pitch) == 1 && cells_in(*clump.next(), pitch) == 1) return std::nullopt;
    ++odd;
  }
  // Whole division allows one odd step for every 8 steps, and none in a line of up to 8 clumps.
  return wide >= min_wide_letters && odd <= (line.clumps.size() - 1) / steps_per_odd_one ? std::optional(pitch)
                                                                                         : std::nullopt;
}

double usual_step(const POLY_BASE_ILIST& regions) {
  std::vector<double> steps;
  for (const POLY_REGN& region : only<POLY_REGN>(regions)) {
    for (const BK_LINE& line : bk_lines(region.textlines)) {
      if (const double step = usual_step(line); step > 0) steps.push_back(step);
    }
  }
  return median(steps);
}

void set_pitch(BK_LINE& line, double pitch) {
  line.line->set_flag(TEXTLINE_FLAGS::fixed_pitch);
  line.line->pitch = round_to_int(pitch);
  line.fp_chops.clear();
  for (const CLUMP& clump : line.clumps) {
    if (clump.next()) line.fp_chops.emplace_back((clump.box.right + clump.next()->box.left) / 2, FPCHOP_BLANK);
  }
}

}  // namespace

void find_letters_of_double_width(POLY_BASE_ILIST& regions) {
  const double usual = usual_step(regions);
  for (POLY_REGN& region : only<POLY_REGN>(regions)) {
    for (BK_LINE& line : bk_lines(region.textlines)) {
      const double pitch = even_pitch(line).value_or(0);
      // A line that has a pitch has also put its step into usual, which is thus above 0 here.
      if (pitch > 0 && approximately_equal(pitch, 2 * usual, likeness_to_double)) set_pitch(line, pitch);
    }
  }
}

}  // namespace zelk
