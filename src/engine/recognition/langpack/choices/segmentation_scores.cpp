// How likely it is that a candidate is one whole character: neither several joined, nor a piece of a broken one.

#include <algorithm>
#include <optional>

#include "engine/geometry/region/region.h"
#include "engine/model/clump/foreign_letters.h"
#include "engine/recognition/langpack/feature_keys.h"
#include "engine/recognition/langpack/language_pack.h"
#include "engine/recognition/langpack/model_observer.h"
#include "engine/recognition/langpack/tunables.h"
#include "host/language/character_classes.h"

namespace zelk {
namespace {

using enum SEGP_TYPES;

// Rates a candidate by two log-probabilities, one for the joined side and one for the broken side,
// and makes the lower of them, times this weight, its segmentation score. For each side a feature
// key is computed, then looked up with the class of the candidate's choice in the tree of the
// segmentation type. Types that have no key here fall back on the pre_joined and pre_broken trees,
// and the vp and amm types are blended by the region's shares of splits and joins. The set_
// methods store both sides and the score in the group, while jbseg_lp just returns the score.
FLOAT_THRESHOLD langpack_segcls_ratio{
    "langpack_segcls_ratio", 1.0f, {0, 1000}};  // the weight of segmentation against class

// Relies on the numbering of SEGP_TYPES: the two sides of a pair differ in the lowest bit, even
// for joined and odd for broken, so 4 and 5 both give 4 here and 5 in broken_side.
SEGP_TYPES joined_side(SEGP_TYPES type) { return static_cast<SEGP_TYPES>(static_cast<int>(type) & ~1); }
SEGP_TYPES broken_side(SEGP_TYPES type) { return static_cast<SEGP_TYPES>(static_cast<int>(type) | 1); }

// Types from `automatic` on are settled by looking at the group. A lower type is reduced to its
// joined side, so passing a settled type through again does not change it.
SEGP_TYPES pair_for(SEGP_TYPES type, CLUMPGRP& group) {
  return type >= automatic ? LANGPACK::segmenter_for_group(group) : joined_side(type);
}

// Log-probabilities are at most 0, so the minimum is the less likely side. With a weight of 0.5,
// -1500 and -300 give -750; a weight of 0 takes segmentation out of the score.
int worse_of(int joined_lp, int broken_lp) {
  return static_cast<int>(static_cast<float>(std::min(joined_lp, broken_lp)) * langpack_segcls_ratio);
}

// The two sides are stored unweighted; the weight enters segmentation_lp alone.
int set_scores(CLUMPGRP& group, int joined_lp, int broken_lp) {
  group.joined_lp = joined_lp;
  group.broken_lp = broken_lp;
  return group.segmentation_lp = worse_of(joined_lp, broken_lp);
}

// Null when the candidate has no end break, which prebroken_lp takes as a space.
const CLUMPGRP* following(const CLUMPGRP& group) { return group.end ? group.end->single_group() : nullptr; }

// Hands the key back unchanged, so that a look-up can be wrapped in it whether or not an observer
// is set.
int observed(SEGP_TYPES type, int key, const CLUMPGRP& group, const CLASS_CH& choice) {
  if (model_observer) model_observer->on_segmentation(type, key, group, choice);
  return key;
}

// Depends on the fixed-pitch pair standing first in SEGP_TYPES.
bool is_for_fixed_pitch(SEGP_TYPES type) { return type <= fp_broken; }

// Nothing for the types that leave the candidate to the two "pre" trees.
std::optional<int> observed_key(SEGP_TYPES type, const CLASS_CH& top, CLUMPGRP& group, const POLY_REGN& region) {
  const auto seen = [&](int key) { return observed(type, key, group, top); };
  // Both sides of the fixed-pitch pair share one key function; the type still selects different
  // trees in seg_lp.
  if (is_for_fixed_pitch(type)) return seen(fixed_pitch_kcon(top, group));
  if (type == vp_joined) return seen(vpjoined_kcon(top, group, region));
  if (type == vp_broken) return seen(vpbroken_kcon(top, group, region));
  if (type == amm_joined) return seen(ammjoined_kcon(top, group, region));
  if (type == amm_broken) return seen(ammbroken_kcon(top, group, region));
  return std::nullopt;
}

// The models know the wide capitals of other alphabets only as several Latin letters. Small letters are left to them,
// as they part "ть" from "тъ".
constexpr int lowest_of_clear_capital = -1000;

bool is_clear_capital(const CLUMPGRP& group) {
  // Keep this order: the PCC choice is dereferenced once is_clear_foreign_letter has passed.
  return is_clear_foreign_letter(group) && ChrUIsUpper(group.first_choice_of(CLASSIFIER_NAME::PCC)->get_ch());
}

// A region's share of some kind of letter, and the band in which two estimates are blended by it.
struct Blend {
  float share;
  float low;
  float high;

