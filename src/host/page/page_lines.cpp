/*
 * Runs the search for ruling lines on a page's bilevel image and stores what it finds as the
 * page's line records, always in place of the earlier ones. The three searches differ in the ink
 * they offer: the image itself, a masked copy or a thickened copy. When one of them answers with
 * an error, the old lines are still there. Merging changes neither page but returns a new list,
 * which can then be written to a page as a whole.
 */
#include "host/page/page_lines.h"

#include <algorithm>

#include "host/image/image_ops.h"
#include "host/image/line_search.h"
#include "host/image/morphology.h"
#include "host/page/page.h"
#include "host/page/rule_grid.h"

namespace zelk {
namespace {

// `added_width` is taken off again, but a line keeps at least one pixel: with 2 added, a found
// width of 5 is stored as 3 and a found width of 2 as 1.
void replace_lines(CPage& page, const std::vector<RECLINE>& rules, int added_width = 0) {
  page.DeleteLine(-1);
  for (const RECLINE& rule : rules) {
    RLINE line;
    line.x1 = rule.start.x;
    line.y1 = rule.start.y;
    line.x2 = rule.end.x;
    line.y2 = rule.end.y;
    line.width = std::max(rule.width - added_width, 1);
    line.style = rule.dashed ? LineStyle::dashed : LineStyle::single;
    line.flags = {rule.direction == LineDirection::vertical ? LineFlag::vertical : LineFlag::horizontal};
    page.InsertLine(-1, line);
  }
}

// Measured along the line's main axis only, so a slight tilt does not count.
int length_of(const RLINE& line) { return line.vertical() ? line.y2 - line.y1 : line.x2 - line.x1; }

// Only the centre of the shorter line has to fall inside the longer one's box, so its ends may
// stick out. Lines of different direction never match.
bool lies_on(const RLINE& shorter, const RLINE& longer) {
  return shorter.vertical() == longer.vertical() && to_box(ink_box(longer)).contains(to_box(ink_box(shorter)).centre());
}

}  // namespace

RECERR DecompSearchLines(CPage& page, const tagRECT* area) {
  const CImage* image = page.GetImage(IMAGEINDEX::bilevel);
  if (!image) return RECERR::no_image;
  replace_lines(page, find_ruling_lines(*image, area));
  return RECERR::ok;
}

RECERR DecompSearchLinesEx(CPage& page, const CImage& mask) {
  const CImage* image = page.GetImage(IMAGEINDEX::bilevel);
  if (!image) return RECERR::no_image;
  CImage masked = *image;
  if (!mask.empty() && !AndImgs(masked, mask)) return RECERR::bad_parameter;
  replace_lines(page, find_ruling_lines(masked));
  return RECERR::ok;
}

RECERR DecompSearchLinesForce(const CPage& page, const tagRECT* area, CPage& target) {
  const CImage* image = page.GetImage(IMAGEINDEX::bilevel);
  if (!image) return RECERR::no_image;
  constexpr int added_width = 2;
  CImage thickened = *image;
  ImgDilatation8(thickened);
  replace_lines(target, find_ruling_lines(thickened, area), added_width);
  return RECERR::ok;
}

std::vector<RLINE> MergeLines(const CPage& first, const CPage& second) {
  std::vector<RLINE> merged(first.lines().begin(), first.lines().end());
  for (const RLINE& line : second.lines()) {
    const auto hides_line = [&](const RLINE& other) {
      // On equal length the line already in the list wins, so duplicates collapse into one.
      return length_of(other) >= length_of(line) && lies_on(line, other);
    };
    if (std::ranges::any_of(merged, hides_line)) continue;
    // Several entries can go at once, as when one long rule covers pieces that were listed
    // separately.
    std::erase_if(merged, [&](const RLINE& other) { return lies_on(other, line); });
    merged.push_back(line);
  }
  return merged;
}

void replace_page_lines(CPage& page, std::span<const RLINE> lines) {
  page.DeleteLine(-1);
  for (const RLINE& line : lines) page.InsertLine(-1, line);
}

int delete_lines_if(CPage& page, const std::function<bool(const RLINE&)>& unwanted) {
  const int count_before = page.LineCount();
  // Runs backwards because a deletion shifts the records behind it, and those have already been
  // visited.
  for (int index = count_before - 1; index >= 0; --index) {
    if (unwanted(page.Line(index))) page.DeleteLine(index);
  }
  return count_before - page.LineCount();
}

}  // namespace zelk
