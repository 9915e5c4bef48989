// Outlines the union of a set of boxes by sweeping down the page. Every side of the covered area that crosses the
// sweep line is the loose end of a path; where the cover changes, horizontal edges start, extend or join the paths.

#include <algorithm>
#include <deque>
#include <iterator>
#include <memory>
#include <ranges>
#include <tuple>
#include <vector>

#include "engine/geometry/region/region.h"
#include "engine/geometry/region/region_tree.h"

namespace zelk {
namespace {

// Runs up a right side of the covered area at its front and down a left side at its back.
struct Path {
  std::deque<I2COORD> vertices;
  Path* merged_into = nullptr;

  // Once it is closed.
  POLY_REGN* region = nullptr;
  Path* left_neighbour = nullptr;  // Borders the area that surrounds this outline.
  Path* parent = nullptr;
};

Path* whole_path(Path* path) {
  while (path && path->merged_into) path = path->merged_into;
  return path;
}

struct Side {
  int x;
  bool is_left;
  Path* path = nullptr;  // Null while the side is new.

  // Right sides first, which keeps apart the areas that meet in a corner.
  auto position() const { return std::tuple(x, is_left); }
};

class UnionSweep {
 public:
  // Moves the sweep line across `y`, below which the covered area has the given sides.
  void advance(int y, const std::vector<Side>& sides_below);
  POLY_BASE_LIST finish();

 private:
  void connect(Side first, Side second, int y);
  void join(Path& descending, Path& ascending);

  std::deque<Path> paths_;
  std::vector<Side> open_sides_;
  std::vector<Path*> closed_;
  POLY_BASE_LIST regions_;
};

void UnionSweep::advance(int y, const std::vector<Side>& sides_below) {
  std::vector<Side> sides;
  std::ranges::merge(open_sides_, sides_below, std::back_inserter(sides), {}, &Side::position, &Side::position);
  open_sides_.clear();
  for (std::size_t i = 0; i < sides.size(); i += 2) {
    if (sides[i].position() == sides[i + 1].position()) {
      open_sides_.push_back(sides[i]);
    } else {
      connect(sides[i], sides[i + 1], y);
    }
  }
}

// Lays the horizontal edge between two neighbouring sides, each of which either ends or begins at y.
void UnionSweep::connect(Side first, Side second, int y) {
  if (!first.path && !second.path) {
    first.path = second.path = &paths_.emplace_back();
    first.path->vertices = {I2COORD(first.x, y), I2COORD(second.x, y)};
    if (first.is_left) std::ranges::reverse(first.path->vertices);
    open_sides_.insert(open_sides_.end(), {first, second});
    return;
  }
  // From here on `first` ends at y, and is the descending side if both do.
  if (!first.path || (second.path && second.is_left)) std::swap(first, second);
  Path& path = *whole_path(first.path);
  for (const int x : {first.x, second.x}) {
    path.vertices.insert(first.is_left ? path.vertices.end() : path.vertices.begin(), I2COORD(x, y));
  }
  if (second.path) {
    join(path, *whole_path(second.path));
  } else {
    open_sides_.push_back({second.x, second.is_left, &path});
  }
}

void UnionSweep::join(Path& descending, Path& ascending) {
  if (&descending != &ascending) {
    std::ranges::copy(ascending.vertices, std::back_inserter(descending.vertices));
    ascending.merged_into = &descending;
    return;
  }
  auto region = std::make_unique<POLY_REGN>();
  region->setup_from_vertices(std::vector(descending.vertices.begin(), descending.vertices.end()));
  descending.region = region.get();
  descending.left_neighbour = open_sides_.empty() ? nullptr : open_sides_.back().path;
  regions_.push_back(std::move(region));
  closed_.push_back(&descending);
}

// An outline's neighbour closes after it, and is its parent when the two run opposite ways, else its sibling.
POLY_BASE_LIST UnionSweep::finish() {
  for (Path* path : closed_ | std::views::reverse) {
    if (Path* neighbour = whole_path(path->left_neighbour)) {
      path->parent = neighbour->region->is_hole() != path->region->is_hole() ? neighbour : neighbour->parent;
    }
  }
  for (Path* path : closed_) {
    if (path->parent) path->parent->region->add_child(take_from_list(path->region));
  }
  return std::move(regions_);
}

std::vector<Side> covered_sides(const std::vector<I2BOX>& boxes_from_left, int row) {
  std::vector<Side> sides;
  for (const I2BOX& box : boxes_from_left) {
    if (row < box.top || row >= box.bottom) continue;
    if (!sides.empty() && box.left <= sides.back().x) {
      sides.back().x = std::max<int>(sides.back().x, box.right);
    } else {
      sides.insert(sides.end(), {{box.left, true}, {box.right, false}});
    }
  }
  return sides;
}

}  // namespace

POLY_BASE_LIST boxarray_to_tree(std::span<const I2BOX> boxes) {
  std::vector<I2BOX> solid(boxes.begin(), boxes.end());
  std::erase_if(solid, [](const I2BOX& box) { return box.is_empty(); });
  std::ranges::sort(solid, {}, &I2BOX::left);

  std::vector<int> levels;
  for (const I2BOX& box : solid) levels.insert(levels.end(), {box.top, box.bottom});
  std::ranges::sort(levels);
  levels.erase(std::unique(levels.begin(), levels.end()), levels.end());

  UnionSweep sweep;
  for (const int y : levels) sweep.advance(y, covered_sides(solid, y));
  return sweep.finish();
}

}  // namespace zelk
