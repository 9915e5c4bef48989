// Finds the imagettes of a page and cuts them out.
#include "engine/colour/mrc/imagettes.h"

#include <utility>

#include "engine/colour/mrc/colour_map.h"
#include "engine/colour/mrc/mask_ops.h"
#include "engine/colour/mrc/mrc_debug.h"
#include "engine/geometry/rects/polygon_rects.h"
#include "engine/geometry/region/region.h"
#include "host/image/components.h"
#include "host/image/image_ops.h"
#include "host/page/page.h"

namespace zelk {
namespace {

// A coloured bar behind a heading or along a margin. A large tint loses nothing in the background, but a narrow one
// would be mostly blurred edge.
bool is_colour_bar(const POLY_REGN& region) {
  // Both sides need 10 pixels. Up to a height of 120 the width is then free; above that it must
  // exceed ten times the height, so 2000 by 150 is a bar and 1000 by 150 is not.
  constexpr int min_side = 10;
  constexpr int max_height = 120;
  constexpr int min_elongation = 10;
  if (region.type == REGN_TYPE::GRPH || region.type == REGN_TYPE::PICT) return false;
  const int width = region.box.width();
  const int height = region.box.height();
  return region.region_flag(REGN_FLAGS::color_container) && std::min(width, height) >= min_side &&
         (height <= max_height || width > min_elongation * height);
}

// The arms of an L-shaped bar are cut apart, or its imagette would be mostly empty.
bool bands_belong_together(const tagRECT& a, const tagRECT& b) {
  // Neither band may be more than three times as wide as the other: 300 and 100 stay together, 300
  // and 80 are cut apart.
  constexpr int ratio = 3;
  return a.left <= ratio * b.right && b.left <= ratio * a.right && a.width() <= ratio * b.width() &&
         b.width() <= ratio * a.width();
}

void add_banded_imagettes(std::span<const tagRECT> bands, std::vector<Imagette>& imagettes) {
  for (std::size_t i = 0; i < bands.size(); ++i) {
    // Each band is compared with the one just before it, not with the whole imagette. The test for
    // the first band keeps a region from growing the last imagette of the region before it.
    if (i == 0 || !bands_belong_together(bands[i - 1], bands[i])) imagettes.emplace_back();
    imagettes.back().bounds |= bands[i];
    imagettes.back().rects.push_back(bands[i]);
  }
}

bool is_solid_blot(const CImage& ink, const tagRECT& box) {
  constexpr int max_speck = 10;
  constexpr int min_percent = 61;
  // The size test comes first and so also keeps the division from an empty box. A box of 20 by 20
  // needs 244 ink pixels: 24400 / 400 is 61, while 243 gives 60. All ink in the box counts, even
  // that of another component.
  return std::min(box.width(), box.height()) > max_speck &&
         100 * std::int64_t{ImageHistogram(ink, &box)[1]} / box.area() >= min_percent;
}

}  // namespace

std::vector<Imagette> imagettes_of_zones(const CPage& page) {
  std::vector<Imagette> imagettes;
  // Both shapes are needed later: the picture is cut out by the bounds, but the masks are set from
  // the rectangles.
  for (const CZone& zone : page.ocr_zones()) {
    if (zone.type == ZONETYPE::graphic)
      imagettes.push_back({zone.bounds(), {zone.rects().begin(), zone.rects().end()}});
  }
  return imagettes;
}

std::vector<Imagette> imagettes_of_regions(const POLY_BASE_ILIST& other_regions, std::vector<tagRECT> colour_map) {
  constexpr int min_side = 2;
  std::vector<Imagette> imagettes;
  for (const POLY_REGN& region : only<POLY_REGN>(other_regions)) {
    if (!is_colour_bar(region)) continue;
    std::vector<tagRECT> shape = Poly2Shape(region);
    // A bar that is a single rectangle joins the colour map and becomes an imagette with the map's
    // areas below. One of several rectangles is split into bands and added at once.
    if (shape.size() == 1) {
      add_rects_without_overlap(colour_map, std::move(shape));
    } else {
      add_banded_imagettes(shape, imagettes);
    }
  }
  for (const tagRECT& area : colour_map) {
    if (std::min(area.width(), area.height()) >= min_side) imagettes.push_back({area, {area}});
  }
  return imagettes;
}

void add_leftover_imagettes(CImage& leftover, std::vector<Imagette>& imagettes) {
  // The imagettes found so far are cleared before the search, so that their ink does not give a
  // second imagette. The caller's `leftover` stays changed.
  erase_from_mask(leftover, make_imagette_mask(leftover, imagettes));
  save_step_picture("selxor2", leftover);
  for (const Component& blot : Components(leftover)) {
    if (is_solid_blot(leftover, blot.box)) imagettes.push_back({blot.box, {blot.box}});
  }
}

CImage make_imagette_mask(const CImage& selector, std::span<const Imagette> imagettes) {
  CImage mask = blank_mask_like(selector);
  for (const Imagette& imagette : imagettes) {
    for (const tagRECT& rect : imagette.rects) mask.nsW32_SetRect(&rect);
  }
  return mask;
}

std::vector<PageLayer> make_imagette_layers(const CImage& picture, const CImage& selector,
                                            std::span<const Imagette> imagettes) {
  // The widths alone give the factor, which then serves for both directions. A picture 2400 wide
  // and a selector 1200 wide give 2.
  const double factor = static_cast<double>(picture.width()) / selector.width();
  std::vector<PageLayer> layers;
  for (const Imagette& imagette : imagettes) {
    PageLayer layer{.kind = MrcLayerKind::imagette, .rect = scaled_rect(imagette.bounds, factor) & picture.bounds()};
    // A palette picture is cut out in 24 bits, so that the layer holds colours and not indexes.
    const int depth = picture.IsPalette() ? 24 : picture.bits_per_pixel();
    if (!layer.image.ConvertImageArea(picture, depth, &layer.rect)) continue;
    layer.mask = blank_mask_like(layer.image);
    for (const tagRECT& rect : imagette.rects) {
      // The mask starts at the corner of the clipped layer rectangle. With a factor of 2, a
      // rectangle at 110 in a layer whose bounds start at 100 lands at 220 - 200 = 20.
      const tagRECT shown = scaled_rect(rect, factor).moved(-layer.rect.left, -layer.rect.top);
      layer.mask.nsW32_SetRect(&shown);
    }
    save_layer_picture("pmask2", layer.mask);
    layers.push_back(std::move(layer));
  }
  return layers;
}

}  // namespace zelk
