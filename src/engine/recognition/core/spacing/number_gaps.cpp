// Figures stand in cells of one width, so the distance of two tells whether a space parts them, whatever the gap
// between their ink.

#include "engine/recognition/core/spacing/number_gaps.h"

#include <algorithm>

#include "engine/geometry/region/text_line.h"
#include "engine/model/font/font_manager.h"
#include "engine/model/font/font_tunables.h"
#include "engine/model/font/space_var.h"
#include "engine/model/word/word_group.h"
#include "engine/recognition/core/spacing/digit_cells.h"
#include "engine/recognition/core/spacing/letter_row.h"
#include "engine/recognition/core/spacing/tunables.h"
#include "engine/recognition/langpack/language_pack.h"
#include "host/language/character_classes.h"

namespace zelk {
namespace {

// In digit pitches, for a font that does not know: the distance of two digits a space apart, and the space.
DOUBLE_THRESHOLD spacing_digit_gap_ratio{"spacing_digit_gap_ratio", 1.25};
DOUBLE_THRESHOLD spacing_digit_space_ratio{"spacing_digit_space_ratio", 0.5};

constexpr double wide_digit_space_pitches = 1.75;
constexpr int separators_by_gaps = 1;
constexpr int separators_by_font = 2;

// The mean of the two estimates.
double digit_distance(const PlacedChar& left, const PlacedChar& right) {
  const DigitPitch distance = compute_digit_pitch(*left.group, *left.choice, *right.group, *right.choice);
  return (distance.pitch + distance.box_pitch) / 2;
}

float digit_pitch_in_font(const WORDGRP& word) {
  const FONT_STAT* font = font_mgr.nfont_from_index(word.font);
  return font ? font->digit_pitch.mean : 0;
}

bool holds_figures(const WORDGRP& word) {
  const WORD_CH* reading = word.hypotheses.front();
  return reading && reading->string().find_first_of(u"023456789") != std::u16string::npos;
}

// The spacing of the word's line, if its letters stand further apart than is usual in the font.
const SPACE_VAR* looser_line(const WORDGRP& word, const FONT_STAT& font) {
  const SPACE_VAR* on_line = find_space_var(word.first_break->line->space_vars, word.font);
  return on_line && on_line->kern > font.kern.mean ? on_line : nullptr;
}

// The distance beyond which a space parts two digits that would else be `cells` apart.
double spaced_digit_distance(const WORDGRP& word, float pitch, int cells, bool may_be_loose = true) {
  const FONT_STAT* font = font_mgr.nfont_from_index(word.font);
  double distance = (cells - 1 + spacing_digit_gap_ratio) * pitch;
  if (font && font->spaced_digit_pitch.count > 0) {
    distance = (cells * double{pitch} + font->spaced_digit_pitch.mean) / 2;
    const SPACE_VAR* line = may_be_loose ? looser_line(word, *font) : nullptr;
    if (line) distance += line->kern - font->kern.mean;
  }
  return std::max(distance, (cells - 1 + langpack_digitminspace) * pitch);
}

bool has_narrow_gaps(float pitch, const PlacedChar& first, const PlacedChar& separator, const PlacedChar& second) {
  double kern_and_space = pitch * spacing_digit_space_ratio;
  if (const FONT_STAT* font = font_mgr.nfont_from_index(first.word->font)) {
    const SPACE_VAR* line = font->spaced_digit_pitch.count > 0 ? looser_line(*first.word, *font) : nullptr;
    kern_and_space = line ? line->kern + line->space : font->kern.mean + font->space.mean;
  }
  const auto [before, after] =
      separator_gaps({first.group, first.choice}, *separator.group, {second.group, second.choice}, pitch);
  return std::max(before, after) <= kern_and_space * spacing_digit_space_ratio;
}

bool sets_separators_close(const FONT_STAT* font, float pitch) {
  return font && font->separator_vote > 0 &&
         (font->spaced_digit_pitch.count == 0 || font->spaced_digit_pitch.mean >= wide_digit_space_pitches * pitch);
}

// Narrow spaces in text, as in "June 14, 1995", "he was 5. 10 more came" or the page numbers of an index, "188,
// 78–411", leave the digits no further apart than some points do. A page with few spaces, or a table, does not show how
// wide they are. But in a number the mark stands no nearer to the one digit than to the other, save for the room beside
// a "1".
bool has_space_after_mark(const PlacedChar& first, const PlacedChar& separator, const PlacedChar& second) {
  // Of the usual space. A point and a "1" stand up to 0.68 apart.
  const bool is_comma = separator.choice->is(u',') && !second.choice->is(u'1');
  const double min_share = is_comma ? min_share_behind_comma : 0.77;
  constexpr double min_share_of_cell = 0.42;
  constexpr int min_excess = 3;  // times the room before the mark
  const FONT_STAT* font = font_mgr.nfont_from_index(second.word->font);
  if (!font || !separator.choice->is_any_of(u".,")) return false;
  const int gap = ink_gap(separator, second);
  if (font->knows_spaces()) return gap >= min_share * font->space.mean;
  return gap >= min_share_of_cell * font->digit_pitch.mean && gap >= min_share * font->space.mean &&
         gap >= min_excess * std::max(ink_gap(first, separator), 1);
}

// Set in another face than the text around it, such as "CHECK44".
bool is_in_code_of_other_face(const PlacedChar& left, const PlacedChar& right) {
  const FONT_STAT* font = font_mgr.nfont_from_index(left.word->font);
  if (!font || !font->knows_spaces()) return false;
  const LetterRow row(*left.word->first_break->line, left.word->font);
  const int gap = row.gap_between(left, right);
  return row.is_in_even_pitch(gap) || row.continues_code(gap, font->space.mean);
}

// A bare stem is what is left of a 1 in a cell as wide as those of other figures. In "17 1984" of a face whose 1 is
// narrower, the space would pass for the room in that cell.
bool is_amid_narrow_ones(const PlacedChar& left, const PlacedChar& right, float pitch) {
  constexpr double min_distance = 0.88;  // of two figures in cells, in pitches
  const LetterRow row(*left.word->first_break->line, left.word->font);
  return row.is_beside_close_figures(row.gap_between(left, right), min_distance * pitch);
}

// The room in the cells of the 1s makes the line of "0113 665 5447" seem loosely set. But then all figures would stand
// further apart.
bool is_beside_usual_pitch(const PlacedChar& left, const PlacedChar& right, float pitch) {
  constexpr double max_distance = 1.1;  // in pitches
  const LetterRow row(*left.word->first_break->line, left.word->font);
  return row.is_beside_close_figures(row.gap_between(left, right), max_distance * pitch);
}

// As the l of "1 l 9,50" is. The 1 of "10.100.153.58" only has a space behind it, if at all.
bool is_one_between_spaces(const PlacedChar& one, const PlacedChar& right) {
  const FONT_STAT* font = font_mgr.nfont_from_index(one.word->font);
  if (!one.choice->is(u'1') || !font) return false;
  const LetterRow row(*one.word->first_break->line, one.word->font);
  return row.follows_space_behind_figure(row.gap_between(one, right), font->space.mean);
}

// As in "§ 46 I" and "8 l", which are no worn figures. Where few spaces are known, there is as much room beside the 1
// of some numbers.
bool is_as_wide_as_space(const PlacedChar& left, const PlacedChar& right) {
  constexpr double min_share = 0.78;        // of the usual space
  constexpr double min_share_of_few = 0.9;  // a code on a worn receipt has 0.8
  const FONT_STAT* font = font_mgr.nfont_from_index(right.word->font);
  if (!font) return false;
  if (font->knows_spaces() || is_one_between_spaces(left, right))
    return ink_gap(left, right) >= min_share * font->space.mean;
  return ink_gap(left, right) >= min_share_of_few * font->space.mean &&
         !are_in_adjacent_cells(font->digit_pitch.mean, left, right);
}

// The room beside the 1 of a number has up to 0.81 where the next figure is no nearer than the l of a narrow face.
bool is_usual_space(const PlacedChar& left, const PlacedChar& right) {
  constexpr double min_share = 0.92;
  const FONT_STAT* font = font_mgr.nfont_from_index(right.word->font);
  return font && font->knows_spaces() && ink_gap(left, right) >= min_share * font->space.mean;
}

}  // namespace

bool are_in_adjacent_cells(float pitch, const PlacedChar& left, const PlacedChar& right) {
  constexpr double max_distance = 1.07;  // a 1 is up to 1.04 pitches from the next figure; in "15 16" it is 1.1
  return digit_distance(left, right) < max_distance * pitch;
}

bool are_too_close_for_space(const PlacedChar& left, const PlacedChar& right) {
  constexpr double min_width = 0.52;  // in heights; figures of narrow type may be as close across a space
  constexpr double max_distance = 0.88;
  constexpr double max_distance_of_one = 0.85;  // it may be narrower: "1 683,84"
  const I2BOX& first = left.group->box;
  const I2BOX& second = right.group->box;
  const int height = std::min(first.height(), second.height());
  const bool has_one = left.choice->is(u'1') || right.choice->is(u'1');
  return std::max(first.width(), second.width()) >= min_width * height &&
         digit_distance(left, right) < (has_one ? max_distance_of_one : max_distance) * height;
}

bool is_in_cell_beside(const PlacedChar& one, const PlacedChar& next) {
  // By how much, in heights, the distance exceeds the width of the wider one, in 43 faces of 13 to 32 pixels.
  constexpr double max_blank = 0.25;
  const I2BOX& first = one.group->box;
  const I2BOX& second = next.group->box;
  const int height = std::min(first.height(), second.height());
  double width = std::max(first.width(), second.width());
  // Two 1s do not show how wide other figures are, but where a 1 has a broad foot, the others are wider, too.
  if (next.choice->is(u'1')) width = width / 2 + 0.42 * height;
  return digit_distance(one, next) - width < max_blank * height;
}

bool is_pitched_digit(const PlacedChar& letter, float pitch) {
  return pitch > 0 && letter.choice->length() == 1 && ChrUIsDigit(letter.choice->get_ch()) &&
         static_cast<float>(letter.group->box.width()) <= pitch;
}

bool is_inside_spaced_out_number(float pitch, const PlacedChar& left, const PlacedChar& right) {
  // The figures of one number have up to 0.65 of the mean space between them, and those of two numbers 0.8 or more. But
  // where few spaces are known, they may all be wide ones.
  constexpr double narrowest_space = 0.72;
  constexpr double narrowest_in_pitches = 0.42;
  const FONT_STAT* font = font_mgr.nfont_from_index(left.word->font);
  return font && ink_gap(left, right) < std::min(narrowest_space * font->space.mean, narrowest_in_pitches * pitch);
}

bool decide_digit_gap(float pitch, const PlacedChar& left, const PlacedChar& right, SpacingEdit& edit) {
  constexpr double narrowest_space = 0.25;  // in pitches; an italic "47" is 1.27 from centre to centre, and 0.1 apart
  constexpr double distance_of_letter = 1.12;        // likewise
  constexpr double distance_behind_letter = 1.14;    // likewise; a "15" amid smaller figures has 1.12
  constexpr double least_distance_of_letter = 1.06;  // likewise, of that in a narrow face
  const double distance = digit_distance(left, right);
  const bool is_far =
      ink_gap(left, right) >= narrowest_space * pitch &&
      distance >= spaced_digit_distance(*left.word, pitch, 1, !is_beside_usual_pitch(left, right, pitch)) &&
      !is_inside_spaced_out_number(pitch, left, right);
  // The l of "8,77 l" and "1 l 9,50", read as a 1, is narrower than a figure's cell.
  const double min_distance = right.choice->is(u'1') ? distance_of_letter : distance_behind_letter;
  const bool is_letter_apart = (distance >= min_distance * pitch && is_as_wide_as_space(left, right)) ||
                               (distance >= least_distance_of_letter * pitch && is_usual_space(left, right));
  const bool is_unit = is_letter_apart && (right.choice->is(u'1') || is_one_between_spaces(left, right));
  if ((is_far || is_unit) && !is_in_code_of_other_face(left, right))
    return edit.make_definite(left, right, is_far ? "digits far apart" : "1 that may be a unit");
  edit.close_gap(left, right, "digits of one number");
  return false;
}

bool may_be_bare_stem(const PlacedChar& letter, float digit_pitch) {
  // A whole 1 is wider or has less ink in its box. Taken for a stem, it would close the space of "01 18" in faces where
  // it is narrower than other figures.
  constexpr float max_width = 0.4f;  // in digit pitches
  constexpr double min_ink_share = 0.45;
  const auto is_letter = [](char16_t ch) { return ChrUIsAlpha(ch) && !is_one_of(ch, u"IlJi"); };
  const WORD_CH* reading = letter.word->hypotheses.front();
  return static_cast<float>(letter.group->box.width()) <= max_width * digit_pitch &&
         letter.group->ink_share() >= min_ink_share && letter.group->is_ch_present(u'1', CLASSIFIER_NAME::AMBI) &&
         reading && std::ranges::none_of(reading->string(), is_letter);
}

bool close_gap_beside_stem(const PlacedChar& left, const PlacedChar& right, SpacingEdit& edit) {
  // In digit pitches. The stem of a 4 stands to the right in its cell.
  constexpr double max_distance_from_stem = 1.1;
  constexpr double max_distance_to_stem = 1.22;
  constexpr double max_gap_in_brackets = 1;
  const float pitch = std::max(digit_pitch_in_font(*left.word), digit_pitch_in_font(*right.word));
  const bool left_is_stem = may_be_bare_stem(left, pitch);
  const bool right_is_stem = may_be_bare_stem(right, pitch);
  const bool is_in_number = holds_figures(*left.word) || holds_figures(*right.word);
  if (!is_in_number || !(left_is_stem || right_is_stem)) return false;
  const auto is_figure = [&](const PlacedChar& letter, bool is_stem) {
    return is_stem || is_pitched_digit(letter, pitch);
  };
  if (is_as_wide_as_space(left, right)) return false;
  const bool opens = left.choice->is(u'(') && right_is_stem;
  const bool closes = right.choice->is(u')') && left_is_stem;
  if (opens || closes) {
    if (ink_gap(left, right) > max_gap_in_brackets * pitch) return false;
  } else {
    if (!is_figure(left, left_is_stem) || !is_figure(right, right_is_stem)) return false;
    if (digit_distance(left, right) > (right_is_stem ? max_distance_to_stem : max_distance_from_stem) * pitch)
      return false;
  }
  if (is_amid_narrow_ones(left, right, pitch)) return false;
  edit.close_gap(left, right, "beside a worn 1");
  return true;
}

bool is_one_number(float pitch, const PlacedChar& first, const PlacedChar& separator, const PlacedChar& second) {
  if (has_space_after_mark(first, separator, second)) return false;
  const double distance = digit_distance(first, second);
  const double limit = spaced_digit_distance(*first.word, pitch, 2);
  if (spacing_punc_fix == separators_by_font)
    return distance <= limit && sets_separators_close(font_mgr.nfont_from_index(first.word->font), pitch);
  return spacing_punc_fix != separators_by_gaps ||
         (distance < limit && has_narrow_gaps(pitch, first, separator, second));
}

// A table of figures has no spaces to measure, so its font takes the gaps beside the points for them, and the numbers
// fall apart: "1,307 .4".
bool close_tight_number(const PlacedChar& first, const PlacedChar& separator, const PlacedChar& second,
                        SpacingEdit& edit) {
  const FONT_STAT* font = font_mgr.nfont_from_index(first.word->font);
  // In digit pitches. A point puts the digits 1.5 apart, and a point and a space 2. A bare stem leaves more room.
  const bool is_before_stem = font && may_be_bare_stem(second, font->digit_pitch.mean) &&
                              !is_amid_narrow_ones(separator, second, font->digit_pitch.mean);
  const double max_distance = is_before_stem ? 1.8 : 1.7;
  const double max_gap = is_before_stem ? 0.8 : 0.5;
  if (!font || !separator.choice->is_any_of(u".,") ||
      digit_distance(first, second) > max_distance * font->digit_pitch.mean ||
      ink_gap(separator, second) > max_gap * font->digit_pitch.mean || has_space_after_mark(first, separator, second))
    return false;
  edit.close_gap(first, separator, "tight number");
  edit.close_gap(separator, second, "tight number");
  return true;
}

}  // namespace zelk
