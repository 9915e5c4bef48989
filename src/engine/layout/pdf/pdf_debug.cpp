// Draws the debug pictures of a palette page.
#include "engine/layout/pdf/pdf_debug.h"

#include "engine/layout/pdf/zones/zone_map.h"
#include "host/base/threshold.h"
#include "host/services/debug_window.h"

namespace zelk {
namespace {

// Each switch starts at 0, so its window stays closed until the switch is set.
INT_THRESHOLD pparse_PDF_displayimg{"pparse_PDF_displayimg", 0};    // the image that is traced
INT_THRESHOLD pparse_PDF_displaymaps{"pparse_PDF_displaymaps", 0};  // the cell map, and the bands of a gradient
INT_THRESHOLD pparse_PDF_displayDecompPdfZones{"pparse_PDF_displayDecompPdfZones", 0};  // the host's tables
INT_THRESHOLD pparse_PDF_displayunion{"pparse_PDF_displayunion", 0};  // each graphic's outlines, united

// In each channel the full bit wins over the half bit. A bridged cell that also holds text gives
// 128, 255, 0. Blue passes the same bit twice, so it is either 255 or 0.
RGB8 colour_of_cell(Cell cell) {
  const auto level = [&](CellBit full, CellBit half) -> std::uint8_t {
    return cell.has(full) ? 255 : cell.has(half) ? 128 : 0;
  };
  return {level(CellBit::graphics, CellBit::bridged), level(CellBit::text, text_margin_bit),
          level(ruled_bit, ruled_bit)};
}

}  // namespace

void show_palette_page(const PIXELS& image) {
  if (pparse_PDF_displayimg) MANWIN::create_window("page_image", image)->update();
}

void show_zone_map(const CellMap& map) {
  if (!pparse_PDF_displaymaps) return;
  // One pixel stands for one cell. The depth of 24 bits lets the packed colour be stored as it is,
  // without a palette.
  PIXELS picture(map.width(), map.height(), 24);
  for (int y = 0; y < map.height(); ++y) {
    for (int x = 0; x < map.width(); ++x)
      picture.set_pixel(x, y, static_cast<int>(colour_of_cell(map.at(x, y)).packed()));
  }
  MANWIN::create_window("Maps (Red: graphics, green: text, blue: line", picture)->update();
}

void show_colour_bands(CImage& bands) {
  if (pparse_PDF_displaymaps) MANWIN::create_window("Color trans", PIXELS(&bands))->update();
}

// Draws the page's own zones in blue, rectangle by rectangle, and then the bounds of the given
// table zones in green. Green comes last, so it shows where the two coincide.
void show_table_zones(const CPage& page, std::span<const CZone> zones) {
  if (!pparse_PDF_displayDecompPdfZones) return;
  const auto window = MANWIN::create_window("zones", PIXELS(page.GetImage(IMAGEINDEX::preprocessed)));
  window->pen_color(MW_COLOR::blue);
  for (const CZone& zone : page.ocr_zones()) {
    for (const tagRECT& rect : zone.rects()) window->rectangle(rect);
  }
  window->pen_color(MW_COLOR::green);
  for (const CZone& zone : zones) {
    if (zone.type == ZONETYPE::table) window->rectangle(zone.bounds());
  }
  // The window is updated once, after both sets are drawn.
  window->update();
}

void show_outline_union(const PIXELS& filled) {
  if (pparse_PDF_displayunion) MANWIN::create_window("union_poly_steps", filled)->update();
}

}  // namespace zelk
