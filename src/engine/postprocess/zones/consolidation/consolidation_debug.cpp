// Outlines each zone in the colour of its verdict.
#include "engine/postprocess/zones/consolidation/consolidation_debug.h"

#include "engine/postprocess/zones/consolidation/zone_list.h"
#include "host/base/threshold.h"
#include "host/image/pixels.h"
#include "host/services/debug_window.h"

namespace zelk {
namespace {

BOOL_THRESHOLD zconv_debug_displaypcon{"zconv_debug_displaypcon", false};  // draws a debug picture

constexpr MW_COLOR lilac{19};

MW_COLOR verdict_colour(ZoneKind verdict, const CZone& zone) {
  if (verdict == ZoneKind::graphics) return zone.type == ZONETYPE::graphic ? MW_COLOR::blue : lilac;
  return verdict == ZoneKind::noise ? MW_COLOR::red : MW_COLOR::green;
}

}  // namespace

void show_zones_after_pcon(const PconZoneList& list) {
  if (!zconv_debug_displaypcon) return;
  const auto window = MANWIN::create_window("Zones after PCON (red: noise, lilac: changed to graphics, blue: graphics",
                                            PIXELS(list.page().GetImage(IMAGEINDEX::recognition)));
  for (int index = 0; index < list.page().OCRZoneCount(); ++index) {
    const CZone& zone = list.page().OCRZone(index);
    window->pen_color(verdict_colour(list.records()[index].kind, zone));
    for (const tagRECT& rect : zone.rects()) window->rectangle(rect);
  }
  window->update();
}

}  // namespace zelk
