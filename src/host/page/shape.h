// An area made of rectangles.
#pragma once

#include <span>
#include <vector>

#include "host/base/box.h"

namespace zelk {

// The rectangles never overlap. They lie in horizontal bands, top to bottom and left to right within a band.
class Vorn_Shape {
 public:
  Vorn_Shape() = default;
  explicit Vorn_Shape(std::span<const tagRECT> rects);
  explicit Vorn_Shape(const tagRECT& rect) : Vorn_Shape(std::span(&rect, 1)) {}

  void Insert(const tagRECT& rect);
  void Union(const Vorn_Shape& other);
  void Remove(const tagRECT& rect);
  void Remove(const Vorn_Shape& other);
  // The part that lies inside the other.
  [[nodiscard]] Vorn_Shape InterSection(const tagRECT& rect) const;
  [[nodiscard]] Vorn_Shape InterSection(const Vorn_Shape& other) const;

  bool empty() const { return rects_.empty(); }
  // Whether they share a pixel.
  bool IsIntersect(const tagRECT& rect) const;
  bool IsIntersect(const Vorn_Shape& other) const;
  bool IsContain(const tagRECT& rect) const;
  bool IsContain(const Vorn_Shape& other) const;
  // All zero for an empty shape.
  tagRECT GetBoundRectangle() const;

  std::span<const tagRECT> GetRectArray() const { return rects_; }
  int GetRectCount() const { return static_cast<int>(rects_.size()); }
  // The connected parts. Touching at a corner does not connect.
  std::vector<Vorn_Shape> ExtractShapes() const;
  // Whether the shape is one stack of rectangles, each resting on the next.
  bool IsPizzaBox() const;

 private:
  std::vector<tagRECT> rects_;
};

}  // namespace zelk
