// Making and releasing a page's engine object.
#include "engine/face/page_engine.h"

#include "engine/face/outline_tree_debug.h"
#include "engine/model/word/word_debug.h"
#include "engine/recognition/classify/registry.h"
#include "engine/recognition/langpack/language_pack.h"
#include "engine/run/global_info.h"
#include "host/base/threshold.h"
#include "host/services/engine_lock.h"

namespace zelk {
namespace {

// Parses the palette image in place of the bilevel one.
BOOL_THRESHOLD pparse_procpaletteimg{"pparse_procpaletteimg", false};

// The bilevel image must exist even when the palette is to be parsed: without it the result is
// null, whatever the preprocessed image is.
const CImage* parse_source(const CPage& page) {
  const CImage* bilevel = page.GetImage(IMAGEINDEX::bilevel);
  const CImage* preprocessed = page.GetImage(IMAGEINDEX::preprocessed);
  const bool use_palette = bilevel && pparse_procpaletteimg && preprocessed && preprocessed->bits_per_pixel() == 8;
  return use_palette ? preprocessed : bilevel;
}

CLASSIFIER_NAME page_parse_classifier(const TarvoFaceClass& face, CPage& page) {
  const int dpi = face.page_image.x_resolution();
  // Returns before no_classifier is looked at, so that flag has no effect on an Asian parse.
  if (face.request.flags.has_any(asian_parse)) return langpack.init_Asian_pparse(dpi, &page);
  const CLetterCont* pdf_letters = page.isTextualPdf() ? page.GetPdfLetters() : nullptr;
  const CLASSIFIER_NAME name = langpack.init_pparse(dpi, pdf_letters, &page);
  // PDF letters or Arabic script overrule no_classifier. For other pages the flag turns the name
  // into COUNT, though init_pparse has already run.
  const bool needed = pdf_letters || name == CLASSIFIER_NAME::ARABIC;
  return !needed && face.request.flags.has(ParseFlag::no_classifier) ? CLASSIFIER_NAME::COUNT : name;
}

}  // namespace

TarvoFaceClass::TarvoFaceClass(CPage& host_page, const ParseRequest& parse_request)
    : page(host_page), request(parse_request) {
  set_debug_page_image(&page_image);
  image_result = copy_page_image();
}

TarvoFaceClass::~TarvoFaceClass() {
  set_debug_page_image(nullptr);
  // Dumps the tree only as its last owner. While an MrcClass still shares the regions, the count
  // is above 1 and nothing is printed.
  if (regions.use_count() == 1) print_outline_tree("~TarvoFaceClass", regions->tree);
}

// A page without a source image gives ok and leaves page_image empty. The size is tested before
// the copy, so an oversized image is never duplicated; the resolution is tested after it, so
// bad_resolution comes with the images already filled.
RECERR TarvoFaceClass::copy_page_image() {
  const CImage* source = parse_source(page);
  if (!source) return RECERR::ok;
  if (source->width() > max_image_side || source->height() > max_image_side) return RECERR::image_too_large;
  if (!image_copy.GetImageArea(*source)) return RECERR::no_image;
  image_copy.SetParentPage(&page);
  page_image.assign(&image_copy);
  const Resolution dpi = source->resolution();
  return dpi.x > max_coordinate || dpi.y > max_coordinate ? RECERR::bad_resolution : RECERR::ok;
}

RECERR TarvoFaceClass::report_progress(int percent) const {
  if (request.callback && !GlobalInfo::cancel) {
    // Multiplies before dividing, as the integer percent / 100 would be 0 for anything under 100.
    // With a start of 40, a percent of 50 gives 40 + 60 * 50 / 100 = 70.
    const ProgressRecord record{ProgressKind::zone_location, start_percent + (100 - start_percent) * percent / 100};
    const CallBackScope scope;
    // A nonzero answer from the host becomes the result at once. After a zero, the check below
    // still catches a cancel raised during the callback.
    if (const int answer = request.callback(&record, request.context)) return static_cast<RECERR>(answer);
  }
  // The steps stop quietly when they are cancelled; their half-built layout must not pass for a result.
  return GlobalInfo::cancel ? GlobalInfo::cancelRC.load() : RECERR::ok;
}

// The debug pointer and the view page_image go before image_copy is freed, so that neither is left
// looking at released pixels. The regions are kept.
void release_face_images(TarvoFaceClass& face) {
  set_debug_page_image(nullptr);
  face.page_image = PIXELS();
  face.image_copy.Free();
  face.palette_image.Free();
  face.zone_cell_map = PageCellMap();
}

void clear_zone_region_links(CPage& page) {
  for (CZone& zone : page.ocr_zones()) zone.region = nullptr;
}

// Zones hold plain pointers to regions, so the links are cleared together with the object. Regions
// that an MrcClass shares live on.
void free_tarvo_data(CPage& page) {
  page.set_engine_data(nullptr);
  clear_zone_region_links(page);
}

void select_pparse_classifier(TarvoFaceClass& face, CPage* page) {
  face.classifier = page ? page_parse_classifier(face, *page) : CLASSIFIER_NAME::COUNT;
}

// COUNT stands for no classifier and must not reach the class manager, so it gives null here.
CLASSAPI* face_classifier(const TarvoFaceClass& face) {
  return face.classifier == CLASSIFIER_NAME::COUNT ? nullptr : class_mgr.get_classifier(face.classifier);
}

}  // namespace zelk
