// The node of the outline tree. The page region is the root, regions hold the outlines found inside them, a black
// outline's children are its holes and a hole's children the black outlines inside it.
#pragma once

#include <cstdint>
#include <limits>
#include <memory>
#include <span>
#include <type_traits>

#include "engine/geometry/outline/outline_flags.h"
#include "host/base/box.h"
#include "host/base/list.h"

namespace zelk {

class POLY_BASE;
class POLY_REGN;
class POLY_STEP;
class POLY_VECT;

using POLY_BASE_LIST = DLIST<POLY_BASE>;
using POLY_BASE_IT = DLIST_ITERATOR<POLY_BASE>;
using POLY_BASE_ILIST = ISLIST<POLY_BASE>;
using POLY_BASE_IIT = ISLIST_ITERATOR<POLY_BASE>;

enum class POLY_KIND : std::uint8_t { bare = 0, step = 1, vect = 2, region = 3 };

// What color() answers for an outline without a palette colour: the two default polarities.
inline constexpr int no_outline_color = 256;
inline constexpr int no_outline_color_inverse = 257;

// Stands in for the winding number of a point that lies on the outline.
inline constexpr int on_outline = std::numeric_limits<int>::min();

// One query of fast_winding, which reorders the records: find the outline through the record, not by position.
struct WIND_REC {
  POLY_BASE* outline = nullptr;  // What the point stands for.
  int index = 0;                 // The caller's own; the bulk tests count the points already tried in it.
  I2COORD point;
  int winding = 0;  // The answer, or on_outline.
};

// A node owns its children, and a std::unique_ptr<POLY_BASE> may own a node of any kind.
class POLY_BASE : public DLIST_PTR {
 public:
  POLY_BASE() = default;
  POLY_BASE(const POLY_BASE&) = delete;
  POLY_BASE& operator=(const POLY_BASE&) = delete;

  bool is_step() const { return kind == POLY_KIND::step; }
  bool is_region() const { return kind == POLY_KIND::region; }
  bool is_polygon() const { return kind == POLY_KIND::vect || is_region(); }  // A region is a polygon too.
  bool is_hole() const { return flag(POLY_FLAGS::hole); }

  // Checked downcasts, null for a node of another kind. A region is also a POLY_VECT.
  template <class Kind>
  Kind* as() {
    return Kind::is_kind_of(*this) ? static_cast<Kind*>(this) : nullptr;
  }
  template <class Kind>
  const Kind* as() const {
    return Kind::is_kind_of(*this) ? static_cast<const Kind*>(this) : nullptr;
  }

  bool flag(POLY_FLAGS which) const { return flags_.has(which); }
  void set_flag(POLY_FLAGS which, bool on = true) { flags_.set(which, on); }
  OutlineFlags get_flag() const { return flags_; }
  void set_flags(OutlineFlags word) { flags_ = word; }

  bool custom_flag(POLY_CUSTOM which) const { return custom_.has(which); }
  void set_custom_flag(POLY_CUSTOM which, bool on = true) { custom_.set(which, on); }
  CustomFlags custom_flag() const { return custom_; }
  void set_custom_word(CustomFlags word) { custom_ = word; }
  // A field of the custom word. It is read shifted down to bit 0, but written at its place in the word.
  std::uint16_t custom_bits(int first, int bit_count) const;
  void set_custom_bits(int first, int bit_count, std::uint16_t value);

  POLY_SHAPE shape_metric() const { return shape_; }
  void set_shape(POLY_SHAPE shape) { shape_ = shape; }

  // A palette index 0 to 255, no_outline_color or no_outline_color_inverse. Setting any other value does nothing.
  int color() const { return flag(POLY_FLAGS::has_color) || color_ > 1 ? color_ : no_outline_color + color_; }
  void set_color(int color);

  void set_levels(int height);                         // Clamped to 0..127.
  void set_parent(POLY_BASE* node) { parent = node; }  // Changes no list, box or level.

  // These take ownership, append, and bring the boxes and levels of this node and its ancestors up to date.
  template <class Kind>
  Kind* add_child(std::unique_ptr<Kind> child) {
    return static_cast<Kind*>(append_child(std::move(child)));
  }
  void add_children(POLY_BASE_LIST& list);

  void blow_up_box(const I2BOX& other) { box |= other; }
  // Shifts the subtree. Chop points and the contents of regions stay where they are.
  void move(I2COORD offset);
  // Quarter turns in a frame of the given size. Step indexes stay valid; chop points are not moved.
  virtual void rotate_right(I2COORD frame, bool subtree);
  virtual void rotate_left(I2COORD frame, bool subtree);

