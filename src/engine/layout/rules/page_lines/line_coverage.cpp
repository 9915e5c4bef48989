// Measures of a clump that may be a piece of one of the page's lines.

#include "engine/layout/rules/page_lines/line_coverage.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "engine/geometry/outline/chain_outline.h"
#include "host/base/arithmetic.h"

namespace zelk {
namespace {

constexpr int min_compact_side = 3;
constexpr int max_compact_aspect = 3;
constexpr float min_letter_stroke = 2;
constexpr float turning_step_length = 0.707f;

void add_to_projections(const POLY_STEP& outline, LINE_PART_RECORD& record) {
  for (const OutlineStep step : outline.steps()) {
    if (step.vertical()) {
      record.row_ink[step.row() - record.box.top] -= step.x * step.dy();
    } else {
      record.column_ink[step.column() - record.box.left] += step.y * step.dx();
    }
  }
}

void project_ink(LINE_PART_RECORD& record) {
  record.row_ink.assign(record.box.height() + 1, 0);
  record.column_ink.assign(record.box.width() + 1, 0);
  for (const POLY_STEP& outline : only<POLY_STEP>(record.clump->outlines)) {
    if (!record.box.contains(outline.box)) continue;
    for_each_in_tree(outline, [&](const POLY_BASE& node) {
      if (node.is_step()) add_to_projections(*node.as<POLY_STEP>(), record);
    });
  }
}

// Corners count less, so that a staircase is about as long as the diagonal it stands for.
float smoothed_length(const POLY_STEP& outline) {
  if (outline.count == 0) return 0;
  float length = 0;
  POLY_STEP_DIR previous = outline.chain_code(outline.count - 1);
  for (const OutlineStep step : outline.steps()) {
    length += step.code == previous ? 1 : turning_step_length;
    previous = step.code;
  }
  return length;
}

}  // namespace

void add_crossing_coverage(LINE_PART_RECORD& record, double near_edge, double far_edge, bool vertical) {
  if (record.row_ink.empty()) project_ink(record);
  const I2BOX box = along_line(record.box, vertical);
  const int first = std::max(round_to_int(near_edge) - 1 - box.top, 0);
  const int last = std::min<int>(round_to_int(far_edge) + 1, box.bottom) - box.top;

  if (vertical) {
    record.covered -= record.crossed_rows * (last - first);  // counted already, as part of a horizontal line
  } else {
    record.crossed_rows += last - first;
  }
  const std::vector<int>& ink = vertical ? record.column_ink : record.row_ink;
  for (int i = first; i <= last; ++i) record.covered += ink[i];
}

bool clump_is_line_like(const CLUMP& clump) {
  const int shorter = std::min(clump.box.width(), clump.box.height());
  const int longer = std::max(clump.box.width(), clump.box.height());
  if (shorter < min_compact_side || max_compact_aspect * shorter < longer) return true;

  float perimeter = 0.01f;
  int area = 0;
  for (const POLY_STEP& outline : only<POLY_STEP>(clump.outlines)) {
    if (outline.flag(POLY_FLAGS::rejoined)) continue;
    perimeter += smoothed_length(outline);
    area += std::abs(outline.area);
  }
  return static_cast<float>(2 * area) / perimeter < min_letter_stroke;
}

}  // namespace zelk
