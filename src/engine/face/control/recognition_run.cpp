// The order of the recognition steps, and the run-wide state around them.
#include "engine/face/control/recognition_run.h"

#include "engine/face/locate/locate_entry.h"
#include "engine/face/outline_tree_debug.h"
#include "engine/face/results/letter_output.h"
#include "engine/layout/blocking/core_setup.h"
#include "engine/layout/blocking/pipeline.h"
#include "engine/layout/words/pitch/double_width.h"
#include "engine/layout/words/pitch/pitch_decision.h"
#include "engine/layout/words/pitch/pitch_groups.h"
#include "engine/layout/words/pitch/pitch_slicer.h"
#include "engine/layout/words/post_blocking/driver.h"
#include "engine/model/word/word_debug.h"
#include "engine/recognition/core/core_passes.h"
#include "engine/recognition/csel/callbacks.h"
#include "engine/recognition/langpack/language_pack.h"
#include "engine/run/global_info.h"
#include "engine/run/tunables.h"
#include "host/services/log.h"
#include "host/services/threads.h"

namespace zelk {
namespace {

// Splits the text regions into pitch groups, finds which are of fixed pitch, slices those and
// merges the groups back. The merge must come last and must not be skipped, because the following
// steps read regions.text and not the groups.
void slice_fixed_pitch_text(PageRegions& regions, PIXELS& image, CLASSAPI* classifier) {
  POLY_BASE_ILIST pitch_groups;
  split_regions_for_pitch(regions.text, pitch_groups);
  detect_fixed_pitch(PitchPass::main, pitch_groups, image.x_resolution());
  log_message(LogLevel::trace, "Done detect_fixed_pitch");
  eggslice_fixed_pitch(image, classifier, pitch_groups);
  remerge_pitch_split_regions(regions.text, pitch_groups);
  print_outline_tree("eggslice", regions.tree);
}

void cut_touching_characters(TarvoFaceClass& face) {
  PIXELS image(face.page.GetImage(IMAGEINDEX::bilevel));
  CLASSAPI* classifier = face_classifier(face);
  vectchop_clumps(face.regions->text, classifier);
  print_outline_tree("vectchop_clumps", face.regions->tree);
  if (tarvocore_fpmultifix) slice_fixed_pitch_text(*face.regions, image, classifier);
  // Looks at the letters as all cuts have left them, so it comes after both kinds of slicing.
  find_letters_of_double_width(face.regions->text);
}

// Turns the three ways in which the core can end into a code: false becomes the reason for the
// cancellation, a thrown string becomes no_engine_data with the string as its text, and anything
// else is left to catch_exceptions.
RECERR run_core(TarvoFaceClass& face, CLetterCont* zpx_letters, CLetterCont* letters) {
  return catch_exceptions([&]() -> RECERR {
    try {
      if (!tarvo_core_driver(face, zpx_letters)) return GlobalInfo::cancelRC;
      // Reached only if the core ran to its end, so a cancelled run adds no letters.
      if (letters) make_lc(face.regions->text, face.page, *letters);
      return RECERR::ok;
    } catch (const char* reason) {
      return kRecSetError(RECERR::no_engine_data, reason);
    }
  });
}

// Makes sure that there are regions to read. A page never located is located now by the user's
// zones alone, one whose regions are used up is located again with its first request, and one that
// is ready only needs its languages set up.
RECERR prepare_for_recognition(CPage& page, ProgressCallback callback, void* context) {
  const TarvoFaceClass* face = face_of(page);
  if (!face) return locate_zones(page, {user_zones_only_page, {}, callback, context});
  // Regions that a cancelled step left half built or half read would yield only part of the text.
  if (!face->ready_to_read)
    return locate_zones(page, {face->request.descriptor, face->request.flags, callback, context});
  const RECERR result = langpack.init_recognition(&page);
  return result == RECERR::ok ? result : kRecSetError(result);
}

}  // namespace

// Checks for cancellation after each large step, so a stop takes effect at the next of these
// points and not at once. The steps build on each other's changes to the same text regions.
bool tarvo_core_driver(TarvoFaceClass& face, CLetterCont* zpx_letters) {
  PageRegions& regions = *face.regions;
  show_brk(0, "Tarvo Core", "Everything\nPostblk\nPreclassify\nVectchop\n-\n-", DLG_TYPE{2});
  // With any other value the cutting and the setup are not done here, and post_blocking takes the
  // regions as they came.
  if (blocking_run_vectchop_in_tarvocore == 1) {
    if (blocking_run_vectchop) cut_touching_characters(face);
    // Counts widths after the cutting, so that the characters already parted are counted singly.
    accumulate_pitch_histograms(regions.text);
    setup_core_structures(regions.text);
    if (GlobalInfo::cancel) return false;
    print_outline_tree("setup_core_structures", regions.tree);
  }

  post_blocking(regions.text, face.word_boxes, zpx_letters);
  if (GlobalInfo::cancel) return false;
  show_brk(1, "Postblk", "Coremain\nPrecore\n-", DLG_TYPE{3});
  print_outline_tree("post_blocking", regions.tree);

  coremain(regions.text);
  if (GlobalInfo::cancel) return false;
  show_brk(1, "Coremain Paws", "Coremain2 Paws2\nSetup Fonts", DLG_TYPE{3});
  print_outline_tree("coremain", regions.tree);

  coremain2(regions.text);
  return !GlobalInfo::cancel;
}

RECERR recognize_page(CPage& page, ProgressCallback callback, void* context, CLetterCont* zpx_letters,
                      CLetterCont* letters) {
  // Checked first, so that a page without an image is not located in vain.
  const CImage* image = ImgGetImg(page, IMAGEINDEX::recognition);
  if (!image) return kRecSetError(RECERR::no_image);
  if (const RECERR result = prepare_for_recognition(page, callback, context); result != RECERR::ok) return result;
  TarvoFaceClass* face = face_of(page);
  if (!face) return RECERR::ok;  // the page is one picture

  // Reading changes the regions, so they serve only once. Nothing here sets the flag again: a
  // second call for the same page locates its zones anew.
  face->ready_to_read = false;
  langpack.init_doc(image->resolution().x, &page);
  GlobalInfo::g_pCallBack = callback;
  GlobalInfo::g_pUserData = context;
  // Cleared only now, after location, so that a cancellation left from before does not stop the
  // core at its first check.
  GlobalInfo::cancel = false;
  GlobalInfo::progress = 0;
  // Unusable language data fails here, before the core has touched the regions.
  const RECERR result = csel_can_read(GlobalInfo::langs) ? run_core(*face, zpx_letters, letters)
                                                         : kRecSetError(RECERR::language_data_unusable);
  // These belong to the caller and may be gone after the return. run_core turns exceptions into
  // codes, so this and end_doc are reached after a failed run as well.
  GlobalInfo::g_pCallBack = nullptr;
  GlobalInfo::g_pUserData = nullptr;
  langpack.end_doc();

  select_pparse_classifier(*face, nullptr);
  log_message(LogLevel::trace, "nLetters: %d", letters ? letters->size() : 0);
  return result;
}

}  // namespace zelk
