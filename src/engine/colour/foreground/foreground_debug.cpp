/*
 * Draws the results of the text colour stage over the black and white page, for words and for
 * table cells. Each display function returns at once unless its switch is on; otherwise it
 * repaints a 24-bit copy of the page area by area, and puts the numbers into a separate window.
 * Nothing is written back to the page or the runs.
 */
#include "engine/colour/foreground/foreground_debug.h"

#include <string>

#include "engine/colour/colour_debug.h"
#include "host/image/pixels.h"
#include "host/services/debug_window.h"
#include "host/services/log.h"

namespace zelk {
namespace {

// For debugging: pictures, files and log entries.
BOOL_THRESHOLD foreground_display_lettercolors{"foreground_display_lettercolors", false};
BOOL_THRESHOLD foreground_display_cellcolors{"foreground_display_cellcolors", false};

// Repaints an area of a picture that is black on white.
void repaint(CImage& picture, const CImage& ink, const tagRECT& area, Colour text, Colour ground) {
  for (int y = area.top; y < area.bottom; ++y) {
    for (int x = area.left; x < area.right; ++x)
      picture.SetPixel(x, y, static_cast<int>(ink.GetPixel(x, y) ? text : ground));
  }
}

// A window has only a few pens, so the labels cannot go into the picture of the colours.
std::unique_ptr<MANWIN> label_window(std::string_view title, const CImage& ink, float text_size) {
  PIXELS backdrop;
  // The window gets a copy, so the caller's image stays as it is.
  backdrop.assign(CImage(ink));
  std::unique_ptr<MANWIN> window = MANWIN::create_window(title, backdrop);
  window->pen_color(MW_COLOR::red);
  window->text_color(MW_COLOR::blue);
  window->text_size(text_size);
  return window;
}

// Cell 3 in pure red reads "3:255,0,0", and without a colour "3: undef".
std::string cell_label(int number, Colour fill) {
  const auto [red, green, blue] = RGB8::from_packed(fill);
  return is_colour(fill) ? formatted("%d:%d,%d,%d", number, red, green, blue) : formatted("%d: undef", number);
}

}  // namespace

void Display_run_colors(const CForeground& source, std::span<const ColourRun> runs, std::string_view title) {
  CImage picture;
  // The switch is tested first, so no picture is converted while it is off.
  if (!foreground_display_lettercolors || !picture.ConvertImageArea(source.ocr_image, 24)) return;
  const auto labels = label_window(title, source.ocr_image, 10);
  // Numbers are positions in `runs`, so a word keeps its number in the pictures before and after
  // consolidation.
  for (int number = 0; const ColourRun& run : runs) {
    repaint(picture, source.ocr_image, run.rect, run.colour.packed(), run.background.packed());
    labels->rectangle(run.rect);
    labels->text(I2COORD(run.rect.centre_x(), run.rect.top), std::to_string(number++));
  }
  display_pixels_image(picture, nullptr, title);
}

void Display_cell_colors(const CPage& page) {
  constexpr Colour magenta = rgb_colour(255, 25, 255);
  const CImage* ink = page.GetImage(IMAGEINDEX::bilevel);
  CImage picture;
  // A page without a bilevel image has nothing to repaint, and is passed over.
  if (!foreground_display_cellcolors || !ink || !picture.ConvertImageArea(*ink, 24)) return;
  constexpr int label_size = 40;
  const auto labels = label_window("Cell colors", *ink, label_size);
  for (const CZone& zone : page.ocr_zones()) {
    if (!is_table_zone(zone)) continue;
    // Numbering starts again at 0 in each table, as the cell numbers of SetCellColor do.
    for (int number = 0; const CELL_INFO& cell : zone.table->cells()) {
      // Cell rectangles are relative to their table, the picture to the page.
      const tagRECT area = cell.rect.moved(zone.bounds().left, zone.bounds().top);
      // White cells of a white table are magenta too, since they are stored without a colour.
      repaint(picture, *ink, area, black_colour, is_colour(cell.fill) ? cell.fill : magenta);
      labels->text(I2COORD(area.left, area.top + label_size), cell_label(number++, cell.fill));
    }
  }
  display_pixels_image(picture, nullptr, "Cell colors");
}

}  // namespace zelk
