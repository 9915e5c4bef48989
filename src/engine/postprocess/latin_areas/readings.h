// The two readings of an Asian page, one in its own script and one in Latin, as they are held against each other.
#pragma once

#include <span>
#include <string_view>
#include <vector>

#include "engine/geometry/rects/bucket_grids.h"
#include "host/language/is_one_of.h"
#include "host/page/letter.h"

namespace zelk::latin_areas {

constexpr bool is_non_latin(char16_t code) {
  return (code >= 0x80 && code <= 0xBF) || (code >= 0x250 && code <= 0x1DFF) || code >= 0x1F00;
}
constexpr bool is_digit(char16_t code) { return code >= u'0' && code <= u'9'; }
// With the letters that digits are misread as.
constexpr bool is_digit_like(char16_t code) { return is_digit(code) || is_one_of(code, u"&DQg"); }
constexpr bool is_point(char16_t code) { return is_one_of(code, u",./"); }

// Letters of one reading that lie together, from left to right.
struct LetterGroup {
  std::vector<const LETTER*> letters;
  I2BOX box;
  int non_latin = 0;
  int digit_like = 0;
  int points = 0;

  int size() const { return static_cast<int>(letters.size()); }
  bool empty() const { return letters.empty(); }
  const LETTER& leftmost() const { return *letters.front(); }
  int count_of(std::u16string_view codes) const;
  // Digits with at most one point, comma or slash.
  bool is_number() const { return points <= 1 && digit_like + points == size(); }
};

// Sorts the letters, drops repeats and takes stock.
LetterGroup letter_group_box(std::vector<const LETTER*> letters);

// What a text line consists of.
struct LineStatistics {
  struct Sizes {
    int count = 0;
    int width = 0;  // the mean; 0 without letters
    int height = 0;
  };

  Sizes non_latin;
  Sizes ascii;  // letters only
  Sizes lower_case;
  int baseline = 0;
  int zone = 0;
  bool vertical = false;
};

enum class AreaMark : unsigned char {
  none,
  latin,
  stroke_of_ideograph,  // a "1" of the Latin reading that is no digit
};

// Looks at letters that must stay as they are meanwhile. The marks are kept beside them, so that a letter that stays
// keeps all that is known about it.
class Reading {
 public:
  explicit Reading(std::span<const LETTER> letters);

  int size() const { return static_cast<int>(letters_.size()); }
  const LETTER& operator[](int index) const { return letters_[index]; }
  int index_of(const LETTER& letter) const { return static_cast<int>(&letter - letters_.data()); }
  // The letter so many places on; null beyond either end.
  const LETTER* neighbour(const LETTER& letter, int places) const;

  // Never holds a space.
  LetterGroup overlapping(const I2BOX& box) const;
  LineStatistics line_statistics(const LETTER& letter) const;

  AreaMark mark_of(const LETTER& letter) const { return marks_[index_of(letter)]; }
  void mark(const LETTER& letter, AreaMark mark = AreaMark::latin) { marks_[index_of(letter)] = mark; }
  void mark(const LetterGroup& group);

 private:
  std::span<const LETTER> letters_;
  std::vector<AreaMark> marks_;
  LETTER_GRID grid_;
};

}  // namespace zelk::latin_areas
