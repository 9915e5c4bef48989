// Who is asked about a candidate character, and in which order.
//
// Blocking needs a rough answer about every clump, and goes from CSEL to PCC to ZPX only as far as it must. What CSEL
// rejects is mostly a piece of a letter or several that touch, and is left to be mended: read as it stands, "and" would
// become "aild". The recognition core wants all opinions on the candidates that stay in doubt, since the language pack
// weighs them against each other.

#include <algorithm>
#include <utility>

#include "engine/model/choice/choice_order.h"
#include "engine/model/clump/bullet_limits.h"
#include "engine/model/clump/candidate.h"
#include "engine/recognition/classify/answer_merge.h"
#include "engine/recognition/classify/registry.h"
#include "engine/recognition/langpack/language_pack.h"
#include "engine/run/global_info.h"
#include "host/base/arithmetic.h"
#include "host/image/pixels.h"

namespace zelk {
namespace {

using enum CLASSIFIER_NAME;

// CSEL readings for which the pre-classification also asks ZPX.
INT_THRESHOLD preclass_zpx_for_strokes{"preclass_zpx_for_strokes", 0};
INT_THRESHOLD preclass_zpx_for_percent{"preclass_zpx_for_percent", 0};

// From this distance on, a reject of the ground truth means that it has nothing there.
constexpr int no_truth_distance = 124;

void set_top_choice(CLUMPGRP& group, CLASS_CH* choice) {
  const auto offers_join = [](const CLASS_CH& other) {
    return other.classifier == CSEL && other.get_ch() == join_char;
  };
  group.top_choice = choice ? choice : CLASS_CH::shared_reject();
  group.set_flag(CLUMPGRP_FLAGS::join_offered, std::ranges::any_of(group.choices, offers_join));
  group.set_flag(CLUMPGRP_FLAGS::bad_sublines, group.top_choice->flag(CLASS_CH_FLAGS::bad_sublines));
}

bool has_shape_answers(const CLUMPGRP& group) {
  const CLASS_CH* first = group.choices.front();
  return first && first->classifier != WILDCARD && first->classifier != AMBI && group.top_choice;
}

bool much_longer(int side, int other_side) {
  return other_side + 1 < side && dblmuldbl(bullet_aspect_ratio, other_side) < static_cast<float>(side);
}

bool looks_like_bullet(const CLUMPGRP& group) {
  const I2BOX& box = group.box;
  const Sublines& lines = group.start->sublines;
  const bool centred = (box.top - lines.x_line) + (box.bottom - lines.baseline) <= lines.x_height() / 4;
  return centred && !much_longer(box.height(), box.width()) && !much_longer(box.width(), box.height()) &&
         group.bullet_shape();
}

// Where PCC has no answer, and about dots and rings that may be bullets.
bool needs_zpx(const CLUMPGRP& group, char16_t csel_reading, bool retry) {
  const CLASS_CH* pcc_choice = group.first_choice_of(PCC);
  if (!pcc_choice || (retry && pcc_choice->is_reject())) return true;
  if (GlobalInfo::language_type().has(LanguageScript::cyrillic)) return true;
  if (is_one_of(csel_reading, u"1Il")) return preclass_zpx_for_strokes != 0;
  if (csel_reading == u'%') return preclass_zpx_for_percent != 0;
  return is_one_of(csel_reading, u"*.0Oo") && looks_like_bullet(group);
}

CLASS_CH* add_sure_choice(CLUMPGRP& group, CLASSIFIER_NAME classifier, std::u16string_view text) {
  auto choice = std::make_unique<CLASS_CH>(classifier, 0, text);
  choice->rank = choice->csel_rating = choice->amm_rating = 0;
  return insert_choice_into_poset(std::move(choice), group.choices);
}

}  // namespace

void CLASS_MGR::ask(CLASSIFIER_NAME name, CLUMPGRP& group, int font, const POLY_REGN& region, ClassifyOptions options) {
  if (slot(name).is_on()) slot(name).classify_group(group, font, &region, options);
}

void CLASS_MGR::ask_zpx(CLUMPGRP& group, int font, const POLY_REGN& region, PIXELS& image) {
  if (!slot(ZPX).is_on()) return;
  if (!zpx_grid_classify(group)) ask(ZPX, group, font, region, {.image = &image});
  group.set_flag(CLUMPGRP_FLAGS::zpx_asked);
}

void CLASS_MGR::main_classify_group(CLUMPGRP& group, int font, POLY_REGN& region) {
  PIXELS image;
  if (!has_shape_answers(group)) {
    ask(CSEL, group, font, region, {.image = &image});
    set_top_choice(group, nearest_choice_of(group, CSEL));
    ask(PCC, group, font, region, {.image = &image});
  }
  if (!group.flag(CLUMPGRP_FLAGS::zpx_asked)) ask_zpx(group, font, region, image);
  ask(GROUNDTRUTH, group, font, region, {.image = &image});
  ask(AMM, group, font, region, {.image = &image});
  group.set_flag(CLUMPGRP_FLAGS::classified);
  update_amm_as(group, font, region, false);
}

void CLASS_MGR::pre_classify_group(CLUMPGRP& group, int font, POLY_REGN& region, bool retry, PRECLASS_PHASE phase) {
  PIXELS image;
  const auto due = [&](PRECLASS_PHASE step) { return phase == step || phase == PRECLASS_PHASE::all; };
  if (due(PRECLASS_PHASE::csel) && group.choices.empty() && slot(CSEL).is_on()) {
    ask(CSEL, group, font, region, {.image = &image});
    set_top_choice(group, group.first_choice_of(CSEL));
  }
  const char16_t reading = group.top_choice ? group.top_choice->get_ch() : reject_char;
  if (reading == reject_char && !retry) return;

  if (due(PRECLASS_PHASE::pcc)) ask(PCC, group, font, region, {.image = &image});
  if (due(PRECLASS_PHASE::zpx) && needs_zpx(group, reading, retry)) ask_zpx(group, font, region, image);
}

void CLASS_MGR::raw_classify_group(CLUMPGRP& group, int font, POLY_REGN& region) {
  slot(AMM).set_debug(amm_debug_level | debug_everywhere);
  for (const CLASSIFIER_NAME name : {AMM, CSEL, PCC, ZPX}) ask(name, group, font, region);
  update_amm_as(group, font, region, true);
}

int CLASS_MGR::fake_classify_group(CLUMPGRP& group, std::u16string_view text, POLY_REGN& region) {
  const std::u16string reading(text);  // the text may be that of a choice about to be deleted
  group.clear_choices();
  set_top_choice(group, add_sure_choice(group, CSEL, reading));
  if (tarvo_uses_pcc) add_sure_choice(group, PCC, reading);
  add_sure_choice(group, ZPX, reading);
  add_sure_choice(group, AMM, reading);
  group.set_flag(CLUMPGRP_FLAGS::join_offered, false);
  group.set_flag({CLUMPGRP_FLAGS::forced, CLUMPGRP_FLAGS::classified});
  update_amm_as(group, 0, region, false);
  langpack.create_comb_chs(group, 0, COMB_TYPES::FixedVP, region);
  return langpack.set_autoseg_lp(group, region, SEGP_TYPES::automatic);
}

bool CLASS_MGR::perfect_classify_group(CLUMPGRP& group, POLY_REGN& region) {
  slot(GROUNDTRUTH).classify_group(group, 0, &region);
  return std::ranges::any_of(group.choices, [](const CLASS_CH& choice) {
    return choice.classifier == GROUNDTRUTH && (!choice.is_reject() || choice.distance < no_truth_distance);
  });
}

void CLASS_MGR::joined_classify_group(CLUMPGRP& group, POLY_REGN& region) { ask(PCC, group, 0, region); }

void reclassifier(CLUMPGRP& group, POLY_REGN& region) {
  // Without an area of interest no classifier opens a display of its own.
  const ScopedValue quiet(GlobalInfo::area_of_interest, I2BOX());
  group.clear_choices();
  class_mgr.main_classify_group(group, 0, region);
  langpack.create_comb_chs(group, 0, langpack.combiner_for_group(group), region);
  langpack.prune_comb_chs(group, nullptr, 0);
}

}  // namespace zelk
