// First the selector is made, which says what is ink. Then pictures may be set aside as imagettes, the ink gets its
// colours, and what is left becomes the background. The foreground comes before the background because it may hand
// blots back to it.
#include "engine/face/mrc/layer_pipeline.h"

#include <algorithm>
#include <array>
#include <iterator>
#include <utility>

#include "engine/colour/mrc/background.h"
#include "engine/colour/mrc/background_consolidation.h"
#include "engine/colour/mrc/foreground/foreground_layer.h"
#include "engine/colour/mrc/imagettes.h"
#include "engine/colour/mrc/mrc_debug.h"
#include "engine/face/locate/locate_debug.h"
#include "engine/face/mrc/big_selector.h"
#include "engine/face/mrc/selector.h"
#include "engine/run/tunables.h"
#include "host/image/image_ops.h"
#include "host/image/layer_pictures.h"
#include "host/image/morphology.h"
#include "host/image/smoothing.h"
#include "host/services/mrc_settings.h"

namespace zelk {
namespace {

// The background's smoothing spares edges.
BOOL_THRESHOLD mrc_bilateral{"mrc_bilateral", true};
// Pictures of the imagettes, and of the ink that is neither in them nor in the selector.
BOOL_THRESHOLD mrc_showimagette{"mrc_showimagette", false};
BOOL_THRESHOLD mrc_savexor{"mrc_savexor", false};
ARRAY_THRESHOLD save_selector{"_save_selector"};

// Below this the background has too few pixels to spare any to smoothing, and the selector may be enlarged.
constexpr int min_fine_dpi = 230;
constexpr int finest_dpi_for_big_selector = 450;

// One layer's settings. `limit` caps the resolution before it is divided by `subsample`. `least`
// has two uses: it is the resolution below which no reduction takes place, and the lower bound of
// a reduced one. A `subsample` of 0 means full scale in selector_scale, but in layer_dpi it leaves
// the reduction to the request.
struct ResolutionSettings {
  int subsample;
  int least;
  int greatest;
  int limit;

  // `greatest` is applied last and so wins if the two conflict: with least 200 and greatest 150,
  // any input gives 150.
  int bounded(int dpi) const { return std::min(std::max(dpi, least), greatest); }
};

// `flags` ask for a half, a third and a quarter.
int reduction_factor(MrcRequests requests, const std::array<MrcRequest, 3>& flags) {
  const auto first = std::ranges::find_if(flags, [&](MrcRequest flag) { return requests.has(flag); });
  // The first flag that is set decides, so the mildest reduction wins: a third alone gives 3, a
  // half together with a quarter gives 2, and no flag gives 1.
  return first == flags.end() ? 1 : 2 + static_cast<int>(first - flags.begin());
}

void append_layers(std::vector<PageLayer>& layers, std::vector<PageLayer> more) {
  std::ranges::move(more, std::back_inserter(layers));
}

// The working state of one separation. The constructor writes the page's measurements and the
// chosen modes into the MrcClass, which later steps read back from there. run() moves the finished
// pictures into state.layers, so an object is good for one run. It holds references to the state
// and the page, and both must outlive it.
class Separation {
 public:
  Separation(MrcClass& state, CPage& page, MrcRequests requests)
      : state_(state),
        page_(page),
        requests_(requests),
        parse_version_(sts_nMRCVersion == mrc_page_parse_version),
        palette_page_(page.GetImage(IMAGEINDEX::palette)) {
    state.pageSize = picture().size();
    state.pageRes = picture().resolution().x;
    const bool enlarges = state.pageRes < min_fine_dpi && sts_nMRCSubSampleSelLayer == 1;
    // A page of 200 dpi gets a selector base of 300; from 230 dpi on, the base is the page's own
    // resolution.
    state.selectorBaseRes = enlarges ? state.pageRes * 3 / 2 : state.pageRes;
    state.multiSelector = sts_bMRCEnableMultiSelectorLayer != 0;
    state.bigSelector = parse_version_ && sts_bMRCEnableUseBigSelector && state.pageRes <= finest_dpi_for_big_selector;
  }

