// Finds a word's x-height, cap height and descender depth by scoring guesses against what its letters are read as, and
// compares them with a font's.

#include <algorithm>
#include <cmath>
#include <limits>
#include <optional>
#include <span>
#include <vector>

#include "engine/model/font/height_ratios.h"
#include "engine/recognition/core/fonts/student_tests.h"
#include "engine/recognition/core/fonts/word_features.h"
#include "engine/recognition/core/fonts/word_letters.h"
#include "engine/recognition/langpack/language_pack.h"
#include "host/base/arithmetic.h"
#include "host/base/threshold.h"

namespace zelk {
namespace {

// A small letter that is too tall costs double, and a plain stroke that is too short nothing.
INT_THRESHOLD fontmgr_case_penalty{"fontmgr_case_penalty", 1};

constexpr int misfit_base_cost = 81919;  // a letter that is only 10 % sure costs nothing
// More than seven times the base cost of a misfit, so crossed lines outweigh several misread
// letters.
constexpr int crossed_lines_cost = 600000;
constexpr int min_ascender_rise = 3;
// One misfit cancels two letters that fit.
constexpr int misfit_evidence = -2;
constexpr int min_excess_for_nudge = 2;
constexpr double x_height_tolerance = 0.09375;
constexpr bool lenient = true;

using SublineDetails = Flags<SublineDetail>;

// Without a baseline each letter stands on its own.
struct HeightHypothesis : LetterHeights {
  std::optional<int> baseline;
};

// A height is shown when the evidence for it outweighs the evidence against. HeightSearch::accept
// turns the flags round into the `estimated` ones.
struct HeightScore {
  int cost = 0;
  int excess = 0;  // letters that are too tall less those that are too short
  bool shows_x = false;
  bool shows_cap = false;
  bool shows_descender = false;
};

// The others look the same at either height.
bool tells_its_height(char16_t ch) { return ChrUIsAlNum(ch) && !is_one_of(ch, u"1lI0cCijmMoOsSuUvVwWxXzZ"); }

// Gathers the letters' verdicts on one guess. The total must wait for the last letter, since
// whether the initial is forgiven depends on the others.
class HeightTally {
 public:
  void add(const WordLetter& letter, const Sublines& lines, bool is_first) {
    SublineDetails detail;
    // A true result means that the letter does not fit; the detail says which lines it was
    // expected to reach.
    if (letter.choice->check_sublines(*letter.group, lenient, lines, &detail)) {
      add_misfit(letter, lines, detail, is_first);
    } else if (tells_its_height(letter.ch()) && ChrUIsAlNum(letter.group->first_char())) {
      add_evidence(detail, 1);
      // Misfits are left out, so a misread letter cannot make the lines seem crossed.
      note_top(letter.group->box.top, detail);
    }
  }

  HeightScore total() const {
    // A tall initial is forgiven unless small letters speak for these very heights.
    const bool forgiven = initial_cost_ > 0 && caps_ > misfit_evidence && x_letters_ <= 0;
    int cost = forgiven ? cost_ - initial_cost_ : cost_;
    // Tops grow downwards. With the lowest capital's top at 100, a small letter's top at 102 is
    // charged and one at 103 is not. If either kind is absent, its starting value keeps the test
    // false.
    if (highest_x_top_ < lowest_cap_top_ + min_ascender_rise) cost += crossed_lines_cost;
    return {cost, excess_, x_letters_ > 0, (forgiven ? caps_ - misfit_evidence : caps_) > 0, descenders_ > 0};
  }

 private:
  // The descender is counted apart from the top, so one letter can speak for both. Misfits pass a
  // negative weight.
  void add_evidence(SublineDetails detail, int weight) {
    if (detail.has(SublineDetail::expects_x_top)) {
      x_letters_ += weight;
    } else if (detail.has(SublineDetail::expects_cap_top)) {
      caps_ += weight;
    }
    if (detail.has(SublineDetail::expects_descender)) descenders_ += weight;
  }

