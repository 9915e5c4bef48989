/*
 * Shows the blanked page and the line mask in debug windows when the switch is on, leaving out a
 * mask that is skipped.
 */
#include "engine/postprocess/zones/parse_masks_debug.h"

#include "host/image/pixels.h"
#include "host/services/debug_window.h"

namespace zelk {

void show_parse_masks(CImage& image, ParseMask& mask) {
  if (!zconv_debug_displaytempimage) return;
  MANWIN::create_window("Pageparse image", PIXELS(&image))->update();
  if (!mask.skip_lines) MANWIN::create_window("Mask image", PIXELS(&mask.image))->update();
}

}  // namespace zelk
