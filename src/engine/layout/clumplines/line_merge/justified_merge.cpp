// Joins the widely spread words of justified text, three rows at a time: from their common left margin the rows take in
// word after word until they end together.
#include <array>
#include <cstdlib>

#include "engine/layout/clumplines/line_merge/clump_line_debug.h"
#include "engine/layout/clumplines/line_merge/clump_line_tunables.h"
#include "engine/layout/clumplines/line_merge/line_neighbours.h"
#include "engine/layout/clumplines/line_merge/line_passes.h"

namespace zelk {
namespace {

// Tries each line as the middle row of three. `RowTriple::around` finds the first words of the
// rows above and below at the same left margin, and `assemble` lengthens whichever rows are short,
// one word per round, only collecting pointers. The lines themselves change in `merge`, called
// once the three rows have passed every test, so a failed triple leaves no trace. `sweep` then
// carries on in the updated list, and sweeps are repeated until one merges nothing.
constexpr int adjoining_gap = 8;
constexpr int margin_slacks_per_inch = 25;

// `words` runs from the margin to the right and is never empty, which `last` and `end` rely on.
struct Row {
  std::vector<CLUMPLINE*> words;
  I2BOX box;

  explicit Row(CLUMPLINE* first) : words{first}, box(first->box) {}
  const CLUMPLINE& last() const { return *words.back(); }
  int end() const { return last().box.right; }
};

// A line, with the piece that adjoins it, as the measure of its rows.
I2BOX seed_box(const CLUMPLINE_SET& set, const CLUMPLINE& line) {
  const CLUMPLINE* next = find_neighbour_line(set, line, RowSide::right);
  // For a line ending at x 100, a piece starting at 107 is included, one at 108 is not.
  return next && next->box.left < line.box.right + adjoining_gap ? line.box | next->box : line.box;
}

// The word of that row that starts at the margin.
CLUMPLINE* word_at_margin(const CLUMPLINE_SET& set, CLUMPLINE* word, int margin, int slack) {
  while (word && word->box.left > margin + slack) word = find_neighbour_line(set, *word, RowSide::left);
  // The walk stops at the first word not right of the margin, which may have overshot it. For a
  // margin of 100 and a slack of 5, the left edge must lie in 95 to 105.
  return word && word->box.left >= margin - slack ? word : nullptr;
}

class RowTriple {
 public:
  static std::optional<RowTriple> around(const CLUMPLINE_SET& set, CLUMPLINE& line, const I2BOX& seed) {
    CLUMPLINE* above = find_line_above(set, line);
    CLUMPLINE* below = find_line_below(set, line);
    const int widest_leading = 6 * seed.height() / 5;
    if (!above || !below || seed.top - above->box.bottom > widest_leading ||
        below->box.top - seed.bottom > widest_leading) {
      return std::nullopt;
    }
    above = word_at_margin(set, above, line.box.left, seed.height() / 8);
    below = word_at_margin(set, below, line.box.left, seed.height() / 8);
    // The walks can arrive at the same word. Rows must start from different lines, or one line
    // would be absorbed by two of them.
    if (!above || !below || above == below || above == &line || below == &line) return std::nullopt;
    // The accessors depend on this order: above, below, middle.
    return RowTriple(set, seed, {Row(above), Row(below), Row(&line)});
  }

  // True when the rows have grown, end together and cut through no other line.
  bool assemble() {
    int added = 0;
    // Each round adds a word or leaves the loop, and `holds` keeps a word from being taken twice,
    // so this ends.
    while (!at_margin()) {
      const std::optional<int> words = extend_short_rows();
      if (!words) return false;
      // Nothing left to add is no failure: the ends may still agree within the wider slack below.
      if (*words == 0) break;
      added += *words;
    }
    // Long rows get more slack, up to a limit. At a resolution of 300, with a seed 40 high and a
    // middle row 900 long, it is min(12, max(5, 9)) = 9, so ends may differ by 8.
    const int slack =
        std::min(set_.resolution.x / margin_slacks_per_inch, std::max(slack_, (middle().end() - seed_.left) / 100));
    // Without an added word there is nothing to join, even if the three lines already end
    // together.
    return added > 0 && ends_with_middle(above(), slack) && ends_with_middle(below(), slack) && !cuts_a_line();
  }

  void merge(MergePicture& picture) {
    for (Row& row : rows_) {
      for (CLUMPLINE* word : std::span(row.words).subspan(1)) absorb_clumpline(*row.words.front(), *word);
      picture.mark(row.box);
    }
  }

