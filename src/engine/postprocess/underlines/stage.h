// Decides what the horizontal lines among the text are: underlines, strike-throughs or leaders.
#pragma once

#include "engine/geometry/outline/outline_node.h"

namespace zelk {

class CPage;
class PIXELS;

struct UnderlineOptions {
  bool textual_pdf = false;
  bool form_mode = false;     // any of the modes of post-processing
  bool palette_page = false;  // located by the palette parse
};

// Changes the page's letters and the kind of the page lines that underline. `tree` may be null; `image` is only the
// background of the debug windows.
void find_underlines_and_leaders(CPage& page, const PIXELS& image, const POLY_BASE_LIST* tree,
                                 UnderlineOptions options);

}  // namespace zelk
