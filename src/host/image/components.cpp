/*
 * Groups the runs of one pixel value into numbered components and measures each. The constructor
 * passes once over the rows, giving runs provisional labels while `parents` notes which labels
 * proved equal. Then merge_labels folds their measures together, closes the gaps in the numbering
 * and rewrites labels_. From then on labels_ holds, in the order of the runs, indices into
 * components_, which lookups and painting rely on.
 */
#include "host/image/components.h"

#include <algorithm>
#include <numeric>

namespace zelk {
namespace {

// Each step links the label to its grandparent, which shortens later searches.
int root_of(std::vector<int>& parents, int label) {
  while (parents[label] != label) label = parents[label] = parents[parents[label]];
  return label;
}

int overlap(const PixelRun& a, const PixelRun& b) { return std::min(a.end, b.end) - std::max(a.start, b.start); }

// The smaller root becomes the parent, so no label has a parent greater than itself; merge_labels
// depends on that.
void join(std::vector<int>& parents, int label, int other) {
  const auto [older, newer] = std::minmax({root_of(parents, label), root_of(parents, other)});
  parents[newer] = older;
}

void add(Component& component, const Component& part) {
  component.box |= part.box;
  component.area += part.area;
  component.perimeter += part.perimeter;
}

}  // namespace

// Each run takes the label of the first run that it touches in the row above. Labels that meet lower down turn out to
// be one component's, and the oldest of them stands for all. The spans spare the loop from reading the vectors' own
// addresses anew for each run.
Components::Components(const CImage& image, bool value, const tagRECT* area)
    : runs_(image, area, value), labels_(runs_.size()) {
  const int reach = value ? 1 : 0;  // to runs that touch only at a corner
  const std::span<const PixelRun> runs = runs_.all();
  const std::span<int> labels = labels_;
  std::vector<int> parents;
  std::size_t above = 0;
  for (int y = runs_.top(); y < runs_.bottom(); ++y) {
    const std::size_t first = runs_.first_of(y);
    const std::size_t end = runs_.first_of(y + 1);
    for (std::size_t number = first; number < end; ++number) {
      const PixelRun run = runs[number];
      while (above < first && runs[above].end + reach <= run.start) ++above;
      if (above == first || runs[above].start >= run.end + reach) {
        labels[number] = size();
        begin_component(run, y, parents);
        continue;
      }
      const int label = labels[above];
      int covered = overlap(runs[above], run);
      for (std::size_t i = above + 1; i < first && runs[i].start < run.end + reach; ++i) {
        covered += overlap(runs[i], run);
        if (labels[i] != label) join(parents, label, labels[i]);
      }
      labels[number] = label;
      Component& component = components_[label];
      component.box.left = std::min(component.box.left, run.start);
      component.box.right = std::max(component.box.right, run.end);
      component.box.bottom = y + 1;
      component.area += run.length();
      // Each covered pixel hides one edge here and one in the run above. Four pixels with three
      // covered add 2 + 2 * (4 - 3) = 4.
      component.perimeter += 2 + 2 * (run.length() - covered);
    }
    above = first;
  }
  merge_labels(parents);
}

void Components::begin_component(const PixelRun& run, int y, std::vector<int>& parents) {
  parents.push_back(size());
  components_.push_back({{run.start, y, run.end, y + 1}, run.length(), 2 + 2 * run.length()});
}

// In ascending order a smaller parent already holds its final number. So parents 0 0 2 2 become 0
// 0 1 1, and components_[2] moves to place 1 before label 3 is added there.
void Components::merge_labels(std::vector<int>& parents) {
  int count = 0;
  for (int label = 0; label < size(); ++label) {
    if (parents[label] == label) {
      components_[count] = components_[label];
      parents[label] = count++;
    } else {
      parents[label] = parents[parents[label]];
      add(components_[parents[label]], components_[label]);
    }
  }
  components_.resize(count);
  for (int& label : labels_) label = parents[label];
}

int Components::at(int x, int y) const {
  const std::span<const PixelRun> row = runs_.row(y);
  // Ends are exclusive, so the first end beyond x belongs to the only run that can hold x.
  const auto run = std::ranges::upper_bound(row, x, {}, &PixelRun::end);
  return run == row.end() || run->start > x ? -1 : labels_[runs_.first_of(y) + (run - row.begin())];
}

}  // namespace zelk
