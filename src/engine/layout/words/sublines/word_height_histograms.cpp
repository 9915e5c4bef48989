// Word heights from the histograms of each word's own tops.

#include <cstdlib>

#include "engine/layout/words/sublines/height_evidence.h"
#include "engine/layout/words/sublines/height_tunables.h"
#include "engine/layout/words/sublines/word_height_methods.h"
#include "engine/model/word/word_break.h"
#include "host/base/arithmetic.h"

namespace zelk {
namespace {

// Measures the words of a line from histograms of their glyphs' tops and depths. One set of
// histograms serves the whole line and is cleared at each word, so a callback must finish with it
// before it returns. The simple method copies the line's heights and moves them to the word's
// tops. The other scores the word's own measurement against the known sizes and keeps a known one
// unless its own wins clearly. A new size joins the lists of the line and the region, so the words
// measured first influence later ones.
struct WordSpan {
  BASEBOX* first;
  BASEBOX* last;
  WORDBRK* word_break;
};

void place(BK_WORD& word, const WordSpan& span) {
  word.first_box = span.first;
  word.end_box = span.last;
  word.word_break = span.word_break;
}

bool continues_word(const BASEBOX& glyph, const BASEBOX& next) {
  // Clumps that have no basebox between the two glyphs do not end the word; a space or the end of
  // the chain does. Two baseboxes of one clump that is not a space match at the first step.
  for (const CLUMP* clump = glyph.clump; clump && !clump->is_space(); clump = clump->next()) {
    if (clump == next.clump) return true;
  }
  return false;
}

void add_glyph(const BASEBOX& glyph, const BK_REGN& region, bool confident_only, HeightHistograms& seen) {
  // For tops the class weight enters once per mode. With confident_only they weigh 1 here, and
  // word_xheights_by_histograms puts the weight into class_factor instead.
  const auto weight_if = [](bool sure) { return sure ? xheight_class_weight.value() : 1; };
  if (glyph.band_shift == BandShift::below) {
    seen.depths.add(depth_of(glyph), weight_if(glyph.lower_class_sure == LowerClass::descender));
  }

  const int top = top_of(glyph);
  if (top <= region.small_limit || is_repeated_mark(glyph)) return;
  const UpperClass upper = confident_only ? glyph.upper_class_sure : glyph.upper_class;
  add_classed_top(top, upper, weight_if(!confident_only && glyph.upper_class_sure == upper), seen);
  // In confident mode a top counts here whatever its class, as the class was perhaps not read
  // surely.
  if (confident_only || (upper != UpperClass::below_x_line && upper != UpperClass::between)) seen.all_tops.add(top);
}

template <class Measure>
void for_each_word(const LineToMeasure& target, bool confident_only, Measure measure) {
  HeightHistograms seen(max_top_or_depth(target.line), 0);
  for (BASEBOX_IT glyph = target.line.baseboxes.begin(); glyph; ++glyph) {
    // The break is looked up for the first glyph of a word, and the glyphs that continue the word
    // share it. A glyph without a break is passed over by itself.
    WORDBRK* const word_break = target.breaks.find(*glyph);
    if (!word_break) continue;

    BASEBOX* const first = glyph.get();
    seen.clear();
    add_glyph(*glyph, target.region, confident_only, seen);
    while (glyph[1] && continues_word(*glyph, *glyph[1])) add_glyph(*++glyph, target.region, confident_only, seen);
    measure(WordSpan{first, glyph.get(), word_break}, seen);
  }
}

// How well a size explains the tops. Small letters count twice.
int score_height_word(const HeightHistograms& seen, const BK_WORD& size, int class_factor) {
  const int lowest = seen.all_tops.lower();
  const int highest = seen.all_tops.upper();
  int fits = 0;
  int classed_fits = 0;
  int misfits = 0;
  const auto expect_nothing_in = [&](HeightRange range) {
    misfits += 2 * range.count_in(seen.x_tops) + range.count_in(seen.cap_tops);
  };

  // With 5 tops in range, 4 of them in x_tops and 1 in cap_tops, and none elsewhere, fits is 10,
  // classed_fits 8 and misfits 2. A size without a cap height then scores 18 less twice the class
  // weight, at a class_factor of 1.
  if (size.xheight_count != 0) {
    const HeightRange range = HeightRange::around(static_cast<int>(size.xheight), seen.all_tops);
    fits += 2 * range.count_in(seen.all_tops);
    classed_fits += 2 * range.count_in(seen.x_tops);
    misfits += 2 * range.count_in(seen.cap_tops);
    expect_nothing_in({lowest, range.low - 1});
    if (size.capheight_count == 0) {
      // Tops just above the x-height may be capitals of a height not yet known, so the penalty
      // starts where even the largest cap ratio cannot explain them.
      expect_nothing_in({static_cast<int>(dblmuldbl(xheight_max_cap_ratio, range.high)), highest});
    }
  }
  if (size.capheight_count != 0) {
    const HeightRange range = HeightRange::around(static_cast<int>(size.capheight), seen.all_tops);
    const HeightRange above{std::max(range.high + 1, range.low), highest};
    // A capital slightly above the range is tolerated, while a small letter above it counts
    // against the size at once.
    const HeightRange far_above{std::max(above.low, static_cast<int>((1 + xheight_tolerance) * range.high) + 1),
                                highest};
    fits += range.count_in(seen.all_tops);
    classed_fits += range.count_in(seen.cap_tops);
    misfits += range.count_in(seen.x_tops) + 2 * above.count_in(seen.x_tops) + far_above.count_in(seen.cap_tops);
    // The mirror case: tops too low to be the small letters of these capitals.
    if (size.xheight_count == 0) expect_nothing_in({lowest, static_cast<int>(range.low / xheight_max_cap_ratio)});
  }
  return fits + class_factor * (classed_fits - xheight_class_weight * misfits);
}

struct ScoredSize {
  const BK_WORD* size = nullptr;
  int score = 0;
};

// The size that is expected has a head start, and those from elsewhere a handicap.
ScoredSize best_known_size(const HeightHistograms& seen, const LineToMeasure& target, int class_factor) {
  ScoredSize best;
  const auto consider = [&](const BK_WORD* size, int bonus, int handicap) {
    if (!size) return;
    const int score = score_height_word(seen, *size, class_factor) + bonus;
    // The first size is taken whatever its score. After that, with a class weight of 2 and a best
    // score of 10, a region's size needs 13 to win. The stored score leaves the handicap out but
    // includes the bonus.
    if (!best.size || score - handicap > best.score) best = {size, score};
  };
  consider(target.scope.line_words.front(), 0, 0);
  consider(target.expected_heights(target.line.clump_count), xheight_class_weight, 0);
  for (const BK_WORD& size : target.scope.region_words) consider(&size, 0, xheight_class_weight);
  for (const BK_WORD& size : target.scope.page_words) consider(&size, 0, xheight_class_weight);
  return best;
}

void word_xheight_from_weighted_tops(const HeightHistograms& seen, BK_WORD& word) {
  const int expected = round_to_int(word.xheight);
  const auto [low, high] = HeightRange::around(expected, seen.all_tops);
  if (low > high) return;

  HISTOGRAM weighted(low, high);
  for (int top = low; top <= high; ++top) {
    // For a range of 18 to 22 around 20, a top at 20 weighs 4, at 19 or 21 it weighs 3, and at 18
    // or 22 it weighs 2.
    const int nearness = high - low - std::abs(top - expected);
    weighted.add(top, nearness * (seen.all_tops.count(top) + xheight_class_weight * seen.x_tops.count(top)));
  }
  // A range of the expected height alone gives a nearness of 0, so the word keeps the x-height and
  // count it had.
  if (weighted.total_count() <= 0) return;
  word.xheight = weighted.modian();
  // From here on the count is a sum of weights, not a number of glyphs.
  word.xheight_count = weighted.total_count();
}

std::optional<int> cap_mode_from_main_peak(const HISTOGRAM& tops, double xheight) {
  if (tops.empty()) return std::nullopt;
  const auto is_cap_height = [&](int mode) { return are_partner_heights(xheight, mode); };
  const int main = tops.modian();
  return is_cap_height(main) ? main : first_mode(tops, is_cap_height, main);
}

void word_capheight_from_tops(const HeightHistograms& seen, BK_WORD& word) {
  std::optional<int> mode = cap_mode_from_main_peak(seen.cap_tops, word.xheight);
  // Tops read as capitals decide first. If neither histogram has a peak that suits the x-height,
  // the cap height stays, but its count is still taken anew from this word.
  if (!mode) mode = cap_mode_from_main_peak(seen.all_tops, word.xheight);
  if (mode) word.capheight = *mode;
  const HeightRange range = HeightRange::around(round_to_int(word.capheight), seen.all_tops);
  word.capheight_count = xheight_class_weight * range.count_in(seen.cap_tops) + range.count_in(seen.all_tops);
}

void adjust_to_tops(const HeightHistograms& seen, BK_WORD& word) {
  // The x-height must come first, because the cap height is chosen as its partner.
  word_xheight_from_weighted_tops(seen, word);
  word_capheight_from_tops(seen, word);
}

}  // namespace

void word_xheights_simple(const LineToMeasure& target) {
  const BK_WORD* line_heights = target.line.height_words.front();
  if (!line_heights) return;
  for_each_word(target, false, [&](const WordSpan& span, const HeightHistograms& seen) {
    BK_WORD& word = *target.line.words.push_back(line_heights->copy());
    place(word, span);
    adjust_to_tops(seen, word);
  });
}

void word_xheights_by_histograms(const LineToMeasure& target, bool confident_only) {
  const int class_factor = confident_only ? xheight_class_weight.value() : 1;
  for_each_word(target, confident_only, [&](const WordSpan& span, const HeightHistograms& seen) {
    BK_WORD& word = *target.line.words.emplace_back();
    heights_from_histograms(seen, word);
    const ScoredSize known = best_known_size(seen, target, class_factor);
    // The own measurement must lead by the class weight: with a weight of 2 and a known score of
    // 10, 12 makes a new size and 11 does not.
    const bool is_new_size =
        !known.size || known.score <= score_height_word(seen, word, class_factor) - xheight_class_weight;
    // The span is placed after this assignment, so that it is the word's own whatever the copied
    // record holds.
    if (!is_new_size) word = *known.size;
    place(word, span);

    // Missing heights are resolved before the adjustment, which starts from the heights in the
    // record.
    if (!has_all_heights(word)) resolve_word_heights(word, target.scope);
    if (!confident_only) adjust_to_tops(seen, word);
    if (is_new_size) {
      word.add_height_evidence(target.scope.line_words);
      word.add_height_evidence(target.scope.region_words);
    }
  });
}

}  // namespace zelk
