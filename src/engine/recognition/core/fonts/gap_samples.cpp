// The samples from which a font's kern, space and digit pitch are derived.

#include "engine/recognition/core/fonts/gap_samples.h"

#include <algorithm>
#include <cmath>
#include <span>
#include <vector>

#include "engine/model/font/font_tunables.h"
#include "engine/recognition/core/fonts/word_features.h"
#include "engine/recognition/core/fonts/word_letters.h"
#include "engine/recognition/core/spacing/digit_cells.h"
#include "engine/recognition/langpack/language_pack.h"

namespace zelk {
namespace {

// The gaps beside a separator, as shares of a space or of the digit pitch.
DOUBLE_THRESHOLD fontmgr_sep_gap_small{"fontmgr_sep_gap_small", 0.25};
DOUBLE_THRESHOLD fontmgr_sep_gap_mid{"fontmgr_sep_gap_mid", 0.375};
DOUBLE_THRESHOLD fontmgr_sep_gap_half{"fontmgr_sep_gap_half", 0.5};
DOUBLE_THRESHOLD fontmgr_sep_gap_large{"fontmgr_sep_gap_large", 0.625};

// One strong vote offsets twenty single ones, so a few telling pairs decide for a font even among
// many pairs that say little.
constexpr int strong_vote = 20;
// Lies between two pitches, where a separator fills one cell between the digits, and three, where
// there is room for one more cell.
constexpr double spaced_separator_pitches = 2.5;

// Halves go up, also below zero: 2.5 gives 3 and -2.5 gives -2. Letters that overlap have negative
// gaps, and a bare cast would turn -0.7 into 0 instead of -1.
int nearest(double value) { return static_cast<int>(std::floor(value + 0.5)); }

bool are_digits(const WordLetter& a, const WordLetter& b) { return ChrUIsDigit(a.ch()) && ChrUIsDigit(b.ch()); }
bool are_punctuation(const WordLetter& a, const WordLetter& b) { return ChrUIsPunct(a.ch()) && ChrUIsPunct(b.ch()); }
bool is_leader(const WordLetter& letter) { return letter.clump->flag(CLUMP_FLAGS::row_repeat_run); }

bool fits_digit_cell(const WordLetter& letter, const FONT_STAT& font) {
  return static_cast<float>(letter.group->box.width()) <= font.digit_pitch.mean;
}

// By the two estimates of compute_digit_pitch.
struct DigitDistance {
  double pitch;
  // Tests for "too far" use `least` and tests for "too close" use `most`, so a pair is ruled out
  // only if both estimates agree.
  double least;
  double most;

