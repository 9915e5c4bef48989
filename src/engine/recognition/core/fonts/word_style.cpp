// Compares the weight, slant, pitch and serifs of a word with those of a font.

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <optional>

#include "engine/recognition/core/fonts/student_tests.h"
#include "engine/recognition/core/fonts/word_features.h"
#include "engine/recognition/core/fonts/word_letters.h"
#include "engine/recognition/langpack/language_pack.h"
#include "host/base/arithmetic.h"
#include "host/base/statistics.h"
#include "host/base/threshold.h"

namespace zelk {
namespace {

// Non-zero judges the ink of letters by the graded rule, as their strokes always are.
INT_THRESHOLD fontmgr_bold_vote_mode{"fontmgr_bold_vote_mode", 0};
INT_THRESHOLD fontmgr_area_diff_min{"fontmgr_area_diff_min", 6};  // a difference of fewer pixels never counts
// Ink this near to the font's speaks for it.
DOUBLE_THRESHOLD fontmgr_area_agree_ratio{"fontmgr_area_agree_ratio", 1.0625};
DOUBLE_THRESHOLD fontmgr_area_differ_ratio{"fontmgr_area_differ_ratio", 1.1875};  // and beyond this against it
// The graded rule: the less significant a difference is, the larger it must be to count.
DOUBLE_THRESHOLD fontmgr_diff995_ratio{"fontmgr_diff995_ratio", 1.0625};
DOUBLE_THRESHOLD fontmgr_diff975_ratio{"fontmgr_diff975_ratio", 1.1875};
DOUBLE_THRESHOLD fontmgr_diff90_ratio{"fontmgr_diff90_ratio", 1.21875};
DOUBLE_THRESHOLD fontmgr_agree_ratio{"fontmgr_agree_ratio", 1.0625};
DOUBLE_THRESHOLD fontmgr_agree_loose_ratio{"fontmgr_agree_loose_ratio", 1.21875};
// Of the stroke widths of word and font, for a font that is fairly well and very well known.
DOUBLE_THRESHOLD fontmgr_stroke_ratio_max{"fontmgr_stroke_ratio_max", 1.3};
DOUBLE_THRESHOLD fontmgr_stroke_ratio_max_large{"fontmgr_stroke_ratio_max_large", 1.2};

// Log-probabilities of a letter's reading.
constexpr int very_sure_lp = -1825;
constexpr int sure_lp = -3748;
constexpr int unreliable_lp = -10236;
// A misplaced reading that is let off gets misplacement_lp taken away again, so the lowest one
// admitted, -34895, ends at -10235, just above unreliable_lp.
constexpr int min_misplaced_lp = -34895;
constexpr int misplacement_lp = -24660;

constexpr int degrees_per_vote = 10;
// This floor and the next keep a font's spread from coming near zero when few letters were
// measured or all came out alike, as graded_vote divides by it.
constexpr float min_area_deviation = 1;
constexpr float min_stroke_deviation = 0.05f;
constexpr int min_drift_perimeter = 32;
constexpr int max_short_word_clumps = 3;

// Needs at least one sample, since none would give -1; the callers turn empty samples away first.
int degrees_of(const FontMeasure& sample) { return std::min(sample.count - 1, max_degrees_of_freedom); }
// Up to ten samples carry one vote and eleven carry two, until the cap on the degrees stops the
// growth.
int vote_weight(const FontMeasure& sample) { return degrees_of(sample) / degrees_per_vote + 1; }

// Drift is ink per unit of outline length: with a perimeter of 80, a drift of 0.25 adds 20 pixels
// to the area.
double ink_of(const CLUMP& clump, float drift = 0) {
  return clump.perimeter() * double{drift} + std::abs(clump.area());
}
double thickness_of(const CLUMP& clump, float drift = 0) {
  return ink_of(clump, drift) / std::max(1, clump.perimeter());
}

// From -4 for a sure difference to 4 for sure agreement. Only a value that is `far_enough` off can differ.
int graded_vote(double value, const FontMeasure& sample, bool far_enough) {
  const auto agrees = [&](double ratio) { return approximately_equal(value, sample.mean, ratio); };
  const int degrees = degrees_of(sample);
  const double deviations = std::abs(sample.mean - value) / sample.spread;
  // A new letter strays from the mean by its own scatter plus the error of the mean itself, so the
  // same gap means less for a small sample. With four samples, 3 deviations count as 2.68.
  const double as_newcomer = deviations / std::sqrt(1 + 1.0 / sample.count);
  const bool within_90 = degrees > 0 && deviations < t90(std::max(degrees, 2));
  const bool within_975 = degrees > 0 && deviations < large_sample_t975;
  // A single sample says nothing about scatter. It passes for beyond 97.5 but not for beyond 99.5,
  // which leaves the decision to the ratios.
  const bool beyond_975 = degrees == 0 || as_newcomer > t975(degrees);
  const bool beyond_995 = degrees > 0 && as_newcomer > t995(degrees);

  // With the default ratios and a mean of 100, a value of 110 differs only if it is beyond 99.5,
  // while 125 differs as soon as it is outside 90.
  const bool differs = (beyond_995 && !agrees(fontmgr_diff995_ratio)) ||
                       (beyond_975 && !agrees(fontmgr_diff975_ratio)) || (!within_90 && !agrees(fontmgr_diff90_ratio));
  if (far_enough && differs) {
    // The result is below zero in each case: a difference found by the last test alone has no
    // significance, but then the ratio is also exceeded, which gives -2.
    const int significance = beyond_975 + beyond_995;
    return -significance - (agrees(fontmgr_diff90_ratio) ? 0 : 2);
  }
  // A difference that is not far enough also gets here, and can still count as agreement or as 0.
  const int closeness = within_975 + within_90;
  if (agrees(fontmgr_agree_ratio)) return 2 + closeness;
  return agrees(fontmgr_agree_loose_ratio) ? closeness : 0;
}

// A less certain reading may vote less against a font than for it.
int weight_against(int weight, int lp) {
  if (lp < sure_lp) return 1;
  return lp < very_sure_lp ? std::min(weight, 2) : weight;
}

int ink_vote(double ink, FontMeasure expected, int lp) {
  expected.spread = std::max(expected.spread, min_area_deviation);
  const int weight = vote_weight(expected);
  const double difference = std::abs(expected.mean - ink);
  const bool far_enough = difference > fontmgr_area_diff_min;
  // The graded vote may reach 4 either way, so it is cut to what the sample's size and, against
  // the font, the reading's certainty allow.
  if (fontmgr_bold_vote_mode)
    return std::clamp(graded_vote(ink, expected, far_enough), -weight_against(weight, lp), weight);

  // Turns the spread of a sample into that of just the letters measured, which is smaller: for two
  // letters, 0.71 of it. A lone letter is given one pixel.
  const double deviation = expected.count >= 2 ? std::sqrt(1 - 1.0 / expected.count) * expected.spread : 1;
  const auto agrees = [&](double ratio) { return approximately_equal(ink, expected.mean, ratio); };
  // Size, scatter and ratio must all speak against the font. For a mean of 200 and a deviation of
  // 9.5, ink of 240 votes against, 230 is left undecided because its ratio is only 1.15, and 210
  // votes for.
  if (far_enough && difference > 2 * deviation && !agrees(fontmgr_area_differ_ratio))
    return -weight_against(weight, lp);
  return agrees(fontmgr_area_agree_ratio) || difference < 2 * deviation ? weight : 0;
}

// Nothing when the reading is too doubtful. One that only suffered from the line's wrong heights is let off.
std::optional<int> reliable_lp(const WordLetter& letter, const LetterHeights& font) {
  if (!letter.is_alphanumeric()) return std::nullopt;
  const int lp = langpack.pre_cls_lp(*letter.group, *letter.choice) + letter.group->segmentation_lp;
  if (lp > unreliable_lp) return lp;
  if (lp < min_misplaced_lp || !letter.choice->flag(CLASS_CH_FLAGS::bad_sublines)) return std::nullopt;
  // Tries the letter again on its own baseline, but with the heights of the font instead of those
  // of the line. If it still does not fit, the reading stays doubtful.
  const Sublines lines =
      Sublines::from_heights(letter.clump->sublines.baseline, font.x_height, font.cap_height, font.descender);
  if (letter.choice->check_sublines(*letter.group, false, lines)) return std::nullopt;
  return lp - misplacement_lp;
}

// The votes against the font less those for it.
int word_stroke_votes(const WORDBRK& run, const FONT_STAT& font, float drift) {
  FontMeasure stroke = font.get_width();
  if (stroke.count < 1) return 0;
  stroke.spread = std::max(stroke.spread, min_stroke_deviation);
  const int weight = vote_weight(stroke);
  int against = 0;
  for (const WordLetter& letter : letters_of(run)) {
    if (!letter.is_alphanumeric() || !ChrUIsAlNum(letter.group->first_char())) continue;
    // Strokes have no least difference in pixels, so `far_enough` is simply true and the ratios
    // alone guard against trifles.
    against -= std::clamp(graded_vote(thickness_of(*letter.clump, drift), stroke, true), -weight, weight);
  }
  return against;
}

// True when the word's strokes as a whole are clearly not the font's.
bool word_stroke_width_check(const WORDBRK& run, const FONT_STAT& font, const POLY_REGN& region) {
  constexpr double min_height_share = 0.8;
  constexpr int outlier_deviations = 3;
  // Counts of letters.
  constexpr int fewest_for_outlier = 2;
  constexpr int fewest_for_ratio = 3;
  constexpr int barely_known = 3;
  constexpr int fairly_known = 21;
  constexpr int well_known = 51;

  STAT_1D own;
  for (const CLUMP& clump : run.clumps()) {
    // Low marks and small fragments would distort the mean, so clumps under 0.8 of the font's
    // x-height are left out.
    if (!clump.is_space() && clump.box.height() >= min_height_share * font.x_height.mean) own.add(thickness_of(clump));
  }
  const FontMeasure stroke = font.get_width();
  // This test needs few letters because it goes by the font's own scatter. The ratio test below
  // ignores scatter, and so asks for more of both word and font.
  if (own.count() >= fewest_for_outlier && stroke.count >= barely_known &&
      std::abs(own.mean() - stroke.mean) > outlier_deviations * stroke.spread)
    return true;
  if (own.count() < fewest_for_ratio || stroke.count < fairly_known || own.mean() <= 0) return false;

  const double ratio = std::max(stroke.mean / own.mean(), own.mean() / stroke.mean);
  // Joined letters and specks make widths less dependable, so they raise both limits: shares of
  // 0.05 each allow a ratio of 1.4 instead of 1.3.
  const double poor_print = region.join_fraction + region.tiny_outline_rate;
  return ratio > poor_print + fontmgr_stroke_ratio_max ||
         (stroke.count >= well_known && ratio > poor_print + fontmgr_stroke_ratio_max_large);
}

// The strokes only have a say where the ink leaves doubt. A unanimous verdict counts double.
int votes_against(float drift, const WORDBRK& run, const FONT_STAT& font) {
  const BoldnessVotes votes = word_boldness_votes(drift, run, font);
  int against = votes.differ - votes.agree;
  // With 5 votes for, 1 against, 2 undecided and 1 unusable, the lead of 4 outweighs the 3 in
  // doubt, and the strokes are not asked.
  const bool decisive = votes.unusable <= votes.differ + votes.agree + votes.undecided &&
                        votes.undecided + votes.unusable <= std::abs(against);
  if (!decisive) against += word_stroke_votes(run, font, drift);
  // Unanimity is judged by the ink alone, but the doubling also covers any stroke votes added
  // above. Without a vote on either side nothing is doubled.
  return (votes.differ == 0) != (votes.agree == 0) ? 2 * against : against;
}

}  // namespace

// Adds up the ink votes of the letters and measures from those that agree how much bolder or
// lighter the word is printed than the font. The drift passed in corrects the ink for the votes;
// the one returned is for a later call, and stays as it was if no letter agrees.
BoldnessVotes word_boldness_votes(float drift, const WORDBRK& run, const FONT_STAT& font) {
  const FontHeights heights = font.get_heights();
  BoldnessVotes votes{.drift = drift};
  double drift_sum = 0;
  for (const WordLetter& letter : letters_of(run)) {
    const std::optional<int> lp = reliable_lp(letter, heights);
    const FontMeasure expected = font.ch_boldness(langpack.find(letter.choice->get_str()));
    if (!lp || expected.count == 0) {
      // A letter read too doubtfully counts as undecided, and one read well that the font has no
      // sample of as unusable.
      ++(lp ? votes.unusable : votes.undecided);
      continue;
    }
    const CLUMP& clump = *letter.clump;
    const int vote = ink_vote(ink_of(clump, drift), expected, *lp);
    if (vote < 0) {
      votes.differ -= vote;
    } else if (vote == 0) {
      votes.undecided += vote_weight(expected);
    } else {
      votes.agree += vote;
      // Uses the ink without the drift, so the result replaces the old drift and does not add to
      // it. A letter of 200 pixels where 220 are expected, with a perimeter of 80, suggests 0.25.
      // The least perimeter keeps small marks from suggesting extreme values.
      drift_sum += vote * (expected.mean - ink_of(clump)) / std::max(clump.perimeter(), min_drift_perimeter);
    }
  }
  if (votes.agree > 0) votes.drift = static_cast<float>(drift_sum / votes.agree);
  return votes;
}

// Above zero the word speaks against the font. Where the ink finds no difference but the strokes
// as a whole do, the distance becomes 2, so that the word does not pass for a match.
int word_style_distance(float drift, const WORDBRK& run, const FONT_STAT& font, const POLY_REGN& region) {
  constexpr int other_style = 2;
  const int distance = votes_against(drift, run, font);
  return distance <= 0 && word_stroke_width_check(run, font, region) ? other_style : distance;
}

// The reverse of the distance, but here a failed stroke check only cancels support: a positive
// score drops to 0, and a negative one stays.
int word_style_score(float drift, const WORDBRK& run, const FONT_STAT& font, const POLY_REGN& region) {
  const int score = -votes_against(drift, run, font);
  return score > 0 && word_stroke_width_check(run, font, region) ? 0 : score;
}

StrokeStats word_stroke_stats(const WORDBRK& run) {
  STAT_1D thickness;
  STAT_1D filledness;
  for (const WordLetter& letter : letters_of(run)) {
    if (!letter.is_alphanumeric()) continue;
    thickness.add(thickness_of(*letter.clump));
    filledness.add(ink_of(*letter.clump) / std::max(1, letter.clump->box.area()));
  }
  return {thickness.mean(), filledness.mean()};
}

// Also true for a word in which no clump has a candidate.
bool word_lacks_alnum(const WORDBRK& run) {
  return std::ranges::none_of(letters_of(run), &WordLetter::is_alphanumeric);
}

bool short_word_lacks_alnum(const WORDBRK& run) {
  return run.clump_count <= max_short_word_clumps && word_lacks_alnum(run);
}

bool word_italic_conflict(const WORDGRP& word, const FONT_STAT& font, bool recompute) {
  return have_opposite_signs(word.italic_count(recompute), font.italic_count);
}

// The pitch of the whole word is taken from its first clump, which must exist.
bool word_textmark_conflict(const WORDBRK& run, const FONT_STAT& font) {
  return have_opposite_signs(run.first_clump->flag(CLUMP_FLAGS::fixed_pitch) ? 1 : -1, font.fixed_pitch_balance);
}

// The word must show serifs or their absence, not both and nothing else, and the font must lean
// the same way. A font with a balance of 0 agrees with neither.
bool word_serif_agrees(const WORDGRP& word, const FONT_STAT& font) {
  const auto [serif, sans, other] = word.get_serifness();
  if (other > 0 || (serif > 0) == (sans > 0)) return false;
  return serif > 0 ? font.serif_balance > 0 : font.serif_balance < 0;
}

}  // namespace zelk
