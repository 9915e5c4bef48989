#include "engine/recognition/core/spacing/letter_row.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <string>

#include "engine/geometry/region/text_line.h"
#include "engine/model/clump/candidate.h"
#include "engine/model/font/font_manager.h"
#include "engine/model/word/word_group.h"
#include "host/base/statistics.h"
#include "host/language/character_classes.h"
#include "host/language/web_addresses.h"

namespace zelk {
namespace {

// In x-heights. The letters of "1 2 3 4 5 6 7" and "A B A C A B A" are words, however even they stand. Those of
// typewriter type are 0.3 apart on the average.
constexpr double widest_mean_gap = 0.4;

double slope_of(int font) {
  const FONT_STAT* italic = font_mgr.is_font_italic(font) ? font_mgr.nfont_from_index(font) : nullptr;
  const I2COORD slant = italic ? italic->italic_vect() : upright_slant;
  return slant.y == 0 ? 0 : -static_cast<double>(slant.x) / slant.y;
}

// Tall letters lean to the right in their cells, and stops to the left.
double upright_centre(const CLUMPGRP& letter, double slope) {
  const Sublines& lines = letter.start->sublines;
  const double above_middle = (lines.baseline + lines.x_line - letter.box.top - letter.box.bottom) / 2.0;
  return (letter.box.left + letter.box.right) / 2.0 - slope * above_middle;
}

}  // namespace

LetterRow::LetterRow(const TEXT_LINE& line, int font) {
  const double slope = slope_of(font);
  for (const CLUMP* clump = line.first_clump; clump && clump != line.end_clump;) {
    const auto group =
        std::ranges::find_if(clump->groups, [](const CLUMPGRP& own) { return own.flag(CLUMPGRP_FLAGS::optimal); });
    if (clump->is_space() || !group) {
      if (clump->is_space() && !letters_.empty()) letters_.back().before_space = true;
      clump = clump->next();
      continue;
    }
    const auto choice =
        std::ranges::find_if(group->choices, [](const CLASS_CH& own) { return own.flag(CLASS_CH_FLAGS::optimal); });
    x_height_ = std::max<double>(x_height_, clump->sublines.x_height());
    letters_.push_back(
        {upright_centre(*group, slope), group->box.left, group->box.right, choice ? choice->get_ch() : char16_t{0}});
    clump = group->end ? group->end : clump->next();
  }
}

int LetterRow::gap_between(const PlacedChar& left, const PlacedChar& right) const {
  const auto found = std::ranges::find_if(letters_, [&](const RowLetter& letter) {
    return letter.left == left.group->box.left && letter.right == left.group->box.right;
  });
  const int gap = static_cast<int>(found - letters_.begin());
  return has(gap) && letters_[gap + 1].left == right.group->box.left ? gap : -1;
}

// Adds the gaps from the given one on whose letters fit the pitch, also those of the next words in the same type. False
// if a letter follows in the word that does not fit.
bool LetterRow::follow_pitch(int gap, int step, double pitch, std::vector<int>& even) const {
  constexpr double tolerance = 0.15;  // in pitches: a narrow letter need not stand in the middle of its cell
  constexpr double next_word = 1.2;   // likewise
  constexpr int reach = 9;
  std::optional<std::size_t> up_to_space;
  for (int count = 0; has(gap) && count < reach; gap += step, ++count) {
    const double pitches = distance(gap) / pitch;
    if (std::abs(pitches - 1) <= tolerance) {
      even.push_back(gap);
    } else if (std::abs(pitches - 2) <= tolerance) {
      up_to_space = even.size();
    } else {
      if (up_to_space) even.resize(*up_to_space);
      // The text's own comma or hyphen may follow without a space.
      const bool ends_in_mark = count > 0 && (!ChrUIsAlNum(letters_[gap].ch) || !ChrUIsAlNum(letters_[gap + 1].ch));
      return up_to_space || pitches >= next_word || ends_in_mark;
    }
  }
  return true;
}

bool LetterRow::is_in_even_pitch(int gap) const {
  constexpr int min_others = 5;         // the letters of "of the" may stand so by chance
  constexpr double max_spread = 0.055;  // in pitches, as is the next
  constexpr double max_offset = 0.08;
  constexpr double max_excess = 1.4;
  constexpr double min_kern_spread = 0.06;  // in x-heights; less is chance, as in "(AS OF)"
  // What follows these is a space, or else narrow enough to tell.
  if (!has(gap) || is_one_of(letters_[gap].ch, u",;:!?")) return false;
  const double pitch = distance(gap);
  std::vector<int> others;
  if (!follow_pitch(gap - 1, -1, pitch, others) || !follow_pitch(gap + 1, 1, pitch, others)) return false;
  if (std::ssize(others) < min_others) return false;
  STAT_1D distances;
  STAT_1D widths;
  STAT_1D kerns;
  for (const int other : others) {
    distances.add(distance(other));
    widths.add(width(other));
    if (!letters_[other].before_space) kerns.add(width(other));
  }
  if (widths.mean() > widest_mean_gap * x_height_) return false;
  if (distances.sd() > max_spread * pitch || std::abs(distances.mean() - pitch) > max_offset * pitch) return false;
  // In proportional text the gaps are even and not the distances, and a space is wider than any of them.
  const bool has_uneven_gaps = kerns.sd() > min_kern_spread * x_height_ && 4 * distances.variance() < kerns.variance();
  return has_uneven_gaps || width(gap) <= max_excess * widths.mean();
}

bool LetterRow::is_like_others_in_word(int gap, double width_less_usual, double usual_space) const {
  constexpr double max_share = 0.55;       // of the usual space
  constexpr double max_bare_share = 0.62;  // likewise; the space of "SEOUL I DAG" in small capitals has 0.7
  constexpr double next_word = 0.75;       // likewise
  constexpr double max_excess = 1.35;
  if (!has(gap) || width_less_usual > max_share * usual_space || width(gap) > max_bare_share * usual_space)
    return false;
  const auto has_equal = [&](int other, int step) {
    for (; has(other) && width(other) < next_word * usual_space; other += step) {
      if (!letters_[other].before_space && width_less_usual <= max_excess * width(other)) return true;
    }
    return false;
  };
  return has_equal(gap - 1, -1) || has_equal(gap + 1, 1);
}

bool LetterRow::continues_code(int gap, double usual_space) const {
  constexpr double max_share = 0.85;     // of the usual space
  constexpr double max_distance = 1.15;  // from centre to centre, times that of the capitals
  constexpr int min_pairs = 2;
  if (!has(gap) || width(gap) > max_share * usual_space) return false;
  const auto is_capital = [&](int letter) { return ChrUIsUpper(letters_[letter].ch) || letters_[letter].ch == u'0'; };
  STAT_1D distances;
  STAT_1D widths;
  for (int other = gap - 1; has(other) && !letters_[other].before_space; --other) {
    if (width(other) > max_share * usual_space) break;
    if (!is_capital(other) || !is_capital(other + 1)) continue;
    distances.add(distance(other));
    widths.add(width(other));
  }
  return distances.count() >= min_pairs && widths.mean() <= widest_mean_gap * x_height_ &&
         distance(gap) <= max_distance * distances.mean();
}

bool LetterRow::mixes_characters() const {
  constexpr int shortest_spaced_word = 4;
  const auto letters = std::ranges::count_if(letters_, [](const RowLetter& letter) { return ChrUIsAlpha(letter.ch); });
  return letters > 0 && letters < shortest_spaced_word && letters < std::ssize(letters_);
}

bool LetterRow::is_beside_close_figures(int gap, double min_distance) const {
  const auto are_close = [&](int other) {
    return has(other) && ChrUIsDigit(letters_[other].ch) && ChrUIsDigit(letters_[other + 1].ch) &&
           distance(other) < min_distance;
  };
  return has(gap) && (are_close(gap - 1) || are_close(gap + 1));
}

bool LetterRow::follows_space_behind_figure(int gap, double usual_space) const {
  constexpr double min_share = 0.75;  // of the usual space
  return has(gap - 1) && ChrUIsDigit(letters_[gap - 1].ch) && width(gap - 1) >= min_share * usual_space;
}

// The dictionaries would part "www. site. org", as they know each of its words.
bool LetterRow::is_in_address(int gap, double usual_space) const {
  constexpr double next_word = 0.75;        // of the usual space
  constexpr double narrowest_space = 0.38;  // in x-heights; a column of addresses has no space to compare with
  const double limit = std::max(next_word * usual_space, narrowest_space * x_height_);
  const auto is_inside = [&](int at) {
    if (!has(at) || width(at) >= limit) return false;
    const char16_t next = letters_[at + 1].ch;
    switch (letters_[at].ch) {
      case u',':
      case u';':
      case u')':
        return false;
      case u':':
        return next == u'/' || ChrUIsDigit(next);
      case u'.':
        return !ChrUIsUpper(next);  // the next sentence
      default:
        return true;
    }
  };
  // Between two words, a narrow space may be a true one, as in "name@site.org and".
  if (!is_inside(gap) || !(is_one_of(letters_[gap].ch, u"./:=&?") || is_one_of(letters_[gap + 1].ch, u"./=&")))
    return false;
  int first = gap;
  while (is_inside(first - 1)) --first;
  std::u16string text;
  for (int at = first; text.push_back(letters_[at].ch), is_inside(at); ++at) continue;
  return holds_web_address(text) || holds_mail_address(text);
}

}  // namespace zelk
