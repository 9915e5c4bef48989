/*
 * Divides the clumps of fixed-pitch lines at the line's cuts, so that what lies between two cuts
 * ends up as one clump. The regions are walked once, and each line whose cuts look plausible gets
 * a slicer of its own. The slicer queues the line's clumps and takes the cuts from left to right;
 * outlines right of a cut are carried to the next cell. Finished clumps go back to the line, those
 * without a group get one and are classified, and the baseboxes are made anew at the end.
 */
#include "engine/layout/words/pitch/pitch_slicer.h"

#include <algorithm>
#include <cstdlib>
#include <optional>
#include <utility>

#include "engine/geometry/cutting/outline_cutter.h"
#include "engine/layout/records/line_tunables.h"
#include "engine/layout/records/region_record.h"
#include "engine/layout/textlines/baselines/baseline_fit.h"
#include "engine/model/clump/candidate.h"
#include "engine/model/edit/rule_pieces.h"
#include "engine/recognition/chop/vector/seam_cutting.h"
#include "engine/recognition/classify/plugin.h"
#include "host/image/pixels.h"

namespace zelk {
namespace {

// The columns by which ink may stick out of its cell: at the ends of a word, and within it.
INT_THRESHOLD fpslice_wide_tolerance{"fpslice_wide_tolerance", 3};
INT_THRESHOLD fpslice_narrow_tolerance{"fpslice_narrow_tolerance", 1};

// Widths per height from which a cut through a clump is no surprise.
constexpr double wide_aspect = 1.37;
constexpr double wide_letter_aspect = 1.28;
constexpr int min_doubtful_crossings = 2;
constexpr int speck_area = 5;

// A clump without a first choice gets the lower limit of the letters m and w: at height 100 it is
// wide from 128 columns on, while another known character needs 137.
bool is_wide_character(const CLUMP& clump) {
  const bool wide_letter = !clump.first_choice() || is_one_of(clump.first_char(), u"mw");
  return clump.box.width() >= (wide_letter ? wide_letter_aspect : wide_aspect) * clump.box.height();
}

// Whether the cuts run through many clumps that look like single characters.
bool line_cuts_doubtful(const BK_LINE& line) {
  if (!line.line) return false;
  int examined = 0;
  int crossings = 0;
  auto cut = line.fp_chops.begin();
  for (const CLUMP& clump : line.clumps) {
    // Narrow clumps say little about the cuts. At a pitch of 30, those under 20 columns are left
    // out of both counts.
    if (clump.box.width() < 2 * line.line->pitch / 3) continue;
    ++examined;
    if (is_wide_character(clump)) continue;
    // The cut is not reset for the next clump, so clumps and cuts must both run from left to
    // right, and no cut is counted twice.
    for (; cut && cut->x < clump.box.right; ++cut) {
      // Cuts at the very edge do no harm: for a box from 10 to 30, only those from 12 to 28 count.
      crossings += clump.box.left + 1 < cut->x && cut->x < clump.box.right - 1;
    }
  }
  // The halving is in integers and includes the wide characters: of 5 clumps examined 2 crossings
  // are enough, of 8 it takes 4.
  return crossings >= min_doubtful_crossings && crossings >= examined / 2;
}

// Answers null when the outline is no POLY_STEP or has no paired seam start within reach; the
// caller then cuts straight down the column. On equal values the earlier point stays.
CHOP_PT* best_seam_near(POLY_BASE& node, int x) {
  POLY_STEP* outline = node.as<POLY_STEP>();
  if (!outline) return nullptr;
  CHOP_PT* best = nullptr;
  for (CHOP_PT& point : outline->chop_pts()) {
    const bool usable = starts_seam(point) && point.partner && std::abs(point.pos.x - x) <= fpchop_chop_point_reach;
    if (usable && point.value > (best ? best->value : -1)) best = &point;
  }
  return best;
}

// Works on one line and is used once, because the carried pieces and the heritage belong to that
// line.
class LineSlicer {
 public:
  LineSlicer(int page_height, CLASSAPI* classifier, BK_LINE& line, POLY_REGN& region)
      : page_height_(page_height), classifier_(classifier), line_(line), region_(region) {}

