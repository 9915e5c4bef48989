// Measures the heights of a word, and pools the evidence of words of one size.

#include "engine/layout/records/height_word.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <tuple>

#include "host/base/histogram.h"

namespace zelk {
namespace {

constexpr int max_evidence = 1000000;

// One of a word's two heights.
struct Height {
  // References into the word, so whatever is written here changes the word itself.
  double& mean;
  double& sumsq;
  int& count;
};

Height x_of(BK_WORD& word) { return {word.xheight, word.xheight_sumsq, word.xheight_count}; }
Height cap_of(BK_WORD& word) { return {word.capheight, word.capheight_sumsq, word.capheight_count}; }

// A height seen 3 times in `all` and once in `classed` weighs 3 + 4 * 1 = 7 at the default class
// weight. Heights outside the range of `all` are not looked at, even if `classed` has them.
void measure(Height height, int estimate, int low, int high, const HISTOGRAM* classed, const HISTOGRAM& all) {
  double sum = 0;
  height.sumsq = 0;
  height.count = 0;
  for (int value = std::max(low, all.lower()); value <= std::min(high, all.upper()); ++value) {
    const int weight = all.count(value) + (classed ? xheight_class_weight * classed->count(value) : 0);
    height.count += weight;
    sum += static_cast<double>(value) * weight;
    height.sumsq += static_cast<double>(value) * value * weight;
  }
  height.mean = height.count > 0 ? sum / height.count : estimate;
}

// Answers the factor by which the evidence was scaled down to keep it in range.
double pool_mean(double& mean, int& count, double other_mean, int other_count) {
  if (count + other_count != 0) mean = (mean * count + other_mean * other_count) / (count + other_count);
  count += other_count;
  if (count <= max_evidence) return 1;
  // Two counts of 600000 add up to 1200000 and are kept as 600000. The caller must scale its sum
  // of squares by the same factor, or it would no longer fit the count.
  count /= 2;
  return 0.5;
}

void pool_height(Height height, double mean, double sumsq, int count) {
  if (count > 0) height.sumsq = (height.sumsq + sumsq) * pool_mean(height.mean, height.count, mean, count);
}

// Resolves what it can of a word's heights against a list, and finds the list's words that are to receive them.
class Pooling {
 public:
  // The order matters: settling the x-height may turn the cap height's count positive, and the
  // search for `cap_target_` must come after that.
  Pooling(const BK_WORD& word, BK_WORD_LIST& list) : word_(word), list_(list) {
    if (word_.xheight_count > 0) x_target_ = as_xheight(word_.xheight);
    if (word_.xheight_count < 0) resolve_xheight();
    if (word_.capheight_count > 0) cap_target_ = as_capheight(word_.capheight);
    if (word_.capheight_count < 0 && word_.xheight_count == 0) resolve_lone_capheight();
  }

  bool has_target() const { return x_target_ || cap_target_; }

  void merge() {
    (x_target_ ? x_target_ : cap_target_)->add_height_evidence(word_);
    // The word has linked two entries of the list as the x-height and the cap height of one size,
    // so they become one.
    if (x_target_ && cap_target_ && x_target_ != cap_target_) {
      x_target_->add_height_evidence(*list_.remove(cap_target_));
    }
  }

 private:
  // A null match passes the test and comes back as null.
  BK_WORD* if_mergeable(BK_WORD* match) const { return word_.mergeable_by_stats(match) ? match : nullptr; }
  BK_WORD* as_xheight(double height) const { return if_mergeable(find_word_by_xheight(list_, height)); }
  BK_WORD* as_capheight(double height) const { return if_mergeable(find_word_by_capheight(list_, height)); }

  // Both may be the same height, which then merely turns its count positive. Otherwise `from`
  // keeps its negative count, and pooling skips it.
  static void resolve(Height from, Height to) {
    to.mean = from.mean;
    to.sumsq = from.sumsq;
    to.count = std::abs(from.count);
  }