  RECERR run() {
    // The one step of run() whose failure is reported. It comes first because the later steps read
    // the selector from the state.
    const RECERR result = build_mrc_selector(state_, page_, sts_bMRCEnableSelectorFastBin, selector_scale());
    if (result != RECERR::ok) return result;
    save_layer_picture("selector1", selector());
    // Palette indexes cannot be averaged.
    if (picture().IsPalette()) true_colours_.ConvertImageArea(picture(), 24);

    // Has to precede the background, which leaves out the area of the imagettes, and the stacking,
    // which turns them into layers.
    if (parse_version_ && sts_bMRCEnableUseImagette) find_imagettes();
    if (requests_.has(MrcRequest::foreground)) make_foreground();
    save_debug_image(save_selector, page_, &selector());
    if (requests_.has(MrcRequest::background)) make_background();
    stack_layers();
    return RECERR::ok;
  }

 private:
  const CImage& picture() const {
    // Until run() converts a palette picture, this is the page's own image; afterwards it is the
    // 24-bit copy. The constructor and the selector step therefore still see the palette version.
    return true_colours_.empty() ? *page_.GetImage(IMAGEINDEX::preprocessed) : true_colours_;
  }
  CImage& selector() const { return state_.selectorImage; }
  bool enlarges_selector() const { return state_.bigSelector && !palette_page_; }

  double selector_scale() const {
    const ResolutionSettings settings{sts_nMRCSubSampleSelLayer, sts_nMRCMinDPISelLayer, sts_nMRCMaxDPISelLayer,
                                      sts_nMRClimitResForSel};
    // The answer is the page's resolution divided by the selector's, so below 1 means a selector
    // finer than the page. A page of 200 dpi has a base of 300; with subsample 1 and bounds that
    // allow 300, the scale is 200 / 300, about 0.67.
    if (settings.subsample <= 0 || state_.selectorBaseRes < settings.least) return 1;
    const int dpi = settings.bounded(std::min(settings.limit, state_.selectorBaseRes) / settings.subsample);
    // The lower limit of 1 prevents a division by zero when the settings bring the resolution down
    // to 0.
    return static_cast<double>(state_.pageRes) / std::max(dpi, 1);
  }

  // The request's `factor` counts only where the settings ask for no sub-sampling. It divides the selector's
  // resolution, and by one more when that was enlarged so far that the layer would be finer than the page.
  int layer_dpi(const ResolutionSettings& settings, int factor) const {
    const int selector_dpi = selector().resolution().x;
    if (state_.pageRes < settings.least) return state_.pageRes;
    if (settings.subsample == 0) {
      // For a 200 dpi page with a 300 dpi selector, factor 1 would give 300, which is finer than
      // the page, so 2 is used and gives 150. Factor 2 gives 150 at once and stays as it is.
      return settings.bounded(selector_dpi / (selector_dpi / factor > state_.pageRes ? factor + 1 : factor));
    }
    const int dpi = std::min(settings.limit, selector_dpi) / settings.subsample;
    // With a subsample of 1 only `limit` applies: a selector of 400 dpi and a limit of 300 give
    // 300, even if `greatest` is 250.
    return settings.subsample == 1 ? dpi : settings.bounded(dpi);
  }

  void find_imagettes() {
    const TarvoFaceClass* face = face_of(page_);
    // Zones serve as the source only while no engine data was taken and no colour map exists.
    // Otherwise the regions of the page's engine object are used, and a page that has none gets no
    // imagettes from here.
    const bool by_zones = !state_.engineDataTaken && (state_.has_zones_of(page_) || palette_page_);
    if (state_.colourMapList.empty() && by_zones) {
      imagettes_ = imagettes_of_zones(page_);
    } else if (face) {
      // A palette page contributes no regions, only its region colours; this empty list takes the
      // place of the regions.
      const POLY_BASE_ILIST none;
      imagettes_ = imagettes_of_regions(palette_page_ ? none : face->regions->non_text, face->region_colours);
    }
    if (mrc_showsteps) show_imagettes("Every Imagette");
    // Leftover ink adds to the imagettes found above, except in zone mode, where the zones alone
    // decide.
    if (!state_.zone_mode(page_) && !state_.leftoverImage.empty()) {
      add_leftover_imagettes(state_.leftoverImage, imagettes_);
      if (mrc_savexor) save_leftover_picture(page_, state_.leftoverImage);
    }
    if (mrc_showimagette) show_imagettes("Every Imagette2");
  }

  void show_imagettes(const char* title) const {
    std::vector<tagRECT> rects;
    for (const Imagette& imagette : imagettes_) rects.insert(rects.end(), imagette.rects.begin(), imagette.rects.end());
    show_rects(title, selector(), rects);
  }

