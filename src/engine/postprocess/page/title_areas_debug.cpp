// Draws the candidates for titles. On a much reduced page body text fades to grey stripes, and only very large
// lettering still looks like a line.

#include <algorithm>

#include "engine/postprocess/page/title_areas.h"
#include "engine/postprocess/zones/parse_masks_debug.h"
#include "engine/postprocess/zones/zone_rects.h"
#include "host/image/image_ops.h"
#include "host/image/pixels.h"
#include "host/image/title_blocks.h"
#include "host/services/debug_window.h"

namespace zelk {
namespace {

INT_THRESHOLD title_displayrect{"title_displayrect", 0};  // draws a debug picture

constexpr int min_page_side = 256;

struct Reduction {
  int min_dpi;
  int factor;
};
// Ordered from the highest resolution down, because the first match wins: 300 dpi gives 8, 200
// gives 6 and 100 gives 3.
constexpr Reduction reductions[] = {{240, 8}, {180, 6}, {130, 4}, {80, 3}};

struct TitlePass {
  // The product of all reductions so far, which tells whether two passes share a scale.
  int factor = 1;
  CImage image;
  // Set before the test of shape, so it can be true while no candidate is left.
  bool found_blocks = false;
  std::vector<tagRECT> candidates;  // in the reduced image
};

bool is_automatic(const CZone& zone) { return zone.type == ZONETYPE::automatic; }

// Then titles are looked for only in automatic user zones.
bool is_restricted(PageDescriptor descriptor) {
  return descriptor.form || descriptor.columns == PageDescriptor::Expect::none;
}

// A restricted page without an automatic user zone has no place where a title could be looked for.
bool title_search_skipped(const CPage& page) {
  return is_restricted(page.GetPageDescriptor()) && std::ranges::none_of(page.user_zones(), is_automatic);
}

void show(CImage& image, std::span<const tagRECT> rects) {
  const std::unique_ptr<MANWIN> window = MANWIN::create_window("Title image", PIXELS(&image));
  window->pen_color(MW_COLOR::red);
  for (const tagRECT& rect : rects) window->rectangle(rect);
  window->update();
}

// Limits the search to the permitted areas. An unrestricted page starts fully open and loses its
// other user zones; a restricted one starts closed and gains only its automatic zones.
void mask_title_image(CImage& image, const CPage& page) {
  if (page.UserZoneCount() == 0) return;
  CImage mask(image.size(), image.resolution(), 1);
  if (!is_restricted(page.GetPageDescriptor())) mask.nsW32_SetRect();
  // Automatic zones are drawn last, so they win where they overlap other zones.
  for (const bool automatic : {false, true}) {
    for (const CZone& zone : page.user_zones()) {
      if (is_automatic(zone) != automatic) continue;
      for (const tagRECT& rect : usable_rects(zone, image.bounds())) mask.FillRect(&rect, automatic);
    }
  }
  AndImgs(image, mask);
  if (zconv_debug_displaytempimage) show(image, {});
}

int reduction_factor(int dpi) {
  const auto found = std::ranges::find_if(reductions, [&](Reduction reduction) { return dpi >= reduction.min_dpi; });
  // Below the lowest entry, 80 dpi, the image keeps its size.
  return found == std::end(reductions) ? 1 : found->factor;
}

bool has_title_shape(const CImage& reduced, const tagRECT& block, int dpi) {
  // The block is measured in the reduced image, but the resolution is that of the unreduced one.
  // At 300 dpi a block needs a width of 50 and a height of 16 to 100 pixels; after a reduction by
  // 8, a height of 16 stands for 128 original pixels.
  if (block.width() < dpi / 6 || block.height() < dpi / 18 || block.height() > dpi / 3) return false;
  const PixelCounts counts = ImageHistogram(reduced, &block);
  return counts[0] >= counts[1] / 2;
}

std::vector<tagRECT> reduce_and_decompose(TitlePass& pass, int factor, Stretch stretch) {
  const ImageSize size{pass.image.width() / factor, pass.image.height() / factor};
  // The pass's image is replaced by its smaller version, so a second call reduces further.
  pass.image.GetImageArea(pass.image, nullptr, &size, stretch);
  pass.factor *= factor;
  return DecompForTitle(pass.image);
}

TitlePass title_decomp_pass(const CImage& image, Stretch stretch) {
  const int dpi = image.resolution().x;
  TitlePass pass;
  pass.image = image;
  pass.candidates = reduce_and_decompose(pass, reduction_factor(dpi), stretch);
  // Starts from the image already reduced: at 300 dpi the total factor becomes 16.
  if (pass.candidates.empty()) pass.candidates = reduce_and_decompose(pass, 2, stretch);
  pass.found_blocks = !pass.candidates.empty();
  std::erase_if(pass.candidates, [&](const tagRECT& block) { return !has_title_shape(pass.image, block, dpi); });
  return pass;
}

// What each of the second shares with its best match among the first.
std::vector<tagRECT> common_parts(std::span<const tagRECT> first, std::span<const tagRECT> second) {
  std::vector<tagRECT> parts;
  for (const tagRECT& candidate : second) {
    tagRECT best;
    for (const tagRECT& other : first) {
      if ((candidate & other).area() > best.area()) best = candidate & other;
    }
    if (!best.is_empty()) parts.push_back(best);
  }
  return parts;
}

// Takes the image by value because the mask is applied to it, and the page's own image must stay
// as it is.
void show_title_candidates(CImage image, const CPage& page) {
  mask_title_image(image, page);
  // With only the other debug switch set, the masked image is all that is shown.
  if (!title_displayrect) return;
  const TitlePass sampled = title_decomp_pass(image, Stretch::nearest);
  // When the first scaling finds no blocks at all, the second is not tried.
  if (!sampled.found_blocks) return;
  TitlePass thinned = title_decomp_pass(image, Stretch::all_ink);
  // One pass may have needed the extra halving. Its coordinates then do not compare with the
  // other's, so the second pass's candidates are drawn alone.
  const bool same_scale = sampled.factor == thinned.factor;
  show(thinned.image, same_scale ? common_parts(sampled.candidates, thinned.candidates) : thinned.candidates);
}

}  // namespace

std::vector<tagRECT> detect_title_areas(CPage& page) {
  const bool shown = title_displayrect || zconv_debug_displaytempimage;
  // Tested first, so that normal runs do not pay for creating the image.
  if (!shown || title_search_skipped(page)) return {};
  const CImage* image = page.CreateImage(IMAGEINDEX::bilevel);
  if (image && std::min(image->width(), image->height()) >= min_page_side) show_title_candidates(*image, page);
  return {};
}

}  // namespace zelk
