// Closes the gaps between graphic rectangles in both directions, then chains them into zones.
#include "engine/postprocess/zones/graphics/graphic_simplify.h"

#include <algorithm>
#include <cstdlib>
#include <optional>
#include <utility>

#include "engine/geometry/rects/polygon_rects.h"
#include "engine/geometry/rects/rect_algebra.h"
#include "engine/postprocess/zones/graphics/simplify_rects.h"
#include "engine/postprocess/zones/zone_letters.h"
#include "engine/postprocess/zones/zone_rects.h"
#include "host/base/threshold.h"
#include "host/image/pixels.h"
#include "host/page/shape.h"

namespace zelk {
namespace {

using Rects = std::vector<tagRECT>;

// In parts of an inch: the widest gap that is filled, and the widest that is filled under a slight overlap.
INT_THRESHOLD simplify_gap_max_div{"simplify_gap_max_div", 4, {1, 1000}};
INT_THRESHOLD simplify_gap_check_div{"simplify_gap_check_div", 6, {1, 1000}};
BOOL_THRESHOLD simplify_chain_once{"simplify_chain_once", true};  // off, repeats until nothing changes

constexpr int column_gap_divisor = 10;  // of an inch
// In pixels.
constexpr int min_loose_height = 16;
constexpr int min_step = 8;
constexpr int min_end_height = 4;

Rects build_column_bands(Rects boxes, std::span<const tagRECT> obstacles, Resolution dpi) {
  boxes.insert(boxes.end(), obstacles.begin(), obstacles.end());
  std::ranges::stable_sort(boxes, {}, &tagRECT::left);
  Rects columns;
  for (const tagRECT& box : boxes) {
    if (!columns.empty() && box.left - columns.back().right < dpi.x / column_gap_divisor) {
      columns.back() |= box;
    } else {
      columns.push_back(box);
    }
  }
  return columns;
}

bool share_a_column(const tagRECT& a, const tagRECT& b, std::span<const tagRECT> columns) {
  for (const tagRECT& column : columns) {
    const auto holds = [&](const tagRECT& r) {
      return column.left <= r.left && r.right <= column.right && column.top <= r.top;
    };
    if (holds(a) || holds(b)) return holds(a) && holds(b);
  }
  return true;
}

const tagRECT* nearest_below(const tagRECT& rect, std::span<const tagRECT> rects) {
  const auto remoteness = [&](const tagRECT& other) { return std::pair(other.top, -other.h_overlap(rect)); };
  const tagRECT* nearest = nullptr;
  for (const tagRECT& other : rects) {
    if (other.top < rect.bottom || other.h_overlap(rect) <= 0) continue;
    if (!nearest || remoteness(other) < remoteness(*nearest)) nearest = &other;
  }
  return nearest;
}

std::optional<tagRECT> filler_below(const tagRECT& rect, const RectSimplifyContext& context) {
  const tagRECT* below = nearest_below(rect, context.rects);
  if (!below) return std::nullopt;
  const tagRECT gap = gap_between(rect, *below);
  if (gap.is_empty() || gap.height() > context.dpi.y / simplify_gap_max_div) return std::nullopt;
  if (gap.height() > context.dpi.y / simplify_gap_check_div && gap.width() < (rect | *below).width() / 5) {
    return std::nullopt;
  }
  if (!share_a_column(rect, *below, context.columns) || rect_overlaps_list(gap, context.obstacles)) return std::nullopt;
  return gap;
}

void fill_gaps_between_rects(RectSimplifyContext& context) {
  simplify_rects(context);
  for (std::size_t count = 0; std::exchange(count, context.rects.size()) != context.rects.size();) {
    for (std::size_t index = 0; index < context.rects.size(); ++index) {
      if (const auto filler = filler_below(context.rects[index], context)) context.rects.push_back(*filler);
    }
  }
}

// Recuts the rectangles into horizontal bands.
void merge_side_by_side_rects(Rects& rects) {
  for (std::size_t index = 0; index < rects.size();) {
    const tagRECT rect = rects[index];
    const auto beside = std::ranges::find_if(
        rects, [&](const tagRECT& other) { return rect.h_overlap(other) == 0 && rect.v_overlap(other) > 0; });
    if (beside == rects.end()) {
      ++index;
      continue;
    }
    const tagRECT other = *beside;
    const tagRECT band{std::min(rect.left, other.left), std::max(rect.top, other.top),
                       std::max(rect.right, other.right), std::min(rect.bottom, other.bottom)};
    rects[index] = band;
    rects.erase(beside);
    for (const tagRECT& old : {rect, other}) {
      if (old.top < band.top) rects.push_back({old.left, old.top, old.right, band.top});
      if (old.bottom > band.bottom) rects.push_back({old.left, band.bottom, old.right, old.bottom});
    }
    index = 0;
  }
}

void transpose(RectSimplifyContext& context) {
  for (Rects* rects : {&context.rects, &context.obstacles, &context.columns}) {
    for (tagRECT& rect : *rects) rect = rect.transposed();
  }
  std::swap(context.dpi.x, context.dpi.y);
  context.transposed = !context.transposed;
  merge_side_by_side_rects(context.rects);
}

void remove_loose_thin_rects(Rects& rects) {
  const Rects all = rects;
  std::erase_if(rects, [&](const tagRECT& rect) {
    return rect.height() < min_loose_height &&
           (std::ranges::none_of(all, [&](const tagRECT& other) { return rests_on(other, rect); }) ||
            std::ranges::none_of(all, [&](const tagRECT& other) { return rests_on(rect, other); }));
  });
}

// Moves rectangles from `loose` to `zone`, starting at its last. None may touch the zone except where it hangs from.
void extend_chain(Rects& zone, Rects& loose) {
  const tagRECT from = zone.back();
  const auto chain = [&](bool downwards) {
    auto leftmost = loose.end();
    for (auto rect = loose.begin(); rect != loose.end(); ++rect) {
      if (!(downwards ? rests_on(from, *rect) : rests_on(*rect, from))) continue;
      if (std::ranges::any_of(zone, [&](const tagRECT& own) { return own != from && own.touches(*rect); })) continue;
      if (leftmost == loose.end() || rect->left < leftmost->left) leftmost = rect;
    }
    if (leftmost == loose.end()) return false;
    zone.push_back(*leftmost);
    loose.erase(leftmost);
    extend_chain(zone, loose);
    return true;
  };
  chain(true);
  while (!simplify_chain_once && (chain(true) || chain(false))) continue;
}

std::vector<Rects> group_rects_into_zones(Rects loose) {
  std::vector<Rects> zones;
  while (!loose.empty()) {
    const auto first = std::ranges::min_element(loose, {}, [](const tagRECT& r) { return std::pair(r.top, r.left); });
    zones.push_back({*first});
    loose.erase(first);
    extend_chain(zones.back(), loose);
  }
  return zones;
}

void align_zone_rect_edges(Rects& zone) {
  for (std::size_t index = 1; index < zone.size(); ++index) {
    const tagRECT upper = zone[index - 1];
    const tagRECT lower = zone[index];
    for (tagRECT& rect : std::span(zone).subspan(index - 1, 2)) {
      if (std::abs(upper.left - lower.left) < min_step) {
        rect.left = std::max(rect.left, std::min(std::max(upper.left, lower.left), rect.right - min_step));
      }
      if (std::abs(upper.right - lower.right) < min_step) {
        rect.right = std::min(rect.right, std::max(std::min(upper.right, lower.right), rect.left + min_step));
      }
    }
  }
}

bool is_found_graphic(const CZone& zone, const CPage& page) {
  return zone.type == ZONETYPE::graphic && was_found_by_engine(zone, page);
}

std::optional<std::pair<int, int>> first_overlapping_graphics(const CPage& page) {
  for (int first = 0; first < page.OCRZoneCount(); ++first) {
    const CZone& zone = page.OCRZone(first);
    if (!is_found_graphic(zone, page)) continue;
    for (int second = first + 1; second < page.OCRZoneCount(); ++second) {
      const CZone& other = page.OCRZone(second);
      if (is_found_graphic(other, page) && zone.bounds().overlaps(other.bounds()) &&
          IntersectRegions(zone.rects(), other.rects()) > 0) {
        return std::pair(first, second);
      }
    }
  }
  return std::nullopt;
}

void unite_zones(CPage& page, int first, int second) {
  Vorn_Shape shape(page.OCRZone(first).rects());
  for (const tagRECT& rect : page.OCRZone(second).rects()) shape.Insert(rect);
  const int first_part = page.OCRZoneCount();
  for (const Vorn_Shape& part : shape.ExtractShapes()) {
    CZone zone = page.OCRZone(first);
    zone.SetRects(part.GetRectArray());
    page.InsertOCRZone(-1, std::move(zone));
  }
  for (LETTER& letter : page.GetText()) {
    if (letter.zone != first && letter.zone != second) continue;
    int home = page.OCRZoneCount() - 1;
    while (home > first_part && !page.OCRZone(home).bounds().touches(letter.rect())) --home;
    letter.zone = static_cast<std::uint16_t>(home);
  }
  delete_empty_ocr_zone(page, second);
  delete_empty_ocr_zone(page, first);
}

}  // namespace

std::vector<Rects> simplify_graphic_zones(const PIXELS& image, std::span<const tagRECT> graphics,
                                          std::span<const tagRECT> obstacles, Resolution dpi) {
  const Rects rects = resolve_continuations(graphics);
  RectSimplifyContext context{.image = image,
                              .rects = rects,
                              .obstacles = {obstacles.begin(), obstacles.end()},
                              .columns = build_column_bands(rects, obstacles, dpi),
                              .dpi = dpi,
                              .textual_pdf = image.get_cpage() && image.get_cpage()->isTextualPdf()};
  fill_gaps_between_rects(context);
  transpose(context);
  fill_gaps_between_rects(context);
  transpose(context);
  fill_gaps_between_rects(context);

  remove_loose_thin_rects(context.rects);
  std::vector<Rects> zones = group_rects_into_zones(context.rects);
  for (Rects& zone : zones) align_zone_rect_edges(zone);
  return zones;
}

void resolve_graphic_zone_overlaps(CPage& page) {
  while (const auto pair = first_overlapping_graphics(page)) unite_zones(page, pair->first, pair->second);
}

void trim_thin_zone_rects(CPage& page) {
  for (CZone& zone : page.ocr_zones()) {
    if (!is_found_graphic(zone, page)) continue;
    std::span<const tagRECT> rects = zone.rects();
    if (rects.size() > 1 && rects.back().height() < min_end_height) rects = rects.first(rects.size() - 1);
    if (rects.size() > 1 && rects.front().height() < min_end_height) rects = rects.subspan(1);
    zone.SetRects(rects);
  }
}

}  // namespace zelk
