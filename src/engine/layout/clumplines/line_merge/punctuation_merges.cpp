// Gives full stops, commas, hyphens and quotes back to their line, and carries the line on past them.
#include <cstdlib>

#include "engine/layout/clumplines/line_merge/clump_line_debug.h"
#include "engine/layout/clumplines/line_merge/clump_line_tunables.h"
#include "engine/layout/clumplines/line_merge/line_neighbours.h"
#include "engine/layout/clumplines/line_merge/line_passes.h"
#include "host/base/statistics.h"

namespace zelk {
namespace {

// The first pass hands a small line to the text on its left; the second lets a line whose last
// character looks like a mark absorb the text that follows. Both judge by size and position, not
// by what the character is. The second needs the mark to be already the last character of its
// line, which the first can bring about.
constexpr int max_mark_chars = 2;
constexpr int max_mark_height = 15;
constexpr int max_mark_width = 20;
constexpr int deepest_mark_overlap = 4;
constexpr int max_text_ratio = 5;  // of the text's height to the mark's
constexpr int text_bottom_slack = 6;
constexpr int min_chars_for_advance = 5;

CLUMPLINE* text_before_mark(const CLUMPLINE_SET& set, const CLUMPLINE& mark) {
  const I2BOX& box = mark.box;
  const int height = box.height();
  if (mark.char_count() > max_mark_chars || height > max_mark_height || box.width() > max_mark_width) {
    return nullptr;
  }
  // A mark may sit at the head of its text, like a quote, so bottoms are also sought far below it.
  // For a mark 6 high they may lie up to 36 below its own bottom.
  const std::vector<CLUMPLINE*> around =
      other_lines_ending_in(set, mark, box.top - 3 * height, box.bottom + max_text_ratio * height + text_bottom_slack);
  const auto [text, gap] = closest_beside(around, mark, RowSide::left, -deepest_mark_overlap);
  // Text on the right must not be nearer, and a tie goes to the left. With nothing on the right
  // the distance is the largest int, so the test passes.
  if (!text || gap > closest_beside(around, mark, RowSide::right, -deepest_mark_overlap).distance) return nullptr;
  const int text_height = text->box.height();
  if (text_height > max_text_ratio * height || gap > text_height) return nullptr;
  return find_earlier_text_line(set, mark, text->box.top - text_height, box, text_height) ? text : nullptr;
}

int mean_advance(const CLUMPLINE& line) {
  CMean advances;
  // Measured from left edge to left edge, so a step includes the white between the characters.
  for (int i = 1; i < line.char_count(); ++i) advances.Add(line.chars[i]->box.left - line.chars[i - 1]->box.left);
  return advances.Get(10, 3);
}

CLUMPLINE* text_after_mark(const CLUMPLINE_SET& set, const CLUMPLINE& line) {
  if (line.char_count() < min_chars_for_advance) return nullptr;
  const I2BOX& box = line.box;
  const I2BOX& mark = line.chars.back()->box;
  const int height = box.height();
  if (mark.height() > height / 2 || mark.width() > height) return nullptr;

  // This is where the next character would begin. With the mark at 200 and a mean advance of 18,
  // the text must start left of 218.
  const int next_place = mark.left + mean_advance(line);
  for (CLUMPLINE* other : ending_below(set.lines, box.centre_y())) {
    if (other == &line || other->merged || other->box.top > box.centre_y()) continue;
    if (other->box.bottom > box.bottom + height) break;
    if (other->box.right < box.right || other->box.left >= next_place) continue;
    const bool level =
        std::abs(other->box.top - box.top) <= height / 4 && std::abs(other->box.bottom - box.bottom) <= height / 4;
    // The first candidate to get this far decides: if it is not level, the search ends without
    // trying another.
    return level ? other : nullptr;
  }
  return nullptr;
}

}  // namespace

int merge_misc_chars(CLUMPLINE_SET& set) {
  MergePicture picture(clumpline_display_merge_miscchars, "merge_misc_chars", set.lines);
  return merge_each_line(set, [&](CLUMPLINE& mark) {
    CLUMPLINE* text = text_before_mark(set, mark);
    if (!text) return false;
    // Here the visited line is the one absorbed, the reverse of what merge_partners does.
    absorb_clumpline(*text, mark);
    picture.mark(text->box);
    return true;
  });
}

int merge_after_misc_chars(CLUMPLINE_SET& set) {
  MergePicture picture(clumpline_display_merge_aftermiscchars, "merge_after_misc_chars", set.lines);
  return merge_partners(set, picture, [&](const CLUMPLINE& line) { return text_after_mark(set, line); });
}

}  // namespace zelk