  void note_top(int top, SublineDetails detail) {
    if (detail.has(SublineDetail::expects_x_top)) {
      highest_x_top_ = std::min(highest_x_top_, top);
    } else if (detail.has(SublineDetail::expects_cap_top)) {
      lowest_cap_top_ = std::max(lowest_cap_top_, top);
    }
  }

  // The surer the reading, the dearer its misfit. If pre_cls_lp gives -21919, the cost is 60000: a
  // small letter that is too tall then costs 120000 with the case penalty on, and a comma 30000.
  static int misfit_cost(const WordLetter& letter, bool too_tall, bool too_short) {
    const char16_t ch = letter.ch();
    const int cost = langpack.pre_cls_lp(*letter.group, *letter.choice) + misfit_base_cost;
    if (!letter.is_alphanumeric()) return is_one_of(ch, u"()[]{}") ? 0 : cost / 2;
    if (fontmgr_case_penalty && too_short && is_one_of(ch, u"1lIL")) return 0;
    // Must come before the doubling below, which would otherwise charge "g" as a small letter that
    // is too tall.
    if (too_tall && ch == u'g') return 0;  // by its ear
    return fontmgr_case_penalty && too_tall && ChrUIsLower(ch) ? 2 * cost : cost;
  }

  // Any other reading that fits excuses the letter.
  void add_misfit(const WordLetter& letter, const Sublines& lines, SublineDetails detail, bool is_first) {
    const bool too_tall = detail.has(SublineDetail::top_too_high);
    const bool too_short = detail.has(SublineDetail::top_too_low);
    // Counted before other readings are tried, so an excused letter still helps to ask for a
    // nudge.
    if (letter.is_alphanumeric()) excess_ += too_tall ? 1 : too_short ? -1 : 0;

    for (const CLASS_CH& other : letter.group->choices) {
      const char16_t ch = other.get_ch();
      // The split character is special too, but may excuse a letter.
      if ((is_special_char(ch) && ch != split_char) || other.flag(CLASS_CH_FLAGS::duplicate)) continue;
      if (other.check_sublines(*letter.group, lenient, lines, &detail)) continue;
      if (tells_its_height(ch)) add_evidence(detail, 1);
      return;
    }
    const int cost = misfit_cost(letter, too_tall, too_short);
    cost_ += cost;
    // Kept apart so that total() can take it off again.
    if (is_first && too_tall && ChrUIsUpper(letter.ch())) initial_cost_ = cost;
    add_evidence(detail, misfit_evidence);
  }

  int cost_ = 0;
  int initial_cost_ = 0;
  int excess_ = 0;
  int x_letters_ = 0;
  int caps_ = 0;
  int descenders_ = 0;
  int highest_x_top_ = std::numeric_limits<int>::max();
  int lowest_cap_top_ = std::numeric_limits<int>::min();  // not 0, where small letters may stand too
};

// Blank, rejected and no-space readings are passed over. Only the letter at the front of the span
// can be the forgiven initial; if it is passed over, no other takes its place.
HeightScore score_height_hypothesis(std::span<const WordLetter> letters, const HeightHypothesis& guess) {
  HeightTally tally;
  for (const WordLetter& letter : letters) {
    const char16_t ch = letter.ch();
    if (ch == null_char || ch == reject_char || ch == no_space_char) continue;
    const int baseline = guess.baseline.value_or(letter.clump->sublines.baseline);
    tally.add(letter, Sublines::from_heights(baseline, guess.x_height, guess.cap_height, guess.descender),
              &letter == letters.data());
  }
  return tally.total();
}

// The two limits round towards a wider gap between the heights. If the ratio were 1.2, a cap
// height of 30 would allow an x-height of 24, and an x-height of 24 would ask for a cap height of
// 30.
int max_x_height(int cap_height) { return static_cast<int>(cap_height / xheight_min_cap_ratio - 0.5); }
int min_cap_height(int x_height) { return static_cast<int>(dblmuldbl(x_height, xheight_min_cap_ratio) + 0.5) + 1; }

bool are_in_proportion(const LetterHeights& heights) {
  return heights.x_height >= static_cast<int>(heights.cap_height / xheight_max_cap_ratio + 0.5) &&
         heights.x_height <= max_x_height(heights.cap_height);
}

// Starts from the line's heights, and lets each letter propose those at which it would fit.
class HeightSearch {
 public:
  // The run must have a first clump, whose line gives the heights to beat.
  explicit HeightSearch(const WORDBRK& run) : letters_(letters_of(run)) { start_from(run.first_clump->sublines); }

