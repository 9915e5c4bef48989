/*
 * Copies the page's letters into a new list, in which the space between two words gives way to
 * underscores where enough of the given boxes lie in its gap. The boxes are sorted by their tops
 * once, so that each gap can search for those near its own baseline. The container keeps its old
 * text until the new list is complete.
 */
#include "reader/mending/hidden_underscores.h"

#include <algorithm>
#include <utility>
#include <vector>

namespace zelk::reader {
namespace {

// Most fill the gap, and a line to write on is longer than two.
constexpr std::size_t max_in_gap = 2;
constexpr double min_filled_share = 0.6;

bool is_gap_in_line(std::span<const LETTER> letters, std::size_t index) {
  return letters[index].is_word_space() && index > 0 && index + 1 < letters.size() && !letters[index - 1].is_space() &&
         !letters[index + 1].is_space();
}

// `underscores` are sorted by their tops.
std::vector<tagRECT> underscores_between(const LETTER& before, const LETTER& after,
                                         std::span<const tagRECT> underscores) {
  std::vector<tagRECT> found;
  int length = 0;
  // With a baseline at 100 and a cap height of 20, boxes with tops from 95 to 119 belong to this
  // line.
  const int highest = before.baseline - before.size / 4;
  for (auto box = std::ranges::lower_bound(underscores, highest, {}, &tagRECT::top);
       box != underscores.end() && box->top < before.baseline + before.size; ++box) {
    if (box->centre_x() <= before.right() || box->centre_x() >= after.left) continue;
    found.push_back(*box);
    length += box->width();
  }
  if (found.size() > max_in_gap || length < min_filled_share * (after.left - before.right())) return {};
  // They were found in the order of their tops, but the caller appends them as they are to be
  // read.
  std::ranges::sort(found, {}, &tagRECT::left);
  return found;
}

}  // namespace

void fill_in_hidden_underscores(CLetterCont& letters, std::vector<tagRECT> underscores) {
  if (underscores.empty()) return;
  std::ranges::sort(underscores, {}, &tagRECT::top);
  const std::span<const LETTER> read = letters.GetText();
  std::vector<LETTER> filled;
  filled.reserve(read.size());
  for (std::size_t index = 0; index < read.size(); ++index) {
    std::vector<tagRECT> hidden;
    if (is_gap_in_line(read, index)) hidden = underscores_between(read[index - 1], read[index + 1], underscores);
    if (hidden.empty()) {
      filled.push_back(read[index]);
      continue;
    }
    // This is the copy of the letter before the gap. The space is dropped, so the word must no
    // longer end here.
    filled.back().ends.clear(LetterEnd::word);
    for (const tagRECT& box : hidden) {
      // The copy brings along what the letter before has in common with its line; its other
      // readings and its word end are not the underscore's.
      LETTER underscore = read[index - 1];
      underscore.code = u'_';
      underscore.alternative_count = 0;
      underscore.ends = {};
      underscore.set_rect(box);
      filled.push_back(underscore);
    }
  }
  letters.Attach(std::move(filled));
}

}  // namespace zelk::reader
