// The heart of zone location: page decomposition, repeated on a cleaner image when it is too noisy, and blocking.
#include "engine/face/locate/blocking_driver.h"
#include "engine/face/locate/locate_debug.h"
#include "engine/face/locate/pipeline.h"
#include "engine/face/outline_tree_debug.h"
#include "engine/layout/decomp/entry.h"
#include "engine/model/word/word_debug.h"
#include "engine/postprocess/zones/display_hooks.h"
#include "engine/postprocess/zones/user_zone_regions.h"
#include "host/image/morphology.h"
#include "host/services/log.h"
#include "host/services/settings.h"
#include "host/services/threads.h"

namespace zelk {

// Runs page decomposition and then blocking over one face, with a progress report after each, and
// returns at the first answer that is not ok. Both steps work on the tree and region lists in
// face.regions, so blocking starts from what decomposition left there. Decomposition is called
// through the pointer text_decomp_image, which can be set to another function and starts as
// real_text_decomp_image. It may run several times on an ever more strongly despeckled image,
// while blocking runs once.
decltype(&real_text_decomp_image) text_decomp_image = real_text_decomp_image;

namespace {

// Starts at 0 for each page that decompose_page handles, so afterwards it tells how many
// despecklings that page took.
Published<int> despeckle_count{"pparse_speckle_despeckleneededretcnt"};
// Names of debug files.
ARRAY_THRESHOLD save_noisemap{"_save_noisemap"};
ARRAY_THRESHOLD save_tree_before_decomposition{"_save_outline_tree_before_text_decomp"};
ARRAY_THRESHOLD save_tree_after_decomposition{"_save_outline_tree_after_text_decomp"};
ARRAY_THRESHOLD save_tree_after_blocking{"_save_outline_tree_after_blocking"};

constexpr int strongest_despeckle = 3;
constexpr int min_dpi_for_noise_map = 250;

CImage* usable_noise_map(const CPage& page, ParseFlags flags) {
  if (flags.has_any(vertical_parse)) return nullptr;
  save_debug_image(save_noisemap, page, page.GetNoiseMap());
  // A page of 249 dpi gets no noise map and one of 250 does; the enlarged flag lets a coarser page
  // through.
  const bool fine_enough =
      GetImgDPI(page, IMAGEINDEX::preprocessed).x >= min_dpi_for_noise_map || page.GetPageFlag(PageFlag::enlarged);
  return fine_enough ? page.GetNoiseMap() : nullptr;
}

void decompose_page(TarvoFaceClass& face, PageCellMap& cell_map, bool table_text_apart) {
  // The request holds a pointer to this local, so it has to live until the loop below is done. An
  // empty map is passed as null.
  PIXELS noise_map(usable_noise_map(face.page, face.request.flags));
  DecompRequest request{.image = face.page_image,
                        .tree = face.regions->tree,
                        .text_regions = face.regions->text,
                        .other_regions = face.regions->non_text,
                        .crossing_lines = face.crossing_lines,
                        .signature_regions = &face.signature_areas,
                        .noise_map = noise_map.empty() ? nullptr : &noise_map,
                        .noise_map_scale = page_cell_side,
                        .colour_map = cell_map,
                        .classifier = face_classifier(face),
                        .parse_flags = face.request.flags,
                        .dot_matrix = face.filling_method == FILLINGMETHOD::dot_matrix,
                        .table_text_apart = table_text_apart,
                        .prepared_tree = face.request.flags.has(ParseFlag::prepared_tree),
                        .find_signatures = sts_DecompFindSignatureZones != 0,
                        .test_noise = true};
  despeckle_count = 0;
  // The call comes first in the condition, so a page that stays noisy is decomposed four times: as
  // it is, and after despeckling with strength 1, 2 and 3. The same request serves all tries.
  while (text_decomp_image(request) == DecompResult::too_noisy && despeckle_count < strongest_despeckle) {
    despeckle_count = despeckle_count + 1;
    despeckle(face.image_copy, despeckle_count);
    // After strength 3 nothing stronger follows, so the last try runs without the noise test and
    // its result is taken as it comes.
    request.test_noise = despeckle_count < strongest_despeckle;
  }
}

RECERR block_page(TarvoFaceClass& face, bool table_text_apart) {
  const RECERR result = catch_exceptions([&] {
    blocking({.image = face.page_image,
              .classifier = face_classifier(face),
              .region_tree = face.regions->tree,
              .text_regions = face.regions->text,
              .other_regions = face.regions->non_text,
              .words = face.word_boxes,
              .page_regions = face.page_regions,
              .palette = face.palette(),
              .skew = face.page_gradient},
             {.parse_flags = face.request.flags,
              .table_text_apart = table_text_apart,
              .max_line_count = sts_DecompMaxLineCount});
    save_debug_tree(save_tree_after_blocking, face.regions->tree);
    debug_show_page("Blocking", face.page);
    return RECERR::ok;
  });
  // The lambda itself can only return ok, so any other value comes from catch_exceptions. Whatever
  // blocking had changed in the tree before the exception stays changed.
  if (result == RECERR::ok) return result;
  log_message(LogLevel::error, "blocking: GPFAULT\n");
  return RECERR::exception_caught;
}

}  // namespace

RECERR text_decomp_step(TarvoFaceClass& face, PageCellMap& cell_map, bool table_text_apart) {
  POLY_BASE_LIST& tree = face.regions->tree;
  set_debug_page_image(&face.page_image);
  log_message(LogLevel::trace, "text_decomp_image...\n");
  save_debug_tree(save_tree_before_decomposition, tree);
  decompose_page(face, cell_map, table_text_apart);
  save_debug_tree(save_tree_after_decomposition, tree);
  debug_show_page("Decomp", face.page);
  print_outline_tree("pparse", tree);
  log_message(LogLevel::trace, "ok text_decomp_image\n");
  // A stop here leaves the decomposed but unblocked regions in the tree, and the page keeps the
  // gradient it had.
  if (const RECERR stop = face.report_progress(50); stop != RECERR::ok) return stop;

  log_message(LogLevel::trace, "blocking...\n");
  if (const RECERR stop = block_page(face, table_text_apart); stop != RECERR::ok) return stop;
  log_message(LogLevel::trace, "ok blocking\n");
  print_outline_tree("blocking", tree);
  // Waits until blocking is over, which was given page_gradient as its skew.
  face.page.SetPageGradient(face.page_gradient);
  if (const RECERR stop = face.report_progress(75); stop != RECERR::ok) return stop;

  // Gridded tables are checked only on textual PDF pages, and only after blocking, on the non-text
  // regions as it left them.
  if (blocking_check_textual_pdf && face.page.isTextualPdf()) {
    log_message(LogLevel::trace, "Validate gridded table...\n");
    validate_gridded_tables(face.page, face.regions->non_text);
    log_message(LogLevel::trace, "OK Validate gridded table\n");
  }
  // Set only when the whole step runs through; an earlier return leaves the previous value, so a
  // caller should look at the returned code first.
  face.repeat_decomposition = show_brk(0, "PParse", "Continue\nAllPParse\nExtract edges\n-", DLG_TYPE{1}) != 0;
  return RECERR::ok;
}

}  // namespace zelk
