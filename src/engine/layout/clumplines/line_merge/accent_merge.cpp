// Joins an accent or a dot that is still a line of its own to the word under it.
#include <cstdlib>

#include "engine/layout/clumplines/line_merge/clump_line_debug.h"
#include "engine/layout/clumplines/line_merge/clump_line_tunables.h"
#include "engine/layout/clumplines/line_merge/line_neighbours.h"
#include "engine/layout/clumplines/line_merge/line_passes.h"

namespace zelk {
namespace {

// Takes each small line as a possible accent and looks for a word beneath it. Since the accent
// stands above the row, the search first goes sideways to the next word and from there back, which
// should land on the word under the accent. That word must fit the row in height and the accent in
// position, and the joint box must not drag in other lines. The right side is tried first, then
// the left.
constexpr int accents_per_inch = 20;
constexpr int min_accent_limit = 10;
constexpr int max_accent_limit = 60;
constexpr int height_growth = 5;
constexpr int width_growth = 2;

// The word under the accent is found from the next word of the row, looking back.
std::optional<I2BOX> accented_word(const CLUMPLINE_SET& set, const CLUMPLINE& accent, RowSide side) {
  const CLUMPLINE* next = find_neighbour_line(set, accent, side);
  const CLUMPLINE* under = next ? find_neighbour_line(set, *next, opposite(side)) : nullptr;
  // Coming back to the accent itself means that no word stands between it and the next one.
  if (!under || under == &accent) return std::nullopt;

  const I2BOX& mark = accent.box;
  const I2BOX& word = under->box;
  // The next word gives the scale. In a row 40 high the word may be 20 to 60 high and the mark at
  // most 20.
  const int row_height = next->box.height();
  // The mark must lie wholly within the word's columns, start above it, and leave a gap no larger
  // than the word's height.
  const bool stands_on_word =
      mark.h_overlap(word) >= mark.width() && word.top > mark.top && word.top - mark.bottom <= word.height();
  if (!stands_on_word || std::abs(row_height - word.height()) > row_height / 2 || 2 * mark.height() > row_height) {
    return std::nullopt;
  }
  const I2BOX both = mark | word;
  // Takes in lines that the joint box would cut. If that adds more than 5 in height or 2 in width,
  // other text is involved and the accent stays alone.
  const I2BOX whole = closed_over(both, set.lines);
  const bool grows_little =
      whole.height() <= both.height() + height_growth && whole.width() <= both.width() + width_growth;
  return grows_little ? std::optional(whole) : std::nullopt;
}

}  // namespace

int merge_accents(CLUMPLINE_SET& set) {
  // A twentieth of an inch within fixed bounds: 15 at 300 dpi, but 10 at 100 dpi.
  const int limit = std::clamp(set.resolution.x / accents_per_inch, min_accent_limit, max_accent_limit);
  MergePicture picture(clumpline_display_merge_accents, "merge_accents", set.lines, MergePicture::on_first_mark);
  return merge_each_line(set, [&](CLUMPLINE& accent) {
    if (std::max(accent.box.width(), accent.box.height()) > limit) return false;
    std::optional<I2BOX> word = accented_word(set, accent, RowSide::right);
    if (!word) word = accented_word(set, accent, RowSide::left);
    if (!word) return false;
    absorb_lines_in(set, accent, *word);
    // True counts as one merge, however many lines went into the box.
    picture.mark(accent.box);
    return true;
  });
}

}  // namespace zelk
