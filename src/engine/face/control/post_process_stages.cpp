// The order of the post-processing stages: lines and tables, frames, the text, and last the shapes of the zones.
#include "engine/face/control/post_process_stages.h"

#include "engine/colour/foreground/text_colour.h"
#include "engine/face/page_engine.h"
#include "engine/face/results/frames.h"
#include "engine/face/results/placeholders.h"
#include "engine/face/results/relay_lines.h"
#include "engine/face/results/repeated_letters.h"
#include "engine/face/results/simplify_zones.h"
#include "engine/face/results/zone_fitting.h"
#include "engine/face/zelk.h"
#include "engine/geometry/region/region.h"
#include "engine/postprocess/letters/bullets.h"
#include "engine/postprocess/lines/rule_lines.h"
#include "engine/postprocess/page/original_lines.h"
#include "engine/postprocess/underlines/stage.h"
#include "engine/postprocess/zones/consolidation/consolidate_page.h"
#include "engine/postprocess/zones/display_hooks.h"
#include "engine/run/tunables.h"
#include "host/language/correction.h"
#include "host/page/facing_pages.h"
#include "host/page/forms/form_services.h"
#include "host/page/tables/ruled/table_finder.h"
#include "host/page/tables/table_order.h"
#include "host/page/tables/unruled/nongridded_tables.h"
#include "host/page/white_balance.h"
#include "host/page/zone_file.h"
#include "host/services/files.h"
#include "host/services/log.h"
#include "host/services/mrc_settings.h"
#include "host/services/settings.h"

namespace zelk {
namespace {

// What a correction is given to work on. It holds references into the page and the running Stages
// object, so it must not be kept beyond the call.
struct TextOfPage {
  CPage& page;
  TarvoFaceClass* face;  // may be null
  const PIXELS& image;
  PostProcessModes modes;
};

std::vector<PrintedWord> words_of(const TextOfPage& text) { return words_of(text.page.GetLetters()); }

// Were letters of one zone read again with another?
const Correction<const TextOfPage> repeated_letters{"drop_repeated_letters",
                                                    [](const TextOfPage& text) { drop_repeated_letters(text.page); }};

// Which letters are what was made of a check box?
const Correction<const TextOfPage> check_boxes{
    "put_in_check_boxes", [](const TextOfPage& text) { ImgFormPostProcessCheckboxInfo(text.page); }};

// Is it text, or dirt or a part of a picture?
const Correction<const TextOfPage> false_text{
    "consolidate_page", [](const TextOfPage& text) { ConsolidatePage(text.page, text.page.GetPageDescriptor()); }};

// Is it text, or a leader, an underline or a bullet?
const Correction<const TextOfPage> marks{"find_underlines_and_leaders", [](const TextOfPage& text) {
                                           // Works without engine data too: the tree is then null
                                           // and the page does not count as a palette page.
                                           find_underlines_and_leaders(
                                               text.page, text.image, text.face ? &text.face->regions->tree : nullptr,
                                               {.textual_pdf = text.page.isTextualPdf(),
                                                .form_mode = text.modes.any(),
                                                .palette_page = text.face && text.face->palette_page});
                                         }};
const Correction<const TextOfPage> bullets{"signbullets", [](const TextOfPage& text) {
                                             // Without engine data the text regions are passed as
                                             // null, and the letters of the page are all there is
                                             // to go by.
                                             signbullets(text.face ? &text.face->regions->text : nullptr, text.page);
                                           }};

// One run over one page. The engine data is looked up once, in the constructor, and used through
// to the last stage, so it must not be freed before run() has returned; post_process_page frees it
// afterwards. Each stage changes the page in place and the next one builds on the result, so the
// order in run() matters.
class Stages {
 public:
  Stages(CPage& page, CImage& image, PostProcessModes modes)
      : page_(page), face_(face_of(page)), image_(&image), modes_(modes) {}