 private:
  RowTriple(const CLUMPLINE_SET& set, const I2BOX& seed, std::array<Row, 3> rows)
      : set_(set), seed_(seed), slack_(seed.height() / 8), rows_(std::move(rows)) {}

  const Row& above() const { return rows_[0]; }
  const Row& below() const { return rows_[1]; }
  const Row& middle() const { return rows_[2]; }

  // The comparison is strict: a slack of 0, from a seed less than 8 high, rejects even equal ends.
  bool ends_with_middle(const Row& row, int slack) const { return std::abs(row.end() - middle().end()) < slack; }

  bool holds(const CLUMPLINE* line) const {
    return std::ranges::any_of(rows_, [&](const Row& row) { return std::ranges::count(row.words, line) > 0; });
  }

  // All three end together, or two do and the third ends with the text beyond it.
  bool at_margin() const {
    const auto ends_with = [&](const Row& row, const CLUMPLINE* beyond) {
      return beyond && std::abs(beyond->box.right - row.end()) < slack_;
    };
    const bool above_fits = ends_with_middle(above(), slack_);
    if (ends_with_middle(below(), slack_)) {
      return above_fits || ends_with(above(), find_line_above(set_, above().last()));
    }
    return above_fits && ends_with(below(), find_line_below(set_, below().last()));
  }

  bool suits(const Row& row, const CLUMPLINE& word) const {
    const int height = seed_.height();
    // For a seed 40 high, a word under 20 high that starts more than 10 past the row counts as a
    // stray mark.
    const bool is_stray_mark = word.box.height() < height / 2 && word.box.left - row.box.right > height / 4;
    return word.box.height() <= 2 * height && !is_stray_mark && !holds(&word) &&
           word.box.v_overlap(row.last().box) >= height / 4;
  }

  // The number of words added; nothing when a row meets something that is no word of it.
  std::optional<int> extend_short_rows() {
    // Fixed for the whole round, so a long word added to one row does not pull the others along
    // until the next. With ends at 300, 340 and 345 and a slack of 5, only the first row is
    // extended.
    const int furthest = std::max({above().end(), below().end(), middle().end()});
    int added = 0;
    for (Row& row : rows_) {
      if (row.end() >= furthest - slack_) continue;
      CLUMPLINE* word = find_neighbour_line(set_, row.last(), RowSide::right);
      // A word that starts beyond the longest row is left alone for now, whereas an unsuitable one
      // within reach gives up the whole triple.
      if (!word || word->box.left > furthest) continue;
      if (!suits(row, *word)) return std::nullopt;
      row.words.push_back(word);
      row.box |= word->box;
      ++added;
    }
    return added;
  }

  bool cuts_a_line() const {
    return std::ranges::any_of(set_.lines, [&](const CLUMPLINE* line) {
      // Words of the rows are exempt, as they lie inside the row boxes by construction.
      return std::ranges::any_of(rows_, [&](const Row& row) { return straddles(line->box, row.box); }) && !holds(line);
    });
  }

  const CLUMPLINE_SET& set_;
  I2BOX seed_;
  int slack_;
  std::array<Row, 3> rows_;
};

int sweep(CLUMPLINE_SET& set, MergePicture& picture) {
  int merges = 0;
  for (int i = 0; i < std::ssize(set.lines); ++i) {
    // A copy, since the merge changes the line and its box, while the position to resume from is
    // worked out from the old bottom edge.
    const I2BOX seed = seed_box(set, *set.lines[i]);
    std::optional<RowTriple> rows = RowTriple::around(set, *set.lines[i], seed);
    if (!rows || !rows->assemble()) continue;
    rows->merge(picture);
    merges += finish_line_pass(set, 1);
    // The merge has changed the list, so the old index no longer holds. The loop's own increment
    // then steps past the line found here.
    i = first_bottom_after(set.lines, seed.bottom - 1);
  }
  return merges;
}

}  // namespace

int merge_justified_lines(CLUMPLINE_SET& set) {
  // One picture serves all sweeps, and opens when the first row is marked.
  MergePicture picture(clumpline_display_merge_justified, "merge_justified_lines", set.lines,
                       MergePicture::on_first_mark);
  int merges = 0;
  while (const int more = sweep(set, picture)) merges += more;
  return merges;
}

}  // namespace zelk
