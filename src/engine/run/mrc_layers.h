// The records in which a page's MRC layers cross the exported interface.
//
// Mixed raster content parts a page into layers that compress well apart: a smooth background, and the ink as sharp
// bilevel masks with coarse colours. Painting the layers in their order, each stretched over its rectangle and through
// its mask, gives the page again.
#pragma once

#include <cstdint>

#include "host/base/flags.h"
#include "host/image/image.h"
#include "host/page/colour.h"

namespace zelk {

// What GetMrcLayersNew is to make. A layer is reduced by the least factor that is set, and only while its SubSample
// setting is 0.
enum class MrcRequest {
  selector = 0,  // needed for either of the next two
  foreground = 1,
  background = 2,
  foreground_halved = 3,
  foreground_thirded = 4,
  foreground_quartered = 5,
  background_halved = 6,
  background_thirded = 7,
  background_quartered = 8,
};
using MrcRequests = Flags<MrcRequest, std::uint16_t>;

inline constexpr MrcRequests all_mrc_layers{MrcRequest::selector, MrcRequest::foreground, MrcRequest::background};

enum class MrcLayerKind : std::uint32_t {
  background = 0,
  foreground = 1,  // the selector with a picture of its colours, or the ink of a single colour
  imagette = 2,    // a picture cut from the page
};

struct MrcLayer {
  CImage* image = nullptr;  // null for a layer of a single colour
  // In pixels of the preprocessed image, or of the area that was asked for.
  double left = 0;
  double top = 0;
  double right = 0;
  double bottom = 0;
  CImage* mask = nullptr;  // bilevel, set where the layer shows; null for the background
  Colour colour = no_colour;
  MrcLayerKind kind = MrcLayerKind::background;
};

// It owns the layers' images and masks; DeleteMrcLayers frees it all.
struct MrcLayerList {
  MrcLayer* layers = nullptr;
  std::int32_t count = 0;
};

// An image file in memory, and where it goes in the list's units.
struct MrcMemLayer {
  void* data = nullptr;
  std::int32_t size = 0;
  std::int32_t left = 0;
  std::int32_t top = 0;
  std::int32_t right = 0;
  std::int32_t bottom = 0;
  std::int32_t reserved = 0;
};

// The first layer is the whole page, and the others are pasted onto it. DeleteMrcMemLayers takes a list made with
// `new`, whose array and data come from `operator new`.
struct MrcMemLayerList {
  MrcMemLayer* layers = nullptr;
  std::int32_t count = 0;
  // The pixels in a unit, as two fractions: for a layer's left and top, and for its right and bottom.
  std::int32_t start_numerator = 0;
  std::int32_t end_numerator = 0;
  std::int32_t start_denominator = 0;
  std::int32_t end_denominator = 0;
  std::uint16_t bits_per_pixel = 0;  // of the page's picture
  std::uint16_t reserved = 0;
};

static_assert(sizeof(void*) != 8 || (sizeof(MrcLayer) == 56 && sizeof(MrcLayerList) == 16 &&
                                     sizeof(MrcMemLayer) == 32 && sizeof(MrcMemLayerList) == 32));

}  // namespace zelk