  DigitDistance(const WordLetter& left, const WordLetter& right) {
    const DigitPitch found = compute_digit_pitch(*left.group, *left.choice, *right.group, *right.choice);
    pitch = found.pitch;
    least = std::min(found.pitch, found.box_pitch);
    most = std::max(found.pitch, found.box_pitch);
  }
};

// Negative where the letters overlap. In italics the gap is taken along the slant, since upright
// boxes of slanted letters overlap even when the letters stand clear of each other.
int gap_between(const WordLetter& left, const WordLetter& right, const FONT_STAT& font) {
  return font.is_italic() ? left.clump->italic_gap(*right.clump, font.italic_vect())
                          : right.group->box.left - left.group->box.right;
}

// False if the two digits do not stand a space apart.
bool add_spaced_digits(FONT_STAT& font, const WordLetter& left, const WordLetter& right, float gap) {
  if (font.digits_vary) return false;
  const DigitDistance distance(left, right);
  // The gap has to reach the band of spaces, and even the smaller estimate of the distance has to
  // exceed the least for spaced digits. A box wider than the pitch cannot be one figure in its
  // cell, and so its distance would mislead.
  if (gap < font.space_low || distance.least <= langpack_digitminspace * font.digit_pitch.mean ||
      !fits_digit_cell(left, font) || !fits_digit_cell(right, font))
    return false;
  // Both histograms are filled together, so each pair gives one sample to either.
  font.digit_gap_histogram.add(nearest(gap));
  font.spaced_digit_pitch_histogram.add(nearest(distance.pitch));
  return true;
}

// Only a "1" shows that the pitch is fixed, and only another digit that it is not.
int fixed_digit_vote(const WordLetter& left, const WordLetter& right, float pitch) {
  // Only the left digit is tested for its width, with one pixel to spare. If the wobble were 0.1
  // and the pitch 20, `widest` would be 22: a box of 23 still passes and one of 24 does not.
  const DigitDistance distance(left, right);
  const double widest = (1 + langpack_digitpitchwobble) * pitch;
  const int width = left.group->box.width();
  const bool left_is_one = left.ch() == u'1';
  if (width - 1 > widest || (!left_is_one && width < langpack_digitminwidth * pitch) ||
      distance.most < (1 - langpack_digitpitchwobble) * pitch)
    return left_is_one ? -1 : -strong_vote;
  // Digits farther apart than the pitch allows may have extra room between them, which speaks
  // neither for nor against fixed cells.
  if (distance.least > widest) return 0;
  return left_is_one || right.ch() == u'1' ? strong_vote : 1;
}

// As on a scale from 1 to 10, which passes for one word at first. In typewriter faces, cells have 1.4 of the width of
// their figures.
bool are_steps_of_scale(const WordLetter& left, const WordLetter& right, double pitch) {
  // With boxes 10 and 12 wide the limit is 18: a pitch of 18 still counts as that of a number, and
  // 19 is taken for a scale. The 9 before a 1 covers the step from 9 to 10.
  constexpr double max_share = 1.5;
  const bool counts_up = right.ch() == left.ch() + 1 || (left.ch() == u'9' && right.ch() == u'1');
  return counts_up && pitch > max_share * std::max(left.group->box.width(), right.group->box.width());
}

// The first pass gathers the samples for the pitch, and the second judges pairs by its mean.
// Without any pitch samples the second pass does nothing here.
void add_digit_pair(FONT_STAT& font, const WordLetter& left, const WordLetter& right, float gap, SpacingPass pass) {
  if (pass == SpacingPass::fonts) {
    const int pitch = nearest(DigitDistance(left, right).pitch);
    if (are_steps_of_scale(left, right, pitch)) return;
    const bool has_one = left.ch() == u'1' || right.ch() == u'1';
    font.digit_pitch_histogram.add(pitch);
    (has_one ? font.pitch_beside_one_histogram : font.pitch_without_one_histogram).add(pitch);
  } else if (font.digit_pitch.count > 0 && !add_spaced_digits(font, left, right, gap)) {
    // Reached only if add_spaced_digits, called in the condition above, turned the pair down. A
    // pair it accepts is already in the histograms and must not vote as neighbours in one number.
    font.fixed_digit_vote += fixed_digit_vote(left, right, font.digit_pitch.mean);
  }
}

// Before its word is known, a "1" mostly reads as a letter. But the l of "normal3x" is one, and so is the bare stem of
// "I63.9" or "0.5l" that the classifier takes for no 1. Such narrow letters would speak for a narrow 1: "M1 7.1".
bool may_be_one(std::span<const WordLetter> letters, std::size_t at) {
  // For the first letter, `at - 1` wraps round to the largest value, which the bound rejects just
  // like the place after the last letter. A missing neighbour thus counts as not small.
  const auto is_small = [&](std::size_t other) { return other < letters.size() && ChrUIsLower(letters[other].ch()); };
  return letters[at].ch() == u'1' || (is_one_of(letters[at].ch(), u"lI") && !is_small(at - 1) && !is_small(at + 1) &&
                                      letters[at].group->is_ch_present(u'1', CLASSIFIER_NAME::AMBI));
}

// There must be a letter at `first + 1`, as it is read without a check. "12" and "21" qualify, but
// "11" does not, since one side has to be a digit other than 1.
bool are_one_and_other_digit(std::span<const WordLetter> letters, std::size_t first) {
  const auto is_other_digit = [&](std::size_t at) { return ChrUIsDigit(letters[at].ch()) && letters[at].ch() != u'1'; };
  return (may_be_one(letters, first) && is_other_digit(first + 1)) ||
         (is_other_digit(first) && may_be_one(letters, first + 1));
}

double distance_of_cells(const WordLetter& left, const WordLetter& right) {
  return digit_cell_centre({right.group, right.choice}) - digit_cell_centre({left.group, left.choice});
}

// Many faces give the "1" less room than the other digits, and then a gap beside it that is as wide as a space is one.
// Taken for the blank in its cell, it made "21JUL" of "21 JUL".
int fixed_digit_vote_of_one(const WordLetter& left, const WordLetter& right, float pitch) {
  constexpr double widest_with_narrow_one = 0.86;  // in pitches; a 7 or a 4 off its centre makes 0.88
  // With a pitch of 20, centres 17 apart give 0.85 and a strong vote against fixed cells. At 18
  // they give 0.9, and then the wobble decides between a strong vote in favour and none.
  const double distance = distance_of_cells(left, right) / pitch;
  if (distance < widest_with_narrow_one) return -strong_vote;
  return std::abs(distance - 1) <= langpack_digitpitchwobble ? strong_vote : 0;
}

// Also across an ordinary space. Empty if there is none.
WordLetter letter_after(const WordLetter& letter) {
  for (CLUMP* clump = letter.clump->next(); clump; clump = clump->next()) {
    if (!clump->is_space()) return letter_at(*clump);
    // The flags matter only on spaces: the search ends at a line end or a wide space, so that
    // digits of another line or column are not paired.
    if (clump->flag({CLUMP_FLAGS::line_end, CLUMP_FLAGS::wide_space})) break;
  }
  return {};
}

// A separator within a number sits close and centred; one that ends a number has a space after it.
struct SeparatorRoom {
  double widest;
  double asymmetry;

