// The keys that say how the classifiers rank a string.

#include <algorithm>

#include "engine/recognition/langpack/choices/choice_zones.h"
#include "engine/recognition/langpack/feature_keys.h"
#include "engine/recognition/langpack/language_pack.h"
#include "engine/recognition/langpack/tunables.h"
#include "host/services/log.h"

namespace zelk {
namespace {

using enum CLASSIFIER_NAME;

int rank_level(const CLASS_CH& answer, int highest = Agreement::lower_rank) {
  return std::clamp(answer.rank + 1, 0, highest);
}

void note_match(const CLASS_CH& answer, Agreement& levels) {
  if (answer.classifier == CSEL) levels.csel = rank_level(answer);
  if (answer.classifier == PCC) levels.pcc = rank_level(answer);
  if (answer.classifier == SISITS) levels.sisits = rank_level(answer, Agreement::first_rank);
  if (answer.classifier == ZPX) levels.zpx = rank_level(answer, Agreement::disagrees);
  if (answer.classifier == AMM) {
    levels.amm = rank_level(answer);
    levels.amm_match = &answer;
  }
}

void note_rival(const CLASS_CH& answer, Agreement& levels) {
  const auto note = [&](CLASSIFIER_NAME classifier, int& level, int dissent) {
    if (answer.classifier == classifier && level == Agreement::silent) level = dissent;
  };
  note(CSEL, levels.csel, answer.is_reject() ? Agreement::silent : Agreement::disagrees);
  note(PCC, levels.pcc, answer.is_reject() ? Agreement::pcc_rejects : Agreement::pcc_disagrees);
  note(SISITS, levels.sisits, Agreement::sisits_disagrees);
  note(ZPX, levels.zpx, Agreement::disagrees);
  note(AMM, levels.amm, Agreement::disagrees);
}

bool amm_rules_out(const CLASS_CH& choice, int amm_rating, const CLUMPGRP& group) {
  if (!group.amm_choice) return false;
  if (amm_rating != amm_has_no_prototype) return group.amm_choice->distance * langpack_amm_as_factor < amm_rating;
  return group.flag(CLUMPGRP_FLAGS::bad_sublines) && LANGPACK::forgiveable_error(&choice, group.top_choice);
}

// 0 when the classifier offers none of the characters.
int best_level(CLASSIFIER_NAME classifier, std::u16string_view characters, const CLUMPGRP& group) {
  for (const CLASS_CH& answer : answers_in(group.choices)) {
    if (answer.classifier == classifier && !is_rejected(answer) && answer.is_any_of(characters))
      return rank_level(answer);
  }
  return 0;
}

}  // namespace

Agreement agreement_on(const CLASS_CH& choice, const CLUMPGRP& group) {
  Agreement levels;
  int best_amm_rating = unset_score;
  for (const CLASS_CH& answer : answers_in(group.choices)) {
    if (is_rejected(answer)) continue;
    if (answer == choice) {
      best_amm_rating = std::min<int>(best_amm_rating, answer.amm_rating);
      note_match(answer, levels);
    } else {
      note_rival(answer, levels);
    }
  }
  if (levels.amm == Agreement::disagrees && amm_rules_out(choice, best_amm_rating, group)) {
    levels.amm = Agreement::amm_rejects;
  }
  return levels;
}

int comb_kcon(const Agreement& levels) {
  return pack_key(comb_dims, {levels.csel, levels.zpx, levels.pcc, levels.sisits, levels.amm});
}

int precomb_kcon(const Agreement& levels) {
  return pack_key(precomb_dims, {levels.csel, levels.pcc != Agreement::silent ? levels.pcc + 3 : levels.zpx});
}

std::string comb_kcon_str(const CLASS_CH& choice, const CLUMPGRP& group) {
  constexpr std::array names{"None", "OK R1", "OK R2+", "Disagree", "Rej"};
  constexpr std::array pcc_names{"None", "OK R1", "OK R2+", "Rej", "Disagree"};
  const Agreement levels = agreement_on(choice, group);
  return formatted("AMM=%s, PCC=%s, ZPX=%s, CSEL=%s", names[levels.amm], pcc_names[levels.pcc], names[levels.zpx],
                   levels.csel == Agreement::silent ? "Rej" : names[levels.csel]);
}

int comb_Il1_kcon(const CLUMPGRP& group) {
  int key = best_level(CSEL, u"Il1", group);
  for (const CLASSIFIER_NAME classifier : {ZPX, PCC, AMM}) {
    for (const char16_t* stroke : {u"I", u"l", u"1"}) key = key * 3 + best_level(classifier, stroke, group);
  }
  return key;
}

int precomb_Il1_kcon(const CLASS_CH& choice, const CLUMPGRP& group) {
  const CLASSIFIER_NAME second = agreement_on(choice, group).pcc == Agreement::silent ? ZPX : PCC;
  return pack_key(precomb_Il1_dims, {best_level(CSEL, u"Il1", group), best_level(second, u"I", group),
                                     best_level(second, u"l", group), best_level(second, u"1", group), second == ZPX});
}

}  // namespace zelk
