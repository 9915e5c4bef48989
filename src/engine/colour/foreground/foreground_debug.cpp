#include "engine/colour/foreground/foreground_debug.h"

#include "engine/colour/colour_debug.h"

namespace zelk {
namespace {

BOOL_THRESHOLD foreground_display_lettercolors{"foreground_display_lettercolors", false};
BOOL_THRESHOLD foreground_display_cellcolors{"foreground_display_cellcolors", false};

// Repaints an area of a picture that is black on white.
void repaint(CImage& picture, const CImage& ink, const tagRECT& area, Colour text, Colour ground) {
  for (int y = area.top; y < area.bottom; ++y) {
    for (int x = area.left; x < area.right; ++x)
      picture.SetPixel(x, y, static_cast<int>(ink.GetPixel(x, y) ? text : ground));
  }
}

}  // namespace

void Display_run_colors(const CForeground& source, std::span<const ColourRun> runs, std::string_view title) {
  CImage picture;
  if (!foreground_display_lettercolors || !picture.ConvertImageArea(source.ocr_image, 24)) return;
  for (const ColourRun& run : runs)
    repaint(picture, source.ocr_image, run.rect, run.colour.packed(), run.background.packed());
  display_pixels_image(picture, nullptr, title);
}

void Display_cell_colors(const CPage& page) {
  constexpr Colour magenta = rgb_colour(255, 25, 255);
  const CImage* ink = page.GetImage(IMAGEINDEX::bilevel);
  CImage picture;
  if (!foreground_display_cellcolors || !ink || !picture.ConvertImageArea(*ink, 24)) return;
  for (const CZone& zone : page.ocr_zones()) {
    if (!is_table_zone(zone)) continue;
    for (const CELL_INFO& cell : zone.table->cells()) {
      const tagRECT area = cell.rect.moved(zone.bounds().left, zone.bounds().top);
      repaint(picture, *ink, area, black_colour, is_colour(cell.fill) ? cell.fill : magenta);
    }
  }
  display_pixels_image(picture, nullptr, "Cell colors");
}

}  // namespace zelk
