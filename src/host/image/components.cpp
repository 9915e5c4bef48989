#include "host/image/components.h"

#include <algorithm>
#include <numeric>

namespace zelk {
namespace {

int root_of(std::vector<int>& parents, int label) {
  while (parents[label] != label) label = parents[label] = parents[parents[label]];
  return label;
}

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
// be one component's, and the oldest of them stands for all.
Components::Components(const CImage& image, bool value, const tagRECT* area)
    : runs_(image, area, value), labels_(runs_.size()) {
  const int reach = value ? 1 : 0;  // to runs that touch only at a corner
  std::vector<int> parents;
  for (int y = runs_.top(); y < runs_.bottom(); ++y) {
    const int first = runs_.first_of(y);
    int above = y == runs_.top() ? first : runs_.first_of(y - 1);
    for (int number = first; number < runs_.first_of(y + 1); ++number) {
      const PixelRun run = runs_[number];
      while (above < first && runs_[above].end + reach <= run.start) ++above;
      int label = -1;
      int covered = 0;
      for (int i = above; i < first && runs_[i].start < run.end + reach; ++i) {
        covered += std::min(runs_[i].end, run.end) - std::max(runs_[i].start, run.start);
        if (label < 0) {
          label = labels_[i];
        } else if (label != labels_[i]) {
          join(parents, label, labels_[i]);
        }
      }
      if (label < 0) {
        label = size();
        parents.push_back(label);
        components_.push_back({{run.start, y, run.end, y + 1}});
      }
      labels_[number] = label;
      Component& component = components_[label];
      component.box.left = std::min(component.box.left, run.start);
      component.box.right = std::max(component.box.right, run.end);
      component.box.bottom = y + 1;
      component.area += run.length();
      component.perimeter += 2 + 2 * (run.length() - covered);
    }
  }
  merge_labels(parents);
}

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
  const auto run = std::ranges::upper_bound(row, x, {}, &PixelRun::end);
  return run == row.end() || run->start > x ? -1 : labels_[runs_.first_of(y) + (run - row.begin())];
}

}  // namespace zelk
