// A chain-code outline row by row and column by column.

#include <algorithm>
#include <limits>
#include <vector>

#include "engine/geometry/outline/chain_outline.h"

namespace zelk {
namespace {

constexpr int lowest = std::numeric_limits<int>::min();
constexpr int highest = std::numeric_limits<int>::max();

// Calls visit(line, position, is_near_edge) for the edges that cross the lines of the window. Lines are its columns
// and the near edges, which have the interior behind them, run in the direction `near_code` on a black outline; for
// rows the window is given transposed.
template <class Visit>
void for_each_edge(const POLY_STEP& outline, const I2BOX& window, POLY_STEP_DIR near_code, Visit visit) {
  const bool rows = is_vertical(near_code);
  // A hole runs the other way round, so its near edges carry the opposite code.
  if (outline.area <= 0) near_code = reversed(near_code);
  for (const OutlineStep step : outline.steps()) {
    if (step.vertical() != rows) continue;
    const int line = rows ? step.row() : step.column();
    if (window.left <= line && line < window.right)
      visit(line - window.left, rows ? step.x : step.y, step.code == near_code);
  }
}

// Ink that lies wholly before or beyond the window does not count.
void profile_lines(const POLY_STEP& outline, const I2BOX& window, POLY_STEP_DIR near_code, std::span<int> nears,
                   std::span<int> fars) {
  const int line_count = std::max(window.width(), 0);
  std::fill_n(nears.begin(), line_count, highest);
  std::fill_n(fars.begin(), line_count, lowest);
  // Per line, `low` ends as the last far edge before the window and `high` as the first near edge
  // beyond it. Steps come in outline order, so both limits must be complete before the second pass
  // uses them.
  std::vector<Extent> open(line_count, {lowest, highest});
  for_each_edge(outline, window, near_code, [&](int line, int position, bool is_near) {
    if (is_near && position > window.bottom) open[line].high = std::min(open[line].high, position);
    if (!is_near && position < window.top) open[line].low = std::max(open[line].low, position);
  });
  for_each_edge(outline, window, near_code, [&](int line, int position, bool is_near) {
    // With a window from 10 to 20 and ink at 2 to 5 and 8 to 14, `low` is 5, so near edge 2 is
    // passed over and 8 is taken; clamping then gives 10 to 14.
    if (is_near && position > open[line].low) nears[line] = std::min(nears[line], position);
    if (!is_near && position < open[line].high) fars[line] = std::max(fars[line], position);
  });
  for (int line = 0; line < line_count; ++line) {
    // A line without ink in the window ends with its near value not below its far value: ink at 25
    // to 30 alone leaves 25 and `lowest`.
    nears[line] = std::max<int>(nears[line], window.top);
    fars[line] = std::min<int>(fars[line], window.bottom);
  }
}

}  // namespace

void POLY_STEP::left_edge_profile(int top, int bottom, std::span<int> profile) const {
  for (const OutlineStep step : steps()) {
    // Entries are only ever lowered, so the caller must preset them, and several outlines can
    // share one profile. The corner where a step starts counts, not its pixel row.
    if (top <= step.y && step.y < bottom) profile[step.y - top] = std::min(profile[step.y - top], step.x);
  }
}

void POLY_STEP::right_edge_profile(int top, int bottom, std::span<int> profile) const {
  for (const OutlineStep step : steps()) {
    if (top <= step.y && step.y < bottom) profile[step.y - top] = std::max(profile[step.y - top], step.x);
  }
}

void POLY_STEP::horizontal_profile(int top, int bottom, bool with_children, std::span<int> widths) const {
  for (const OutlineStep step : steps()) {
    // Steps down subtract their x and steps up add it: edges at 3 and 9 give -3 + 9 = 6, and a
    // hole, which runs the other way, takes its width off. The sums go on top of what `widths`
    // holds.
    if (top <= step.row() && step.row() < bottom) widths[step.row() - top] -= step.dy() * step.x;
  }
  if (!with_children) return;
  for (const POLY_STEP& child : only<POLY_STEP>(children)) child.horizontal_profile(top, bottom, true, widths);
}

void POLY_STEP::horizontal_profile(const I2BOX& window, int child_levels, std::span<int> widths) const {
  for (const OutlineStep step : steps()) {
    if (step.row() < window.top || step.row() >= window.bottom) continue;
    // Clamping each edge by itself makes ink outside the window cancel: for 10 to 20, ink at 25 to
    // 30 gives -10 + 10, and ink at 8 to 14 gives 4.
    widths[step.row() - window.top] -= step.dy() * std::max(std::min<int>(step.x, window.right) - window.left, 0);
  }
  if (child_levels < 1) return;
  for (const POLY_STEP& child : only<POLY_STEP>(children)) child.horizontal_profile(window, child_levels - 1, widths);
}

void POLY_STEP::tb_profile_box(const I2BOX& window, std::span<int> tops, std::span<int> bottoms) const {
  profile_lines(*this, window, WEST, tops, bottoms);
}

void POLY_STEP::lr_profile_box(const I2BOX& window, std::span<int> lefts, std::span<int> rights) const {
  // Transposing turns the window's rows into the columns that profile_lines works on.
  profile_lines(*this, window.transposed(), SOUTH, lefts, rights);
}

}  // namespace zelk
