// Reduces the page and fills the places of the ink from the paper round them.
#include "engine/colour/mrc/background.h"

#include <utility>

#include "engine/colour/mrc/mask_ops.h"
#include "engine/colour/mrc/mrc_debug.h"
#include "engine/colour/mrc/page_layer.h"
#include "host/image/layer_pictures.h"
#include "host/image/morphology.h"
#include "host/services/mrc_settings.h"

namespace zelk {
namespace {

// The selector of a coarse scan is enlarged, and so has edges that are sharper than the picture's. A fine background
// would show what is left of them.
int dilation_count(int page_dpi) {
  constexpr int coarse_dpi = 220;
  constexpr int min_blurring_subsample = 3;
  if (sts_bMRCEnableUseBGDilatation != 0) return sts_bMRCEnableUseBGDilatation;
  return page_dpi < coarse_dpi && sts_nMRCSubSampleSelLayer == 1 && sts_nMRCSubSampleBGLayer < min_blurring_subsample;
}

}  // namespace

CImage create_bg_layer(const BackgroundRequest& request) {
  const CImage& picture = request.picture;
  const ImageSize size = size_at_resolution(picture.size(), picture.resolution().x, request.dpi);
  CImage covered = request.covered;
  for (int left = dilation_count(picture.resolution().x); left > 0; --left) ImgDilatation8(covered);

  const bool fine_selector = covered.width() >= picture.width() && covered.height() >= picture.height();
  CImage background =
      request.method == masked_background_method && fine_selector
          ? CreateLayer(request.big_selector ? covered : request.selector, picture, size, LayerSide::background)
          : stretched(picture, size, Stretch::smooth);

  // A sample of the mask would miss thin strokes, and leave a readable ghost of the text.
  CImage paper = stretched(covered, size, Stretch::any_ink);
  save_layer_picture("a1", paper);
  paper.InvertRect();
  bleed_into_unknown(background, std::move(paper));
  return background;
}

}  // namespace zelk
