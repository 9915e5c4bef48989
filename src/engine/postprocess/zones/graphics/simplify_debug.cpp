// Outlines the rectangles on the page; transposed ones are not shown.
#include "engine/postprocess/zones/graphics/simplify_debug.h"

#include "engine/postprocess/zones/graphics/simplify_rects.h"
#include "host/base/threshold.h"
#include "host/services/debug_window.h"

namespace zelk {
namespace {

// For debugging: pictures, files and log entries.
BOOL_THRESHOLD simplify_display{"simplify_display", false};
BOOL_THRESHOLD simplify_display_steps{"simplify_display_steps", false};

}  // namespace

void show_graphic_rects(const char* title, const RectSimplifyContext& context) {
  if (context.transposed || !(simplify_display || simplify_display_steps)) return;
  const auto window = MANWIN::create_window(title, context.image);
  window->pen_color(MW_COLOR::red);
  for (const tagRECT& rect : context.rects) window->rectangle(rect);
  window->update();
}

void show_simplify_step(const RectSimplifyContext& context) {
  if (simplify_display_steps) show_graphic_rects("Graphic zones (next step)", context);
}

}  // namespace zelk
