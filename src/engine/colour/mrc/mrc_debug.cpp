// What the MRC steps write into the debug folder.
#include "engine/colour/mrc/mrc_debug.h"

#include <string>

#include "engine/colour/save_names.h"
#include "engine/layout/decomp/tunables.h"
#include "engine/run/tunables.h"
#include "host/image/pixels.h"
#include "host/page/page.h"
#include "host/services/debug_window.h"
#include "host/services/files.h"

namespace zelk {

// The switch is tested here, so the steps can call this at any time, and nothing is written while
// it is off.
void save_layer_picture(std::string_view name, const CImage& image) {
  if (imf_MRC_savelayers) image.Save(debug_path(name) + ".png");
}

void save_step_picture(std::string_view name, const CImage& image) {
  if (mrc_showsteps) image.Save(debug_path(name) + ".png");
}

void save_leftover_picture(const CPage& page, const CImage& leftover) {
  // A page without a path still needs a source for the file name, so "scanned" takes its place.
  const char* source = page.GetPathName() ? page.GetPathName() : "scanned";
  leftover.Save(debug_path(expand_save_name_template("*_leftover.png", source, page.GetPageNumber())));
}

void show_rects(std::string_view title, const CImage& image, std::span<const tagRECT> rects) {
  PIXELS backdrop;
  // The window's backdrop is filled from a copy, which leaves `image` untouched. The rectangles
  // must be in pixels of that image.
  backdrop.assign(CImage(image));
  const auto window = MANWIN::create_window(title, backdrop);
  window->pen_color(MW_COLOR::red);
  for (const tagRECT& rect : rects) window->rectangle(rect);
}

}  // namespace zelk