  void slice_line_at_cuts() {
    waiting_.splice_back(line_.clumps);
    for (const FP_CHOP& cut : line_.fp_chops) finish_cell(cut);
    // No cut follows the last one, so its right-hand pieces become a clump here. Clumps that no
    // cut reached go back as they were.
    if (!right_.empty()) file_clump(clump_of(right_));
    line_.add_clumps(std::move(waiting_));
    recreate_line_baseboxes(line_);
  }

 private:
  // What the clumps of a cell hand on to the pieces that are cut from them.
  struct Heritage {
    std::optional<Sublines> sublines;
    int line_vote = 0;
    int hline_vote = 0;
  };

  // Puts each piece into left_ or right_. With the default tolerance, an outline from 10 to 30
  // goes left whole for a cut from 29 on, goes right whole for one up to 11, and is divided in
  // between.
  void slice_outline(std::unique_ptr<POLY_BASE> outline, int x) {
    const I2COORD upwards{0, -page_height_};
    POLY_BASE_LIST left;
    POLY_BASE_LIST right;
    if (x >= outline->box.right - fpslice_narrow_tolerance) {
      left.push_back(std::move(outline));
    } else if (x <= outline->box.left + fpslice_narrow_tolerance) {
      right.push_back(std::move(outline));
    } else if (CHOP_PT* lower_end = best_seam_near(*outline, x)) {
      CHOP_PT_LIST seam = take_seam(*lower_end);
      chop_pt_outline(std::move(outline), seam, upright_slant, left, right);
    } else {
      // Starting at the page height and going up by as much, the cut spans the page and so crosses
      // the outline whatever its position.
      chop_outline(std::move(outline), {x, page_height_}, upwards, upright_slant, left, right);
    }
    left_.splice_front(left);
    right_.splice_front(right);
  }

  void find_sublines(const CLUMP& clump) {
    // The first clump of a cell that has a nearest box decides; later ones don't replace it.
    if (heritage_.sublines) return;
    if (const BASEBOX* box = line_.nearest_box(clump)) heritage_.sublines = box->sublines;
  }

  int right_tolerance(const FP_CHOP& cut) const {
    const FP_CHOP* next = next_in_list(&cut);
    // The clump being tested has already left waiting_, so an empty list means that it is the last
    // of the line.
    const bool ends_word = waiting_.empty() || !next || next->type() == FPCHOP_SEGMENT_START;
    return ends_word ? fpslice_wide_tolerance : fpslice_narrow_tolerance;
  }

  bool starts_before(const CLUMP* clump, const FP_CHOP& cut) const {
    // With the default tolerances and no pieces left of the cut yet, a clump that starts at 100
    // belongs to the cell from a cut at 104 on; once there are pieces, from 102 on.
    return clump && cut.x > clump->box.left + (left_.empty() ? fpslice_wide_tolerance : fpslice_narrow_tolerance);
  }

  // The baseboxes go on naming the line's clumps until it is done, so none may be deleted before then.
  void take_apart(std::unique_ptr<CLUMP> clump, int x) {
    for (POLY_BASE& outline : clump->outlines) forget_rule_pieces(outline);
    while (POLY_BASE* outline = clump->outlines.pop_front()) slice_outline(take_from_list(outline), x);
    spent_.push_back(std::move(clump));
  }

  CLUMP_LIST gather_cell(const FP_CHOP& cut) {
    // The list is moved out first because slice_outline fills right_ again: an outline that spans
    // several cells is cut once per cell.
    for (POLY_BASE_LIST carried = std::move(right_); !carried.empty();) slice_outline(carried.pop_front(), cut.x);
    // Without carried pieces the cell has nothing from the one before, so its votes and sublines
    // must not leak in.
    if (left_.empty()) heritage_ = {};

    CLUMP_LIST cell;
    while (starts_before(waiting_.front(), cut)) {
      std::unique_ptr<CLUMP> clump = waiting_.pop_front();
      heritage_.line_vote = std::max(heritage_.line_vote, clump->line_vote);
      heritage_.hline_vote = std::max(heritage_.hline_vote, clump->hline_vote);
      find_sublines(*clump);
      // A clump that ends at 140 is kept whole by a cut at 139 within a word, and by one at 137 at
      // the end of a word.
      if (cut.x < clump->box.right - right_tolerance(cut)) {
        take_apart(std::move(clump), cut.x);
      } else {
        cell.push_back(std::move(clump));
      }
    }
    if (!left_.empty()) cell.push_back(clump_of(left_));
    return cell;
  }

