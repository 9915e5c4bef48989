// The spacing fix that knows the fonts' digit pitch and may ask the dictionaries.

#include "engine/recognition/core/spacing/dictionary_fix.h"

#include <algorithm>
#include <limits>
#include <optional>

#include "engine/geometry/region/region.h"
#include "engine/model/font/font_manager.h"
#include "engine/model/word/word_group.h"
#include "engine/recognition/core/spacing/digit_cells.h"
#include "engine/recognition/core/spacing/number_gaps.h"
#include "engine/recognition/core/spacing/path_gaps.h"
#include "engine/recognition/core/spacing/tunables.h"
#include "engine/recognition/core/word_path_search.h"
#include "engine/recognition/core/word_search/word_search.h"
#include "host/language/character_classes.h"

namespace zelk {
namespace {

INT_THRESHOLD spacing_multiword_fix{"spacing_multiword_fix", 1};  // parts English words that run together at a capital

constexpr int min_digit_run = 5;
constexpr int pitch_tolerance = 2;
constexpr int min_multiword_length = 4;

// The least distance between its digits, if the reading is a long number at an even pitch.
std::optional<double> is_even_digit_run(const WORD_CH& reading) {
  const auto is_digit = [](const GRPNCH& pair) { return ChrUIsDigit(pair.choice->get_ch()); };
  if (reading.grp_count() < min_digit_run || !std::ranges::all_of(reading.pairs(), is_digit)) return std::nullopt;
  double least = std::numeric_limits<double>::max();
  double most = -least;
  for (int i = 1; i < reading.grp_count(); ++i) {
    const GRPNCH& left = reading[i - 1];
    const double pitch = compute_digit_pitch(*left.group, *left.choice, *reading[i].group, *reading[i].choice).pitch;
    least = std::min(least, pitch);
    most = std::max(most, pitch);
  }
  return most - least <= pitch_tolerance ? std::optional(least) : std::nullopt;
}

// A "1" leaves so much of its cell empty that a number easily breaks after it.
bool continues_digit_run(const WordGap& gap, int pitch) {
  if (!gap.left.choice->get_str().ends_with(u'1')) return false;
  const I2BOX& one = gap.left.group->box;
  const FONT_STAT* font = font_mgr.nfont_from_index(gap.left.word->font);
  const int stem = one.centre_x() + (font && font->serif_balance < 1 ? one.width() / 4 : 0);
  return gap.right.group->box.centre_x() - stem <= pitch + pitch_tolerance;
}

bool is_digit(const PlacedChar& letter) { return letter && ChrUIsDigit(letter.choice->get_ch()); }

bool is_separator_between_digits(const PlacedChar& first, const PlacedChar& separator, const PlacedChar& second) {
  return is_digit(first) && is_digit_separator(separator.choice->get_ch()) && is_digit(second);
}

float digit_pitch_of(const WORDGRP& word) {
  const FONT_STAT* font = font_mgr.nfont_from_index(word.font);
  return font && font->has_fixed_digits() ? font->digit_pitch.mean : 0;
}

char16_t char_at(const WORD_CH& reading, int position) {
  return position < reading.grp_count() ? reading[position].choice->get_ch() : null_char;
}

// An "l" or a digit may be a misread one.
bool may_be_capital(char16_t ch) { return ch == u'l' || (!ChrUIsLower(ch) && (ChrUIsUpper(ch) || ChrUIsDigit(ch))); }

// The position of the first letter, if the reading is capitalised and long enough to be two words.
std::optional<int> capital_initial(const WORD_CH& reading) {
  int initial = 0;
  while (initial < reading.grp_count() && !ChrUIsAlpha(char_at(reading, initial))) ++initial;
  if (reading.grp_count() - initial < min_multiword_length) return std::nullopt;
  const bool capitalised = !ChrUIsLower(char_at(reading, initial)) && ChrUIsLower(char_at(reading, initial + 1));
  return capitalised ? std::optional(initial) : std::nullopt;
}

class RegionSpacing {
 public:
  RegionSpacing(POLY_REGN& region, const PFSM_FACTORY& factory, bool& made_space)
      : edit_(region), path_(region.para()), factory_(factory), made_space_(made_space) {}

  void fix() {
    int max_gap = 0;
    for (int index = 0; index < path_.grp_count(); ++index) {
      if (!is_spaced_by_gaps(path_[index]) || join_digit_run(index)) continue;
      max_gap = std::max(max_gap, widest_gap_of(path_, index));
      fix_word(index);
    }
    made_space_ |= fix_spaced_letters(max_gap, edit_);
    finish_spacing_edit(edit_);
  }

 private:
  bool join_digit_run(int index) {
    const std::optional<double> pitch = is_even_digit_run(*path_[index].reading);
    const std::optional<WordGap> gap = pitch ? gap_before_word(path_, index) : std::nullopt;
    if (!gap || !continues_digit_run(*gap, static_cast<int>(*pitch))) return false;
    edit_.close_gap(gap->left, gap->right, "run of digits");
    return true;
  }