  RECERR run() {
    trace("all.engines");
    // Comes before all other stages, so that none of them works with letters that are about to be
    // dropped.
    if (!modes_.keep_zone_overlaps) repeated_letters.run(text());
    // Only this stage can end the run. The later ones report no failure, so the page always goes
    // through all of them once its tables are settled.
    if (const RECERR result = settle_tables(); result != RECERR::ok) return kRecSetError(result);
    settle_frames();
    settle_text();
    settle_forms_and_colours();
    settle_zones();
    // Needed even if the colour stage has set the flags already, because the zones are reshaped
    // after it. Without engine data and outside colour-only mode this is the first time they are
    // set.
    SetMakeUpEOFFlags(page_);
    debug_show_page("Final", page_);
    return RECERR::ok;
  }

 private:
  // Lines are voted on before the tables are parsed. Without engine data only the check boxes, if
  // switched on, and the sorting of letters by cells are left.
  RECERR settle_tables() {
    if (const RECERR result = face_ ? vote_lines() : RECERR::ok; result != RECERR::ok) return result;
    if (face_ && face_->tagged_pdf) face_->tag_zones.WriteZonesToPage();
    if (sts_DecompFindCheckboxes) check_boxes.run(text());
    if (const RECERR result = face_ ? parse_tables() : RECERR::ok; result != RECERR::ok) return result;
    // Has to follow the table search, which settles the cells that the letters are sorted by.
    SortLettersByCells(page_);
    trace("SortLettersByCells");
    save_zones(save_aftertablebinzone);
    save_text(save_txtN);
    return RECERR::ok;
  }

  RECERR vote_lines() {
    // Goes through the exported entry, which takes the lock and checks the handle once more.
    const RECERR result = VoteLines(&page_, &face_->regions->tree, &face_->regions->non_text, face_->palette());
    trace("VoteLines");
    return result;
  }

  RECERR parse_tables() {
    if (page_.isTextualPdf()) insert_graphic_placeholders(page_, face_->regions->tree, face_->regions->non_text);
    if (const RECERR result = TableParse(page_, modes_.any()); result != RECERR::ok) return result;
    trace("TableParse");
    save_text(save_txtA);
    // The special modes stop here, so they also go without the sorting of zones for reading.
    if (modes_.any()) return RECERR::ok;
    // The facing pages are parted first, so that the search for tables without rules and the
    // sorting see the parted state.
    if (const std::optional<int> fold = find_fold(page_)) part_facing_pages(page_, *fold);
    std::vector<tagRECT> frames;
    // The frames are read from the engine's regions, because add_frames puts them on the page only
    // in the next stage.
    for (const POLY_REGN& region : only<POLY_REGN>(face_->regions->non_text)) {
      if (region.type == REGN_TYPE::BOXR) frames.push_back(to_rect(region.box));
    }
    const PageDescriptor descriptor = face_->request.descriptor;
    // Both must agree: the page descriptor must not ask for table text to be kept apart, and the
    // host's setting must be on.
    if (!descriptor.table_text_apart && kRecGetNongriddedTableDetect()) {
      if (const RECERR result = FindNonGriddedTables(page_, descriptor, frames); result != RECERR::ok) return result;
    }
    sort_zones_for_reading(page_, frames);
    return RECERR::ok;
  }

  // Frames come before rule lines, so that the last step can compare the line zones with the
  // boundaries of the final frames. A page without engine data gets no new frames and goes through
  // the last two steps only.
  void settle_frames() {
    if (face_) {
      add_frames(face_->regions->non_text, face_->palette(), page_, RetainColour{sts_RetainColor.value()});
      trace("add_frames");
      MergeOriginalFrames(page_);
      merge_original_rulelines(page_, face_->request.descriptor);
    }
    add_rulelines(page_);
    remove_line_zones_from_frame_boundaries(page_);
    trace("add_rulelines");
  }

