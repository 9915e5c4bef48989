// The geometry of a zone.
#include "host/page/zone.h"

#include <algorithm>

#include "host/page/shape.h"

namespace zelk {

std::string_view zone_type_name(ZONETYPE type) {
  constexpr std::string_view names[] = {"text", "table",         "graphic",   "automatic", "ignored",
                                        "form", "vertical_text", "left_text", "right_text"};
  return names[static_cast<std::size_t>(type)];
}

void CZone::SetRects(std::span<const tagRECT> rects) {
  std::vector<tagRECT> copy(rects.begin(), rects.end());  // `rects` may be our own
  tagRECT bounds = copy.empty() ? tagRECT{} : copy.front();
  for (const tagRECT& rect : copy) bounds |= rect;
  set_bounds(bounds);
  rects_ = std::move(copy);
}

void CZone::AddRect(const tagRECT& rect) {
  set_bounds(bounds_ | rect);
  rects_.push_back(rect);
}

bool CZone::SubRect(const tagRECT& rect) {
  if (!intersects(rect)) return true;
  Vorn_Shape shape(rects_);
  shape.Remove(rect);
  if (shape.GetRectCount() == 0) return false;
  SetRects(shape.GetRectArray());
  return true;
}

bool CZone::RectInZone(const tagRECT& rect) const {
  if (!bounds_.contains(rect)) return false;
  if (std::ranges::any_of(rects_, [&](const tagRECT& own) { return own.contains(rect); })) return true;
  // A rectangle without area counts as the pixels along it.
  Vorn_Shape uncovered;
  uncovered.Insert({rect.left, rect.top, std::max(rect.right, rect.left + 1), std::max(rect.bottom, rect.top + 1)});
  for (const tagRECT& own : rects_) uncovered.Remove(own);
  return uncovered.GetRectCount() == 0;
}

int CZone::PntInZone(int x, int y) const {
  const auto found = std::ranges::find_if(rects_, [&](const tagRECT& own) { return own.contains_pixel(x, y); });
  return found == rects_.end() ? -1 : static_cast<int>(found - rects_.begin());
}

bool CZone::intersects(const tagRECT& rect) const {
  return std::ranges::any_of(rects_, [&](const tagRECT& own) { return own.overlaps(rect); });
}

// The cells stay where they are on the page when the corner they are measured from moves.
void CZone::set_bounds(const tagRECT& bounds) {
  if (table && !rects_.empty()) table->move_cells(bounds_.left - bounds.left, bounds_.top - bounds.top);
  bounds_ = bounds;
}

}  // namespace zelk
