#include "reader/mending/quote_spaces.h"

#include <algorithm>
#include <string_view>

#include "host/language/character_classes.h"
#include "host/language/is_one_of.h"

namespace zelk::reader {
namespace {

constexpr double widest_inner_gap = 0.8;  // in cap heights; a ditto mark stands further off
constexpr double clearly_nearer = 0.8;

// One end of a quotation.
struct QuoteEnd {
  int outwards;  // the step that leads away from the quoted words
  std::u16string_view curly_marks;
  std::u16string_view signs_outside;  // that may touch the mark
};
constexpr QuoteEnd opening{-1, u"“‘", u"([-–—“‘"};
constexpr QuoteEnd closing{+1, u"”’", u")]-–—”’.,;:!?"};
constexpr std::u16string_view straight_marks = u"\"'";

int gap_between(const LETTER& a, const LETTER& b) { return std::max(a.left - b.right(), b.left - a.right()); }

// The letters of the line around one of them.
class Neighbours {
 public:
  Neighbours(std::span<const LETTER> letters, std::size_t index)
      : letters_(letters), index_(std::ssize(letters.first(index))) {}

  // Null beyond the ends of the line.
  const LETTER* at(int offset) const {
    const auto [first, last] = std::minmax({index_, index_ + offset});
    if (first < 0 || last >= std::ssize(letters_)) return nullptr;
    const bool leaves_line = std::ranges::any_of(letters_.subspan(first, last - first), &LETTER::ends_line);
    return leaves_line ? nullptr : &letters_[index_ + offset];
  }

 private:
  std::span<const LETTER> letters_;
  std::ptrdiff_t index_;
};

// A sign or a name that begins with a point may be quoted with the same mark on both sides, and then the space belongs
// before the first: "or ’?’" and "the ’.size()’ of".
bool quotes_what_follows(const Neighbours& space, const QuoteEnd& end) {
  const LETTER& mark = *space.at(end.outwards);
  int offset = 2 * end.outwards;
  const LETTER* next = space.at(offset);
  if (next && next->code == mark.code) next = space.at(offset += end.outwards);  // two ticks for a double mark
  const bool is_point = next && next->code == u'.';
  while (next && is_one_of(next->code, end.signs_outside)) {
    if (next->code == mark.code) return true;
    next = space.at(offset += end.outwards);
  }
  return is_point && next && ChrUIsLower(next->code);
}

// A straight mark does not show which end it is, and goes with the nearer word.
bool parts_mark_from_words(const Neighbours& space, const QuoteEnd& end) {
  const LETTER* word = space.at(-end.outwards);
  const LETTER* mark = space.at(end.outwards);
  if (!word || !mark) return false;
  const bool is_curly = is_one_of(mark->code, end.curly_marks);
  if (!is_curly && !is_one_of(mark->code, straight_marks)) return false;
  const int gap = gap_between(*mark, *word);
  if (gap > widest_inner_gap * word->size) return false;

  const LETTER* outside = space.at(2 * end.outwards);
  if (!outside) return true;
  if (!outside->is_space()) {
    return is_curly && is_one_of(outside->code, end.signs_outside) && !quotes_what_follows(space, end);
  }
  const LETTER* other_word = space.at(3 * end.outwards);
  if (!other_word) return true;
  // Where both ends look alike, as in "in ”/bin” and", a curly mark may open a quotation, too.
  const int other_gap = gap_between(*mark, *other_word);
  return is_curly ? other_gap >= clearly_nearer * gap : gap < clearly_nearer * other_gap;
}

}  // namespace

bool is_space_inside_quotes(std::span<const LETTER> letters, std::size_t index) {
  if (!letters[index].is_space() || letters[index].leader != LeaderKind::none) return false;
  const Neighbours space(letters, index);
  return parts_mark_from_words(space, opening) || parts_mark_from_words(space, closing);
}

}  // namespace zelk::reader
