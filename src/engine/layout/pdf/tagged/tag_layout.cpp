// Small operations on the records and their shapes that several steps share.
#include "engine/layout/pdf/tagged/tag_layout.h"

#include <algorithm>

namespace zelk::tagged {
namespace {

// Keeps the shared bookkeeping of the layout consistent and offers shape operations to the steps.
// Shapes are changed by value: a helper takes one apart into rectangles or works on a copy, and
// hands back a new one. The members of TagLayout change the records and areas in place.
template <class Map>
Vorn_Shape with_each_rect(const Vorn_Shape& shape, Map map) {
  std::vector<tagRECT> rects;
  for (const tagRECT& rect : shape.GetRectArray()) rects.push_back(map(rect));
  return Vorn_Shape(rects);
}

}  // namespace

std::vector<RegionRef*> TagLayout::container_walk() {
  std::vector<RegionRef*> walk;
  for (RegionRef& container : containers) walk.push_back(&container);
  // The page also steps in when there are no containers, so the walk is never empty.
  if (survey_all || walk.empty()) walk.push_back(&page_ref);
  return walk;
}

ParaBox& TagLayout::add_box_like(const ParaRecord& model, RegionRef* container) {
  ParaBox& box = boxes.emplace_back();
  static_cast<Placement&>(box) = model;
  box.container = container;
  // The new box starts without letters, so it cannot stand for the whole paragraph.
  box.complete = false;
  return box;
}

void TagLayout::reject(BoxGroup& group) {
  group.removed = true;
  // The group's space becomes free again for tables to stretch into.
  group_area.Remove(group.box);
}

tagRECT bounds_of(std::span<const tagRECT> rects) {
  tagRECT bounds;
  for (const tagRECT& rect : rects) bounds |= rect;
  return bounds;
}

Vorn_Shape without(Vorn_Shape shape, const Vorn_Shape& other) {
  shape.Remove(other);
  return shape;
}

std::vector<Vorn_Shape> stacks_of(std::span<const tagRECT> rects) {
  std::vector<Vorn_Shape> stacks;
  for (std::vector<tagRECT> left(rects.begin(), rects.end()); !left.empty();) {
    Vorn_Shape& stack = stacks.emplace_back();
    std::vector<tagRECT> for_later;
    for (const tagRECT& rect : left) {
      // Tried on a copy, so a rectangle that does not fit leaves the stack intact and waits for
      // the next one.
      Vorn_Shape taller = stack;
      taller.Insert(rect);
      if (taller.IsPizzaBox()) {
        stack = std::move(taller);
      } else {
        for_later.push_back(rect);
      }
    }
    left = std::move(for_later);
  }
  return stacks;
}

Vorn_Shape mirrored(const Vorn_Shape& shape) {
  return with_each_rect(shape, [](const tagRECT& rect) { return mirrored(rect); });
}

Vorn_Shape transposed(const Vorn_Shape& shape) {
  return with_each_rect(shape, [](const tagRECT& rect) { return rect.transposed(); });
}

}  // namespace zelk::tagged
