// Collects where outlines cross each row or column and pairs the crossings into runs.

#include "engine/geometry/measure/run_iterators.h"

#include <algorithm>
#include <numeric>

namespace zelk {

void OutlineRuns::set_range(int first, int end) {
  free();
  first_ = first;
  line_count_ = std::max(end - first, 0);
}

void OutlineRuns::setup(const POLY_BASE_ILIST& outlines, int first, int end) {
  set_range(first, end);
  for (const POLY_STEP& outline : only<POLY_STEP>(outlines)) add(outline);
  // The parameter `end` hides the method of that name.
  this->end();
}

void OutlineRuns::setup(const POLY_BASE& root) {
  const POLY_STEP* outline = chain_outline_of(root);
  const I2BOX box = outline ? outline->box : root.box;
  set_range(by_columns_ ? box.left : box.top, by_columns_ ? box.right : box.bottom);
  add(root);
  end();
}

void OutlineRuns::add(const POLY_BASE& root) {
  if (const POLY_STEP* outline = chain_outline_of(root)) add_steps(*outline);
  for (const POLY_BASE& child : root.children) {
    if (!by_columns_ || child.is_step()) add(child);
  }
}

void OutlineRuns::add_steps(const POLY_STEP& outline) {
  // Every step is written, and only a crossing is kept: which of them are is too irregular to branch on.
  std::size_t size = crossings_.size();
  crossings_.resize(size + outline.count);
  Crossing* const crossings = crossings_.data();
  for (const OutlineStep step : outline.steps()) {
    const unsigned line = (by_columns_ ? step.column() : step.row()) - first_;
    crossings[size] = {static_cast<std::uint16_t>(line), static_cast<std::int16_t>(by_columns_ ? step.y : step.x)};
    // As an unsigned number a line before first_ becomes huge, so one comparison rejects both
    // sides. Where the size does not advance, the next step overwrites the entry.
    size += (step.vertical() != by_columns_) & (line < static_cast<unsigned>(line_count_));
  }
  crossings_.resize(size);
}

void OutlineRuns::end() {
  // A counting sort by line. The sums first hold each line's end, and filling backwards turns them
  // into starts: counts 2, 0, 2, 0 become 2, 2, 4, 4 and then 0, 2, 2, 4. The extra last entry
  // holds the total.
  std::vector<int> line_start(line_count_ + 1);
  for (const Crossing crossing : crossings_) ++line_start[crossing.line];
  std::partial_sum(line_start.begin(), line_start.end(), line_start.begin());
  std::vector<std::int16_t> positions(crossings_.size());
  for (const Crossing crossing : crossings_) positions[--line_start[crossing.line]] = crossing.position;

  // The runs are rebuilt from all crossings, which are kept, so add() may be followed by another
  // end().
  runs_.clear();
  runs_.reserve(positions.size() / 2);
  first_run_.assign(line_count_ + 1, 0);
  for (int line = 0; line < line_count_; ++line) {
    const int first = line_start[line];
    const int last = line_start[line + 1];
    std::sort(positions.begin() + first, positions.begin() + last);
    // Positions 3, 5, 7, 9 give the runs 3 to 5 and 7 to 9. Runs that touch are not merged, and a
    // last position without a partner is left out.
    for (int i = first; i + 1 < last; i += 2) runs_.emplace_back(positions[i], positions[i + 1]);
    first_run_[line + 1] = static_cast<int>(runs_.size());
  }
}

void OutlineRuns::free() {
  line_count_ = 0;
  crossings_.clear();
  runs_.clear();
  first_run_.clear();
}

std::span<const I2COORD> OutlineRuns::scan_line(int line) const {
  line -= first_;
  // Also guards first_run_, which is empty after free().
  if (line < 0 || line >= line_count_) return {};
  return {runs_.data() + first_run_[line], runs_.data() + first_run_[line + 1]};
}

}  // namespace zelk
