// Thresholding with the steps of page preparation, and enlarging by way of grey.
#include "host/page/binarise.h"

#include <algorithm>

#include "host/image/image_ops.h"
#include "host/image/resample.h"
#include "host/page/preparation/dark_panels.h"
#include "host/page/preparation/flatten.h"
#include "host/page/preparation/page_scale.h"

namespace zelk {
namespace {

// Makes bilevel images in two ways: deeper pictures are evened out in grey and then cut at a
// threshold, while bilevel ones are enlarged through grey, so that the cut at half ink redraws
// their edges.
CImage enlarged_smoothly(const CImage& bilevel, int factor) {
  constexpr int half_ink = 128;
  const ImageSize size{factor * bilevel.width(), factor * bilevel.height()};
  if (std::max(size.width, size.height) > max_image_side) return {};
  CImage large = ImageCutThreshold(scale_smoothly(ImgConvert1to8LUT(bilevel, {255, 0}), size), half_ink);
  // Resolution grows with the size, so the print keeps its measure: 300 doubled is 600.
  large.set_resolution({factor * bilevel.resolution().x, factor * bilevel.resolution().y});
  return large;
}

}  // namespace

CImage ImgConvert2BW_1(const CImage& picture, const LanguageSet& languages) {
  if (picture.bits_per_pixel() == 1) return picture;
  CImage grey;
  grey.ConvertImageArea(picture, 8);
  const int text_height = guess_text_height(picture.size(), picture.resolution().x);
  // Works on `grey` in place, and must come before flattening, which reads the lightened picture.
  // Both steps take their scale from the same guessed text height.
  lighten_dark_panels(grey, text_height);
  CImage ink = ImageCutThreshold(flatten(grey, text_height, Edges::sharp, Print::as_given, &languages), ink_threshold);
  ink.set_resolution(picture.resolution());
  return ink;
}

CImage ImgDoubling(const CImage& bilevel) { return enlarged_smoothly(bilevel, 2); }
CImage ImgTripling(const CImage& bilevel) { return enlarged_smoothly(bilevel, 3); }

}  // namespace zelk
