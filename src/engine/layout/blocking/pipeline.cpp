// The order in which text lines come about.
//
// Lines, letter heights and regions need each other: lines show the heights, heights show where a heading or a caption
// ends, and the regions that are split there have other lines. So the pass goes round twice. Lines are made of the
// clumps as they lie, and regions split where the size jumps; underlines are taken off, as they would count as
// descenders. With the heights known, the regions are tidied (layout/regions) and the heights measured again. Only then
// can broken lines be mended, and text of fixed pitch be cut into its cells.

#include "engine/layout/blocking/pipeline.h"

#include "engine/layout/blocking/auto_orientation.h"
#include "engine/layout/blocking/core_setup.h"
#include "engine/layout/blocking/finish.h"
#include "engine/layout/regions/tidy/large_print.h"
#include "engine/layout/regions/tidy_driver.h"
#include "engine/layout/stage_break.h"
#include "engine/layout/textlines/baselines/subline_writer.h"
#include "engine/layout/textlines/grid/broken_line_search.h"
#include "engine/layout/textlines/junk_marking.h"
#include "engine/layout/textlines/making/column_edges.h"
#include "engine/layout/textlines/making/line_making.h"
#include "engine/layout/textlines/repair/line_repair.h"
#include "engine/layout/words/noise/noise_lines.h"
#include "engine/layout/words/noise/page_edge_cleanup.h"
#include "engine/layout/words/pitch/dot_matrix.h"
#include "engine/layout/words/pitch/pitch_decision.h"
#include "engine/layout/words/pitch/pitch_groups.h"
#include "engine/layout/words/pitch/pitch_slicer.h"
#include "engine/layout/words/sublines/height_resolution.h"
#include "engine/layout/words/sublines/subline_pipeline.h"
#include "engine/layout/words/underlines/rule_recheck.h"
#include "engine/layout/words/underlines/underline_removal.h"
#include "engine/model/edit/rule_pieces.h"
#include "engine/recognition/classify/plugin.h"
#include "engine/run/global_info.h"
#include "host/image/pixels.h"
#include "host/services/debug_window.h"
#include "host/services/log.h"

namespace zelk {
namespace {

// Traces column edges before lines are made.
BOOL_THRESHOLD blocking_find_broken_lines{"blocking_find_broken_lines", true};
BOOL_THRESHOLD blocking_clean_noisy_outlines{"blocking_clean_noisy_outlines", true};  // smooths ragged print
BOOL_THRESHOLD blocking_slice_dot_matrix{"blocking_slice_dot_matrix", true};    // cuts dot-matrix text at its pitch
BOOL_THRESHOLD blocking_slice_fixed_pitch{"blocking_slice_fixed_pitch", true};  // cuts typewritten text at its pitch
BOOL_THRESHOLD pparse_display_ara_underline{"pparse_display_ara_underline", false};  // draws a debug picture

enum RepairLevel { repair_late = 1, repair_early_too = 2 };
// When lines that were torn apart are put together.
INT_THRESHOLD blocking_line_repair{"blocking_line_repair", repair_late};

// In percent.
enum Progress { started = 0, lines_made = 5, sublines_made = 10, regions_tidied = 60, pitch_found = 80 };

void trace(const char* message) { log_message(LogLevel::trace, "%s", message); }

class BlockingPass {
 public:
  BlockingPass(const BlockingPage& page, const BlockingOptions& options) : page_(page), options_(options) {}

  // True for a page that lies on its side.
  bool make_lines() const {
    if (!flags_.has_any(asian_parse) && blocking_clean_noisy_outlines && !options_.textual_pdf) {
      clean_noisy_region_outlines(text_);
    }
    if (options_.rotation == IMAGE_ROTATION_DEGREE::automatic) {
      trace("Doing auto_orient");
      const bool landscape = auto_orient(image_, text_, page_.skew, flags_);
      trace(landscape ? "page_orientation=LANDSCAPE" : "page_orientation=PORTRAIT");
      return landscape;
    }
    trace("Doing make_textlines");
    set_non_junk(text_, options_.textual_pdf);
    page_.skew = static_cast<float>(make_textlines(text_, image_.x_resolution(), flags_));
    return false;
  }

  // Stops early when the run is cancelled.
  void refine_lines() const {
    if (!report_progress(lines_made)) return;
    stage_break(StageLevel::minor, "Assign3", "Size Split");
    tidyup_regions1(page_, options_);
    take_off_underlines();
    handle_dot_matrix();
    stage_break(StageLevel::major, "Detect DM", "SubLines\nMake Basebox");
    measure_heights();
    if (blocking_line_repair >= repair_early_too) repair_broken_textlines(text_);

    if (!report_progress(sublines_made)) return;
    if (!blocking_run_vectchop_in_tarvocore && blocking_run_vectchop) vectchop_clumps(text_, page_.classifier);
    if (GlobalInfo::cancel) return;
    trace("Done make_sublines");
    tidy_by_heights();

    if (!report_progress(regions_tidied)) return;
    measure_heights();
    restore_and_repair();
    handle_fixed_pitch();

    if (!report_progress(pitch_found)) return;
    stage_break(StageLevel::major, "Detect FP", "Regn Clean\nCleanup Small");
    drop_small_regions(page_, options_);
  }

