#include "host/image/components.h"

#include <algorithm>
#include <numeric>

namespace zelk {
namespace {

int root_of(std::vector<int>& parents, int run) {
  while (parents[run] != run) run = parents[run] = parents[parents[run]];
  return run;
}

// Joins the runs of row y to those above them, and notes how many pixels of each have a neighbour above.
void join_to_row_above(const RunTable& runs, int y, int least_overlap, std::vector<int>& parents,
                       std::vector<int>& covered) {
  int above = runs.first_of(y - 1);
  int below = runs.first_of(y);
  while (above < runs.first_of(y) && below < runs.first_of(y + 1)) {
    const int overlap = std::min(runs[above].end, runs[below].end) - std::max(runs[above].start, runs[below].start);
    if (overlap >= least_overlap) {
      const int first = root_of(parents, above);
      const int second = root_of(parents, below);
      parents[std::max(first, second)] = std::min(first, second);
      covered[below] += overlap;
    }
    ++(runs[above].end < runs[below].end ? above : below);
  }
}

}  // namespace

Components::Components(const CImage& image, bool value, const tagRECT* area)
    : runs_(image, area, value), labels_(runs_.size()) {
  std::vector<int> parents(runs_.size());
  std::iota(parents.begin(), parents.end(), 0);
  std::vector<int> covered(runs_.size());
  for (int y = runs_.top() + 1; y < runs_.bottom(); ++y) join_to_row_above(runs_, y, value ? 0 : 1, parents, covered);

  for (int y = runs_.top(); y < runs_.bottom(); ++y) {
    for (int number = runs_.first_of(y); number < runs_.first_of(y + 1); ++number) {
      const PixelRun& run = runs_[number];
      // A run's parent always comes before it, so it has its label already.
      labels_[number] = parents[number] == number ? size() : labels_[parents[number]];
      if (labels_[number] == size()) components_.emplace_back();
      Component& component = components_[labels_[number]];
      component.box |= {run.start, y, run.end, y + 1};
      component.area += run.length();
      component.perimeter += 2 + 2 * (run.length() - covered[number]);
    }
  }
}

int Components::at(int x, int y) const {
  const std::span<const PixelRun> row = runs_.row(y);
  const auto run = std::ranges::upper_bound(row, x, {}, &PixelRun::end);
  return run == row.end() || run->start > x ? -1 : labels_[runs_.first_of(y) + (run - row.begin())];
}

}  // namespace zelk
