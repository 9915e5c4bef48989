// The tests on pairs of fonts, and the merging of those that cannot be told apart.

#include "engine/recognition/core/fonts/font_merging.h"

#include <algorithm>
#include <cmath>

#include "engine/recognition/core/fonts/student_tests.h"
#include "engine/recognition/core/fonts/word_features.h"
#include "engine/recognition/langpack/language_pack.h"
#include "host/base/arithmetic.h"
#include "host/base/threshold.h"
#include "host/language/character_classes.h"
#include "host/services/log.h"

namespace zelk {
namespace {

// These settle what the t test leaves undecided.
DOUBLE_THRESHOLD fontmgr_same_ratio{"fontmgr_same_ratio", 1.125};      // nearer means are the same...
DOUBLE_THRESHOLD fontmgr_differ_ratio{"fontmgr_differ_ratio", 1.165};  // ...and from here on different
INT_THRESHOLD fontmgr_width_abs_test{"fontmgr_width_abs_test", 0};     // compares stroke widths in pixels, not by ratio
DOUBLE_THRESHOLD fontmgr_width_diff_max{"fontmgr_width_diff_max", 0.5};  // those pixels
// How far a difference in drift can explain one in ink.
DOUBLE_THRESHOLD fontmgr_drift_factor{"fontmgr_drift_factor", 2.0};
// Traces the comparison of two fonts: the later one's index in the upper half, the earlier one's in the lower.
INT_THRESHOLD fontmgr_trace_pair{"fontmgr_trace_pair", 0};

constexpr double min_font_deviation = 0.5;
constexpr double min_width_deviation = 0.05;
constexpr int min_samples_for_ratio = 7;
// The smaller of the two fonts needs this many letters.
constexpr int min_letters_for_bold_vote = 21;
// The two limits overlap: a filledness between 0.35 and 0.65 can earn a vote either way, depending
// on which font of the pair has the heavier strokes.
constexpr float min_bold_filledness = 0.35f;
constexpr float max_regular_filledness = 0.65f;

// An estimated height is no evidence, neither for a match nor against one.
Likeness compare_heights(const FontMeasure& a, const FontMeasure& b) {
  return a.estimated || b.estimated ? Likeness::undecided : compare_samples(a, b, min_font_deviation);
}

// With the default ratios, means of 10 and 11 are the same, 10 and 11.5 undecided, and 10 and 12
// different.
Likeness compare_by_ratio(double a, double b) {
  if (approximately_equal(a, b, fontmgr_same_ratio)) return Likeness::same;
  return approximately_equal(a, b, fontmgr_differ_ratio) ? Likeness::undecided : Likeness::different;
}

// A single height that differs rejects the pair. The same x-height together with one same kind of
// tall letter accepts it. In all other cases the means that both fonts have measured must lie
// within the tolerance, and at least one such mean is needed.
bool font_heights_compatible(const FONT_STAT& a, const FONT_STAT& b) {
  using enum CAP_STAT_SUBTYPE;
  const Likeness x_likeness = compare_heights(a.get_x_stats(), b.get_x_stats());
  if (x_likeness == Likeness::different) return false;
  bool same_caps = false;
  for (const CAP_STAT_SUBTYPE subtype : {digits, capitals, ascenders, too_tall}) {
    const Likeness likeness = compare_heights(a.get_cap_stats(subtype), b.get_cap_stats(subtype));
    if (likeness == Likeness::different) return false;
    same_caps |= likeness == Likeness::same;
  }

  const bool x_shared = a.x_height.measured() && b.x_height.measured();
  const bool cap_shared = a.cap().measured() && b.cap().measured();
  if (!x_shared && !cap_shared) return false;
  if (x_likeness == Likeness::same && same_caps) return true;

  const HeightTolerance tolerance = height_tolerance(a.x_height.mean);
  if (x_shared && std::abs(a.x_height.mean - b.x_height.mean) > static_cast<float>(tolerance.x_height)) return false;
  return !cap_shared || std::abs(a.cap().mean - b.cap().mean) <= static_cast<float>(tolerance.cap_height);
}

Likeness compare_font_widths(const FONT_STAT& a, const FONT_STAT& b, bool with_drift) {
  const FontMeasure own = a.get_width();
  const FontMeasure other = b.get_width();
  // Each font needs a sample and both together seven; below that even the t test is not asked.
  if (own.count < 1 || other.count < 1 || own.count + other.count < min_samples_for_ratio) return Likeness::undecided;
  const Likeness likeness = compare_samples(own, other, min_width_deviation);
  if (likeness != Likeness::undecided) return likeness;
  // The comparison in pixels applies only in the pass with drift. The first pass goes by ratio
  // even when the threshold is set.
  if (fontmgr_width_abs_test && with_drift)
    return std::abs(own.mean - other.mean) < fontmgr_width_diff_max ? Likeness::same : Likeness::different;
  return compare_by_ratio(own.mean, other.mean);
}

Likeness compare_class_ink(const FONT_STAT& a, const FONT_STAT& b, int class_index, bool with_drift) {
  const FontMeasure own = a.ch_boldness(class_index);
  const FontMeasure other = b.ch_boldness(class_index);
  if (own.count < 1 || other.count < 1) return Likeness::undecided;
  const Likeness likeness = compare_samples(own, other, 0);
  // An answer by ratio is final. Drift can excuse only a difference that the t test itself has
  // found.
  if (likeness == Likeness::undecided && own.count + other.count >= min_samples_for_ratio)
    return compare_by_ratio(own.mean, other.mean);
  if (likeness != Likeness::different) return likeness;

  const double drift = with_drift ? a.ch_drift(class_index).mean - b.ch_drift(class_index).mean : 0;
  // With a factor of 2 and a drift of 0.3 the range runs from -0.3 to 0.6, so a difference in ink
  // of 0.5 is excused and 0.7 is not. Without drift only a difference of exactly 0 is. The braces
  // matter: std::minmax then returns values, where two plain arguments would give references to
  // temporaries that are already gone.
  const auto [low, high] = std::minmax({fontmgr_drift_factor * drift, (1 - fontmgr_drift_factor) * drift});
  const double difference = own.mean - other.mean;
  return difference >= low && difference <= high ? Likeness::undecided : Likeness::different;
}

int letter_count(const FONT_STAT& font) { return font.serif_count + font.sans_count + font.unmarked_count; }

// Opposite balances alone are not enough. The first font needs a true majority of its kind,
// counting unmarked letters too: 11 of 21. The older one needs a majority of the other kind, or no
// letter at all of the first font's kind.
bool serif_conflict(const FONT_STAT& font, const FONT_STAT& older) {
  const auto is_majority = [](const FONT_STAT& of, int count) { return count > letter_count(of) / 2; };
  if (font.serif_balance > 0 && older.serif_balance < 0)
    return is_majority(font, font.serif_count) && (is_majority(older, older.sans_count) || older.serif_count == 0);
  if (font.serif_balance < 0 && older.serif_balance > 0)
    return is_majority(font, font.sans_count) && (is_majority(older, older.serif_count) || older.sans_count == 0);
  return false;
}

// A program listing can have the heights and the strokes of the text around it. Merged with that text it would lose its
// pitch, and its words, which no longer fit their own font, would all fall to the next italic or bold one.
bool may_differ_only_in_weight(const FONT_STAT& font, const FONT_STAT& older) {
  // Weight is left out here, because try_merge_font needs the pairs that differ in weight alone
  // for the votes on boldness.
  return !have_opposite_signs(font.italic_count, older.italic_count) &&
         !have_opposite_signs(font.fixed_pitch_balance, older.fixed_pitch_balance) &&
         font_heights_compatible(font, older) && font.merge_sanity_check(older) && !serif_conflict(font, older);
}

// Of two fonts that are alike but for their strokes, one is probably the other's bold.
void vote_on_boldness(FONT_STAT& a, FONT_STAT& b, bool with_drift) {
  if (std::min(letter_count(a), letter_count(b)) < min_letters_for_bold_vote) return;
  // A negative balance of ink is not enough for a vote: the stroke widths have to differ as well.
  if (compare_font_widths(a, b, with_drift) != Likeness::different) return;
  FONT_STAT& heavier = a.stroke_width.mean > b.stroke_width.mean ? a : b;
  FONT_STAT& lighter = &heavier == &a ? b : a;
  // The two votes are independent. If the heavier font has a filledness of only 0.3 it gains
  // nothing, but the lighter one can still lose a vote.
  if (heavier.filledness.mean > min_bold_filledness) ++heavier.bold_vote;
  if (lighter.filledness.mean < max_regular_filledness) --lighter.bold_vote;
}

}  // namespace

// Letters and digits that agree in ink count for the pair and those that differ count against it;
// punctuation is ignored. On a tie, or when no class gives an answer, the stroke widths decide. A
// negative result means different weights.
int compare_font_boldness(const FONT_STAT& a, const FONT_STAT& b, bool with_drift) {
  int balance = 0;
  for (int index = 0; index < langpack.ch_count(); ++index) {
    const Likeness likeness = compare_class_ink(a, b, index, with_drift);
    if (likeness != Likeness::undecided && ChrUIsAlNum(langpack.index_to_ch(index)->get_ch()))
      balance += static_cast<int>(likeness);
  }
  // To trace fonts 5 and 2, set the threshold to 5 * 65536 + 2 = 327682.
  if (fontmgr_trace_pair == (a.index << 16 | b.index))
    log_message(LogLevel::trace, "fonts %d and %d: balance of ink %d", a.index, b.index, balance);
  return balance != 0 ? balance : static_cast<int>(compare_font_widths(a, b, with_drift));
}

bool try_merge_font(FONT_STAT& font, bool with_drift) {
  FONT_STAT* best = nullptr;
  // Starting at -1 lets an undecided score of 0 merge too.
  int best_score = -1;
  // Only older masters are candidates, which keeps each master ahead of the fonts merged into it,
  // as remap_fonts requires. The walk goes backwards and a later candidate must score higher, so
  // of equal ones the nearest wins.
  for (FONT_STAT* older = previous_in_list(&font); older; older = previous_in_list(older)) {
    if (!older->is_master() || !may_differ_only_in_weight(font, *older)) continue;
    const int score = compare_font_boldness(font, *older, with_drift);
    // A pair of different weights is not merged but votes on which of the two is bold, even if the
    // font then finds another master.
    if (score < 0) {
      vote_on_boldness(font, *older, with_drift);
    } else if (score > best_score) {
      best = older;
      best_score = score;
    }
  }
  // Merging waits for the end of the walk, so that all candidates are compared with the same
  // samples.
  if (best) best->merge(font);
  return best != nullptr;
}

void merge_initial_fonts(FONT_STAT_LIST& fonts, bool with_drift) {
  // Newest first: fonts merge only into older ones, so by the time a font has its turn it has
  // taken in all it will get in this pass.
  for (auto font = fonts.last(); font; --font) {
    if (font->is_master()) try_merge_font(*font, with_drift);
  }
  // This follows the whole pass, since a comparison with a newer font can still change the votes
  // of an older one.
  for (FONT_STAT& font : fonts) font.default_bold_count();
}

}  // namespace zelk