  WordHeights search() {
    // Heights at which nothing is charged cannot be improved on. Otherwise a proposal must be
    // strictly cheaper, so the line's heights win a tie.
    if (best_.cost < 1) return best_;
    for (const WordLetter& letter : letters_) {
      const Sublines& line = letter.clump->sublines;
      // Both heights are divisors when a proposal is scaled.
      if (line.x_height() == 0 || line.cap_height() == 0) continue;
      const std::optional<Sublines> shown = letter.choice->acceptable_sublines(line.baseline, *letter.group);
      // One letter may make both proposals; the second then has to beat whatever the first left in
      // best_.
      if (shown && shown->cap_height() != 0) try_as_tall_letter(*shown, line);
      if (shown && shown->x_height() != 0) try_as_small_letter(*shown, line);
    }
    return best_;
  }

 private:
  struct XCAP_PAIR {
    int x_height;
    int cap_height;
    HeightScore score;
  };
  struct Trial : HeightHypothesis, HeightScore {};

  Trial cached_height_score(const HeightHypothesis& guess) {
    for (const XCAP_PAIR& known : memo_) {
      if (known.x_height == guess.x_height && known.cap_height == guess.cap_height) return {guess, known.score};
    }
    memo_.push_back({guess.x_height, guess.cap_height, score_height_hypothesis(letters_, guess)});
    return {guess, memo_.back().score};
  }

  // Also tries one pixel more or less when the letters ask for it.
  Trial nudged_score(HeightHypothesis guess) {
    const Trial plain = cached_height_score(guess);
    if (plain.cost <= 0 || std::abs(plain.excess) < min_excess_for_nudge) return plain;
    const int step = plain.excess > 0 ? 1 : -1;
    guess.x_height += step;
    guess.cap_height += step;
    const Trial nudged = cached_height_score(guess);
    return nudged.cost < plain.cost ? nudged : plain;
  }

  // The variant that keeps one of the present heights wins a tie. Nothing if it is out of proportion or dearer.
  std::optional<Trial> score_if_no_worse(const HeightHypothesis& variant, const Trial& rival) {
    if (!are_in_proportion(variant)) return std::nullopt;
    const Trial trial = cached_height_score(variant);
    return trial.cost <= rival.cost ? std::optional(trial) : std::nullopt;
  }

  // Replaces the flags along with the heights. Callers that know a height was merely scaled must
  // mark it as estimated afterwards.
  void accept(const Trial& trial) {
    best_ = {{static_cast<const LetterHeights&>(trial), !trial.shows_x, !trial.shows_cap, !trial.shows_descender},
             trial.cost};
  }

  void start_from(const Sublines& line) {
    const int x_height = line.x_height();
    const int cap_height = line.cap_height();
    const auto score = [&](int x, int cap) { return cached_height_score({{x, cap, line.descender_depth()}, {}}); };
    // When the line's two heights lie too close together, only one of them can be right.
    if (dblmuldbl(x_height, xheight_min_cap_ratio) < static_cast<float>(cap_height)) {
      accept(score(x_height, cap_height));
      return;
    }
    // Either the cap height is kept and the x-height lowered to fit, or the x-height is kept and
    // the cap height raised. Capitals win a tie.
    const Trial as_capitals = score(max_x_height(cap_height), cap_height);
    const Trial as_small_letters = score(x_height, min_cap_height(x_height));
    accept(as_small_letters.cost < as_capitals.cost ? as_small_letters : as_capitals);
  }

  // A descender that the letter does not show is scaled with the x-height: a depth of 6 at 20
  // becomes 9 at 30. The baseline is fixed only where the letter's differs from its line's;
  // otherwise each letter keeps that of its own line.
  static HeightHypothesis proposal(int x_height, int cap_height, const Sublines& shown, const Sublines& line) {
    const int descender =
        shown.descender_depth() != 0 ? shown.descender_depth() : line.descender_depth() * x_height / line.x_height();
    return {{x_height, cap_height, descender},
            shown.baseline == line.baseline ? std::nullopt : std::optional(shown.baseline)};
  }

