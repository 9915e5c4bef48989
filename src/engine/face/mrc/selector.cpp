// The bilevel page is brought to the selector's resolution, and then one of four builders picks its text: by the
// recognised letters if that is asked for, else by the page's zones, and for a page without them by a page parse or by
// the shapes of the outlines alone.
#include "engine/face/mrc/selector.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <cstdlib>
#include <utility>

#include "engine/colour/mrc/mask_ops.h"
#include "engine/colour/mrc/mrc_debug.h"
#include "engine/colour/mrc/tree_rendering.h"
#include "engine/face/images/tree_debug.h"
#include "engine/face/locate/locate_debug.h"
#include "engine/face/mrc/selector_parse.h"
#include "engine/face/mrc/text_areas.h"
#include "engine/face/mrc/text_selection.h"
#include "engine/run/tunables.h"
#include "host/page/binarise.h"
#include "host/services/mrc_settings.h"

namespace zelk {
namespace {

// The milliseconds that the last page took.
Published<int> bw_generation_time{"_Bw_generation_time"};
Published<int> selector_generation_time{"_Selector_generation_time"};
ARRAY_THRESHOLD save_mrc_bilevel{"_save_MRCBW"};

// Publishes the time when it goes out of scope, so early returns and exceptions are measured too.
class Stopwatch {
 public:
  explicit Stopwatch(Published<int>& result) : result_(result) {}
  ~Stopwatch() {
    result_ = static_cast<int>((std::chrono::steady_clock::now() - start_) / std::chrono::milliseconds(1));
  }

