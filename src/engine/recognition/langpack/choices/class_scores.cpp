// How likely it is that a choice is right.

#include <algorithm>
#include <array>

#include "engine/model/clump/lattice_choices.h"
#include "engine/model/font/font_manager.h"
#include "engine/recognition/classify/amm/joined_i.h"
#include "engine/recognition/langpack/choices/choice_zones.h"
#include "engine/recognition/langpack/feature_keys.h"
#include "engine/recognition/langpack/language_pack.h"
#include "engine/recognition/langpack/model_observer.h"
#include "engine/recognition/langpack/tunables.h"
#include "host/language/alphabets.h"
#include "host/language/is_one_of.h"

namespace zelk {
namespace {

constexpr int lost_dot_lp = -100000;  // one chance in 17
constexpr int nearest_on_page_lp = -150000;
constexpr int guess_lp = -561151;
constexpr int ground_truth_lp = -561152;

// The worth of a single answer falls in straight stretches with its distance, and stays level after the last.
struct Knot {
  int distance;
  int lp;
};
constexpr Knot csel_curve[] = {{0, -132}, {1, -1418}, {2, -1893}, {3, -2470}, {4, -3427}, {63, -67303}};
constexpr Knot zpx_curve[] = {{0, -4484}, {1, -5721}, {2, -5736}, {63, -98917}};
constexpr Knot amm_curve[] = {{0, -132}, {99, -270420}};
constexpr Knot pcc_curve[] = {{0, 0}, {10, -10}, {20, -40}, {40, -240}, {70, -3240}, {124, -57240}};

int lp_on(std::span<const Knot> curve, int distance) {
  if (distance <= 0) return curve.front().lp;
  const auto after = std::ranges::lower_bound(curve, distance, {}, &Knot::distance);
  if (after == curve.end()) return curve.back().lp;
  const Knot& before = after[-1];
  return before.lp + (after->lp - before.lp) * (distance - before.distance) / (after->distance - before.distance);
}

// A stroke with a dot, or one too short for an "l", is an "i" whatever the classifiers took it for.
bool stroke_may_be_i(const CLUMPGRP& group, const CLASS_CH* amm_match) {
  if (!langpack_dotless_i_check || !group.top_choice || !group.top_choice->is_any_of(u"1Iil")) return false;
  if (amm_match && amm_match->rank == 0 && mm_joinedi_proto(amm_match->tag)) return true;
  if (group.clump_count != 1) return false;
  const LooseAccents accents = group.loose_accents();
  return accents.count == 1 || accents.body_top >= group.start->sublines.x_line - 1;
}

// The hook of an "f" may catch the first dot of "för". The classifiers then take the letter for an "o" with a speck.
bool may_have_lost_dot(const CLUMPGRP& group, const CLASS_CH& choice) {
  if (!choice.is_any_of(u"aou")) return false;
  const CLUMP* before = group.start->previous();
  return before && before->first_char() == u'f' && before->box.right > group.box.left &&
         group.loose_accents().count > 0;
}

// To AMM, the dot of an "İ" is a few pixels of many: "Iringa" would become "İringa".
bool is_undotted_capital(const CLUMPGRP& group, const CLASS_CH& choice) {
  return choice.is(u'İ') && group.clump_count == 1 && group.start->outlines.has_one_member();
}

bool are_alike(char16_t a, char16_t b) {
  return std::ranges::any_of(std::array{u"Il1", u"O0o"},
                             [&](const char16_t* set) { return is_one_of(a, set) && is_one_of(b, set); });
}

// AMM knows only the letters that it has met on the page, and names the nearest for any other: for the first Q a zero,
// and for a "v" a "y". As numbers and the letters of other words are common, "Q1" became "01" and "i.v." "i.y.". But
// where a mark is in question, the letter may be right but for that: an "í" is read as an "i" first if the languages of
// the page lack it. And no shape tells an I from an l.
bool is_nearest_on_page(const CLASS_CH& choice, const CLUMPGRP& group, const CLASS_CH* amm_match) {
  constexpr char16_t last_plain = u'~';
  const CLASS_CH* clear = group.first_choice_of(CLASSIFIER_NAME::PCC);
  return amm_match && !amm_match->is_reject() && amm_match->distance > CLUMPGRP::max_distance_by_page && clear &&
         *clear != choice && clear->amm_rating == amm_has_no_prototype &&
         std::max(clear->get_ch(), choice.get_ch()) <= last_plain && !are_alike(clear->get_ch(), choice.get_ch()) &&
         group.is_agreed(clear->get_ch());
}

}  // namespace

int LANGPACK::log_prob(const CLASS_CH& choice) {
  if (choice.is_log_prob()) return choice.class_lp();
  if (choice.distance > worst_measured_distance) return unset_lp;
  switch (choice.classifier) {
    case CLASSIFIER_NAME::CSEL:
      return lp_on(csel_curve, choice.distance);
    case CLASSIFIER_NAME::PCC:
      return lp_on(pcc_curve, choice.distance);
    case CLASSIFIER_NAME::ZPX:
      return lp_on(zpx_curve, choice.distance);
    case CLASSIFIER_NAME::AMM:
      return lp_on(amm_curve, choice.distance);
    case CLASSIFIER_NAME::WILDCARD:
    case CLASSIFIER_NAME::AMBI:
      return guess_lp;
    case CLASSIFIER_NAME::GROUNDTRUTH:
      return ground_truth_lp;
    default:
      return -choice.distance;
  }
}

int LANGPACK::class_seg_lp(const CLASS_CH& choice, const CLUMPGRP* group) {
  if (!group || !group->start || !group->end || group->is_space()) return 0;
  if (choice.is_log_prob()) return choice.class_lp() + group->segmentation_lp;
  return log_prob(choice) + group->broken_lp + group->joined_lp;
}

int LANGPACK::auto_cls_lp(const CLUMPGRP& group, const CLASS_CH& choice, COMB_TYPES type,
                          const CLASS_CH** amm_match) const {
  if (amm_match) *amm_match = nullptr;
  if (group.is_space()) return 0;
  const Agreement levels = agreement_on(choice, group);
  if (amm_match) *amm_match = levels.amm_match;

  const int key = is_pre(type) ? precomb_kcon(levels) : comb_kcon(levels);
  if (model_observer) model_observer->on_choice(type, key, group, choice);
  const auto learnt_lp = [&](const CLASS_CH& as) {
    return cls_tree.at(static_cast<int>(type)).ch_to_lp(ch_to_index(as), key);
  };
  int lp = learnt_lp(choice);
  // The trees have seen less of the Cyrillic letters, and trust them more readily: an "О" that none but AMM offers
  // would be as good as the "D" of "LDAP".
  if (const char16_t twin = latin_twin(choice.get_ch()); choice.length() == 1 && twin != choice.get_ch())
    lp = std::min(lp, learnt_lp(CLASS_CH(CLASSIFIER_NAME::RCOMB, 0, twin)));
  if (may_have_lost_dot(group, choice) || is_undotted_capital(group, choice)) lp += lost_dot_lp;
  if (!is_pre(type) && is_nearest_on_page(choice, group, levels.amm_match)) lp += nearest_on_page_lp;
  if (is_pre(type) || !choice.is(u'i') || !stroke_may_be_i(group, levels.amm_match)) return lp;

  const CLUMP* before = group.start->previous();
  const CLASS_CH stroke(!before || before->is_space() ? u'I' : u'l', CLASSIFIER_NAME::RCOMB, 0);
  return std::max(lp, auto_cls_lp(group, stroke, type));
}

int LANGPACK::pre_cls_lp(const CLUMPGRP& group, const CLASS_CH& choice) const {
  return auto_cls_lp(group, choice,
                     group.start->flag(CLUMP_FLAGS::fixed_pitch) ? COMB_TYPES::PreFP : COMB_TYPES::PreVP);
}

int LANGPACK::wseg_lp(const CLUMPGRP& group, const CLASS_CH& choice, int font, const POLY_REGN& region) const {
  if (group.is_space()) return 0;
  const FontMeasure width = font != 0 ? font_mgr.ch_width(choice, font) : FontMeasure{};
  const SEGP_TYPES type = width.spread == 0 ? SEGP_TYPES::unknown_width : SEGP_TYPES::known_width;
  const int key = wseg_kcon(choice, group, font, width, region);
  if (model_observer) model_observer->on_segmentation(type, key, group, choice);
  return seg_lp(type, choice, key);
}

}  // namespace zelk
