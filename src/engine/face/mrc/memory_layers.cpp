// The list comes from a file, so none of its numbers is trusted.
#include "engine/face/mrc/memory_layers.h"

#include <algorithm>
#include <cstdio>
#include <span>
#include <utility>
#include <vector>

#include "host/base/threshold.h"
#include "host/page/binarise.h"
#include "host/page/preparation/image_file.h"
#include "host/services/files.h"
#include "host/services/log.h"

namespace zelk {
namespace {

// Saves the layers' files and the images made of them.
BOOL_THRESHOLD mrc_memsavelayer{"mrc_memsavelayer", false};

// Throws ImageFileError.
CImage decode_memory_layer(const MrcMemLayer& layer, int number) {
  // A null pointer or a negative size gives an empty span, so no length is taken from an entry
  // without data.
  const std::span bytes(static_cast<const std::uint8_t*>(layer.data), layer.data ? std::max(layer.size, 0) : 0);
  if (const File file =
          mrc_memsavelayer && !bytes.empty() ? open_debug_file(formatted("mvevoer%d", number), "wb") : nullptr) {
    std::fwrite(bytes.data(), 1, bytes.size(), file.get());
  }
  CImage image = ImageFile(bytes).read_page(0);
  // One bad axis is enough to drop both: a file that says 300 by 0 gets the default resolution in
  // both directions.
  if (std::min(image.resolution().x, image.resolution().y) <= 0) image.set_resolution({});
  return image;
}

// Turns the layer's edges into page pixels, left and top by the start ratio, right and bottom by
// the end ratio. With a ratio of 300/72, an edge at 100 units lands on 30000 / 72 = 416, the
// fraction being cut off. The denominators must not be 0, which load_mrc_mem_layers checks before
// any layer is pasted.
tagRECT place_of(const MrcMemLayer& layer, const MrcMemLayerList& list) {
  // Edges are held within 2^29 either way, so the width of a place is at most 2^30 and still fits
  // an int.
  constexpr std::int64_t far_away = 1 << 29;
  const auto pixels = [&](std::int64_t units, int numerator, int denominator) {
    return static_cast<int>(std::clamp(units * numerator / denominator, -far_away, far_away));
  };
  return {pixels(layer.left, list.start_numerator, list.start_denominator),
          pixels(layer.top, list.start_numerator, list.start_denominator),
          pixels(layer.right, list.end_numerator, list.end_denominator),
          pixels(layer.bottom, list.end_numerator, list.end_denominator)};
}

// The pixels of an image that fall into `visible` when it is stretched over `place`.
tagRECT visible_part(const CImage& image, const tagRECT& place, const tagRECT& visible) {
  // The division needs a place with some width and height. The caller ensures it by skipping
  // places whose visible part is empty.
  const auto x = [&](std::int64_t at) { return static_cast<int>((at - place.left) * image.width() / place.width()); };
  const auto y = [&](std::int64_t at) { return static_cast<int>((at - place.top) * image.height() / place.height()); };
  const int left = x(visible.left);
  const int top = y(visible.top);
  // A part is at least one pixel wide and high. If an image 10 wide is stretched over 100 to 300,
  // the visible columns 150 to 155 both map to 2, and the right edge is moved to 3.
  return {left, top, std::max(x(visible.right), left + 1), std::max(y(visible.bottom), top + 1)};
}

// The pasted layers are thresholded on a sheet of their own, where the first layer's ink cannot sway the threshold.
void paste_memory_layers(const MrcMemLayerList& list, CImage& picture, CImage& bilevel) {
  constexpr Colour sheet_colour = grey_colour(235);
  const int depth = picture.bits_per_pixel();
  CImage sheet(picture.size(), picture.resolution(), depth);
  // A sheet of one bit has no grey to fill with, so it stays as it was made.
  if (depth > 1) sheet.FillRect(nullptr, sheet_colour);

  std::vector<tagRECT> places;
  for (int number = 1; number < list.count; ++number) {
    // Decoding comes before the test of the place, so an unreadable file fails the whole load even
    // if its layer lies outside the picture.
    CImage layer = decode_memory_layer(list.layers[number], number);
    const tagRECT place = place_of(list.layers[number], list);
    const tagRECT visible = place & picture.bounds();
    if (visible.is_empty()) continue;
    const tagRECT part = visible_part(layer, place, visible);
    // The layer is cut to its visible part and brought to the picture's depth, so the next copy
    // stretches just that part over the visible place.
    layer.ConvertImageArea(layer, depth, &part);
    picture.nsW32_CopyRect(&visible, layer, nullptr, Stretch::smooth);
    // The sheet takes its pixels from the picture after the stretch, so both show the same thing,
    // and where layers overlap the later one wins in both.
    sheet.paste(visible.left, visible.top, picture, visible);
    places.push_back(visible);
  }
  if (places.empty()) return;

  const CImage ink = ImgConvert2BW_1(sheet);
  // Ink is copied back only inside the places; everywhere else the bilevel image keeps the result
  // of the first layer.
  for (const tagRECT& place : places) bilevel.paste(place.left, place.top, ink, place);
  if (!mrc_memsavelayer) return;
  picture.Save(debug_path("m_dest.png"));
  sheet.Save(debug_path("m_kisrect.png"));
  ink.Save(debug_path("mvevocolorbw.png"));
  bilevel.Save(debug_path("mvevoendbw.png"));
}

}  // namespace

RECERR load_mrc_mem_layers(const MrcMemLayerList& list, std::unique_ptr<CPage>& page) try {
  // The denominators matter only when there are layers to place, so a list of one layer may leave
  // them at 0.
  if (!list.layers || (list.count > 1 && (list.start_denominator == 0 || list.end_denominator == 0))) {
    return RECERR::bad_parameter;
  }
  auto made = std::make_unique<CPage>();
  CImage base = decode_memory_layer(list.layers[0], 0);
  // A single layer with both numerators at 0 becomes the page's picture as it was decoded: its
  // depth is kept and no bilevel image is attached.
  if (list.count == 1 && list.start_numerator == 0 && list.end_numerator == 0) {
    made->Attach(IMAGEINDEX::preprocessed, std::make_shared<CImage>(std::move(base)));
  } else {
    const auto picture = std::make_shared<CImage>();
    if (!picture->ConvertImageArea(base, list.bits_per_pixel)) return RECERR::wrong_image_depth;
    // The threshold works on the first layer as decoded, not on the copy that was converted to the
    // list's depth.
    const auto bilevel = std::make_shared<CImage>(ImgConvert2BW_1(base));
    paste_memory_layers(list, *picture, *bilevel);
    made->Attach(IMAGEINDEX::preprocessed, picture);
    made->Attach(IMAGEINDEX::bilevel, bilevel);
  }
  page = std::move(made);
  return RECERR::ok;
} catch (const ImageFileError& error) {
  // Only decoding errors are turned into a code here. Other exceptions go on to the exported
  // entry, which catches them.
  return kRecSetError(RECERR::no_image, error.what());
}

}  // namespace zelk
