// Masks painted from a region's polygon or from the page's zones.

#include "engine/geometry/region/image_masks.h"

#include <algorithm>

#include "host/page/page.h"

namespace zelk {
namespace {

template <class Fill>
void fill_between_runs(std::span<const I2COORD> runs, int left, int right, Fill fill) {
  int from = left;
  for (const I2COORD run : runs) {
    const int to = std::min<int>(run.x, right);
    if (from < to) fill(from, to);
    from = std::max<int>(from, run.y);
  }
  if (from < right) fill(from, right);
}

// Where zones overlap, the one of the later pass decides; within a pass, the later zone.
constexpr int zone_pass_count = 4;

struct ZoneEffect {
  int pass;
  bool allows;
};

std::optional<ZoneEffect> effect_of(const CZone& zone) {
  switch (zone.type) {
    case ZONETYPE::automatic:
      return ZoneEffect{0, true};
    case ZONETYPE::graphic:
      return ZoneEffect{1, false};
    case ZONETYPE::text:
      return ZoneEffect{2, !zone.is_barcode()};
    case ZONETYPE::table:
    case ZONETYPE::form:
      return ZoneEffect{2, true};
    case ZONETYPE::ignore:
    case ZONETYPE::vertical_text:
    case ZONETYPE::left_text:
    case ZONETYPE::right_text:
      return ZoneEffect{3, false};
    default:
      return std::nullopt;
  }
}

void paint_zone(PIXELS& mask, const CZone& zone, bool allows) {
  for (const tagRECT& rect : zone.rects()) mask.fill(rect, allows ? 1 : 0);
}

}  // namespace

void make_marginsb(POLY_VECT_RUN_IT& polygon, std::uint8_t* row, bool fill, int left, int right, int y) {
  fill_between_runs(polygon.scan_line(y), left, right, [&](int from, int to) { fill_bits(row, from, to, fill); });
}

void make_margins(POLY_VECT_RUN_IT& polygon, std::uint8_t* row, std::uint8_t fill, int left, int right, int y) {
  fill_between_runs(polygon.scan_line(y), left, right,
                    [&](int from, int to) { std::fill(row + (from - left), row + (to - left), fill); });
}

void or_bitmap_rect(PIXELS& destination, const PIXELS& source, const tagRECT& area) {
  const tagRECT part = area & destination.get_cimage()->bounds() & source.get_cimage()->bounds();
  if (part.is_empty()) return;
  const int first = part.left / 8;
  const int last = (part.right - 1) / 8;
  const int first_bits = 0xFF >> part.left % 8;
  const int last_bits = 0xFF << (7 - (part.right - 1) % 8);
  for (int y = part.top; y < part.bottom; ++y) {
    const std::uint8_t* from = source.row(y);
    std::uint8_t* to = destination.row(y);
    for (int i = first; i <= last; ++i) {
      to[i] |= static_cast<std::uint8_t>(from[i] & (i == first ? first_bits : 0xFF) & (i == last ? last_bits : 0xFF));
    }
  }
}

void make_region_mask(const PIXELS& image, const POLY_VECT& region, PIXELS& mask) {
  const bool white = image.black_pixel_value() == 0;
  if (mask.empty()) mask.allocate(image.x_size(), image.y_size(), 1, image.x_resolution(), image.y_resolution(), white);

  const tagRECT area = to_rect(region.box) & image.get_cimage()->bounds();
  const int first_byte = area.left / 8;
  const int end_byte = (area.right + 7) / 8;
  POLY_VECT_RUN_IT scanner(region, true);
  for (int y = area.top; y < area.bottom; ++y) {
    std::copy(image.row(y) + first_byte, image.row(y) + end_byte, mask.row(y) + first_byte);
    make_marginsb(scanner, mask.row(y), white, 8 * first_byte, 8 * end_byte, y);
  }
}

std::optional<PIXELS> make_zone_mask(const PIXELS& image) {
  const CPage* page = image.get_cpage();
  if (!page) return std::nullopt;
  const PageDescriptor descriptor = page->GetPageDescriptor();
  if (descriptor.automatic() && page->user_zones().empty() && page->ocr_zones().empty()) return std::nullopt;

  PIXELS mask(image.x_size(), image.y_size(), 1);
  mask.fill(descriptor == user_zones_only_page ? 0 : 1);
  for (int pass = 0; pass < zone_pass_count; ++pass) {
    for (const CZone& zone : page->user_zones()) {
      if (const auto effect = effect_of(zone); effect && effect->pass == pass) paint_zone(mask, zone, effect->allows);
    }
  }
  for (const CZone& zone : page->ocr_zones()) {
    if (zone.type == ZONETYPE::text && zone.is_barcode()) paint_zone(mask, zone, false);
  }
  return mask;
}

}  // namespace zelk
