// The outline tree: keeping boxes and levels right, and measures over a subtree.

#include "engine/geometry/outline/outline_node.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "engine/geometry/outline/chain_outline.h"
#include "engine/geometry/outline/region_nodes.h"
#include "engine/geometry/outline/shares.h"
#include "engine/geometry/outline/vertex_polygon.h"

namespace zelk {
namespace {

// Keeps the outline tree consistent and measures it. Adding children widens the boxes of the node
// and its ancestors and raises their levels, so both must be up to date before the next addition.
// The measures either cover the whole subtree or stop at the direct children, and areas are summed
// with their sign, so that holes are subtracted. The centre point is computed on demand, and the
// costly part of it is cached in the node's flags.
constexpr int max_set_levels = 127;
// The most that the 8-bit levels field can hold.
constexpr int max_levels = 255;
constexpr int min_counted_child_area = 4;
constexpr int min_large_child_area = 360000;  // Two inches square.

// First bit 4 and 3 bits give 7 << 4, or 0x70.
unsigned field_mask(int first, int bit_count) { return ((1u << bit_count) - 1) << first; }

// Distance is horizontal plus vertical; on a tie the earlier point wins. Without steps the target
// itself comes back.
I2COORD nearest_point(const POLY_STEP& outline, I2COORD target) {
  I2COORD nearest = target;
  int least = std::numeric_limits<int>::max();
  for (const OutlineStep step : outline.steps()) {
    const int distance = std::abs(step.x - target.x) + std::abs(step.y - target.y);
    if (distance < least) {
      least = distance;
      nearest = step.from();
    }
  }
  return nearest;
}

I2COORD nearest_point(const POLY_VECT& polygon, I2COORD target) {
  I2COORD nearest = target;
  int least = std::numeric_limits<int>::max();
  for (const auto [vertex, vector] : polygon.edges()) {
    const I2COORD offset = target - vertex;
    if (offset.squared_length() < least) {
      least = offset.squared_length();
      nearest = vertex;
    }
    const int along = vector.dot(offset);
    const int length = vector.squared_length();
    // The foot of the perpendicular must fall within the edge; beyond it, the vertices decide.
    if (along <= 0 || along >= length) continue;
    const float across = static_cast<float>(offset.cross(vector));
    // A squared distance, comparable with those of the vertices. For the edge (0,0) to (10,0) and
    // target (4,3), the vertex gives 25 and this gives 900 / 100 = 9, so the result is (4,0).
    // Floats keep the square from overflowing.
    const int distance = static_cast<int>(across * across / static_cast<float>(length));
    if (distance < least) {
      least = distance;
      const double share = static_cast<double>(along) / length;
      nearest = {static_cast<int>(vertex.x + vector.x * share + 0.5),
                 static_cast<int>(vertex.y + vector.y * share + 0.5)};
    }
  }
  return nearest;
}

}  // namespace

std::uint16_t POLY_BASE::custom_bits(int first, int bit_count) const {
  return static_cast<std::uint16_t>((custom_.bits() & field_mask(first, bit_count)) >> first);
}

void POLY_BASE::set_custom_bits(int first, int bit_count, std::uint16_t value) {
  custom_.copy(CustomFlags::from_bits(field_mask(first, bit_count)), CustomFlags::from_bits(value));
}

// A value outside the range leaves the colour as it was. no_outline_color clears has_color and
// stores 0, so color_ means a palette index only while that flag is set.
void POLY_BASE::set_color(int color) {
  if (color < 0 || color > no_outline_color_inverse) return;
  set_flag(POLY_FLAGS::has_color, color < no_outline_color);
  color_ = static_cast<std::uint8_t>(color % no_outline_color);
}

void POLY_BASE::set_levels(int height) { levels = static_cast<std::uint8_t>(std::clamp(height, 0, max_set_levels)); }

// Children and custom bits are not taken over. The parent link is, but the parent's list of
// children does not learn of this node.
void POLY_BASE::copy_node_fields(const POLY_BASE& other) {
  parent = other.parent;
  start = other.start;
  box = other.box;
  area = other.area;
  perimeter = other.perimeter;
  count = other.count;
  levels = other.levels;
  flags_ = other.flags_;
  color_ = other.color_;
}

POLY_BASE* POLY_BASE::append_child(std::unique_ptr<POLY_BASE> child) {
  child->parent = this;
  box |= child->box;
  grow_ancestors_to_box();
  raise_levels_above(child->levels);
  return children.push_back(std::move(child));
}

void POLY_BASE::add_children(POLY_BASE_LIST& list) {
  // With an empty list this asks for level 0, which no node falls short of, so nothing changes.
  int highest = -1;
  for (POLY_BASE& child : list) {
    child.parent = this;
    box |= child.box;
    highest = std::max<int>(highest, child.levels);
  }
  grow_ancestors_to_box();
  raise_levels_above(highest);
  // Comes last, since splicing empties the list that the loop reads.
  children.splice_back(list);
}

void POLY_BASE::grow_ancestors_to_box() {
  for (POLY_BASE* ancestor = parent; ancestor; ancestor = ancestor->parent) ancestor->box |= box;
}

void POLY_BASE::raise_levels_above(int child_levels) {
  for (POLY_BASE* node = this; node; node = node->parent) {
    child_levels = std::min(child_levels + 1, max_levels);
    // Stopping here relies on ancestors already being higher than their descendants. A child of
    // level 2 under nodes of levels 1 and 5 raises the first to 3 and stops at the second.
    if (node->levels >= child_levels) return;
    node->levels = static_cast<std::uint8_t>(child_levels);
  }
}

// The boxes of the ancestors stay as they are.
void POLY_BASE::move(I2COORD offset) {
  for_each_in_tree(*this, [offset](POLY_BASE& node) {
    node.start += offset;
    node.box.move(offset);
  });
}

// Whatever is not a chain code is taken for a polygon, so a region must not be asked.
I2COORD POLY_BASE::step(int i) const { return is_step() ? as<POLY_STEP>()->step(i) : as<POLY_VECT>()->step(i); }

int POLY_BASE::intersect(const I2BOX& window) const {
  if (const auto* outline = as<POLY_STEP>()) return outline->intersect(window);
  return is_polygon() ? as<POLY_VECT>()->intersect(window) : 0;
}

int POLY_BASE::full_perimeter() const {
  int sum = 0;
  for_each_in_tree(*this, [&](const POLY_BASE& node) { sum += node.outer_perimeter(); });
  return sum;
}

float POLY_BASE::two_level_perimeter() const {
  // An area of 4,000,000 makes children large from 1,000,000 on; an area of 1,000,000 would give
  // 250,000 and is held at 360,000. Large children count in full, smaller ones through
  // SharedLength, and those below 4 not at all.
  const int large_area = std::max(std::abs(area) / 4, min_large_child_area);
  int whole = outer_perimeter();
  SharedLength small;
  for (const POLY_BASE& child : children) {
    const int child_area = std::abs(child.area);
    if (child_area >= large_area) {
      whole += child.outer_perimeter();
    } else if (child_area >= min_counted_child_area) {
      small.add(child.outer_perimeter());
    }
  }
  return static_cast<float>(whole) + small.value();
}

float POLY_BASE::two_level_perimeter(int area_limit) const {
  SharedLength counted;
  for (const POLY_BASE& child : children) {
    if (std::abs(child.area) > area_limit) counted.add(child.outer_perimeter());
  }
  return static_cast<float>(outer_perimeter()) + counted.value();
}

int POLY_BASE::two_level_area() const { return two_level_area(0); }

int POLY_BASE::two_level_area(int area_limit) const {
  int sum = area;
  for (const POLY_BASE& child : children) {
    // The limit applies to the size, the sum to the signed area: 100 with a hole of -30 gives 70
    // at limit 0, but 100 at limit 30.
    if (std::abs(child.area) > area_limit) sum += child.area;
  }
  return sum;
}

int POLY_BASE::full_area() const {
  int sum = is_region() ? region_own_area(*this) : area;
  for (const POLY_BASE& child : children) sum += child.full_area();
  return sum;
}

I2COORD POLY_BASE::outline_centre_coord() const {
  const I2COORD centre = box.centre();
  // Only the inside test is cached, so code that changes the shape must clear centre_known. Moving
  // keeps it valid, as outline and box shift together.
  if (!flag(POLY_FLAGS::centre_known)) {
    flags_.set(POLY_FLAGS::centre_known);
    flags_.set(POLY_FLAGS::centre_inside, winding_number(centre) != 0);
  }
  if (flag(POLY_FLAGS::centre_inside) || count == 0) return centre;
  return is_step() ? nearest_point(*as<POLY_STEP>(), centre) : nearest_point(*as<POLY_VECT>(), centre);
}

// Largest first, whatever the sign, so a big hole comes before a small outer outline.
int sort_by_area(const POLY_BASE& a, const POLY_BASE& b) { return std::abs(b.area) - std::abs(a.area); }

void check_tree(const POLY_BASE& root) {
  for_each_in_tree(root, [](const POLY_BASE&) {});
}

}  // namespace zelk