  void try_as_tall_letter(const Sublines& shown, const Sublines& line) {
    const int cap_height = shown.cap_height();
    // Keeps the line's proportions: on a line of 20 and 30, a cap height of 36 proposes an
    // x-height of 24, unless the limit is lower.
    const int x_height = std::min(cap_height * line.x_height() / line.cap_height(), max_x_height(cap_height));
    const Trial scaled = nudged_score(proposal(x_height, cap_height, shown, line));
    // The cap height may be a nudged one, while the x-height and the descender are those found so
    // far.
    const std::optional<Trial> same_x =
        score_if_no_worse({{best_.x_height, scaled.cap_height, best_.descender}, scaled.baseline}, scaled);
    if (same_x.value_or(scaled).cost >= best_.cost) return;

    // Must be read before accept() overwrites it. The variant with the same x-height keeps the old
    // descender too, so the old flag still holds for it.
    const bool descender_was_estimated = best_.descender_estimated;
    accept(same_x.value_or(scaled));
    if (same_x) {
      best_.descender_estimated = descender_was_estimated;
    } else {
      // This x-height was scaled from the capitals, so it stays an estimate even if small letters
      // happen to fit it.
      best_.x_estimated = true;
      best_.descender_estimated |= shown.descender_depth() == 0;
    }
  }

  // Mirrors the tall case, except that the descender comes from the proposal in either variant and
  // is an estimate unless this letter shows it.
  void try_as_small_letter(const Sublines& shown, const Sublines& line) {
    const int x_height = shown.x_height();
    const int cap_height = std::max(line.cap_height() * x_height / line.x_height(), min_cap_height(x_height));
    const Trial scaled = nudged_score(proposal(x_height, cap_height, shown, line));
    const std::optional<Trial> same_cap =
        score_if_no_worse({{scaled.x_height, best_.cap_height, scaled.descender}, scaled.baseline}, scaled);
    if (same_cap.value_or(scaled).cost >= best_.cost) return;

    accept(same_cap.value_or(scaled));
    // The flag is only ever raised here: a cap height that accept() found no evidence for stays
    // estimated even if it was kept.
    best_.cap_estimated |= !same_cap;
    best_.descender_estimated |= shown.descender_depth() == 0;
  }

  std::vector<WordLetter> letters_;
  std::vector<XCAP_PAIR> memo_;
  WordHeights best_;
};

// Which heights both the word and the font have measured, and which of those clearly differ.
struct HeightComparison {
  bool x_shared;
  bool cap_shared;
  bool x_differs;
  bool cap_differs;

