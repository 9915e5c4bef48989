// From the clumps of text lines to the four lines that their letters stand on. The baseline comes first, as all heights
// are measured from it. Lines too short or too odd to have one borrow their neighbour's at the end, when all are known.

#include "engine/layout/words/sublines/subline_pipeline.h"

#include "engine/layout/stage_break.h"
#include "engine/layout/textlines/baselines/baseline_fit.h"
#include "engine/layout/words/sublines/line_heights.h"

namespace zelk {
namespace {

// Splits lines where their glyphs change size: 0 never, 1 unless the script is Arabic, else always.
INT_THRESHOLD subline_size_split{"subline_size_split", 1};

bool splits_by_size(ParseFlags flags) {
  return subline_size_split == 1 ? !flags.has(ParseFlag::arabic) : subline_size_split != 0;
}

}  // namespace

void make_sublines(PIXELS& image, CLASSAPI* classifier, POLY_BASE_ILIST& regions, BK_WORD_LIST& page_words,
                   bool split_one_line_regions_only, ParseFlags flags) {
  make_baseboxes(image, classifier, regions, flags);
  stage_break(StageLevel::minor, "Make Basebox", "Fit Baselines");
  if (splits_by_size(flags)) fit_each_line_baseline(regions, split_one_line_regions_only);
  fit_baselines(regions);
  stage_break(StageLevel::minor, "Fit Baselines", "Make Xheights");
  make_xheights(regions, page_words);
  if (baseline_mark_weak_lines) borrow_neighbour_baselines(regions);
}

}  // namespace zelk