  // False text goes first, so that leaders, underlines and bullets are looked for only in what
  // remains.
  void settle_text() {
    false_text.run(text());
    trace("ConsolidatePage");
    save_text(save_txtC);

    marks.run(text());
    trace("FindLeaders");
    save_text(save_txtL);

    // Text-only mode does not prevent this step; the other two modes do.
    if (zconv_debug_bullets && !modes_.colour_only && !modes_.no_bullets) {
      bullets.run(text());
      trace("signbullets");
    }
    save_text(save_txtS);
    save_text(save_txtU);
  }

  void settle_forms_and_colours() {
    if (!modes_.any()) {
      ImgFormSortFormZoneLetters(page_);
      ImgFormSynchFormZoneLettersBeginEnd(page_);
      ImgFormVoteBackgroundColorsWithFrames(page_);
    }
    // Colours are measured if there is engine data, or if the caller asked for nothing but
    // colours.
    if (face_ || modes_.colour_only) {
      SetMakeUpEOFFlags(page_);
      // Null tells the colour stage that no separate background image was kept.
      const CImage* background = face_ && !face_->background_image.empty() ? &face_->background_image : nullptr;
      Foreground_text_color(page_, background, RetainColour{sts_RetainColor.value()}, modes_.text_only);
      trace("Foreground_text_color");
    }
    if (!modes_.any()) ImgFormAdjustConflictingFrames(page_);
  }

  // A zone that cannot be fitted or parted from another is still a usable zone, so neither failure ends the list.
  void settle_zones() {
    const RECERR fitting = adjust_zone_coordinates(page_);
    log_message(LogLevel::trace, "OK Adjust Zone Coord:%i", static_cast<int>(fitting));
    SimplifyZones(page_, image_);
    trace("SimplifyZones");
    // Parting comes after fitting and simplifying, which can both still move the sides of a zone.
    // The lines are laid out again only after that.
    if (!modes_.keep_zone_overlaps) separate_overlapping_zones(page_);
    relay_page_lines(page_);
    if (page_.GetPageFlag(PageFlag::own_colours) && sts_imgAWBPostProcEnabled) ImgPageAWBPostProcess(page_);
    save_zones(save_postprocbinzone);
    debug_show_page("Zones, frames, rule-lines", page_);
    trace("AdjustZones");
  }

  TextOfPage text() const { return {page_, face_, image_, modes_}; }

  // Some stages delete text; the counts show which one did.
  void trace(const char* stage) const {
    log_message(LogLevel::trace, "OK %s: %d letters, %d zones, %d frames, %d lines", stage, page_.GetLetters().size(),
                page_.OCRZoneCount(), page_.FrameCount(), page_.LineCount());
  }
  // The text is written only if a file name has been set for this point of the run.
  void save_text(const ARRAY_THRESHOLD& name) const {
    if (!name.empty()) page_.GetLetters().WriteText(debug_path(name.value()));
  }
  void save_zones(const ARRAY_THRESHOLD& name) const {
    if (!name.empty()) save_UNLV_zones(debug_path(name.value()), page_.ocr_zones());
  }

  CPage& page_;
  TarvoFaceClass* const face_;  // may be null
  const PIXELS image_;
  const PostProcessModes modes_;
};

}  // namespace

RECERR post_process_page(CPage& page, PostProcessModes modes) {
  TarvoFaceClass* face = face_of(page);
  // Done before the stages start, since the table and frame stages read the descriptor from here.
  if (face) face->request.descriptor = CorrectedPageDesc(page);
  CImage* image = ImgGetImg(page, IMAGEINDEX::recognition);
  // Returns before the stages and the release, so the engine data stays with the page.
  if (!image) return RECERR::ok;

  const RECERR result = Stages(page, *image, modes).run();
  // With the setting on, engine data is kept only if its MRC map was built. If the map is missing,
  // the data is released like that of any other page that went well.
  const bool keep_for_mrc = sts_bMRCEnableKeepTarvodata && (!face || face->mrc_map_built);
  if (result == RECERR::ok && !keep_for_mrc) free_tarvo_data(page);
  return result;
}

}  // namespace zelk
