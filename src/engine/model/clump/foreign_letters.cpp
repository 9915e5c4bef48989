/*
 * Judges from the classifiers' votes whether a candidate is one whole letter, although its parts
 * could pass for letters too. Both tests only read the choices that already hang on the candidate,
 * and without one from PCC both answer no.
 */
#include "engine/model/clump/foreign_letters.h"

#include <algorithm>

#include "engine/run/global_info.h"
#include "host/language/alphabets.h"
#include "host/language/character_classes.h"

namespace zelk {

bool is_clear_foreign_letter(const CLUMPGRP& group) {
  constexpr int max_distance = 20;  // as that of letters in ordinary print
  const CLASS_CH* by_pcc = group.first_choice_of(CLASSIFIER_NAME::PCC);
  const CLASS_CH* by_zpx = group.first_choice_of(CLASSIFIER_NAME::ZPX);
  return by_pcc && by_zpx && *by_pcc == *by_zpx && by_pcc->distance <= max_distance && !by_pcc->is_reject() &&
         !is_latin_letter(latin_twin(by_pcc->get_ch())) && ChrUIsAlpha(by_pcc->get_ch());
}

bool is_ligature(const CLUMPGRP& group) {
  if (std::ranges::count(GlobalInfo::langs, LANGUAGES::french) == 0) return false;
  const CLASS_CH* by_csel = group.first_choice_of(CLASSIFIER_NAME::CSEL);
  const CLASS_CH* by_pcc = group.first_choice_of(CLASSIFIER_NAME::PCC);
  if (!by_csel || !by_csel->is_any_of(u"œŒ") || !by_pcc || !(by_pcc->is_reject() || *by_pcc == *by_csel)) return false;
  // PCC's first choice may be a rejection here, so one of its choices, at whatever rank, must
  // still name the same ligature.
  return std::ranges::any_of(group.choices, [&](const CLASS_CH& choice) {
    return choice.classifier == CLASSIFIER_NAME::PCC && choice == *by_csel;
  });
}

}  // namespace zelk