  void make_foreground() {
    using enum MrcRequest;
    const int dpi =
        layer_dpi({sts_nMRCSubSampleFGLayer, sts_nMRCMinDPIFGLayer, sts_nMRCMaxDPIFGLayer, sts_nMRClimitResForFG},
                  reduction_factor(requests_, {foreground_halved, foreground_thirded, foreground_quartered}));
    CImage& mask = state_.selectorImage;
    // With several selectors the host method is passed over, since this branch makes a single
    // picture and create_fg_layer can answer with colour layers instead.
    if (state_.fgMethod == host_foreground_method && !state_.multiSelector) {
      const CImage full = CreateMRClayer_transition(mask, picture(), LayerSide::foreground);
      save_layer_picture("mrcfg_neworig", full);
      // The full picture is scaled from the mask's resolution, while make_background scales from
      // the page's. From 300 to 100 dpi, a width of 2400 becomes 800.
      foreground_.picture = stretched(full, size_at_resolution(full.size(), mask.resolution().x, dpi), Stretch::smooth);
    } else {
      foreground_ =
          create_fg_layer({picture(), mask, state_.regions->tree, state_.fgMethod, dpi, state_.multiSelector});
    }
  }

  // The imagettes' rims stay in the background, so that no seam shows where its pixels are coarser than theirs.
  CImage covered_by_other_layers() const {
    constexpr int rim = 4;
    if (imagettes_.empty()) return selector();
    CImage covered = make_imagette_mask(selector(), imagettes_);
    // Each step takes one pixel off every side, so an imagette of 100 by 50 mask pixels covers 92
    // by 42, and one no more than 8 pixels wide or high covers nothing.
    for (int step = 0; step < rim; ++step) ImgErosion8(covered);
    // The selector is added after the erosion, so that its thin strokes are not worn away with the
    // rims.
    OrImgs(covered, selector());
    save_layer_picture("selmask", covered);
    return covered;
  }

  void make_background() {
    using enum MrcRequest;
    const int dpi =
        layer_dpi({sts_nMRCSubSampleBGLayer, sts_nMRCMinDPIBGLayer, sts_nMRCMaxDPIBGLayer, sts_nMRClimitResForBG},
                  reduction_factor(requests_, {background_halved, background_thirded, background_quartered}));
    const CImage& mask = state_.selectorImage;
    if (state_.bgMethod == host_background_method) {
      const CImage full = CreateMRClayer_transition(mask, picture(), LayerSide::background);
      save_layer_picture("mrcbgrn_neworig", full);
      background_ = stretched(full, size_at_resolution(full.size(), state_.pageRes, dpi), Stretch::smooth);
    } else {
      background_ =
          create_bg_layer({picture(), mask, covered_by_other_layers(), state_.bgMethod, dpi, state_.bigSelector});
    }
    save_layer_picture("mrcbgrn_neworigkis", background_);
    // Only the page-parse version on a page below 230 dpi goes without this; other versions calm
    // the background at any resolution.
    if (!parse_version_ || state_.pageRes >= min_fine_dpi) calm_background();

    // The letters of an enlarged selector need not end where those of the plain mask do, so the
    // foreground also needs fitting colours just outside the plain ink. This follows
    // calm_background, so that the colours are those of the final background, and must come before
    // stack_layers moves that picture away.
    if (enlarges_selector() && !foreground_.picture.empty()) {
      MergeImages(foreground_.picture, stretched(background_, foreground_.picture.size(), Stretch::nearest), mask);
    }
  }

  void calm_background() {
    if (sts_bMRCEnableBgConsolidationGauss) {
      if (mrc_bilateral) {
        Bilateral(background_, /*window=*/7, /*space_sigma=*/12, /*level_sigma=*/30);
      } else {
        Gauss(background_, /*window=*/9, /*space_sigma=*/4, /*level_sigma=*/1000);
      }
      save_layer_picture("mrcbgrn_gauss", background_);
    }
    // Consolidation has its own setting and works with or without the smoothing. When both are on,
    // it gets the smoothed picture.
    if (const BgConsolidation mode{sts_nMRCEnableBgConsolidation.value()}; mode != BgConsolidation::off) {
      background_ = consolidate_bg(mode, background_, cpparse_colorconsmax1step);
      save_layer_picture("mrcbgrn_end", background_);
    }
  }

