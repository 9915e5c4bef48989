// Cuts and classifies candidate characters by the true boxes.

#include "engine/recognition/chop/truth/ground_truth.h"

#include <algorithm>
#include <cstdlib>

#include "engine/geometry/rects/bucket_grids.h"
#include "engine/geometry/region/region.h"
#include "engine/model/choice/ravlin_code.h"
#include "engine/model/clump/lattice_choices.h"
#include "engine/model/io/box_file.h"
#include "engine/recognition/chop/chop_manager.h"
#include "engine/recognition/chop/projection/projection_chopper.h"
#include "host/image/pixels.h"

namespace zelk {
namespace {

// Measures candidates against true boxes, with a slack of box_tolerance on each side.
// chop_group_to_box finds the line that parts a candidate's ink from what lies outside its box,
// and perfect_chop carries that cut out on the clumps; check_at_box tells how well a candidate
// fits its box, and classify_at_box turns that into a choice. The chopper and the classifier look
// their boxes up in pxy_grid, which must be filled first, while the other functions are handed
// theirs.
constexpr int box_tolerance = 2;

bool lies_within(const CLUMPGRP& group, const boxstruct& box) {
  return box.code != 0 && box.box().grown(box_tolerance, box_tolerance).contains(group.box);
}

// Runs upwards, as y grows downwards, which makes the left side the first. At a height of 30, a
// centre 10 to the left of the line gives a cross product of 300, and one 10 to the right gives
// -300, which sort_by_side takes for the second side.
ChopProposal vertical_cut(int x, const I2BOX& ink) { return {{x, ink.bottom}, {0, -ink.height()}, upright_slant}; }

bool is_level_or_upright(const ChopProposal& cut) { return cut.vector.x == 0 || cut.vector.y == 0; }

CLUMP* clump_under(const ChopProposal& cut, const CLUMPGRP& group) {
  for (CLUMP& clump : group.clumps()) {
    const bool crossed = cut.vector.x == 0   ? crosses_columns(cut, clump.box, 0)
                         : cut.vector.y == 0 ? crosses_rows(cut, clump.box, 0)
                                             : clump.box.contains(I2BOX(cut.start, cut.end()));
    if (crossed) return &clump;
  }
  return nullptr;
}

// Puts the clumps on the cut's first side in front of the others, and answers the first of those others. `first`
// follows the start of the range.
CLUMP* sort_by_side(const ChopProposal& cut, CLUMP*& first, CLUMP* end, CLUMP_LIST& clumps) {
  CLUMP* boundary = nullptr;
  for (CLUMP *clump = first, *next = nullptr; clump && clump != end; clump = next) {
    // Read before move relinks the clump. The order on each side is kept: L1 R1 L2 R2 becomes L1
    // L2 R1 R2.
    next = clump->next();
    if ((clump->box.centre() - cut.start).cross(cut.vector) < 0) {
      if (!boundary) boundary = clump;
    } else if (boundary) {
      clump->move(first, end, boundary, clumps);
      if (first == boundary) first = clump;
    }
  }
  return boundary;
}

}  // namespace

std::optional<BoxCut> chop_group_to_box(const boxstruct* first, const boxstruct* next, const CLUMPGRP& group,
                                        const PIXELS& image, int pitch) {
  if (!first) return std::nullopt;
  const I2BOX& ink = group.box;
  const I2BOX truth = first->box();
  // With truth.left at 100, ink that starts at 97 is cut (99 < 100), but ink that starts at 98 is
  // not. The stray ink comes first, so the box's is second.
  if (ink.left + box_tolerance < truth.left) return BoxCut{vertical_cut(truth.left, ink), true};

  // The boxes overlap, so neither edge parts them. With a right edge of 60 and a next left of 54
  // the search spans 53 to 61, and if it finds nothing the cut goes through 57.
  if (next && next->left < first->right) {
    std::optional<ChopProposal> found = find_chop_in_range(group, image, pitch, next->left - 1, truth.right + 1);
    return BoxCut{found ? std::move(*found) : vertical_cut((truth.right + next->left) / 2, ink)};
  }
  if (truth.right < ink.right - box_tolerance) return BoxCut{vertical_cut(truth.right, ink)};
  // This cut runs leftwards and the one at the bottom rightwards, so that the box's ink lies on
  // the first side both times.
  if (ink.top + box_tolerance < truth.top) return BoxCut{{{ink.right, truth.top}, {-ink.width(), 0}, upright_slant}};
  if (truth.bottom < ink.bottom - box_tolerance)
    return BoxCut{{{ink.left, truth.bottom}, {ink.width(), 0}, upright_slant}};
  return std::nullopt;
}

std::optional<ChopProposal> pchop_chop_group(CLUMPGRP& group, const PIXELS& image, int pitch) {
  const Overlapping<boxstruct> boxes = pxy_grid.overlapping_boxes(group.box);
  std::optional<BoxCut> cut = chop_group_to_box(boxes.first, boxes.second, group, image, pitch);
  if (!cut) return std::nullopt;
  return std::move(cut->proposal);
}

CLUMPGRP* CHOP_MGR::perfect_chop(CLUMPGRP& group, const boxstruct* box, const boxstruct* next_box, POLY_REGN& region) {
  const std::optional<BoxCut> cut = chop_group_to_box(box, next_box, group, framed_image(group), region.pitch);
  if (!cut) return nullptr;
  const ChopProposal& line = cut->proposal;
  CLUMP* first = group.start;
  CLUMP* const end = group.end;

  CLUMP* boundary = nullptr;
  if (CLUMP* crossed = clump_under(line, group)) {
    CLUMP_IT it = region.clumps.at(crossed);
    // A slanted cut passes on only its vertical part: (5, -30) becomes (0, -30).
    const I2COORD side = is_level_or_upright(line) ? line.vector : I2COORD(0, line.vector.y);
    boundary = crossed->chop(line.start, line.vector, side, it, region);
  } else {
    boundary = sort_by_side(line, first, end, region.clumps);
  }
  // After sorting, null means that no clump lies on the second side, and `first` that none lies on
  // the first, so nothing was parted.
  if (!boundary || boundary == first) return nullptr;

  CLUMP& from = cut->box_is_second ? *boundary : *first;
  CLUMP* const to = cut->box_is_second ? end : boundary;
  CLUMPGRP* existing = group_between(from, to);
  return existing ? existing : from.join(to);
}

// For a box from 10 to 50, a candidate from 12 to 30 is only within, since grown to 10 and 32 it
// does not hold the box; one from 11 to 49 is exact. The flag set for it is how refine_noise finds
// the candidate later.
BoxMatch check_at_box(CLUMPGRP& group, const boxstruct* box) {
  if (!box || !lies_within(group, *box)) return BoxMatch::none;
  if (!group.box.grown(box_tolerance, box_tolerance).contains(box->box())) return BoxMatch::within;
  group.set_flag(CLUMPGRP_FLAGS::best_path);
  return BoxMatch::exact;
}

void classify_at_box(CLUMPGRP& group, const boxstruct* box, CLASS_CH_LIST& choices) {
  const BoxMatch match = check_at_box(group, box);
  const Ravlin code = match == BoxMatch::exact    ? Ravlin{box->code}
                      : match == BoxMatch::within ? Ravlin::split
                                                  : Ravlin::reject;
  RavlinChrConv::InsertChoices(choices, code, unset_score, CLASSIFIER_NAME::GROUNDTRUTH);
}

CLASSIFIER_NAME pclass_init(const ClassifierSetup&) { return CLASSIFIER_NAME::GROUNDTRUTH; }

void pclass_classify_pixels(const Glyph& glyph, CLASS_CH_LIST& answers) {
  const std::vector<boxstruct*> boxes = pxy_grid.overlapping_boxes(glyph.group.box).records;
  // The grid also answers boxes that merely overlap; the first that holds the whole candidate
  // counts, and without one the answer is a reject.
  const auto found = std::ranges::find_if(boxes, [&](const boxstruct* box) { return lies_within(glyph.group, *box); });
  classify_at_box(glyph.group, found == boxes.end() ? nullptr : *found, answers);
}

void pclass_end_recog() {}

}  // namespace zelk
