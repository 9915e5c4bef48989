// The main peak of the tops is one of the two heights. Where enough glyphs are read, their classes say which; otherwise
// the peaks above and below it do.

#include "engine/layout/words/sublines/height_histograms.h"

#include <algorithm>
#include <cstdint>

#include "engine/layout/words/sublines/height_tunables.h"
#include "engine/run/global_info.h"

namespace zelk {
namespace {

// Of cap height to x-height, where letters have not been read.
DOUBLE_THRESHOLD max_unclassed_cap_ratio{"xheight_max_unclassed_cap_ratio", 1.8};
DOUBLE_THRESHOLD dominant_share{"xheight_dominant_share", 0.25};   // of samples that settles a height
DOUBLE_THRESHOLD confident_share{"xheight_confident_share", 0.1};  // of samples that makes it worth a look
INT_THRESHOLD count_slack{"xheight_count_slack", 1};               // samples more, for the shortest words

// The slack matters for short words: a lone sample never dominates, as 1 is less than 1.25, but
// two of two do. Of 20 samples, it takes 7.
bool is_dominant(int count, int total) { return count > count_slack + dominant_share * total; }
bool is_significant(int count, int total) { return count > count_slack + confident_share * total; }

// Most small Cyrillic and Greek letters have neither ascender nor descender, so a line may show a single height. Taken
// for the cap height, it turns "που" into "πσυ" and "ΤΟ".
bool may_show_one_height() { return GlobalInfo::lang_isnt_latin(); }

// Looks for a peak that can be the cap height to a known x-height. Empty if no peak fits.
std::optional<int> cap_mode_for(double xheight, const HISTOGRAM& tops, double max_ratio) {
  return first_mode(tops, [&](int mode) { return are_partner_heights(xheight, mode, max_ratio); });
}

// The reverse of `cap_mode_for`: the candidate is now the smaller height of the pair.
std::optional<int> x_mode_for(double capheight, const HISTOGRAM& tops, double max_ratio) {
  return first_mode(tops, [&](int mode) { return are_partner_heights(mode, capheight, max_ratio); });
}

// A cap height close to the x-height gets a narrow range, which keeps the x tops out of it.
double cap_tolerance(int cap_mode, double xheight) {
  constexpr double close_ratio = 1.25;
  // With an x-height of 20, a cap mode of 24 gives 1.2 and so a tolerance of 0.2 less
  // `xheight_tolerance`. A mode of 28 gives 1.4 and gets the usual tolerance.
  const double ratio = cap_mode / xheight;
  return ratio < close_ratio ? ratio - (1 + xheight_tolerance) : xheight_cap_tolerance.value();
}

// Looks for a further peak above the cap height, which may mean that the cap height is too low. It
// sets a flag only and leaves the heights alone.
void flag_tall_cap_mode(const HeightHistograms& seen, BK_WORD& word) {
  const std::optional<int> taller = cap_mode_for(word.capheight, seen.all_tops, xheight_max_cap_ratio);
  if (!taller) return;
  const HeightRange range = HeightRange::around(*taller, seen.cap_tops);
  // A top classed as an ascender is in both histograms, so it weighs one more than
  // `xheight_class_weight`. Without any tops at the x-height, a single one up here is enough.
  if (xheight_class_weight * range.count_in(seen.cap_tops) + range.count_in(seen.all_tops) > word.xheight_count) {
    word.set_flag(BK_WORD_FLAGS::taller_tops);
  }
}

void heights_from_xclass_tops(const HeightHistograms& seen, BK_WORD& word) {
  // The x-height is the anchor and must be computed first, as the search for the cap height starts
  // from it.
  word.compute_xheight_in_range(seen.x_tops.modian(), &seen.x_tops, seen.all_tops, xheight_tolerance);
  if (const auto classed = cap_mode_for(word.xheight, seen.cap_tops, xheight_max_cap_ratio)) {
    word.compute_capheight_in_range(*classed, &seen.cap_tops, seen.all_tops, cap_tolerance(*classed, word.xheight));
  } else if (const auto any = cap_mode_for(word.xheight, seen.all_tops, max_unclassed_cap_ratio)) {
    // This mode comes from tops of any class, so no histogram of a class goes with it.
    word.compute_capheight_in_range(*any, nullptr, seen.all_tops, cap_tolerance(*any, word.xheight));
  } else {
    word.capheight = word.capheight_sumsq = word.capheight_count = 0;
  }
}

// Measures into a word of its own, so that the classed x-height survives unless more tops speak
// for the other. On a tie it stays.
void prefer_unclassed_xheight(const HeightHistograms& seen, BK_WORD& word) {
  const std::optional<int> mode = x_mode_for(word.capheight, seen.all_tops, max_unclassed_cap_ratio);
  if (!mode) return;
  BK_WORD unclassed;
  unclassed.compute_xheight_in_range(*mode, nullptr, seen.all_tops, xheight_tolerance);
  if (unclassed.xheight_count <= word.xheight_count) return;
  word.xheight = unclassed.xheight;
  word.xheight_sumsq = unclassed.xheight_sumsq;
  word.xheight_count = unclassed.xheight_count;
}

// The mirror image of `heights_from_xclass_tops`: here the cap height is the anchor, and the
// x-height is sought below it.
void heights_from_capclass_tops(const HeightHistograms& seen, BK_WORD& word) {
  word.compute_capheight_in_range(seen.cap_tops.modian(), &seen.cap_tops, seen.all_tops, xheight_tolerance);
  if (const auto mode = x_mode_for(word.capheight, seen.x_tops, xheight_max_cap_ratio)) {
    word.compute_xheight_in_range(*mode, &seen.x_tops, seen.all_tops, xheight_tolerance);
  } else {
    word.xheight = word.xheight_sumsq = word.xheight_count = 0;
  }
  // With 20 tops at the cap height, fewer than 6 at the x-height are too few to rely on the
  // classes alone.
  if (word.xheight_count < count_slack + dominant_share * word.capheight_count) prefer_unclassed_xheight(seen, word);
  flag_tall_cap_mode(seen, word);
}

// A peak of all tops with the number of tops around it; all 0 for one that is missing.
struct Peak {
  int height = 0;
  int all = 0;
  int x_classed = 0;
  int cap_classed = 0;
};

struct Peaks {
  Peak lower;
  Peak main;
  Peak upper;
};

// The counts cover the whole range around the peak, not just its own height. Only the tolerance
// above varies; below, it is always `xheight_tolerance`.
Peak peak_at(const HeightHistograms& seen, std::optional<int> mode, double tolerance_above) {
  if (!mode) return {};
  const HeightRange range = HeightRange::around(*mode, seen.all_tops, xheight_tolerance, tolerance_above);
  return {*mode, range.count_in(seen.all_tops), range.count_in(seen.x_tops), range.count_in(seen.cap_tops)};
}

Peaks find_peaks(const HeightHistograms& seen) {
  constexpr double weak_share = 0.2;
  const HISTOGRAM& tops = seen.all_tops;
  const int main = tops.modian();
  // Where a line may show one height, a few stray low tops must not turn the main peak into the
  // cap height. Beside a main peak of 30, the lower one needs at least 6. In Latin script, any
  // will do.
  const double min_count = may_show_one_height() ? weak_share * std::max(1, tops.count(main)) : 0;
  const std::optional<int> lower = first_mode(tops, [&](int mode) {
    return are_partner_heights(mode, main, max_unclassed_cap_ratio) && tops.count(mode) >= min_count;
  });
  return {.lower = peak_at(seen, lower, xheight_tolerance),
          .main = peak_at(seen, main, xheight_tolerance),
          .upper = peak_at(seen, cap_mode_for(main, tops, max_unclassed_cap_ratio), xheight_cap_tolerance)};
}

// Positive when the main peak is the x-height.
std::int64_t xheight_vote(const Peaks& peaks) {
  const auto& [lower, main, upper] = peaks;
  // The weight enters twice for classes at the main peak, hence the wide type. Each x-height class
  // there adds weight * (weight + 1) to the vote, and each ascender takes away as much.
  const std::int64_t weight = xheight_class_weight;
  const int classed_for = upper.cap_classed + main.x_classed;
  const std::int64_t classed_against =
      weight * (main.cap_classed - main.x_classed) + lower.x_classed + main.cap_classed;
  // Without classes, the larger neighbour decides: 4 tops above and 1 below give 3, so the main
  // peak is the x-height.
  return upper.all - lower.all + weight * (classed_for - classed_against);
}

// `contrary` is the number of tops at the main peak whose class says that it is the other height.
bool is_definite_pair(const Peak& x, const Peak& cap, int contrary, int plenty) {
  // Counts only classes that agree with the pair. Each contrary one cancels `xheight_class_weight`
  // of them.
  const int classed = x.x_classed + cap.cap_classed;
  const int total = x.all + cap.all;
  // Without any class to back them, both peaks need one top more: three of each will do, but two
  // of each will not.
  const int unclassed_margin = classed == 0 ? 1 : 0;
  return is_significant(classed - xheight_class_weight * contrary, total) || total > plenty ||
         (is_significant(x.all - unclassed_margin, cap.all) && is_significant(cap.all - unclassed_margin, x.all));
}

// `estimate` is either the main peak or the guess made beforehand. The cap height comes from the
// upper peak in both cases.
void take_as_xheight(int estimate, const Peaks& peaks, const HeightHistograms& seen, BK_WORD& word) {
  const auto& [lower, main, upper] = peaks;
  word.compute_xheight_in_range(estimate, &seen.x_tops, seen.all_tops, xheight_tolerance);
  if (upper.all > 0) {
    word.compute_capheight_in_range(upper.height, &seen.x_tops, seen.all_tops,
                                    cap_tolerance(upper.height, main.height));
  }
  // If no top lies near either height, the estimate passes as a single sample. With both counts at
  // 0, `measure_descender` would give up.
  if (word.xheight_count == 0 && word.capheight_count == 0) {
    word.xheight_count = 1;
    word.xheight_sumsq = word.xheight * word.xheight;
  }
  if (!is_definite_pair(main, upper, main.cap_classed, 2 * xheight_enough_evidence)) negate_counts(word);
}

void take_as_capheight(const Peaks& peaks, const HeightHistograms& seen, BK_WORD& word) {
  const auto& [lower, main, upper] = peaks;
  word.compute_capheight_in_range(main.height, &seen.x_tops, seen.all_tops, xheight_tolerance);
  if (lower.all > 0) word.compute_xheight_in_range(lower.height, &seen.x_tops, seen.all_tops, xheight_tolerance);
  // Tops above the main peak make it less likely to be the cap height, so the total that settles
  // the pair rises with them: 3 such tops raise the factor from 2 to 5.
  if (!is_definite_pair(lower, main, main.x_classed, (upper.all + 2) * xheight_enough_evidence)) negate_counts(word);
  flag_tall_cap_mode(seen, word);
}

void heights_from_all_tops(const HeightHistograms& seen, BK_WORD& word) {
  const Peaks peaks = find_peaks(seen);
  const std::int64_t vote = xheight_vote(peaks);
  // One glyph with no class and nothing below it cannot tell whether it is small or tall.
  const bool lone_unread_glyph =
      peaks.main.all == 1 && peaks.main.cap_classed == 0 && peaks.main.x_classed == 0 && peaks.lower.all == 0;
  if (vote > 0) {
    take_as_xheight(peaks.main.height, peaks, seen, word);
  } else if ((vote == 0 && may_show_one_height()) || (lone_unread_glyph && word.xheight > 0)) {
    // The guess from `make_height_word` serves as the centre, not the peak. Ten unclassed tops of
    // one height give a vote of 0: they go by the guess in Cyrillic, but pass for capitals in
    // Latin script.
    take_as_xheight(static_cast<int>(word.xheight), peaks, seen, word);
  } else {
    take_as_capheight(peaks, seen, word);
  }
}

void measure_descender(const HISTOGRAM& depths, BK_WORD& word) {
  constexpr double shallowest = 0.25;
  constexpr double deepest = 0.75;
  word.descender = word.descender_count = 0;
  if (word.xheight_count == 0 && word.capheight_count == 0) return;

  // Tested against 0 and not for being positive, since counts in doubt are negative. Without an
  // x-height, one is derived from the cap height.
  const double xheight = word.xheight_count != 0 ? word.xheight : word.capheight / typical_cap_height;
  const auto low = static_cast<float>(shallowest * xheight);
  const auto high = static_cast<float>(deepest * xheight);
  // With an x-height of 20, depths from 5 to 15 count. Shallower ones may be mere unevenness of
  // the baseline.
  word.descender_count = depths.range_count(low, high);
  word.descender = depths.range_mean(low, high);
}

}  // namespace

HeightHistograms::HeightHistograms(int max_height, int max_gap)
    : gaps(0, max_gap),
      cap_tops(0, max_height),
      x_tops(0, max_height),
      depths(0, max_height),
      all_tops(0, max_height) {}

void HeightHistograms::clear() {
  for (HISTOGRAM* histogram : {&gaps, &cap_tops, &x_tops, &depths, &all_tops}) histogram->clear();
}

// Rounds both ends and clips them to the histogram. A height of 20 with tolerances of 0.1 gives 18
// to 22.
HeightRange HeightRange::around(int height, const HISTOGRAM& bounds, double tolerance_below, double tolerance_above) {
  return {std::max(bounds.lower(), static_cast<int>((1 - tolerance_below) * height + 0.5)),
          std::min(bounds.upper(), static_cast<int>((1 + tolerance_above) * height + 0.5))};
}

HeightRange HeightRange::around(int height, const HISTOGRAM& bounds) {
  return around(height, bounds, xheight_tolerance, xheight_tolerance);
}

int HeightRange::count_in(const HISTOGRAM& histogram) const {
  // Clipping can leave a range empty: a height of 50 with an upper bound of 40 and a tolerance of
  // 0.1 would run from 45 to 40.
  return low > high ? 0 : histogram.range_count(static_cast<float>(low), static_cast<float>(high));
}

void heights_from_histograms(const HeightHistograms& seen, BK_WORD& word) {
  const int total = seen.all_tops.total_count();
  const int x_classed = seen.x_tops.total_count();
  const int cap_classed = seen.cap_tops.total_count();
  // If both classes dominate, the more frequent one leads, and the x-height wins a tie. Of 40
  // tops, a class needs 12 to dominate.
  if (is_dominant(x_classed, total) && x_classed >= cap_classed) {
    heights_from_xclass_tops(seen, word);
  } else if (is_dominant(cap_classed, total) && cap_classed > x_classed) {
    heights_from_capclass_tops(seen, word);
  } else if (total > 0) {
    heights_from_all_tops(seen, word);
  } else {
    // Without tops, even the guess is wiped out.
    word.xheight = word.capheight = word.xheight_count = word.capheight_count = 0;
  }
  // Has to follow the heights, since it judges depths by them.
  measure_descender(seen.depths, word);
  flag_second_top_mode(seen.cap_tops, word);
}

void flag_second_top_mode(const HISTOGRAM& tops, BK_WORD& word) {
  // A second peak well above the main one suggests capitals of two sizes. An empty histogram has
  // no main peak to start from.
  if (!tops.empty() && cap_mode_for(tops.modian(), tops, xheight_max_cap_ratio)) {
    word.set_flag(BK_WORD_FLAGS::second_cap_mode);
  }
}

}  // namespace zelk