 private:
  void take_off_underlines() const {
    stage_break(StageLevel::minor, "Size Split", "Remove UL");
    if (flags_.has(ParseFlag::arabic) && !options_.textual_pdf) remove_dotted_lines(text_);
    if (!options_.colour_parse) {
      forget_lost_rule_pieces(page_.region_tree);
      recheck_lines(image_, page_.classifier, page_.region_tree, text_, flags_);
    }
    if (!options_.vertical) remove_underlines(image_, page_.classifier, text_, flags_);
    trace("Done make_textlines");
  }

  void handle_dot_matrix() const {
    if (options_.textual_pdf) return count_region_clumps(text_);
    stage_break(StageLevel::major, "Make Lines", "Detect DM\n-");
    detect_dot_matrix(text_, image_.x_resolution());
    detect_fixed_pitch(PitchPass::first, text_, image_.x_resolution());
    trace("Done detect_fixed_pitch");
    if (blocking_slice_dot_matrix) eggslice_dot_matrix(image_, page_.classifier, text_);
    trace("Done eggslice_dot_matrix");
  }

  void measure_heights() const {
    make_sublines(image_, page_.classifier, text_, page_.words, options_.colour_parse, flags_);
  }

  void tidy_by_heights() const {
    stage_break(StageLevel::minor, "Make Xheights", "Remove Noise");
    if (!flags_.has_any(vertical_parse) && !options_.textual_pdf)
      subline_noise_removal(text_, NoiseLines::small_or_empty);
    fill_missing_xheights(text_, page_.words);
    tidyup_regions2(page_, options_);
    stage_break(StageLevel::major, "RegnTidy", "Sublines2\n-");
  }

  // The Arabic classifier sets sublines of its own, which must not replace the measured ones.
  CLASSAPI* late_classifier() const {
    return page_.classifier && page_.classifier->get_id() != CLASSIFIER_NAME::ARABIC ? page_.classifier : nullptr;
  }

  // Marks and pieces that fitted no line were set aside while the lines were made. They are given back now that the
  // heights tell whose they are. "He" would else read as "fie", and "7,578.82" would lose its point.
  void restore_and_repair() const {
    stage_break(StageLevel::major, "Sublines2", "Restore UL\n-");
    restore_and_remerge(text_, image_, late_classifier());
    stage_break(StageLevel::major, "Restore UL", "Line Repair\n-");
    if (blocking_line_repair != 0 && repair_broken_textlines(text_) > 0) apply_xheights(text_);
  }

  void handle_fixed_pitch() const {
    stage_break(StageLevel::major, "Line Repair", "Detect FP\n-");
    POLY_BASE_ILIST groups;
    if (blocking_pitch_by_groups) split_regions_for_pitch(text_, groups);
    POLY_BASE_ILIST& units = blocking_pitch_by_groups ? groups : text_;
    detect_fixed_pitch(PitchPass::main, units, image_.x_resolution());
    trace("Done detect_fixed_pitch");
    if (blocking_slice_fixed_pitch) eggslice_fixed_pitch(image_, late_classifier(), units);
    if (blocking_pitch_by_groups) remerge_pitch_split_regions(text_, groups);
  }

  const BlockingPage& page_;
  const BlockingOptions& options_;
  PIXELS& image_ = page_.image;
  POLY_BASE_ILIST& text_ = page_.text_regions;
  const ParseFlags flags_ = options_.parse_flags;
};

}  // namespace

bool block_text_regions(const BlockingPage& page, const BlockingOptions& options) {
  if (page.text_regions.empty() && page.other_regions.empty()) return false;
  const auto window = pparse_display_ara_underline ? MANWIN::create_window("remove_underlines", page.image) : nullptr;

  if (!options.parse_flags.has_any(asian_parse) && !options.vertical) part_large_print(page.text_regions);
  Alignments alignments;
  if (blocking_find_broken_lines) alignments = find_broken_lines(page.text_regions, page.image.x_resolution());
  const ColumnEdgeScope column_edges(alignments);
  if (!report_progress(started)) return false;

  const BlockingPass pass(page, options);
  if (pass.make_lines()) return true;
  pass.refine_lines();
  if (window) window->update();
  return false;
}

}  // namespace zelk
