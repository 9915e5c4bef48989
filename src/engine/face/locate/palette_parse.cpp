// The page's source image is reduced to a backdrop in a few flat colours. That is decomposed in place of the bilevel
// image, so tinted boxes and coloured rules are found as they were drawn; blocking and zone conversion follow as on
// any page. A page whose structure tags give its layout is refused.
#include "engine/face/locate/palette_parse.h"

#include <algorithm>

#include "engine/face/images/palette_cleanup.h"
#include "engine/face/locate/blocking_driver.h"
#include "engine/face/locate/parse_clumps.h"
#include "engine/layout/decomp/entry.h"
#include "engine/layout/pdf/mixed_colours.h"
#include "engine/layout/rules/cutter/crossing_line.h"
#include "engine/model/word/word_debug.h"
#include "engine/postprocess/zones/zone_conversion.h"
#include "engine/recognition/classify/registry.h"
#include "engine/recognition/langpack/language_pack.h"
#include "engine/run/global_info.h"
#include "host/image/palette.h"
#include "host/page/backdrop/backdrop.h"
#include "host/page/other_engines.h"
#include "host/services/log.h"
#include "host/services/settings.h"
#include "host/services/threads.h"

namespace zelk {
namespace {

// Control runs from palette_page_parse, which builds the engine object and turns tagged pages
// away, to parse_backdrop, which makes the working image, decomposes it, blocks it and converts
// the regions to zones. The steps share the engine object: decomposition fills its region lists,
// and blocking and ZConv read them, so their order is fixed. The working image takes the size and
// resolution of the bilevel image, so that the regions found on it fit the page.
constexpr int max_colours_of_flat_page = 180;

// Such a page was rendered in a palette of its own, and nothing in it is to be masked out.
bool has_flat_colours(const CPage& page, const CImage& preprocessed) {
  const auto is_used = [](std::uint32_t count) { return count != 0; };
  return preprocessed.IsPalette() && page.GetPageDescriptor().automatic() && page.UserZoneCount() == 0 &&
         std::ranges::count_if(ImageHistogram(preprocessed), is_used) <= max_colours_of_flat_page;
}

void reduce_to_palette(TarvoFaceClass& face, const CImage& source, const CImage& preprocessed) {
  face.background_image = ImgTransformPalette(preprocessed);
  face.palette_image = ConvertBG2Palette(preprocessed, source, face.background_image);
  if (source.bits_per_pixel() == 8 && !source.IsPalette()) {
    // The histogram of the backdrop is taken once, before either image is compacted, so that the
    // same counts govern both.
    const PixelCounts histogram = ImageHistogram(face.background_image);
    compact_palette_by_histogram(face.background_image, histogram);
    compact_palette_by_histogram(face.palette_image, histogram);
  }
  reduce_full_palette(face.palette_image);
}

// Chooses between reducing the source and taking it as it is. A 24-bit source is always reduced,
// and an 8-bit one unless it has flat colours. Other depths are copied. The bilevel image must
// exist, as palette_page_parse has made sure.
RECERR make_working_image(TarvoFaceClass& face, const CImage& source) {
  const CPage& page = face.page;
  const CImage& bilevel = *page.GetImage(IMAGEINDEX::bilevel);
  const CImage& preprocessed =
      page.GetImage(IMAGEINDEX::preprocessed) ? *page.GetImage(IMAGEINDEX::preprocessed) : source;
  const int depth = source.bits_per_pixel();
  const bool transform = depth == 24 || (depth == 8 && !has_flat_colours(page, preprocessed));
  CImage& image = face.palette_image;
  if (transform) {
    // A preprocessed image of 1 bit has no colours left to build a backdrop from, so the source
    // stands in for it.
    reduce_to_palette(face, source, preprocessed.bits_per_pixel() == 1 ? source : preprocessed);
  } else {
    image = source;
  }
  if (image.empty()) return kRecSetError(RECERR::no_image);
  // A 24-bit source has been through reduce_to_palette, which ends with the same reduction.
  // Palettes that come from an 8-bit or shallower source may hold equal entries, and these are
  // merged first.
  if (depth != 24) {
    merge_duplicate_entries(image);
    reduce_full_palette(image);
  }

  const ImageSize size = bilevel.size();
  // Regions and zones are in the coordinates of the bilevel image, so the working image must not
  // differ from it in size.
  if (image.size() != size) image.GetImageArea(image, nullptr, &size);
  image.set_resolution(bilevel.resolution());
  image.SetParentPage(&face.page);
  if (transform) mark_mixed_colour_areas(page, image);
  flatten_backdrop(page, image);
  // Taken last, because the steps above may still change the palette.
  if (image.IsPalette()) face.colour_table = image.GetPalette();
  return RECERR::ok;
}

void decompose_backdrop(TarvoFaceClass& face, PIXELS& image) {
  const CPage& page = face.page;
  // The PDF's own letters help only on a textual page, when the tunable allows it and Arabic is
  // not among the enabled languages.
  const bool use_letters =
      blocking_check_textual_pdf && page.isTextualPdf() && !page.GetEnabledLanguages().contains(LANGUAGES::arabic);
  const CLASSIFIER_NAME classifier =
      langpack.init_pparse(image.x_resolution(), use_letters ? page.GetPdfLetters() : nullptr, &face.page);
  // Decomposition needs somewhere to put these, but nothing on this road reads them afterwards, so
  // they end with this method.
  std::array<DLIST<CROSSING_LINE>, 4> crossing_lines;
  text_decomp_image(
      {.image = image,
       .tree = face.regions->tree,
       .text_regions = face.regions->text,
       .other_regions = face.regions->non_text,
       .crossing_lines = crossing_lines,
       .signature_regions = &face.signature_areas,
       .classifier = classifier == CLASSIFIER_NAME::COUNT ? nullptr : class_mgr.get_classifier(classifier),
       .palette_page = true,
       .find_signatures = sts_DecompFindSignatureZones != 0});
}

// Groups what decompose_backdrop left in the region lists into lines and words. The page regions
// are local and are dropped on return. Any failure, whatever its code, is logged and reported as
// exception_caught.
RECERR block_palette_page(TarvoFaceClass& face, PIXELS& image) {
  POLY_BASE_LIST page_regions;
  const RECERR result = catch_exceptions([&] {
    blocking({.image = image,
              .classifier = nullptr,
              .region_tree = face.regions->tree,
              .text_regions = face.regions->text,
              .other_regions = face.regions->non_text,
              .words = face.word_boxes,
              .page_regions = page_regions,
              .palette = nullptr,
              .skew = face.page_gradient},
             {.parse_flags = {}, .colour_parse = true});
    return RECERR::ok;
  });
  if (result == RECERR::ok) return result;
  log_message(LogLevel::error, "blocking() exception");
  return RECERR::exception_caught;
}

RECERR parse_backdrop(TarvoFaceClass& face, const CImage& source) {
  CPage& page = face.page;
  if (const RECERR stop = face.report_progress(0); stop != RECERR::ok) return stop;
  if (const RECERR stop = make_working_image(face, source); stop != RECERR::ok) return stop;
  if (const RECERR stop = face.report_progress(30); stop != RECERR::ok) return stop;
  PIXELS image(&face.palette_image);
  decompose_backdrop(face, image);
  if (const RECERR stop = face.report_progress(70); stop != RECERR::ok) return stop;

  RECERR result = block_palette_page(face, image);
  // Blocking can return normally after a cancel, so the global flag is checked before any zones
  // are made.
  if (result == RECERR::ok && GlobalInfo::cancel) result = GlobalInfo::cancelRC;
  if (result == RECERR::ok) {
    result = ZConv(face.regions->text, face.regions->non_text, page, face.palette(), automatic_page, {}, false);
    // This has to follow ZConv, because make_pp_clumps reaches the text lines through the regions
    // of the page's zones.
    if (!failed(result) && ArabicImprovementsNeedClumps(page)) make_pp_clumps(face);
  }
  // Frames and lines are removed when blocking or conversion has failed too, but not after the
  // early returns above.
  page.DeleteFrame(-1);
  page.DeleteLine(-1);
  show_brk(0, "PParse", "Continue\nAllPParse\nExtract edges\n-", DLG_TYPE{1});
  face.report_progress(100);
  return result;
}

}  // namespace

RECERR palette_page_parse(CPage& page, const ParseRequest& request) {
  // The engine object of an earlier parse is dropped before anything can fail, so a refused page
  // is left with none.
  page.set_engine_data(nullptr);
  page.DeleteLine(-1);
  if (const RECERR result = langpack.init_recognition(&page); result != RECERR::ok) return result;
  if (!ImgGetImg(page, IMAGEINDEX::bilevel)) return kRecSetError(RECERR::no_image);
  std::unique_ptr<TarvoFaceClass> made =
      new_tarvo_face(page, {page.GetPageDescriptor(), {}, request.callback, request.context});
  // The reference stays good after the move below, since only the pointer changes hands and not
  // the object.
  TarvoFaceClass& face = *made;
  if (face.image_result != RECERR::ok) return face.image_result;

  face.tagged_pdf = face.tag_zones.ProjectTags(face.page_image);
  page.SetTaggedPdfInfo(face.tagged_pdf ? TAGGED_PDF_INFO::projected : TAGGED_PDF_INFO::not_projected);
  // The object has not been given to the page yet and is destroyed here. The caller reads the tag
  // information just set to tell this refusal from others.
  if (face.tagged_pdf) return RECERR::page_parse_refused;
  const CImage* source = page.GetImage(IMAGEINDEX::palette);
  if (!source) return RECERR::no_engine_data;

  face.palette_page = true;
  // From here the page owns the engine object and keeps it even when the parse fails.
  page.set_engine_data(std::move(made));
  const RECERR result = catch_exceptions([&] { return parse_backdrop(face, *source); });
  // The images and the PDF classifiers are released after a failure too, because exceptions have
  // been caught above.
  release_face_images(face);
  class_mgr.shutdown_pdf();
  return result;
}

}  // namespace zelk
