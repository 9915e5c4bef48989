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

  void Insert(const tagRECT& rect);
  void Remove(const tagRECT& rect);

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