  void fix_word(int index) {
    const ChosenWord chosen = path_[index];
    const bool fixed = is_fixed(*chosen.word);
    if (!fixed) digit_pitch_ = digit_pitch_of(*chosen.word);
    for (const InnerGap& gap : inner_gaps(chosen)) made_space_ |= gap.right && decide_inner_gap(chosen, gap);
    if (const std::optional<WordGap> gap = gap_before_word(path_, index)) made_space_ |= decide_word_gap(*gap);
    if (!fixed && !made_space_ && spacing_multiword_fix && edit_.region.language == LANGUAGES::english)
      split_capitalised_words(chosen);
  }

  bool is_number_triple(const PlacedChar& first, const PlacedChar& separator, const PlacedChar& second) const {
    return spacing_punc_fix && digit_pitch_ > 0 && is_separator_between_digits(first, separator, second);
  }

  bool closes_number(const PlacedChar& first, const PlacedChar& separator, const PlacedChar& second) {
    const bool may_be_number = is_separator_between_digits(first, separator, second) ||
                               (is_digit(first) && second && is_digit_separator(separator.choice->get_ch()) &&
                                may_be_bare_stem(second, digit_pitch_));
    return spacing_punc_fix && may_be_number && close_tight_number(first, separator, second, edit_);
  }

  bool decide_inner_gap(const ChosenWord& chosen, const InnerGap& gap) {
    if (gap.is_compound_joint) return decide_compound_joint(chosen, gap, edit_);
    if (close_gap_beside_stem(gap.left, gap.right, edit_) || closes_number(gap.before, gap.left, gap.right))
      return false;
    if (is_number_triple(gap.before, gap.left, gap.right))
      return fix_digit_punctuation(digit_pitch_, gap.before, gap.left, gap.right, edit_);
    return decide_gap(digit_pitch_, gap.left, gap.right, edit_);
  }

  bool decide_word_gap(const WordGap& gap) {
    if (gap.borders_fixed_word()) {
      if (spacing_leader_fix) demote_fixed_word_space(digit_pitch_, 0, gap.left, gap.right);
      return false;
    }
    if (gap.is_forced() || close_gap_beside_stem(gap.left, gap.right, edit_) ||
        closes_number(gap.before, gap.left, gap.right) || closes_number(gap.left, gap.right, gap.after))
      return false;
    if (is_number_triple(gap.before, gap.left, gap.right))
      return fix_digit_punctuation(digit_pitch_, gap.before, gap.left, gap.right, edit_);
    if (is_number_triple(gap.left, gap.right, gap.after))
      return fix_digit_punctuation(digit_pitch_, gap.left, gap.right, gap.after, edit_);
    return decide_existing_space(digit_pitch_, 0, gap.left, gap.right, edit_);
  }

  // Some letters may be misread, but the word must have as many as the reading: "Milner" is not "Eli" and "Ina". Only
  // an I is read as an l: "Hollowell" is not "Hol" and "Lowell".
  bool has_word(const ChosenWord& chosen, int start, int end) const {
    const WORD_CH& reading = *chosen.reading;
    CLUMP* const after = end < reading.grp_count() ? reading[end].group->start : chosen.word->end_clump();
    WORD_CH_LIST words;
    word_search(reading[start].group->start, after, chosen.word->first_break->font, nullptr, {}, edit_.region, factory_,
                words);
    std::size_t length = 0;
    for (int position = start; position < end; ++position) length += reading[position].choice->get_str().size();
    return std::ranges::any_of(words, [&](const WORD_CH& word) {
      return word.string().size() == length && (char_at(reading, start) != u'l' || word.string().starts_with(u'I'));
    });
  }

  // "HelloWorld" becomes two words without a space, so that the dictionaries can confirm each.
  void split_capitalised_words(const ChosenWord& chosen) {
    const WORD_CH& reading = *chosen.reading;
    const std::optional<int> initial = reading.flag(WORD_CH_FLAGS::valued) ? std::nullopt : capital_initial(reading);
    if (!initial) return;

    for (int position = *initial + 2; position < reading.grp_count(); ++position) {
      const char16_t ch = char_at(reading, position);
      if (!may_be_capital(ch)) {
        if (ChrUIsLower(ch)) continue;
        return;
      }
      CLUMPGRP& left = *reading[position - 1].group;
      CLUMPGRP& right = *reading[position].group;
      if (left.end != right.start || !has_word(chosen, 0, position) || !has_word(chosen, position, reading.grp_count()))
        continue;
      if (ChrUIsLower(char_at(reading, position + 1))) {
        CLUMP* space = insert_new_space(CLUMP_SPACE::definite, *chosen.word, left, right, edit_.region, edit_.parked);
        space->first_choice()->set_ch(no_space_char);
      }
      return;
    }
  }

  SpacingEdit edit_;
  const PARA_CH& path_;
  const PFSM_FACTORY& factory_;
  bool& made_space_;  // anywhere on the page so far
  float digit_pitch_ = 0;
};

}  // namespace

void fix_spacing(const PFSM_FACTORY& factory, POLY_BASE_ILIST& regions) {
  renew_optimal_path(regions);
  bool made_space = false;
  for (POLY_REGN& region : only<POLY_REGN>(regions)) RegionSpacing(region, factory, made_space).fix();
  rebuild_words(regions);
  set_numeric_flags(regions);
}

}  // namespace zelk
