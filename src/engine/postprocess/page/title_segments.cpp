// Segments and outlines of title candidates.
#include "engine/postprocess/page/title_segments.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "host/image/components.h"
#include "host/image/contour_tracer.h"

namespace zelk {
namespace {

constexpr std::size_t max_segments = 500;
constexpr int accent_bands_per_inch = 5;
constexpr ImageSize min_title_area{50, 130};
constexpr ImageSize min_large_title_area{80, 180};
constexpr int min_fine_dpi = 220;
constexpr int max_speck_area = 19;
constexpr int min_bar_aspect = 10;
constexpr int min_traced_sizes_per_inch = 10;
constexpr int max_contour_steps = 3755008;

// The limit counts what the vector already holds, so bands gathered into one vector share it: once
// it is full, later rectangles add nothing.
void append_segments(const CImage& image, const tagRECT& area, std::vector<tagRECT>& segments) {
  const tagRECT inside = area & image.bounds();
  if (inside.is_empty()) return;
  for (const Component& component : Components(image, true, &inside)) {
    if (segments.size() == max_segments) return;
    if (component.box.area() > 1) segments.push_back(component.box);
  }
}

// At either end of a title this is the side of its frame, or a column rule.
bool is_upright_bar(const tagRECT& segment) { return segment.height() >= min_bar_aspect * segment.width(); }

// The cross product over the chord's length is the distance to the endless line through both ends:
// (5, 3) lies 30 / 10 = 3 from the line through (0, 0) and (10, 0). Coinciding ends give no line,
// so the distance to that point is taken.
double distance_from_chord(tagPOINT point, tagPOINT from, tagPOINT to) {
  const double dx = to.x - from.x;
  const double dy = to.y - from.y;
  if (dx == 0 && dy == 0) return std::hypot(point.x - from.x, point.y - from.y);
  return std::abs(dx * (point.y - from.y) - dy * (point.x - from.x)) / std::hypot(dx, dy);
}

}  // namespace

std::vector<tagRECT> collect_title_segments(const CImage& image, const tagRECT& area) {
  std::vector<tagRECT> segments;
  append_segments(image, area, segments);
  return segments;
}

std::vector<tagRECT> segment_bands_above_rects(const CImage& image, std::span<const tagRECT> rects) {
  const int band = image.resolution().x / accent_bands_per_inch;
  std::vector<tagRECT> segments;
  for (const tagRECT& rect : rects)
    append_segments(image, {rect.left, rect.top - band, rect.right, rect.top}, segments);
  return segments;
}

std::optional<tagRECT> merge_segments_into_lines(std::vector<tagRECT> segments, const tagRECT& area, int dpi,
                                                 bool large_only) {
  const auto [min_width, min_height] = large_only && dpi >= min_fine_dpi ? min_large_title_area : min_title_area;
  if (area.width() < min_width || area.height() < min_height) return std::nullopt;
  // Specks go before the ends are looked for, or one outside the frame would count as the end and
  // keep the bar beside it in the box.
  std::erase_if(segments, [](const tagRECT& segment) { return segment.area() <= max_speck_area; });
  std::ranges::stable_sort(segments, {}, &tagRECT::left);
  tagRECT line;
  for (const tagRECT& segment : segments) {
    // Only the outermost segments by left edge are tested, since further in a bar 3 wide and 30
    // high may be a letter such as I. A lone segment is both ends at once.
    const bool at_end = &segment == &segments.front() || &segment == &segments.back();
    if (!at_end || !is_upright_bar(segment)) line |= segment;
  }
  return line.is_empty() ? std::nullopt : std::optional(line);
}

bool segment_heights_vary(std::span<const tagRECT> segments) {
  constexpr int height_fraction = 9;
  constexpr int count_fraction = 8;
  constexpr int few = 3;
  if (segments.empty()) return false;
  const int height = segments.front().height();
  const auto others = segments.subspan(1);
  const auto differing = std::ranges::count_if(
      others, [&](const tagRECT& other) { return std::abs(other.height() - height) > height / height_fraction; });
  // Of 10 segments 4 must differ from the first, of 40 more than 40 / 8 = 5. A short row passes
  // when all the others differ, so two unequal shapes are enough.
  return differing > std::ssize(segments) / count_fraction && (differing == std::ssize(others) || differing > few);
}

TitlePolygon chain_to_vertices(tagPOINT start, std::span<const std::uint8_t> codes) {
  constexpr tagPOINT steps[] = {{0, -1}, {1, -1}, {1, 0}, {1, 1}, {0, 1}, {-1, 1}, {-1, 0}, {-1, -1}};
  TitlePolygon polygon;
  tagPOINT point = start;
  for (std::size_t i = 0; i < codes.size(); ++i) {
    // A vertex is the point where the code changes, taken before the step. The walk is closed, so
    // the first code is compared with the last: 2, 2, 4, 4, 6, 6, 0, 0 from (5, 5) gives (5, 5),
    // (7, 5), (7, 7) and (5, 7).
    if (codes[i] != (i == 0 ? codes.back() : codes[i - 1])) polygon.push_back(point);
    const tagPOINT step = steps[codes[i] % std::size(steps)];
    point = {point.x + step.x, point.y + step.y};
  }
  return polygon;
}

TitlePolygon merge_contour_vertices(TitlePolygon polygon, int dpi) {
  constexpr std::size_t min_vertices = 3;
  const int tolerance = dpi < 200 ? 8 : 4;
  const auto deviation = [&](std::size_t i) {
    const std::size_t size = polygon.size();
    return distance_from_chord(polygon[i], polygon[(i + size - 1) % size], polygon[(i + 1) % size]);
  };
  // The flattest go first: a true corner also lies close to its neighbours while these are the steps of a ragged edge.
  for (int limit = 1; limit <= tolerance; ++limit) {
    // Going backwards keeps the indices still to be visited valid after an erasure. Each vertex is
    // measured against the neighbours left at that moment, and three vertices remain at least if
    // there were as many.
    for (std::size_t i = polygon.size(); i-- > 0 && polygon.size() > min_vertices;) {
      if (deviation(i) <= limit) polygon.erase(polygon.begin() + static_cast<std::ptrdiff_t>(i));
    }
  }
  return polygon;
}

TitlePolygon quarter_vertices(TitlePolygon polygon) {
  // Division truncates towards zero, so 7 becomes 1, and neighbouring vertices can fall on the
  // same point; both stay.
  for (tagPOINT& vertex : polygon) vertex = {vertex.x / 4, vertex.y / 4};
  return polygon;
}

TitlePolygon trace_title_contour(const CImage& image, const tagRECT& segment, tagPOINT start) {
  const auto [x_dpi, y_dpi] = image.resolution();
  // Both sides must be small: at 300 dpi a shape 10 wide and 40 high is still traced.
  if (segment.width() < x_dpi / min_traced_sizes_per_inch && segment.height() < y_dpi / min_traced_sizes_per_inch) {
    return {};
  }
  const std::vector<std::uint8_t> codes = ImageContur(image, start.x, start.y, max_contour_steps);
  return merge_contour_vertices(chain_to_vertices(start, codes), x_dpi);
}

EdgeDirection edge_direction_class(int dx, int dy, int dpi) {
  const int min_ratio = dpi > 300 ? 42 : 32;
  if (min_ratio * std::abs(dx) < std::abs(dy)) return EdgeDirection::steep;
  if (min_ratio * std::abs(dy) < std::abs(dx)) return EdgeDirection::flat;
  // With y growing downwards, equal signs mean falling, whichever way the edge is walked. An edge
  // of 3 by 100 is steep at 300 dpi, as 96 < 100, but falling at 400 dpi, where 126 is not. A zero
  // edge also counts as falling.
  return (dx < 0) == (dy < 0) ? EdgeDirection::falling : EdgeDirection::rising;
}

}  // namespace zelk
