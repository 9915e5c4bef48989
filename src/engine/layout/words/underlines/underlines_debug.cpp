/*
 * Draws two debug pictures. One opens its own window, framing the replaced clumps in red and
 * plotting the traced region in green; the other draws into the caller's window a line fitted to
 * the clumps' main strokes.
 */
#include "engine/layout/words/underlines/underlines_debug.h"

#include "engine/geometry/measure/plot.h"
#include "engine/geometry/region/region.h"
#include "engine/layout/words/underlines/stroke_profiles.h"
#include "host/image/pixels.h"
#include "host/services/debug_window.h"

namespace zelk {
namespace {

INT_THRESHOLD pparse_display_rechecklines{"pparse_display_rechecklines", 0};  // draws a debug picture

}  // namespace

void show_retracing(const PIXELS& image, std::span<CLUMP* const> replaced, const POLY_REGN& traced) {
  if (!pparse_display_rechecklines) return;
  const auto window = MANWIN::create_window("recheck_lines", image);
  window->pen_color(MW_COLOR::red);
  for (const CLUMP* clump : replaced) window->rectangle(clump->box.grown(1, 1));
  plot_full_polygon(traced, *window, MW_COLOR::green);
}

void show_stroke_row_fit(const BK_LINE& line, MANWIN& window) {
  CLMS fit;
  for (const CLUMP& clump : line.clumps) {
    // A clump without a single main stroke yields 0 and adds no point to the fit.
    const int row = strongest_stroke_row(clump).value_or(0);
    if (row > 0) fit.Add((clump.box.left + clump.box.right) / 2.0, row);
  }
  // One point cannot fix a slope.
  if (fit.count() < 2) return;
  const auto [slope, intercept] = fit.Calc();
  window.pen_color(MW_COLOR::green);
  window.line({line.left, slope * line.left + intercept}, {line.right, slope * line.right + intercept});
}

}  // namespace zelk
