// The graphic zones are taken off the page, and rebuilt from their area less everything else.
#include "engine/face/results/simplify_zones.h"

#include <algorithm>
#include <optional>

#include "engine/geometry/rects/polygon_rects.h"
#include "engine/geometry/rects/rect_algebra.h"
#include "engine/postprocess/lines/line_view.h"
#include "engine/postprocess/zones/graphics/graphic_simplify.h"
#include "engine/postprocess/zones/zone_letters.h"
#include "engine/postprocess/zones/zone_placement.h"
#include "host/services/errors.h"
#include "host/services/settings.h"

namespace zelk {
namespace {

BOOL_THRESHOLD zone_NewCon{"zone_NewCon", true};  // simplifies the outlines of zones

// A page is one picture when graphics cover this share of it and few zones lie beside them.
constexpr double picture_page_share = 0.77;
constexpr int picture_page_zones_beside = 20;
// Graphics that have an area to themselves take all of it once they cover more than one part in this many.
constexpr int lone_graphic_divisor = 8;
// At 300 dpi this keeps graphics 7 pixels away from zones and frame borders.
constexpr int clearance_divisor = 40;  // of an inch

bool is_engines_graphic(const CZone& zone) {
  return zone.type == ZONETYPE::graphic && !zone.flags.has_any({ZoneFlag::from_user, ZoneFlag::tagged});
}

// Turned graphics stay on the page during the rebuild and act as obstacles, yet they still count
// as graphics in holds_only_graphics.
bool is_to_be_rebuilt(const CZone& zone) { return is_engines_graphic(zone) && !zone.flags.has(ZoneFlag::turned); }

// Has to run before take_graphics_off, as it measures the zones that are removed there. On a page
// of 1000 by 1000, graphics must add up to more than 770,000 pixels, with at most 19 zones outside
// their common box.
bool is_picture_page(const CPage& page, const tagRECT& bounds) {
  double area = 0;
  tagRECT graphics;
  for (const CZone& zone : page.ocr_zones()) {
    if (!is_to_be_rebuilt(zone)) continue;
    for (const tagRECT& rect : zone.rects()) area += static_cast<double>(rect.area());
    graphics |= zone.bounds();
  }
  const auto lies_beside = [&](const CZone& zone) { return !zone.bounds().overlaps(graphics); };
  return area > picture_page_share * static_cast<double>(bounds.area()) &&
         std::ranges::count_if(page.ocr_zones(), lies_beside) < picture_page_zones_beside;
}

std::vector<tagRECT> take_graphics_off(CPage& page) {
  std::vector<tagRECT> rects;
  for (int index = 0; index < page.OCRZoneCount();) {
    // The rectangles are copied before the zone goes. After a deletion the index stays, because
    // the next zone has moved into its place.
    if (const CZone& zone = page.OCRZone(index); is_to_be_rebuilt(zone)) {
      rects.insert(rects.end(), zone.rects().begin(), zone.rects().end());
      delete_zone_with_letters(page, index);
    } else {
      ++index;
    }
  }
  return rects;
}

std::vector<tagRECT> zones_and_frame_borders(const CPage& page, const tagRECT& bounds) {
  std::vector<tagRECT> rects;
  for (const CZone& zone : page.ocr_zones()) rects.insert(rects.end(), zone.rects().begin(), zone.rects().end());
  for (const CELL_INFO& page_frame : page.frames()) {
    // The two views show all four sides as top and bottom in turn. A side without a border still
    // gives a strip of one pixel each way, so graphics are also cut along invisible cell edges.
    for (const LineView view : {vertical_view, horizontal_view}) {
      const CELL_INFO frame = view(page_frame);
      for (const auto& [y, border] : {std::pair{frame.rect.top, frame.top}, {frame.rect.bottom, frame.bottom}}) {
        const int half = std::max(border.width / 2, 1);
        rects.push_back(view(tagRECT{frame.rect.left, y - half, frame.rect.right, y + half}) & bounds);
      }
    }
  }
  return rects;
}

// The graphics of a rendered page are exact, so much thinner pieces of them are believed.
SliverLimits sliver_limits(Resolution dpi, bool textual_pdf) {
  // At 300 dpi the limit is 10 pixels for a rendered page and 60 for others.
  const int parts_of_inch = textual_pdf ? 30 : 5;
  const int max_aspect = textual_pdf ? 100 : 20;
  return {dpi.x / parts_of_inch, dpi.y / parts_of_inch, max_aspect, max_aspect};
}

std::vector<tagRECT> clear_of(std::span<const tagRECT> graphics, std::span<const tagRECT> obstacles, Resolution dpi,
                              bool textual_pdf) {
  const RectDifference rest =
      subtract_rects_with_margin(graphics, obstacles, dpi.x / clearance_divisor, dpi.y / clearance_divisor);
  // Graphics that no obstacle touched keep their rectangles and are not held to the sliver limits.
  return rest.changed ? merge_rect_list(rest.rects, sliver_limits(dpi, textual_pdf)) : rest.rects;
}

// None when anything but graphics reaches into `area`.
std::optional<std::int64_t> graphic_zone_overlap_area(const CPage& page, const tagRECT& area) {
  std::int64_t covered = 0;
  for (const CZone& zone : page.ocr_zones()) {
    // Goes by bounds, so a text zone whose outline only bends around the area still rules it out.
    if (!zone.bounds().overlaps(area)) continue;
    if (!is_engines_graphic(zone)) return std::nullopt;
    covered += IntersectRegions(zone.rects(), {&area, 1});
  }
  return covered;
}

bool holds_only_graphics(const CPage& page, const tagRECT& area) {
  // For an area of 800 by 800, graphics must cover more than 80,000 pixels. Other content in the
  // area gives 0, which never passes.
  return graphic_zone_overlap_area(page, area).value_or(0) > area.area() / lone_graphic_divisor;
}

// Deletes without looking at types, so holds_only_graphics must have accepted the area. The first
// zone inside is stretched over it and later ones are removed; if the stretching fails, the next
// zone is tried.
void make_one_graphic(CPage& page, const tagRECT& area) {
  bool made = false;
  for (int index = 0; index < page.OCRZoneCount(); ++index) {
    if (!area.contains(page.OCRZone(index).bounds())) continue;
    if (made) {
      delete_zone_with_letters(page, index--);
    } else {
      made = page.SetOCRZoneRect(index, area);
    }
  }
  // Backwards, so a deletion does not shift the frames still to be looked at.
  for (int index = page.FrameCount() - 1; index >= 0; --index) {
    if (area.contains(page.Frame(index).rect)) page.DeleteFrame(index);
  }
}

void unite_framed_graphics(CPage& page) {
  for (int index = 0; index < page.FrameCount();) {
    const tagRECT inside = inside_borders(page.Frame(index));
    if (!holds_only_graphics(page, inside)) {
      ++index;
      continue;
    }
    page.DeleteFrame(index);
    const auto goes_too = [&](const CELL_INFO& frame) { return inside.contains(frame.rect); };
    // make_one_graphic will delete these frames too, so they are counted first, with the same
    // test. If two of the frames before index 5 lie inside, the next unseen frame will be at 3.
    index -= static_cast<int>(std::ranges::count_if(page.frames().first(index), goes_too));
    make_one_graphic(page, inside);
  }
}

void cut_lines_at(CPage& page, const tagRECT& graphic, Resolution dpi) {
  for (int index = 0; index < page.LineCount();) {
    const LineView view = LineView::along(page.Line(index));
    RLINE line = view(page.Line(index));
    const tagRECT rect = view(graphic);
    const int top = std::min(line.y1, line.y2) - line.width / 2;
    const int bottom = std::max(line.y1, line.y2) + line.width / 2;
    if (line.x1 >= rect.right || line.x2 <= rect.left || top >= rect.bottom || bottom <= rect.top) {
      ++index;
      continue;
    }
    page.DeleteLine(index);
    line.y2 = line.y1;
    for (const RLINE& part : {line_part(line, line.x1, rect.left), line_part(line, rect.right, line.x2)}) {
      // Pieces take the place of the deleted line, and the index steps past them to the next line.
      // If both are too short, it already points there.
      if (part.x2 - part.x1 > static_cast<int>(view(dpi).x * zone_minrulelength)) page.InsertLine(index++, view(part));
    }
  }
}

// Takes graphic zones of any origin, the user's included. Each rectangle also sees the pieces left
// by the ones before it.
void cut_lines_at_graphics(CPage& page, Resolution dpi) {
  for (const CZone& zone : page.ocr_zones()) {
    if (zone.type != ZONETYPE::graphic) continue;
    for (const tagRECT& rect : zone.rects()) cut_lines_at(page, rect, dpi);
  }
}

// False when no graphics are left.
bool rebuild_graphic_zones(CPage& page, const CImage& image, const PIXELS& page_image) {
  const bool picture_page = is_picture_page(page, image.bounds());
  std::vector<tagRECT> graphics = take_graphics_off(page);
  if (picture_page) graphics = {image.bounds()};
  // Collected after the graphics are off, or they would be subtracted from themselves. On a
  // picture page, the whole page less these obstacles becomes the graphic.
  const std::vector<tagRECT> obstacles = zones_and_frame_borders(page, image.bounds());
  if (!graphics.empty()) graphics = clear_of(graphics, obstacles, image.resolution(), page.isTextualPdf());
  if (graphics.empty()) return false;

  for (const auto& rects : simplify_graphic_zones(page_image, graphics, obstacles, image.resolution())) {
    CZone zone;
    zone.type = ZONETYPE::graphic;
    zone.SetRects(rects);
    page.InsertOCRZone(-1, std::move(zone));
  }
  trim_thin_zone_rects(page);
  return true;
}

}  // namespace

void SimplifyZones(CPage& page, const PIXELS& page_image) {
  if (!zone_NewCon) return;
  // In these cases the zones are not rebuilt: only their overlaps are resolved and thin parts
  // trimmed, and lines and frames stay as they are.
  if (img_textongraphic != 0 || page.GetImage(IMAGEINDEX::palette)) {
    resolve_graphic_zone_overlaps(page);
    trim_thin_zone_rects(page);
    return;
  }
  const CImage* bilevel = ImgGetImg(page, IMAGEINDEX::bilevel);
  const CImage* image = ImgGetImg(page, IMAGEINDEX::recognition);
  if (!image) image = bilevel;
  if (!image) {
    kRecSetError(RECERR::no_image);
    return;
  }

  if (!rebuild_graphic_zones(page, *image, page_image)) return;
  // The order matters: framed graphics are united from the rebuilt zones, and lines are cut last,
  // against the final outlines. Without a bilevel image, only the uniting is done.
  unite_framed_graphics(page);
  if (!bilevel) return;
  if (page.UserZoneCount() == 0 && holds_only_graphics(page, bilevel->bounds())) {
    make_one_graphic(page, bilevel->bounds());
  }
  cut_lines_at_graphics(page, bilevel->resolution());
}

}  // namespace zelk