  std::vector<PageLayer> ink_layers() {
    // No single picture means that the foreground step answered with colour layers, which bring
    // their own masks. If it produced neither, the list is empty.
    if (foreground_.picture.empty()) return std::move(foreground_.colour_layers);
    // A copy, so the enlarged mask does not replace the state's selector, which the imagette
    // layers still use at its plain size.
    CImage mask = selector();
    // When that fails the plain selector will do.
    if (enlarges_selector()) build_big_selector(state_, page_, selector(), mask);
    std::vector<PageLayer> layers;
    // Without a single ink pixel there is no foreground layer, even though its picture was made.
    if (ImageHistogram(mask)[1] == 0) return layers;
    layers.push_back(
        {MrcLayerKind::foreground, picture().bounds(), 1, std::move(foreground_.picture), std::move(mask)});
    return layers;
  }

  // On a palette page the text lies over the pictures; on a scan they cover it, and show their own lettering.
  void stack_layers() {
    // The order in the vector is the stacking order, bottom first. With both requests, a palette
    // page gives background, imagettes, ink; a scan gives background, ink, imagettes. So imagettes
    // come with the background request on the former and with the foreground request on the
    // latter.
    std::vector<PageLayer>& layers = state_.layers;
    if (requests_.has(MrcRequest::background)) {
      layers.push_back({MrcLayerKind::background, picture().bounds(), 1, std::move(background_)});
      if (palette_page_) {
        append_layers(layers, make_imagette_layers(*page_.GetImage(IMAGEINDEX::palette), selector(), imagettes_));
      }
    }
    if (requests_.has(MrcRequest::foreground)) {
      append_layers(layers, ink_layers());
      if (!palette_page_) append_layers(layers, make_imagette_layers(picture(), selector(), imagettes_));
    }
  }

  MrcClass& state_;
  CPage& page_;
  const MrcRequests requests_;
  const bool parse_version_;
  const bool palette_page_;

  CImage true_colours_;
  std::vector<Imagette> imagettes_;
  Foreground foreground_;
  CImage background_;
};

RECERR create_layers_of_area(MrcClass& state, const CImage& picture, MrcRequests requests, const tagRECT& area) {
  if (!picture.RectValidate(area)) return RECERR::bad_parameter;
  const auto part = std::make_shared<CImage>();
  part->GetImageArea(picture, &area);
  part->SetParentPage(nullptr);
  // A temporary page that has just the cut-out image and no engine object or zones. The layers'
  // bounds are therefore counted from the corner of the area, not of the whole picture.
  CPage page;
  page.Attach(IMAGEINDEX::preprocessed, part);
  state.engineDataTaken = false;
  // The null area makes the second call treat the cut-out as a whole page, so the recursion is one
  // level deep.
  return create_mrc_layers(state, page, requests, nullptr);
}

}  // namespace

RECERR create_mrc_layers(MrcClass& state, CPage& page, MrcRequests requests, const tagRECT* area) {
  constexpr int min_side = 2;
  // The bilevel image of such a page was made for recognition, without its pictures.
  if (page.GetPreprocFlags().has(PreprocFlag::machine_print) && page.GetImage(IMAGEINDEX::palette)) {
    page.DropImage(IMAGEINDEX::bilevel);
  }
  const CImage* picture = ImgGetImg(page, IMAGEINDEX::preprocessed);
  if (!picture || picture->empty()) return RECERR::no_image;
  if (picture->bits_per_pixel() == 1) return RECERR::image_is_bilevel;
  // An area equal to the whole picture takes the ordinary way, with the page's own zones and
  // engine data.
  if (area && *area != picture->bounds()) return create_layers_of_area(state, *picture, requests, *area);

  // A picture one pixel wide or high becomes a single background layer as it is, whatever was
  // requested, and before its resolution is looked at.
  if (std::min(picture->width(), picture->height()) < min_side) {
    state.layers.push_back({MrcLayerKind::background, picture->bounds(), 1, *picture});
    return RECERR::ok;
  }
  if (std::max(picture->width(), picture->height()) > max_image_side) return RECERR::image_too_large;
  const auto [min_dpi, max_dpi] = std::minmax({picture->resolution().x, picture->resolution().y});
  // The smaller of the two resolutions is held against the lower limit and the larger against the
  // upper, so a 0 in either direction is refused before anything is computed from it.
  if (min_dpi < 1 || max_dpi > max_coordinate) return RECERR::bad_resolution;
  if (requests.has(MrcRequest::selector)) return Separation(state, page, requests).run();
  // The other layers are cut out by the selector, so asking for one of them without it is an
  // error. Asking for no layer at all succeeds and adds none.
  return requests.has_any(all_mrc_layers) ? RECERR::bad_parameter : RECERR::ok;
}

}  // namespace zelk
