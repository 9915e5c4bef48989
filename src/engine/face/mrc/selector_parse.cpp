// The selector is the ink of the text regions that the parse kept as outlines, and the ruling lines.
#include "engine/face/mrc/selector_parse.h"

#include <utility>

#include "engine/colour/mrc/mask_ops.h"
#include "engine/colour/mrc/mrc_debug.h"
#include "engine/colour/mrc/tree_rendering.h"
#include "engine/face/images/tree_debug.h"
#include "engine/face/locate/palette_parse.h"
#include "engine/face/locate/pipeline.h"
#include "engine/face/mrc/text_areas.h"
#include "engine/postprocess/page/zone_rendering.h"
#include "engine/recognition/classify/registry.h"
#include "engine/recognition/langpack/language_pack.h"
#include "engine/run/global_info.h"
#include "engine/run/tunables.h"
#include "host/image/image_ops.h"
#include "host/services/threads.h"

namespace zelk {
namespace {

// Parses the page as Japanese: its rules take nearly any shape for a character, so the script need not be known.
BOOL_THRESHOLD mrc_setjapanlanguage{"mrc_setjapanlanguage", true};
// Saves the ink of the text regions that the parse threw away.
BOOL_THRESHOLD mrc_savegrzones{"mrc_savegrzones", false};

constexpr PageDescriptor page_without_tables{.tables = PageDescriptor::Expect::none};

// Puts the engine object into the page before its image result is looked at, so a failed copy
// still leaves a face behind, whose images parse_for_layers then releases.
RECERR parse_bilevel_for_layers(CPage& page, const ParseRequest& request) {
  if (const RECERR result = langpack.init_recognition(&page); result != RECERR::ok) return result;
  page.set_engine_data(new_tarvo_face(page, request));
  TarvoFaceClass& face = *face_of(page);
  if (face.image_result != RECERR::ok) return face.image_result;
  // The choice of classifier reads the resolution of the face's page image, so it has to follow
  // the check of image_result and come before the pipeline runs.
  select_pparse_classifier(face, &page);
  return decomposition_pipeline(face);
}

// Starts from a page stripped of its earlier parse. The languages and the page descriptor are set
// on the page itself and are not put back afterwards.
RECERR parse_for_layers(CPage& page, bool by_palette) {
  ParseRequest request{page_without_tables, ParseFlag::mrc_extension};
  request.flags.set(ParseFlag::japanese, mrc_setjapanlanguage);
  page.SetEnabledLanguages(mrc_setjapanlanguage ? LanguageSet{LANGUAGES::english, LANGUAGES::japanese}
                                                : LanguageSet{LANGUAGES::english});
  page.SetPageDescriptor(page_without_tables);
  page.FreeOCRZoneBuffer();
  free_tarvo_data(page);
  GlobalInfo::set_name(page.GetPathName());
  GlobalInfo::set_hpage(&page);

  // The result is held until the images and the PDF classifier are released, so a failed parse
  // goes through the same cleanup as a good one.
  const RECERR result = catch_exceptions(
      [&] { return by_palette ? palette_page_parse(page, request) : parse_bilevel_for_layers(page, request); });
  // The face can be null: free_tarvo_data removed the old one, and parse_bilevel_for_layers
  // returns before making another if the language pack fails. Only the working images go; the
  // regions and their colours stay for selector_from_page_parse.
  if (TarvoFaceClass* face = face_of(page)) release_face_images(*face);
  class_mgr.shutdown_pdf();
  return result;
}

void show_parse(CImage bilevel, const PageRegions& regions) {
  const PIXELS image(&bilevel);
  show_outlines_of_list(image, regions.text, MW_COLOR::green, "Text");
  show_outlines_of_list(image, regions.non_text, MW_COLOR::red, "Non text");
  show_clumps_window(image, regions.tree);
}

// Splits the ink inside the text rectangles in two. Ink that a drawn outline covers goes to the
// selector, the rest, such as specks between letters, to the leftover image. Ink outside the
// rectangles reaches neither.
void render_text_regions(MrcClass& state, const CPage& page, const CImage& bilevel) {
  const PageRegions& regions = *state.regions;
  CImage outlines = blank_mask_like(bilevel);
  PIXELS drawing(&outlines);
  // A parse made by selector_from_page_parse has this flag cleared, so it takes the second branch.
  if (state.engineDataTaken) {
    render_unflagged_outline_contours(regions.tree, drawing);
  } else {
    render_zone_regions(regions.text, regions.tree, drawing, page);
  }
  save_step_picture("selector_outline", outlines);

  state.selectorImage = copy_text_regions_to_selector(bilevel, text_areas_of_regions(regions.text));
  save_step_picture("seluj0", state.selectorImage);
  // The copy must be taken before the AND below, which removes from the selector the very ink that
  // the leftover image is to hold.
  state.leftoverImage = state.selectorImage;
  erase_from_mask(state.leftoverImage, outlines);
  save_step_picture("selxor", state.leftoverImage);
  if (mrc_savegrzones) save_leftover_picture(page, state.leftoverImage);
  AndImgs(state.selectorImage, outlines);
  save_step_picture("selnonoise", state.selectorImage);
}

}  // namespace

// Reuses a face only if its mrc_map_built is set; a face without it is destroyed and the page
// parsed anew.
RECERR selector_from_page_parse(MrcClass& state, CPage& page, const CImage& bilevel) {
  const bool parsed = face_of(page) && face_of(page)->mrc_map_built;
  // A reused parse never counts as one by palette, even if the page has a palette image.
  const bool by_palette = !parsed && page.GetPdfGraphicsMode() < 1 && page.GetImage(IMAGEINDEX::palette);
  if (!parsed) {
    state.engineDataTaken = false;
    if (const RECERR result = parse_for_layers(page, by_palette); result != RECERR::ok) return result;
  }
  // Fetched again because parse_for_layers replaces the object; a pointer taken before that call
  // would dangle.
  const TarvoFaceClass& face = *face_of(page);
  state.regions = face.regions;
  state.colourMapList = face.region_colours;
  if (mrc_showsteps) show_parse(bilevel, *state.regions);

  // After a palette parse the whole bilevel image is the selector, and the leftover image is not
  // touched.
  if (by_palette) {
    state.selectorImage = bilevel;
  } else {
    render_text_regions(state, page, bilevel);
  }
  // Painted last, since the AND in render_text_regions would wipe out whatever lay outside the
  // text outlines.
  paint_flagged_outlines(state.selectorImage, state.regions->tree);
  save_step_picture("selector_line", state.selectorImage);
  return RECERR::ok;
}

}  // namespace zelk