  // Of two unresolved counts, the smaller has more evidence.
  void resolve_xheight() {
    const Height x = x_of(word_);
    const Height cap = cap_of(word_);
    BK_WORD* const x_match = as_xheight(x.mean);
    BK_WORD* const cap_match = cap.count < 0 ? as_capheight(cap.mean) : nullptr;
    // With counts of -8 for x and -3 for cap, the x-height has more evidence and its match wins.
    // If one entry matches both heights, the evidence need not be compared.
    if (x_match && (x_match == cap_match || x.count < cap.count)) {
      resolve(x, x);
      if (x_match == cap_match) resolve(cap, cap);
      x_target_ = x_match;
    } else if (cap_match && cap.count < x.count) {
      resolve(cap, cap);
    } else if (x.count <= cap.count && as_capheight(x.mean)) {
      // No entry fits the heights as they were labelled, so the better supported one is tried in
      // the other role. Here the supposed x-height turns out to be a cap height.
      resolve(x, cap);
    } else if (cap.count <= x.count) {
      x_target_ = as_xheight(cap.mean);
      if (x_target_) resolve(cap, x);
    }
  }

  void resolve_lone_capheight() {
    const Height cap = cap_of(word_);
    BK_WORD* const x_match = as_xheight(cap.mean);
    BK_WORD* const cap_match = as_capheight(cap.mean);
    // If the height fits an entry's x-height as well as an entry's cap height, or neither, it
    // stays unresolved.
    if (cap_match && !x_match) {
      resolve(cap, cap);
      cap_target_ = cap_match;
    } else if (x_match && !cap_match) {
      resolve(cap, x_of(word_));
      // The evidence has moved to the x-height and must not count a second time as a cap height.
      cap.count = 0;
      x_target_ = x_match;
    }
  }

