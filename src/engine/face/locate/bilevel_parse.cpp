// Zone location on the bilevel image: sets up the engine object and runs the pipeline on it.
#include "engine/face/locate/locate_debug.h"
#include "engine/face/locate/locate_entry.h"
#include "engine/face/locate/parse_clumps.h"
#include "engine/face/locate/pipeline.h"
#include "engine/recognition/classify/registry.h"
#include "engine/recognition/langpack/language_pack.h"
#include "engine/run/global_info.h"
#include "host/page/other_engines.h"
#include "host/services/log.h"
#include "host/services/settings.h"
#include "host/services/threads.h"

namespace zelk {
namespace {

// Prepares a page for zone location and sees it through to the end. The worker checks the image
// and the language data, builds a new face, settles its tags and classifier, and gives it to the
// page before the decomposition pipeline runs. Arabic preparation follows only if the pipeline did
// not fail, while the images are released after either result.
Published<int> page_slope{"_page_slope"};
// For debugging: pictures, files and log entries.
ARRAY_THRESHOLD save_preprocessedimg{"_save_preprocessedimg"};
ARRAY_THRESHOLD save_bwimage{"save_bwimage"};

void project_structure_tags(TarvoFaceClass& face) {
  // A plain parse short-circuits the test, so its tags are not even projected.
  face.tagged_pdf = !face.page.GetMoreFlag(MOREFLAGS::plain_parse) && face.tag_zones.ProjectTags(face.page_image);
  face.page.SetTaggedPdfInfo(face.tagged_pdf ? TAGGED_PDF_INFO::projected : TAGGED_PDF_INFO::not_projected);
  log_message(LogLevel::trace, "road: %s", face.tagged_pdf ? "tags" : face.page.isTextualPdf() ? "letters" : "scan");
}

void prepare_for_arabic_engine(TarvoFaceClass& face) {
  if (ArabicImprovementsNeedClumps(face.page)) make_pp_clumps(face);
  if (ArabicImprovementsPossible(face.page) && sts_ArabicFindDoubleDot) glyph_cut_zones(face.page);
}

}  // namespace

RECERR locate_zones_worker(CPage& page, const ParseRequest& request) {
  log_message(LogLevel::trace, "LocateTarvoZones...\n");
  save_debug_image(save_preprocessedimg, page, page.GetImage(IMAGEINDEX::preprocessed));
  if (!ImgGetImg(page, IMAGEINDEX::bilevel)) return kRecSetError(RECERR::no_image);
  if (const RECERR result = langpack.init_recognition(&page); result != RECERR::ok) return result;

  // The old engine data goes before the new face is built. A return between here and the handover
  // leaves the page with none.
  page.set_engine_data(nullptr);
  std::unique_ptr<TarvoFaceClass> made = new_tarvo_face(page, request);
  TarvoFaceClass& face = *made;
  if (face.image_result != RECERR::ok) return face.image_result;

  page_slope = ImgAskSlope(page);
  save_debug_image(save_bwimage, page, page.GetImage(IMAGEINDEX::bilevel));
  GlobalInfo::set_name(page.GetPathName());
  project_structure_tags(face);
  select_pparse_classifier(face, &page);
  // Only CSEL is refused for want of a classifier; another choice goes on without this check.
  if (face.classifier == CLASSIFIER_NAME::CSEL && !face_classifier(face))
    return kRecSetError(RECERR::language_data_unusable);
  // The page owns the face from here on. The reference stays good because the object itself does
  // not move, as long as the page keeps its engine data.
  page.set_engine_data(std::move(made));

  // An exception becomes a result here, so the steps below still run after one.
  const RECERR result = catch_exceptions([&] { return decomposition_pipeline(face); });
  page.set_has_mrc_map(face.mrc_map_built);
  if (!failed(result)) prepare_for_arabic_engine(face);

  release_face_images(face);
  class_mgr.shutdown_pdf();
  log_message(LogLevel::trace, "end LocateTarvoZones: %i\n", static_cast<int>(result));
  return result;
}

}  // namespace zelk