  // Step or edge vector i, for a node of any kind.
  I2COORD step(int i) const;
  // The signed area of the outline that lies inside the box.
  int intersect(const I2BOX& window) const;
  // Zero outside, on_outline on it. The sign inside depends on the kind.
  int winding_number(I2COORD point) const;
  void fast_winding(std::span<WIND_REC> records) const;

  int outer_perimeter() const { return is_step() ? count : perimeter; }
  int full_perimeter() const;
  // With the children's perimeters, of which many small ones weigh as the square root of their number.
  float two_level_perimeter() const;
  float two_level_perimeter(int area_limit) const;
  int two_level_area() const;
  int two_level_area(int area_limit) const;  // Only children whose absolute area exceeds the limit.
  int full_area() const;

  // The centre of the box if that lies inside the outline, else the nearest point of the outline.
  I2COORD outline_centre_coord() const;

  // Move what lies inside this outline from one list to the other: judged by the points of each outline...
  void fast_containment(POLY_BASE_LIST& from, POLY_BASE_LIST& to) const;
  void fast_containment(POLY_BASE_ILIST& from, POLY_BASE_ILIST& to) const;
  // ...or by its centre. `except` is never moved. No parent pointer changes.
  void fast_centrement(POLY_BASE_LIST& from, POLY_BASE_LIST& to, const POLY_BASE* except = nullptr) const;

  POLY_BASE_LIST children;
  POLY_BASE* parent = nullptr;
  I2COORD start;
  I2BOX box;
  int area = 0;       // Negative for a hole.
  int perimeter = 0;  // Of a POLY_STEP, the number of steps on straight runs.
  int count = 0;      // Steps or edge vectors.
  const POLY_KIND kind = POLY_KIND::bare;
  std::uint8_t levels = 0;  // Height of the subtree; 0 for a leaf.

 protected:
  explicit POLY_BASE(POLY_KIND node_kind) : kind(node_kind) {}
  // Parent, levels, flags, colour and measures. Shape and custom word are never copied.
  void copy_node_fields(const POLY_BASE& other);

 private:
  POLY_BASE* append_child(std::unique_ptr<POLY_BASE> child);
  void grow_ancestors_to_box();
  void raise_levels_above(int child_levels);

  POLY_SHAPE shape_ = POLY_SHAPE::ragged;
  std::uint8_t color_ = 0;
  mutable OutlineFlags flags_;  // A query caches where the centre lies.
  CustomFlags custom_;
};

// outline_cast<POLY_STEP>(node): null when the node is null or of another kind.
template <class Kind>
Kind* outline_cast(POLY_BASE* node) {
  return node ? node->as<Kind>() : nullptr;
}
template <class Kind>
const Kind* outline_cast(const POLY_BASE* node) {
  return node ? node->as<Kind>() : nullptr;
}

// The members of one kind in a list of outlines, owning or not: for (POLY_STEP& hole : only<POLY_STEP>(o.children)).
template <class Kind, class Iterator>
class MembersOfKind {
 public:
  explicit MembersOfKind(Iterator first) : at_(first) { skip_other_kinds(); }
  MembersOfKind begin() const { return *this; }
  std::default_sentinel_t end() const { return {}; }
  bool operator==(std::default_sentinel_t) const { return at_.at_end(); }
  auto& operator*() const { return *at_->template as<Kind>(); }
  void operator++() {
    ++at_;
    skip_other_kinds();
  }

 private:
  void skip_other_kinds() {
    while (at_ && !Kind::is_kind_of(*at_)) ++at_;
  }

  Iterator at_;
};

template <class Kind, class List>
auto only(List& list) {
  return MembersOfKind<Kind, decltype(list.begin())>(list.begin());
}

// Calls visit on the node and everything below it, parents first. Visiting must not change the child lists.
template <class Node, class Visit>
void for_each_in_tree(Node& node, const Visit& visit) {
  using Base = std::conditional_t<std::is_const_v<Node>, const POLY_BASE, POLY_BASE>;
  visit(static_cast<Base&>(node));
  for (Base& child : node.children) for_each_in_tree(child, visit);
}

// The chain code that a node stands for: itself, or the outline that a region was made from. May be null.
const POLY_STEP* chain_outline_of(const POLY_BASE& node);

// List order: largest absolute area first.
int sort_by_area(const POLY_BASE& a, const POLY_BASE& b);
// A place to hang consistency checks on while debugging; it changes nothing.
void check_tree(const POLY_BASE& root);

}  // namespace zelk
