// Connected components of a bilevel image, with the few measures that tell letters from rules and blots.
#pragma once

#include <cstdint>
#include <vector>

#include "host/image/runs.h"

namespace zelk {

struct Component {
  tagRECT box;
  std::int64_t area = 0;
  std::int64_t perimeter = 0;  // its holes' included

  double stroke_width() const { return 2.0 * static_cast<double>(area) / static_cast<double>(perimeter); }
  // The share of its box that it covers.
  double density() const { return static_cast<double>(area) / static_cast<double>(box.area()); }
  // 16 for a square, and the more the longer and thinner its strokes.
  double intricacy() const { return static_cast<double>(perimeter * perimeter) / static_cast<double>(area); }
};

// Set pixels are 8-connected, clear ones 4-connected. Components are numbered by their first pixel in reading order.
class Components {
 public:
  explicit Components(const CImage& image, bool value = true, const tagRECT* area = nullptr);

  int size() const { return static_cast<int>(components_.size()); }
  const Component& operator[](int number) const { return components_[number]; }
  auto begin() const { return components_.begin(); }
  auto end() const { return components_.end(); }

  // Calls `visit(component number, y, run)` for every run, from the top down.
  template <typename Visit>
  void for_each_run(Visit visit) const {
    for (int y = runs_.top(); y < runs_.bottom(); ++y) {
      for (int run = runs_.first_of(y); run < runs_.first_of(y + 1); ++run) visit(labels_[run], y, runs_[run]);
    }
  }

  // Gives `value` to the pixels in `target` of each component that `is_chosen` accepts.
  template <typename Choice>
  void paint(CImage& target, bool value, Choice is_chosen) const {
    for_each_run([&](int number, int y, const PixelRun& run) {
      if (is_chosen(components_[number])) fill_bits(target.row(y), run.start, run.end, value);
    });
  }

  // The number of the component that holds the pixel, or -1.
  int at(int x, int y) const;

 private:
  void begin_component(const PixelRun& run, int y, std::vector<int>& parents);
  void merge_labels(std::vector<int>& parents);

  RunTable runs_;
  std::vector<int> labels_;
  std::vector<Component> components_;
};

}  // namespace zelk