 private:
  Published<int>& result_;
  std::chrono::steady_clock::time_point start_ = std::chrono::steady_clock::now();
};

// The copy shares its images with the caller's page, so they are replaced and never changed.
void replace_image(CPage& page, IMAGEINDEX index, CImage image) {
  page.Attach(index, std::make_shared<CImage>(std::move(image)));
}

// A bilevel image that the page already has is used as it is, and the picture is then not smoothed
// either.
void supply_bilevel_image(CPage& page, bool fast) {
  const Stopwatch watch(bw_generation_time);
  if (page.GetImage(IMAGEINDEX::bilevel)) return;
  if (fast) {
    // The filter works in place, so it gets a copy of the shared picture. The smoothed copy then
    // replaces the picture on the page, and both the threshold below and later steps see it.
    CImage smoothed = *page.GetImage(IMAGEINDEX::preprocessed);
    filter_2x2(smoothed);
    save_layer_picture("mrcFilter2x2", smoothed);
    replace_image(page, IMAGEINDEX::preprocessed, std::move(smoothed));
  }
  replace_image(page, IMAGEINDEX::bilevel,
                ImgConvert2BW_1(*page.GetImage(IMAGEINDEX::preprocessed), page.GetEnabledLanguages()));
}

// For a bilevel image that was made at another resolution than the picture.
double scale_from_bilevel(const MrcClass& state, int bilevel_dpi) {
  // A page below the least resolution is not reduced further: this scale brings the bilevel image
  // to the page's own resolution.
  if (state.pageRes < sts_nMRCMinDPISelLayer) return static_cast<double>(bilevel_dpi) / state.pageRes;
  const int limit = sts_nMRClimitResForSel;
  // Say the limit is 200, the subsampling 2 and the allowed range 75 to 150. A bilevel image of
  // 300 dpi then aims at 200 / 2 = 100 dpi, which gives a scale of 3. The subsampling must not be
  // 0, and resample_for_selector calls this only when it is not.
  const int divided = (bilevel_dpi < limit ? state.selectorBaseRes : limit) / std::abs(sts_nMRCSubSampleSelLayer);
  const int dpi = std::min<int>(std::max<int>(divided, sts_nMRCMinDPISelLayer), sts_nMRCMaxDPISelLayer);
  return static_cast<double>(bilevel_dpi) / std::max(dpi, 1);
}

// Answers the factor by which the image grew.
double resample_image(const MrcClass& state, CPage& page, IMAGEINDEX index, double scale) {
  // The new size is derived from the page's size and resolution, not from the image's own pixels.
  // For a page 2480 wide at 300 dpi, an image of 300 dpi and a scale of 2 give 150 * 2480 / 300 =
  // 1240. Each side stays between 1 and the largest that an image may have.
  const CImage& image = *page.GetImage(index);
  const auto length = [&](int dpi, int pixels) {
    return static_cast<int>(std::clamp<double>(dpi / scale * pixels / state.pageRes + 0.5, 1, max_image_side));
  };
  const ImageSize size{length(image.resolution().x, state.pageSize.width),
                       length(image.resolution().y, state.pageSize.height)};
  // The factor comes from the rounded width, so it matches the image as it was really made. It is
  // below 1 when the image shrinks, and the height is taken to follow it.
  const double factor = static_cast<double>(size.width) / image.width();
  CImage resampled = stretched(image, size, Stretch::smooth);
  resampled.set_resolution({std::max(resampled.resolution().x, 1), std::max(resampled.resolution().y, 1)});
  replace_image(page, index, std::move(resampled));
  return factor;
}

// Rectangles are rounded outwards so that they still cover their content. With a factor of 0.5,
// the edges 11 and 21 become 5 and 11.
void scale_zones_and_letters(CPage& page, double factor) {
  const auto scaled = [&](const tagRECT& rect) {
    const auto down = [&](int at) { return static_cast<int>(at * factor); };
    const auto up = [&](int at) { return static_cast<int>(std::ceil(at * factor)); };
    return tagRECT{down(rect.left), down(rect.top), up(rect.right), up(rect.bottom)};
  };
  for (CZone& zone : page.ocr_zones()) {
    std::vector<tagRECT> rects;
    for (const tagRECT& rect : zone.rects()) rects.push_back(scaled(rect));
    zone.SetRects(rects);
  }
  for (LETTER& letter : page.GetText()) letter.set_rect(scaled(letter.rect()));
}

// The zones and letters that pick the text have to follow the images into their new frame.
void resample_for_selector(const MrcClass& state, CPage& page, bool from_letters, double scale) {
  const int bilevel_dpi = page.GetImage(IMAGEINDEX::bilevel)->resolution().x;
  // The caller's scale assumes a bilevel image at the page's resolution. If it has another one,
  // the scale is worked out anew, unless letters pick the text or subsampling is turned off.
  if (state.pageRes != bilevel_dpi && !from_letters && sts_nMRCSubSampleSelLayer != 0) {
    scale = scale_from_bilevel(state, bilevel_dpi);
  }
  // The outlines of a finished parse fit the image only as it is.
  const bool zone_mode = state.zone_mode(page);
  // Letters on a page that is not in zone mode also keep the image as it is, since they are
  // matched to outlines in its present frame.
  if (scale == 1 || state.engineDataTaken || (from_letters && !zone_mode)) return;
  resample_image(state, page, IMAGEINDEX::bilevel, scale);
  // Zones cut their ink from the recognition image, so it is resampled as well, and the zones and
  // letters follow by its factor rather than that of the bilevel image.
  if (zone_mode) scale_zones_and_letters(page, resample_image(state, page, IMAGEINDEX::recognition, scale));
}

// The image is taken by value, so whatever tracing does to its pixels stays away from the caller's
// image.
POLY_BASE_LIST trace_copy_of(CImage image) {
  PIXELS pixels(&image);
  POLY_BASE_LIST tree = trace_with_rules(pixels);
  if (mrc_showsteps) show_clumps_window(pixels, tree);
  return tree;
}

// Draws the flagged outlines into a blank mask of the bilevel image's size. The tree must
// therefore have been traced from that image, and its flags set, before this is called.
void draw_selector(MrcClass& state, const CImage& bilevel, bool with_rules) {
  state.selectorImage = blank_mask_like(bilevel);
  PIXELS selector(&state.selectorImage);
  render_flagged_outline_mask(state.regions->tree, selector);
  save_step_picture("selector_out", state.selectorImage);
  if (with_rules) paint_flagged_outlines(state.selectorImage, state.regions->tree);
  save_step_picture("selector_outline2", state.selectorImage);
}

void selector_from_letters(MrcClass& state, const CPage& page, const CImage& bilevel) {
  POLY_BASE_LIST& tree = state.regions->tree;
  tree = trace_copy_of(bilevel);
  // The order matters: old flags are cleared, the steps are marked, and then the letters choose
  // their outlines. The drawing below goes by the flags that result.
  clear_custom_flags_tree(tree);
  mark_unflagged_steps(tree);
  match_outlines_to_page_letters(page, bilevel.resolution().x, tree);
  draw_selector(state, bilevel, sts_bMRCEnableMultiSelectorLayer == 1);
}

RECERR selector_from_lines(MrcClass& state, const CImage& bilevel) {
  const RECERR result = build_selector_parallel(bilevel, *state.regions);
  // The non-text outlines are dropped even when the parse failed, but a selector is drawn only
  // after success.
  state.regions->non_text.clear();
  if (result == RECERR::ok) draw_selector(state, bilevel, true);
  return result;
}

// Copies the ink of the zones' text areas and leaves the rest blank. The result has the frame of
// the recognition image, which is why resampling treats that image and the bilevel one alike.
CImage ocr_zone_image(const CPage& page) {
  const CImage& ink = *page.GetImage(IMAGEINDEX::recognition);
  CImage selector = blank_mask_like(ink);
  for (const TextArea& area : text_areas_of_zones(page)) selector.paste(area.rect.left, area.rect.top, ink, area.rect);
  return selector;
}

void selector_from_ocr_zones(MrcClass& state, const CPage& page, const CImage& bilevel) {
  state.selectorImage = ocr_zone_image(page);
  save_step_picture("selector_out", state.selectorImage);
  // The added outlines come from the whole page's ink, not just from the zones.
  if (sts_bMRCEnableMultiSelectorLayer == 1) paint_flagged_outlines(state.selectorImage, trace_copy_of(bilevel));
  // Nothing else looks at the outlines.
  if (!state.multiSelector && !state.bigSelector) return;
  // The tree is traced from the finished selector, so it holds the outlines of what was selected,
  // not those of the page.
  state.regions->tree = trace_copy_of(state.selectorImage);
  mark_unflagged_steps(state.regions->tree);
}

CImage ink_outside_selector(CImage ink, const CPage& page, const CImage& selector) {
  // Inverse areas are turned over first, so that their text is ink as it is elsewhere when the
  // selector is taken away. `ink` is a copy, so the page's own image is not turned.
  for (const TextArea& area : text_areas_of_zones(page)) {
    if (area.inverse) ink.InvertRect(&area.rect);
  }
  erase_from_mask(ink, selector);
  save_step_picture("selxor", ink);
  return ink;
}

}  // namespace

// Supplies the bilevel image, brings it to the selector's resolution and runs one builder. The
// builders work on the resampled images, so the selector is in their frame and not necessarily in
// that of the page.
RECERR build_mrc_selector(MrcClass& state, CPage& page, bool fast_binarisation, double scale) {
  supply_bilevel_image(page, fast_binarisation);
  // This is taken before the resampling, so it keeps the resolution at which the bilevel image was
  // made or supplied.
  state.bwImage = *page.GetImage(IMAGEINDEX::bilevel);
  if (state.bwImage.bits_per_pixel() != 1) return RECERR::wrong_image_depth;
  save_debug_image(save_mrc_bilevel, page, &state.bwImage);
  const bool from_letters = sts_bMRCEnableSelectorfromLetter && !page.GetText().empty();
  resample_for_selector(state, page, from_letters, scale);

  const Stopwatch watch(selector_generation_time);
  // This must be read after the resampling, which replaces the page's image. Holding a copy also
  // keeps it unaffected if a builder attaches another.
  const CImage bilevel = *page.GetImage(IMAGEINDEX::bilevel);
  if (!from_letters && !state.zone_mode(page)) {
    return sts_nMRCVersion == mrc_page_parse_version ? selector_from_page_parse(state, page, bilevel)
                                                     : selector_from_lines(state, bilevel);
  }
  // Letters alone are not enough: the leftover image below needs the zones' text areas, so a page
  // with letters but no zones is refused.
  if (page.OCRZoneCount() == 0) return RECERR::no_ocr_zones;
  if (from_letters) {
    selector_from_letters(state, page, bilevel);
  } else {
    selector_from_ocr_zones(state, page, bilevel);
  }
  // Only the builders for letters and zones come here. The leftover is the page's ink without what
  // the selector took.
  state.leftoverImage = ink_outside_selector(bilevel, page, state.selectorImage);
  return RECERR::ok;
}

// Replaces each channel by the mean of four: the pixel, the one to its right, the one below and
// the one diagonally below. Values of 10, 20, 30 and 41 give 101 / 4 = 25, the fraction being cut
// off.
void filter_2x2(CImage& image) {
  constexpr int min_side = 3;
  const int channels = image.bits_per_pixel() / 8;
  // Under 8 bits a pixel has no whole byte to average, and the mean of two palette indexes is no
  // colour between them. Such images, and those with a side under 3, are left as they are.
  if (channels == 0 || image.IsPalette() || std::min(image.width(), image.height()) < min_side) return;
  // This is the byte where the last pixel of a row starts: 297 for 100 pixels of 3 channels. From
  // there on a pixel stands in for its missing right neighbour.
  const int last_pixel = channels * (image.width() - 1);
  for (int y = 0; y < image.height(); ++y) {
    // Going right and down, nothing is read after it was written.
    std::uint8_t* row = image.row(y);
    // The last row serves as its own row below, so no read goes past the image.
    const std::uint8_t* below = image.row(std::min(y + 1, image.height() - 1));
    for (int x = 0; x < last_pixel + channels; ++x) {
      const int right = x < last_pixel ? x + channels : x;
      row[x] = static_cast<std::uint8_t>((row[x] + row[right] + below[x] + below[right]) / 4);
    }
  }
}

}  // namespace zelk
