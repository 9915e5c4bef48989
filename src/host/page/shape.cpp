// Union, difference and intersection of rectangles, band by band.
#include "host/page/shape.h"

#include <algorithm>
#include <utility>

namespace zelk {
namespace {

using Run = std::pair<int, int>;

bool spans_row(const tagRECT& rect, int y) { return rect.top <= y && y < rect.bottom && rect.left < rect.right; }

std::vector<Run> runs_on_row(std::span<const tagRECT> rects, int y) {
  std::vector<Run> pieces;
  for (const tagRECT& rect : rects) {
    if (spans_row(rect, y)) pieces.emplace_back(rect.left, rect.right);
  }
  std::ranges::sort(pieces);
  std::vector<Run> runs;
  for (const Run& piece : pieces) {
    if (!runs.empty() && piece.first <= runs.back().second) {
      runs.back().second = std::max(runs.back().second, piece.second);
    } else {
      runs.push_back(piece);
    }
  }
  return runs;
}

std::vector<Run> without(const std::vector<Run>& runs, const tagRECT& hole) {
  std::vector<Run> rest;
  for (const auto& [left, right] : runs) {
    if (left < hole.left) rest.emplace_back(left, std::min(right, hole.left));
    if (right > hole.right) rest.emplace_back(std::max(left, hole.right), right);
  }
  return rest;
}

std::vector<int> band_edges(std::span<const tagRECT> rects, const tagRECT& hole) {
  std::vector<int> edges{hole.top, hole.bottom};
  for (const tagRECT& rect : rects) edges.insert(edges.end(), {rect.top, rect.bottom});
  std::ranges::sort(edges);
  edges.erase(std::unique(edges.begin(), edges.end()), edges.end());
  return edges;
}

// The union of `rects` less `hole`. A band that repeats the one above only lengthens it.
std::vector<tagRECT> in_bands(std::span<const tagRECT> rects, const tagRECT& hole = {}) {
  const std::vector<int> edges = band_edges(rects, hole);
  std::vector<tagRECT> result;
  std::vector<Run> above;
  for (std::size_t i = 0; i + 1 < edges.size(); ++i) {
    std::vector<Run> runs = runs_on_row(rects, edges[i]);
    if (spans_row(hole, edges[i])) runs = without(runs, hole);
    if (runs == above) {
      for (tagRECT& rect : std::span(result).last(runs.size())) rect.bottom = edges[i + 1];
    } else {
      for (const auto& [left, right] : runs) result.push_back({left, edges[i], right, edges[i + 1]});
    }
    above = std::move(runs);
  }
  return result;
}

bool rests_on(const tagRECT& upper, const tagRECT& lower) {
  return upper.bottom == lower.top && upper.left < lower.right && lower.left < upper.right;
}

}  // namespace

Vorn_Shape::Vorn_Shape(std::span<const tagRECT> rects) : rects_(in_bands(rects)) {}

void Vorn_Shape::Insert(const tagRECT& rect) {
  rects_.push_back(rect);
  rects_ = in_bands(rects_);
}

void Vorn_Shape::Remove(const tagRECT& rect) {
  if (IsIntersect(rect)) rects_ = in_bands(rects_, rect);
}

void Vorn_Shape::Union(const Vorn_Shape& other) {
  std::vector<tagRECT> both = rects_;
  both.insert(both.end(), other.rects_.begin(), other.rects_.end());
  rects_ = in_bands(both);
}

void Vorn_Shape::Remove(const Vorn_Shape& other) {
  for (const tagRECT& rect : std::vector(other.rects_)) Remove(rect);
}

Vorn_Shape Vorn_Shape::InterSection(const tagRECT& rect) const { return InterSection(Vorn_Shape(rect)); }

Vorn_Shape Vorn_Shape::InterSection(const Vorn_Shape& other) const {
  std::vector<tagRECT> common;
  for (const tagRECT& own : rects_) {
    for (const tagRECT& rect : other.rects_) {
      if (own.overlaps(rect)) common.push_back(own & rect);
    }
  }
  return Vorn_Shape(common);
}

bool Vorn_Shape::IsIntersect(const tagRECT& rect) const {
  return std::ranges::any_of(rects_, [&](const tagRECT& own) { return own.overlaps(rect); });
}

bool Vorn_Shape::IsIntersect(const Vorn_Shape& other) const {
  return std::ranges::any_of(other.rects_, [&](const tagRECT& rect) { return IsIntersect(rect); });
}

bool Vorn_Shape::IsContain(const tagRECT& rect) const {
  std::int64_t covered = 0;
  for (const tagRECT& own : rects_) covered += (own & rect).area();
  return covered == rect.area();
}

bool Vorn_Shape::IsContain(const Vorn_Shape& other) const {
  return std::ranges::all_of(other.rects_, [&](const tagRECT& rect) { return IsContain(rect); });
}

tagRECT Vorn_Shape::GetBoundRectangle() const {
  tagRECT bounds;
  for (const tagRECT& rect : rects_) bounds |= rect;
  return bounds;
}

std::vector<Vorn_Shape> Vorn_Shape::ExtractShapes() const {
  std::vector<Vorn_Shape> shapes;
  std::vector<bool> taken(rects_.size());
  for (std::size_t seed = 0; seed < rects_.size(); ++seed) {
    if (taken[seed]) continue;
    taken[seed] = true;
    std::vector<tagRECT> part{rects_[seed]};
    for (std::size_t next = 0; next < part.size(); ++next) {
      for (std::size_t i = seed; i < rects_.size(); ++i) {
        if (taken[i] || !(rests_on(part[next], rects_[i]) || rests_on(rects_[i], part[next]))) continue;
        taken[i] = true;
        part.push_back(rects_[i]);
      }
    }
    shapes.emplace_back(part);
  }
  return shapes;
}

bool Vorn_Shape::IsPizzaBox() const {
  return std::ranges::adjacent_find(rects_, [](const tagRECT& a, const tagRECT& b) { return !rests_on(a, b); }) ==
         rects_.end();
}

}  // namespace zelk