  // With the default thresholds and a space of 16, gaps of 2 and 12 give -2, 3 and 10 give -1, 9
  // and 9 give 1, and 3 and 4 give 2. The order of the tests matters, as the last line takes
  // whatever the first two leave.
  int vote_by_space(double space) const {
    if (asymmetry > fontmgr_sep_gap_half * space && widest > fontmgr_sep_gap_large * space) return -2;
    if (widest < fontmgr_sep_gap_half * space && asymmetry < fontmgr_sep_gap_small * space) return 2;
    return widest > fontmgr_sep_gap_half * space && asymmetry > fontmgr_sep_gap_mid * space ? -1 : 1;
  }

  // Points in tables may sit less evenly. With the default thresholds and a pitch of 16, gaps of 1
  // and 9 give -2 for a comma or for a point in running text, but 2 for a point in a table.
  int vote_by_pitch(double pitch, bool is_point, bool in_table) const {
    const bool roomy = is_point && in_table;
    const double wide = (roomy ? fontmgr_sep_gap_large : fontmgr_sep_gap_half) * pitch;
    const double narrow = (roomy ? fontmgr_sep_gap_large : fontmgr_sep_gap_mid) * pitch;
    if (widest > wide && asymmetry > narrow) return -2;
    if (asymmetry < (is_point ? fontmgr_sep_gap_mid : fontmgr_sep_gap_small) * pitch)
      return widest < fontmgr_sep_gap_half * pitch ? 2 : 1;
    return widest < narrow ? 2 : 0;
  }
};

int separator_vote(const FONT_STAT& font, const WordLetter& first, const WordLetter& separator,
                   const WordLetter& second, const POLY_REGN& region) {
  const double pitch = font.digit_pitch.mean;
  const DigitDistance distance(first, second);
  // Digits on the grid stand about two pitches apart, or three and more if a cell is blank. If
  // langpack_digitminspace were 1.3 and the pitch 20, distances below 34 or between 46 and 54
  // would be off the cells.
  const bool off_the_cells =
      distance.most < (3 - langpack_digitminspace) * pitch ||
      (distance.least > (1 + langpack_digitminspace) * pitch && distance.most < (4 - langpack_digitminspace) * pitch);
  // A hyphen off the cells abstains, while a point or comma there speaks strongly against close
  // separators.
  if (off_the_cells) return separator.ch() == u'-' ? 0 : -strong_vote;

  const auto [before, after] =
      separator_gaps({first.group, first.choice}, *separator.group, {second.group, second.choice}, pitch);
  const SeparatorRoom room{std::max(before, after), std::abs(after - before)};
  if (distance.least > spaced_separator_pitches * pitch && pitch > room.widest) return -strong_vote;
  // Each part lies between -2 and 2, so the sum stays within 4 either way and a single strong vote
  // outweighs five such sums.
  return room.vote_by_space(font.space.mean + font.kern.mean) +
         room.vote_by_pitch(pitch, separator.ch() == u'.', region.justification == JUSTIFICATION::tabular);
}

bool tells_about_spaces(const WORDBRK& run) {
  return !run.words.front()->flag(WORDGRP_FLAGS::fixed) && !short_word_lacks_alnum(run);
}

// Justified lines may be squeezed below the band of ordinary spaces.
bool is_justified_space(float size, const FONT_STAT& font, const WORDBRK& run, const POLY_REGN& region) {
  if (region.justification != JUSTIFICATION::justified || !fontmgr_space_mode) return false;
  // The record comes from the walk over the kerns, which has to be finished before the spaces of
  // the lines are collected. With a kern spread of 1.5, a usual kern of 1 lets sizes above 4 pass,
  // but a kern of 3 on this line asks for more than 6.
  const SPACE_VAR* on_line = find_space_var(run.line->space_vars, font.index);
  return 2 * font.kern.spread + (on_line ? on_line->kern : font.kern.mean) < size;
}

}  // namespace

// Works on neighbouring letters, so a run of one letter adds nothing. The font's letter_unit must
// be set beforehand, as the kern size is derived from it.
void collect_word_kerns(FONT_STAT& font, const WORDBRK& run, SpacingPass pass, bool keep_gaps) {
  const std::vector<WordLetter> letters = letters_of(run);
  for (std::size_t i = 1; i < letters.size(); ++i) {
    const WordLetter& left = letters[i - 1];
    const WordLetter& right = letters[i];
    if (is_leader(left) || is_leader(right) || are_punctuation(left, right)) continue;
    const int measured = gap_between(left, right, font);
    const float gap = font.is_fixed_pitch() ? static_cast<float>(measured)
                                            : langpack.backward_kern_size(measured, font.letter_unit, font.is_italic(),
                                                                          *left.choice, *right.choice, false);
    // This does not replace the sorting below: "12" is counted here and again as a pair of digits,
    // and an l read beside a 2 is counted here and again as an ordinary kern.
    if (are_one_and_other_digit(letters, i - 1)) {
      if (pass == SpacingPass::fonts) {
        font.likely_digit_pitch_histogram.add(nearest(distance_of_cells(left, right)));
      } else if (font.digit_pitch.count > 0) {
        font.fixed_digit_vote += fixed_digit_vote_of_one(left, right, font.digit_pitch.mean);
      }
    }
    // Digits stay out of the kerns, as their gaps depend on their cells. A 1 beside a letter, as
    // in "A1", goes to neither, since the blank around the 1 would pass for a wide kern.
    if (are_digits(left, right)) {
      add_digit_pair(font, left, right, gap, pass);
    } else if (left.ch() != u'1' && right.ch() != u'1') {
      font.kern_histogram.add(nearest(gap));
      if (keep_gaps) font.add_gap(gap);
    }
  }
}

void collect_digit_separators(FONT_STAT& font, const WORDBRK& run, const POLY_REGN& region) {
  const auto is_plain_digit = [&](const WordLetter& letter) {
    return letter && ChrUIsDigit(letter.ch()) && fits_digit_cell(letter, font) && !is_leader(letter);
  };
  // The separator and the second digit may lie beyond this run, because letter_after follows the
  // clumps of the line. "1, 2" is thus seen from the run of the 1, and "1.2.3" votes twice.
  for (const WordLetter& first : letters_of(run)) {
    if (!is_plain_digit(first)) continue;
    const WordLetter separator = letter_after(first);
    if (!separator || !is_digit_separator(separator.ch())) continue;
    const WordLetter second = letter_after(separator);
    if (is_plain_digit(second)) font.separator_vote += separator_vote(font, first, separator, second, region);
  }
}

void collect_interword_space(FONT_STAT& font, const WORDBRK& previous, const WORDBRK& run, const POLY_REGN& region,
                             SpacingPass pass) {
  if (previous.end_clump->flag(CLUMP_FLAGS::wide_space) || !tells_about_spaces(previous) || !tells_about_spaces(run))
    return;
  const WordLetter left = letter_at(*previous.end_clump->previous());
  const WordLetter right = letter_at(*run.first_clump);
  if (!left || !right || are_punctuation(left, right)) return;
  const int gap = font.is_italic() ? gap_between(left, right, font)
                                   : run.words.front()->box.left - previous.words.front()->box.right;
  // Drops words that touch or overlap, and also the usual start of a line, where the previous word
  // ends farther to the right.
  if (gap < 1) return;

  const auto measured = static_cast<float>(gap);
  const float size = font.is_fixed_pitch()
                         ? measured
                         : langpack.backward_space_size(gap, font.is_italic(), *left.choice, *right.choice);
  // Added before the band is tested, because the search for a threshold needs the gaps of every
  // size.
  if (pass == SpacingPass::lines) font.add_gap(size);

  const auto in_band = [&](float value) { return value >= font.space_low && value <= font.space_high; };
  const bool same_font = previous.font == run.font;
  // The weight makes counts in this histogram ten times the number of spaces within one font, so
  // code that compares them with plain counts has to divide first.
  if (in_band(size) || (pass == SpacingPass::lines && is_justified_space(size, font, run, region)))
    font.space_histogram.add(nearest(size), same_font ? same_font_space_weight : 1);
  if (pass == SpacingPass::fonts) font.wide_space_histogram.add(nearest(size), same_font ? same_font_space_weight : 1);
  if (in_band(size) && same_font) font.same_font_space_histogram.add(nearest(size));
  // Takes the gap as measured, without the correction for the letters' shapes, and ignores the
  // result, as a pair that is turned down here has no other use.
  if (font.digit_pitch.count > 0 && are_digits(left, right) && in_band(measured))
    add_spaced_digits(font, left, right, measured);
}

}  // namespace zelk
