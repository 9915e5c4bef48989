// A page's letters by index, for the passes that insert and delete letters as they walk.
#pragma once

#include "host/page/page.h"

namespace zelk {

struct LetterMeans {
  int size = 0;
  int width = 0;
};

// An insertion or deletion voids references to letters, but not this view.
class PageLetters {
 public:
  explicit PageLetters(CPage& page) : page_(page) {}

  int count() const { return page_.GetLetters().size(); }
  LETTER& operator[](int index) const { return page_.GetText()[index]; }
  // Null beyond either end.
  LETTER* at(int index) const { return index >= 0 && index < count() ? &(*this)[index] : nullptr; }
  // Both ends included.
  std::span<LETTER> range(int first, int last) const { return page_.GetText().subspan(first, last - first + 1); }
  std::span<LETTER> all() const { return page_.GetText(); }
  CLetterCont& container() const { return page_.GetLetters(); }
  CPage& page() const { return page_; }

  bool starts_line(int index) const { return index == 0 || (*this)[index - 1].ends_line(); }
  // Null when the page has no zone of the letter's index.
  const CZone* zone_of(int index) const;
  bool in_table(int index) const;
  // The rectangle of the letter's zone that holds its centre, or else the zone's bounds.
  tagRECT zone_rect(int index) const;
  // Of the letter and up to five on either side in its zone, spaces aside.
  LetterMeans neighbour_letter_means(int index) const;

 private:
  CPage& page_;
};

inline bool ends_word(const LETTER& letter) { return letter.ends.has(LetterEnd::word); }
inline bool ends_word_or_line(const LETTER& letter) { return letter.ends.has_any({LetterEnd::word, LetterEnd::line}); }
inline bool is_line_end_space(const LETTER& letter) { return letter.is_space() && letter.ends_line(); }
inline bool is_inner_space(const LETTER& letter) { return letter.is_space() && !letter.ends_line(); }
inline bool is_leader(const LETTER& letter) { return letter.is_space() && letter.leader != LeaderKind::none; }
inline bool is_underlined(const LETTER& letter) { return letter.style.has(LetterStyle::underlined); }
inline bool is_right_to_left(const LETTER& letter) { return letter.ends.has(LetterEnd::right_to_left); }

inline void set_sides(LETTER& letter, int left, int right) {
  letter.set_rect({left, letter.top, right, letter.bottom()});
}
inline void move_left_side_to(LETTER& letter, int left) { set_sides(letter, left, left + letter.width); }

}  // namespace zelk
