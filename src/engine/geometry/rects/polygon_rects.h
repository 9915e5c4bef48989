// Turns polygons into sets of rectangles, the form in which the host keeps zones, and measures their overlaps.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "host/base/box.h"

namespace zelk {

class POLY_VECT;

// The horizontal bands of a polygon, top to bottom. Exact for a rectilinear polygon with one run per row.
// There is always at least one.
std::vector<tagRECT> PolyToRectArray(const POLY_VECT& polygon);
int PolyGetNumRects(const POLY_VECT& polygon);

// Rectangles that cover any simple polygon; slanted edges are widened outwards. Fewer than five edges give the box.
std::vector<tagRECT> Poly2Shape(const POLY_VECT& polygon);
inline std::vector<tagRECT> Poly2Shapet(const POLY_VECT& polygon) { return Poly2Shape(polygon); }

constexpr bool same_columns(const tagRECT& a, const tagRECT& b) { return a.left == b.left && a.right == b.right; }
constexpr bool rect_contains_box(const tagRECT& rect, const tagRECT& box) {
  return rect.left <= box.left && rect.top <= box.top && rect.right >= box.right && rect.bottom >= box.bottom;
}
bool rect_overlaps_list(const tagRECT& box, std::span<const tagRECT> rects);
bool poly_contains_rect(const POLY_VECT& polygon, const tagRECT& rect);

// Overlap areas. Where the rectangles of one set overlap each other, the area counts once for each.
std::uint32_t AIntersectRect(const tagRECT& a, const tagRECT& b);
std::uint32_t IntersectRegions(std::span<const tagRECT> a, std::span<const tagRECT> b);
std::uint32_t IntersectPoly(const POLY_VECT& a, const POLY_VECT& b);

}  // namespace zelk
