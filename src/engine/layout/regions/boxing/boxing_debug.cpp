/*
 * Draws debug pictures of the pieces of a graphic and raises a break point labelled with a
 * region's left and top; each drawing function returns at once unless its display switch is set.
 */
#include "engine/layout/regions/boxing/boxing_debug.h"

#include <array>
#include <string>

#include "engine/geometry/measure/plot.h"
#include "engine/layout/regions/boxing/tunables.h"
#include "engine/model/word/word_debug.h"

namespace zelk {
namespace {

constexpr tagRECT letter_page{0, 0, 2501, 3301};
constexpr std::array piece_colours{3, 6, 7, 8, 5, 17, 4, 19};

}  // namespace

void show_split_graphic(const POLY_BASE_LIST& pieces) {
  // A single piece means that nothing was split, so no window is opened for it.
  if (!boxize_display_split_graphics || pieces.has_one_member()) return;
  const auto window = create_page_image_window("not connected block");
  if (!window) return;
  std::size_t index = 0;
  for (const POLY_BASE& piece : pieces) {
    // The index wraps round the eight colours, so the ninth piece is drawn in the first colour, 3,
    // again.
    plot_polygon(piece, *window, MW_COLOR{piece_colours[index++ % piece_colours.size()]});
  }
}

void show_graphic_bands(const POLY_REGN& graphic) {
  if (!boxize_display_pieces) return;
  MANWIN window("box", letter_page);
  plot_polygon(graphic, window, MW_COLOR::green);
  // The pen changes only after the polygon is drawn, which sets the blue bands off from the green
  // outline.
  window.pen_color(MW_COLOR::blue);
  for (const TEXT_LINE& band : graphic.textlines) window.rectangle(band.box);
}

void show_graphic_pieces(const POLY_BASE_LIST& pieces) {
  if (!boxize_display_pieces) return;
  MANWIN window("box", letter_page);
  for (const POLY_BASE& piece : pieces) plot_polygon(piece, window, MW_COLOR::green);
}

void break_at_region(const char* title, const POLY_REGN& region) {
  show_brk(4, title, (std::to_string(region.box.left) + "," + std::to_string(region.box.top)).c_str());
}

}  // namespace zelk