  std::unique_ptr<CLUMP> clump_of(POLY_BASE_LIST& pieces) {
    auto clump = std::make_unique<CLUMP>();
    clump->add_outlines(pieces);
    region_.add_children(pieces);
    clump->band_top = clump->box.top;
    clump->band_bottom = clump->box.bottom;
    clump->line_vote = heritage_.line_vote;
    clump->hline_vote = heritage_.hline_vote;
    return clump;
  }

  // Needs a cell that is not empty. The first clump survives and takes in the rest, and even a
  // lone clump gets the fixed_pitch flag.
  void merge_cell(CLUMP_LIST& cell) {
    CLUMP& merged = *cell.front();
    while (CLUMP* piece = merged.next()) {
      if (merged.area() < speck_area && piece->first_char() == u'#') merged.set_flag(CLUMP_FLAGS::number_sign);
      // The piece is about to be merged away, and file_clump still looks up sublines through these
      // boxes.
      for (BASEBOX& box : line_.baseboxes) {
        if (box.clump == piece) box.clump = &merged;
      }
      merged.add_clump(take_from_list(piece));
    }
    merged.set_flag(CLUMP_FLAGS::fixed_pitch);
  }

  void finish_cell(const FP_CHOP& cut) {
    CLUMP_LIST cell = gather_cell(cut);
    // What lies before the start of a segment is no character cell, so its clumps are filed one by
    // one.
    if (cut.type() != FPCHOP_SEGMENT_START && !cell.empty()) merge_cell(cell);
    while (!cell.empty()) file_clump(cell.pop_front());
  }

  void file_clump(std::unique_ptr<CLUMP> made) {
    find_sublines(*made);
    if (made->sublines.baseline == Sublines::unset && heritage_.sublines) made->sublines = *heritage_.sublines;
    if (made->flag(CLUMP_FLAGS::row_repeat)) made->set_flag(CLUMP_FLAGS::fixed_pitch);
    CLUMP& clump = *line_.add_clump(std::move(made));
    // Clumps that still have their groups need no new one; those made from pieces do.
    if (!clump.groups.empty()) return;
    CLUMPGRP& group = *clump.make_clumpgrp();
    if (classifier_) classifier_->classify_group(group, 0, &region_);
  }

  int page_height_;
  CLASSAPI* classifier_;
  BK_LINE& line_;
  POLY_REGN& region_;
  CLUMP_LIST waiting_;
  CLUMP_LIST spent_;
  // The pieces on either side of the current cut.
  POLY_BASE_LIST left_;
  POLY_BASE_LIST right_;
  Heritage heritage_;
};

void eggslice_regions(PIXELS& image, CLASSAPI* classifier, POLY_BASE_ILIST& regions, bool refit) {
  for (POLY_REGN& region : only<POLY_REGN>(regions)) {
    if (!region.region_flag(REGN_FLAGS::fixed_pitch)) continue;
    for (BK_LINE& line : bk_lines(region.textlines)) {
      // A line with doubtful cuts is left as it is, with its clumps and baseboxes untouched.
      if (!line_cuts_doubtful(line)) LineSlicer(image.y_size(), classifier, line, region).slice_line_at_cuts();
    }
    if (refit) refit_region_baselines(region, regions);
  }
}

}  // namespace

void eggslice_fixed_pitch(PIXELS& image, CLASSAPI* classifier, POLY_BASE_ILIST& regions) {
  eggslice_regions(image, classifier, regions, true);
}

// Slices in the same way but leaves the baselines as they were fitted before.
void eggslice_dot_matrix(PIXELS& image, CLASSAPI* classifier, POLY_BASE_ILIST& regions) {
  eggslice_regions(image, classifier, regions, false);
}

}  // namespace zelk