  // A copy, so the caller's word keeps its unresolved counts whatever is settled here.
  BK_WORD word_;
  BK_WORD_LIST& list_;
  BK_WORD* x_target_ = nullptr;
  BK_WORD* cap_target_ = nullptr;
};

// Compared by x-height count first; the cap height count only breaks ties.
auto evidence(const BK_WORD& word) { return std::tuple(word.xheight_count, word.capheight_count); }

}  // namespace

void keep_heights_apart(BK_WORD& word) {
  constexpr double rounding_allowance = 0.125;
  const double min_cap = xheight_min_cap_ratio * word.xheight + 1;
  if (word.capheight >= min_cap || (xheight_min_cap_ratio - 1) * word.xheight <= 1) return;

  // The missing distance is shared out in inverse proportion to the evidence. If 2 pixels are
  // missing, with counts of 30 for x and 10 for cap, the x-height falls by 10 * 2 / 40 = 0.5 and
  // the cap height rises by 1.5. The counts must not add up to 0.
  const double drop = word.capheight_count * (min_cap - word.capheight) / (word.xheight_count + word.capheight_count);
  const double growth = word.capheight > 0 ? (min_cap - drop) / word.capheight : 1;
  // The squares grow with the square of the factor by which the mean grows.
  word.capheight_sumsq = word.capheight_sumsq * growth * growth + rounding_allowance;
  word.capheight = min_cap - drop;
  word.xheight -= drop;
}

std::unique_ptr<BK_WORD> BK_WORD::copy() const {
  auto result = std::make_unique<BK_WORD>(*this);
  result->word_break = nullptr;
  return result;
}

// A t-test at the 5 % level. Subtracting the sum instead of count * mean^2 makes the variance far larger than the
// samples' own, on purpose: identical samples would otherwise have none, and never match.
bool heights_compatible(int count1, int count2, double mean1, double sumsq1, double mean2, double sumsq2) {
  const int n1 = std::abs(count1);
  const int n2 = std::abs(count2);
  // Too few samples to contradict each other. This also keeps `freedom` at 2 or more, so the
  // divisions below are sound.
  if (n1 < 2 || n2 < 2) return true;

  const int freedom = n1 + n2 - 2;
  const double variance = (sumsq1 - n1 * mean1 + sumsq2 - n2 * mean2) / freedom * (1.0 / n1 + 1.0 / n2);
  // Approximates the critical value, which falls towards 1.96 as the samples grow: about 3.97 for
  // 2 degrees of freedom and 2.09 for 20.
  const auto critical_t = static_cast<float>(1.96 + 2.45 / (freedom - 0.78));
  return variance > 0 && std::abs(mean1 - mean2) / std::sqrt(variance) <= critical_t;
}

bool BK_WORD::mergeable_by_stats(const BK_WORD* other) const {
  if (!other) return true;
  // A height with fewer than two samples in either word cannot prevent the match.
  return heights_compatible(xheight_count, other->xheight_count, xheight, xheight_sumsq, other->xheight,
                            other->xheight_sumsq) &&
         heights_compatible(capheight_count, other->capheight_count, capheight, capheight_sumsq, other->capheight,
                            other->capheight_sumsq);
}

void BK_WORD::add_height_evidence(const BK_WORD& source) {
  const bool brings_height = source.xheight_count > 0 || source.capheight_count > 0;
  // A negative count would spoil the weighted means, so unresolved evidence gives way to resolved.
  // Both counts go, even if only one was negative; the old means then have no weight.
  if (brings_height && (xheight_count < 0 || capheight_count < 0)) {
    xheight_count = capheight_count = 0;
    xheight_sumsq = capheight_sumsq = 0;
  }
  pool_height(x_of(*this), source.xheight, source.xheight_sumsq, source.xheight_count);
  pool_height(cap_of(*this), source.capheight, source.capheight_sumsq, source.capheight_count);
  if (xheight_count > 0 && capheight_count > 0) keep_heights_apart(*this);

  if (source.descender_count > 0) pool_mean(descender, descender_count, source.descender, source.descender_count);
  if (source.gap_count > 0) pool_mean(gap, gap_count, source.gap, source.gap_count);
  flags |= source.flags.without(BK_WORD_FLAGS::second_cap_mode);
}

void BK_WORD::add_height_evidence(BK_WORD_LIST& list, bool no_merge) const {
  if (xheight_count == 0 && capheight_count == 0) return;

  if (Pooling pooling(*this, list); pooling.has_target()) {
    if (!no_merge) pooling.merge();
  } else if (xheight_count > 0 || capheight_count > 0 || list.empty()) {
    // The first word with no more evidence marks the place that keeps the list sorted: counts of
    // (12, 3) go before (12, 2) and (9, 20).
    std::ranges::find_if(list, [&](const BK_WORD& word) { return evidence(word) <= evidence(*this); }).insert(copy());
  }
}

void BK_WORD::compute_xheight_in_range(int estimate, const HISTOGRAM* classed, const HISTOGRAM& all, double tolerance) {
  // Both limits are rounded down here but up for the cap height: an estimate of 21 with a
  // tolerance of 0.25 takes in 15 to 26 as x-height, but 16 to 27 as cap height.
  measure(x_of(*this), estimate, static_cast<int>((1 - tolerance) * estimate),
          static_cast<int>((1 + tolerance) * estimate), classed, all);
}

void BK_WORD::compute_capheight_in_range(int estimate, const HISTOGRAM* classed, const HISTOGRAM& all,
                                         double tolerance) {
  measure(cap_of(*this), estimate, static_cast<int>(std::ceil((1 - tolerance) * estimate)),
          static_cast<int>(std::ceil((1 + tolerance) * estimate)), classed, all);
}

void prune_height_words(BK_WORD_LIST& list, bool keep_out) {
  BK_WORD_LIST incomplete =
      list.extract_if([](const BK_WORD& word) { return word.xheight_count <= 0 || word.capheight_count <= 0; });
  if (list.empty() && !incomplete.empty()) {
    BK_WORD& kept = *list.push_back(incomplete.pop_front());
    // Only the sign changes: a count of 0 stays 0, so the kept word may still lack a height.
    for (int* count : {&kept.xheight_count, &kept.capheight_count, &kept.descender_count, &kept.gap_count}) {
      *count = std::abs(*count);
    }
  }
  if (keep_out) return;
  // The list is not empty by now, so a word without a match returns only if one of its heights is
  // resolved.
  for (const BK_WORD& word : incomplete) word.add_height_evidence(list);
}

}  // namespace zelk
