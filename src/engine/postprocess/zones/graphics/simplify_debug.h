// Pictures of the graphic rectangles while they are simplified, each behind its switch.
#pragma once

namespace zelk {

struct RectSimplifyContext;

void show_graphic_rects(const char* title, const RectSimplifyContext& context);
void show_simplify_step(const RectSimplifyContext& context);

}  // namespace zelk