  bool any_shared() const { return x_shared || cap_shared; }
  bool any_differs() const { return x_differs || cap_differs; }
};

HeightComparison compare_heights(const WordHeights& word, const FONT_STAT& font, float font_x, float font_cap) {
  // The tolerance must not bridge the step between the two heights.
  const int rise = std::max(2, std::min(word.cap_height - word.x_height, static_cast<int>(font_cap - font_x)));
  const HeightTolerance tolerance = height_tolerance(font_x);
  const auto differs = [](int own, float other, int limit) {
    return std::abs(static_cast<float>(own) - other) > static_cast<float>(limit);
  };
  const bool x_shared = !word.x_estimated && font.x_height.measured();
  const bool cap_shared = !word.cap_estimated && font.cap().measured();
  return {x_shared, cap_shared, x_shared && differs(word.x_height, font_x, std::min(tolerance.x_height, rise / 2)),
          cap_shared && differs(word.cap_height, font_cap, std::min(tolerance.cap_height, (rise + 1) / 2))};
}

// Goes by the font's whole-pixel heights, whereas word_heights_fit_font compares with the
// unrounded means.
HeightComparison compare_rounded_heights(const WordHeights& word, const FONT_STAT& font) {
  const FontHeights heights = font.get_heights();
  return compare_heights(word, font, static_cast<float>(heights.x_height), static_cast<float>(heights.cap_height));
}

int cost_at(const WORDBRK& run, const LetterHeights& heights) {
  return score_height_hypothesis(letters_of(run), {heights, {}}).cost;
}

// Heights at which nothing is charged will do; otherwise they may cost no more than the word's
// own.
bool explains_as_well(const WORDBRK& run, const LetterHeights& heights, int own_cost) {
  const int cost = cost_at(run, heights);
  return cost < 1 || cost <= own_cost;
}

}  // namespace

// An x-height of 32 gives 3 pixels, and 5 for capitals, which may differ half as much again,
// rounded up. Neither is ever below 1.
HeightTolerance height_tolerance(float x_height) {
  const int pixels = std::max(1, static_cast<int>(x_height_tolerance * x_height + 0.5));
  return {pixels, (3 * pixels + 1) / 2};
}

WordHeights estimate_word_heights(const WORDBRK& run) { return HeightSearch(run).search(); }

bool word_heights_mismatch(const WORDBRK& run, const FONT_STAT& font, const WordHeights& heights) {
  const HeightComparison comparison = compare_rounded_heights(heights, font);
  // With nothing to compare, a word that shows a height is turned away, while one that shows none
  // is let through without a look at its letters.
  if (!comparison.any_shared()) return !heights.shows_no_height();
  return comparison.any_differs() || !explains_as_well(run, font.get_heights(), heights.cost);
}

bool word_heights_fit_font(const WORDBRK& run, const FONT_STAT& font, const WordHeights& heights) {
  using enum HeightFit;
  const FontMeasure x = font.get_x_stats();
  const FontMeasure cap = font.get_cap_stats();
  const HeightComparison comparison = compare_heights(heights, font, x.mean, cap.mean);
  const HeightFit x_fit = comparison.x_shared ? test_height(static_cast<float>(heights.x_height), x) : undecided;
  const HeightFit cap_fit =
      comparison.cap_shared ? test_height(static_cast<float>(heights.cap_height), cap) : undecided;
  // Relies on HeightFit running from worst to best. A height that is not shared enters as
  // undecided, so it neither rejects the font nor vouches for it. std::minmax returns references,
  // so both fits have to be named variables.
  const auto [worse, better] = std::minmax(x_fit, cap_fit);

  if (worse == rejected || better == unlikely || !comparison.any_shared()) return false;
  // Two good fits settle it before the pixel tolerance is asked, so a font whose heights spread
  // widely can still take the word.
  if (worse >= likely) return true;
  if (comparison.any_differs()) return false;
  if (worse == undecided && better >= likely) return true;
  // Left are two undecided heights, or an unlikely one beside a better one. The letters decide, by
  // their cost at the font's mean heights.
  const LetterHeights means{round_to_int(x.mean), round_to_int(cap.mean), round_to_int(font.get_desc_stats().mean)};
  return explains_as_well(run, means, heights.cost);
}

// A tie goes to the rival.
bool word_heights_nearer(const WORDBRK& run, const FONT_STAT& font, const FONT_STAT& rival) {
  return cost_at(run, font.get_heights()) < cost_at(run, rival.get_heights());
}

void adopt_font_heights(const FONT_STAT& font, WordHeights& heights) {
  // One clear difference replaces both heights and their flags, so that the pair stays consistent.
  // The cost is still that of the word's own heights.
  if (compare_rounded_heights(heights, font).any_differs()) heights = {font.get_heights(), heights.cost};
}

void set_word_case_by_heights(WORDBRK& run, const LetterHeights& heights) {
  // The first clump's baseline serves for the whole run.
  const Sublines lines = Sublines::from_heights(run.first_clump->sublines.baseline, heights.x_height,
                                                heights.cap_height, heights.descender);
  for (const WordLetter& letter : letters_of(run)) {
    if (letter.group->flag(CLUMPGRP_FLAGS::forced)) continue;
    // The other readings are refitted along with the first, so a later change of choice finds the
    // right case too.
    for (CLASS_CH& choice : letter.group->choices) choice.fiddle_subline_case(*letter.group, lines);
  }
}

}  // namespace zelk