  // Both bounds are strict, so whenever this holds, high exceeds low and the division in between()
  // has a divisor above zero.
  bool applies() const { return low < share && share < high; }
  // Linear from `from` at low to `to` at high. With a band of 0.25 to 0.75 and a share of 0.375, a
  // quarter of the way is covered, so -1000 and -2000 give -1250.
  int between(int from, int to) const {
    return from + static_cast<int>((share - low) * static_cast<float>(to - from) / (high - low));
  }
};

}  // namespace

int LANGPACK::seg_lp(SEGP_TYPES type, const CLASS_CH& choice, int key) const {
  return seg_tree[static_cast<int>(type)].ch_to_lp(ch_to_index(choice), key);
}

// The two bits toggled are those of the region in the keys of the broken side. The joined side has other features
// there; the model is trained with that.
int LANGPACK::interp_lp(const CLASS_CH& choice, SEGP_TYPES type, int key, const POLY_REGN& region) const {
  // The broken keys end with the splitty digit and then the joiny one, both of radix 2, which
  // gives them the weights 2 and 1. In the joined keys the same weights belong to joiny and
  // separable. Reordering those dims changes what is toggled here.
  constexpr int joiny_bit = 1;
  constexpr int splitty_bit = 2;
  const Blend splits{region.chop_fraction, langpack_splittiness_thr1, langpack_splittiness_thr2};
  const Blend joins{region.join_fraction, langpack_joininess_thr1, langpack_joininess_thr2};
  // Looks up the given key, and the one with the other splitty bit only inside the band.
  const auto blended_by_splits = [&](int near_key) {
    const int lp = seg_lp(type, choice, near_key);
    return splits.applies() ? splits.between(lp, seg_lp(type, choice, near_key ^ splitty_bit)) : lp;
  };
  const int lp = blended_by_splits(key);
  // Blends the blends, with up to four look-ups. If the splits give -1500 for the key and -3000
  // for its joiny counterpart, a share of joins in the middle of its band gives -2250.
  return joins.applies() ? joins.between(lp, blended_by_splits(key ^ joiny_bit)) : lp;
}

int LANGPACK::set_autoseg_lp(CLUMPGRP& group, const POLY_REGN& region, SEGP_TYPES type) const {
  // Settled once for both calls, so that the two sides come from the same pair of trees.
  type = pair_for(type, group);
  // Held in a local to fix the order: C++ leaves the order of arguments open, and the observer is
  // told of the joined side first.
  const int joined = autojoined_lp(type, group, region);
  return set_scores(group, joined, autobroken_lp(type, group, region));
}

// Goes straight to the two "pre" trees. For a space the joined side is 0, but the boundary after
// it is still looked up.
int LANGPACK::set_preseg_lp(CLUMPGRP& group, const POLY_REGN& region) const {
  const int joined = prejoined_lp(group, region);
  return set_scores(group, joined, prebroken_lp(&group, following(group), region));
}

int LANGPACK::set_p1seg_lp(CLUMPGRP& group, const POLY_REGN& region) const {
  const int joined = p1joined_lp(group, region);
  return set_scores(group, joined, p1broken_lp(group, region));
}

// The same estimates as set_autoseg_lp makes for `automatic`, without writing them to the group.
int LANGPACK::jbseg_lp(CLUMPGRP& group, const POLY_REGN& region) const {
  const int joined = autojoined_lp(automatic, group, region);
  return worse_of(joined, autobroken_lp(automatic, group, region));
}

int LANGPACK::autojoined_lp(SEGP_TYPES type, CLUMPGRP& group, const POLY_REGN& region) const {
  // A log-probability of 0 is certainty, so a space adds no penalty.
  if (group.is_space()) return 0;
  const CLASS_CH& top = judged_choice(group);
  type = pair_for(type, group);
  const std::optional<int> key = observed_key(type, top, group, region);
  const int joined = !key                       ? prejoined_lp(group, region)
                     : is_for_fixed_pitch(type) ? seg_lp(type, top, *key)
                                                : interp_lp(top, type, *key, region);
  // Raises the joined side alone, whichever tree it came from: a clear capital at -4000 becomes
  // -1000, one at -600 stays.
  return joined < lowest_of_clear_capital && is_clear_capital(group) ? lowest_of_clear_capital : joined;
}

int LANGPACK::autobroken_lp(SEGP_TYPES type, CLUMPGRP& group, const POLY_REGN& region) const {
  if (group.is_space()) return 0;
  const CLASS_CH& top = judged_choice(group);
  type = broken_side(pair_for(type, group));
  const std::optional<int> key = observed_key(type, top, group, region);
  // The boundary tree judges the candidate together with its right neighbour, so it needs the
  // following group too.
  if (!key) return prebroken_lp(&group, following(group), region);
  return is_for_fixed_pitch(type) ? seg_lp(type, top, *key) : interp_lp(top, type, *key, region);
}

int LANGPACK::prejoined_lp(CLUMPGRP& group, const POLY_REGN& region) const {
  if (group.is_space()) return 0;
  const CLASS_CH& choice = *group.top_seg_ch();
  const int key = observed(pre_joined, prejoined_kcon(choice, group, region, *this), group, choice);
  // Two classes take part: that of top_seg_ch selects the table, and that of judged_choice is
  // passed beside the key.
  return seg_tree[static_cast<int>(pre_joined)].ch_to_lp(ch_to_index(choice), key, ch_to_index(judged_choice(group)));
}

int LANGPACK::prebroken_lp(const CLUMPGRP* group, const CLUMPGRP* next, const POLY_REGN& region) const {
  const auto class_of = [&](const CLUMPGRP* side) {
    // A missing side counts as a space, so the edge of the text has a class like any other
    // neighbour.
    return side ? ch_to_index(*side->top_seg_ch()) : ch_to_index(CLASS_CH(CLASSIFIER_NAME::SYSTEM, 0, u' '));
  };
  const int key = prebroken_kcon(group, next, region);
  // The observer takes the left group by reference, so a boundary without one goes unreported.
  if (model_observer && group) model_observer->on_boundary(key, *group, next);
  return seg_tree[static_cast<int>(pre_broken)].ch_to_lp(class_of(group), key, class_of(next));
}

int LANGPACK::p1joined_lp(CLUMPGRP& group, const POLY_REGN&) const {
  const CLASS_CH& top = judged_choice(group);
  // The key is computed only for groups that are no space. This pair of look-ups is not reported
  // to the observer.
  return group.is_space() ? 0 : seg_lp(p1_joined, top, p1joined_kcon(top, group));
}

int LANGPACK::p1broken_lp(const CLUMPGRP& group, const POLY_REGN& region) const {
  const CLASS_CH& top = judged_choice(group);
  return group.is_space() ? 0 : seg_lp(p1_broken, top, p1broken_kcon(top, group, region));
}

}  // namespace zelk
