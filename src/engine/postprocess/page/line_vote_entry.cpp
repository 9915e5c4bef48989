/*
 * Replaces the ruled lines of a page by settled ones, on one of two paths. A page with a palette
 * image takes its rules from the region outlines, then has line ends snapped and lines merged. Any
 * other page has its lines trimmed, gets the frame lines of the regions and, unless voting is
 * switched off, goes through the voter. Both paths end in the same tidying, and a failure at any
 * point puts the earlier lines back.
 */
#include "engine/postprocess/page/line_vote_entry.h"

#include <algorithm>

#include "engine/layout/pdf/page_lines.h"
#include "engine/postprocess/lines/line_trimmer.h"
#include "engine/postprocess/lines/line_voter.h"
#include "engine/postprocess/lines/region_lines.h"
#include "engine/postprocess/lines/rule_lines.h"
#include "host/base/threshold.h"
#include "host/image/pixels.h"
#include "host/page/page_lines.h"
#include "host/services/threads.h"

namespace zelk {
namespace {

INT_THRESHOLD postprocess_Lines_LineVoting{"postprocess_Lines_LineVoting", 1};  // settles which strokes are rules

// Horizontal lines from the bottom up, then vertical ones from right to left.
std::pair<bool, int> page_line_order(const RLINE& line) {
  const bool vertical = std::abs(line.x2 - line.x1) <= std::abs(line.y2 - line.y1);
  // Negated coordinates turn the ascending sort into a descending one, and false sorts before
  // true.
  return {vertical, vertical ? -line.x1 : -line.y1};
}

// The outlines of a rendered page are exact, so its rules need no vote.
void take_rendered_lines(CPage& page, POLY_BASE_LIST& tree, const POLY_BASE_ILIST& regions, const Palette* palette) {
  insert_region_rule_lines(page, tree, palette);
  add_region_frame_lines(page, regions);
  std::ranges::stable_sort(page.lines(), {}, page_line_order);
  const PIXELS image(page.GetImage(IMAGEINDEX::bilevel));
  snap_page_line_ends(image, page, tree);
  merge_page_lines(page, image.x_resolution());
}

void vote_scanned_lines(CPage& page, const POLY_BASE_LIST& tree, const POLY_BASE_ILIST& regions) {
  LinePostProcessor trimmer(page);
  trimmer.Run();
  replace_page_lines(page, trimmer.result());
  add_region_frame_lines(page, regions);
  // Without the vote the trimmed lines and the frame lines stand as they are.
  if (postprocess_Lines_LineVoting <= 0) return;
  CLineVoter voter(page);
  voter.Vote(tree);
  replace_page_lines(page, voter.result());
}

}  // namespace

RECERR vote_page_lines(CPage& page, POLY_BASE_LIST& tree, const POLY_BASE_ILIST& other_regions,
                       const Palette* palette) {
  if (!page.GetImage(IMAGEINDEX::bilevel)) return RECERR::no_image;
  // A copy, because the steps below change the page's own list.
  const std::vector<RLINE> before(page.lines().begin(), page.lines().end());
  const RECERR result = catch_exceptions([&] {
    if (page.GetImage(IMAGEINDEX::palette)) {
      take_rendered_lines(page, tree, other_regions, palette);
    } else {
      vote_scanned_lines(page, tree, other_regions);
    }
    // Inside the guarded call, so that a failure while tidying restores the old lines too.
    tidy_page_rule_lines(page);
    return RECERR::ok;
  });
  if (result != RECERR::ok) replace_page_lines(page, before);
  return result;
}

}  // namespace zelk
