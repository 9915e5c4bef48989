// Tells the words of a region's path from specks that were read as words.

#include <algorithm>

#include "engine/geometry/region/region.h"
#include "engine/model/word/word_group.h"
#include "engine/model/word/word_path.h"
#include "engine/recognition/langpack/feature_keys.h"
#include "engine/recognition/langpack/language_pack.h"
#include "engine/recognition/langpack/model_observer.h"
#include "engine/recognition/langpack/words/word_features.h"
#include "host/language/drawn_signs.h"

namespace zelk {
namespace {

INT_THRESHOLD teeout_discard_junk{"teeout_discard_junk", 1};                  // drops words that are noise
INT_THRESHOLD langpack_noise_table_exempt{"langpack_noise_table_exempt", 1};  // but for those in tables
// The least share of noise in the region for that.
FLOAT_THRESHOLD langpack_noise_level_min{"langpack_noise_level_min", 0.0f};

constexpr int bullet_noise_lp = -100;
constexpr int noise_limit = -49321;  // one chance in four of being text

// The reading at `index`, if that exists and lies on the same line as the entry at `own`, next to it.
const WORD_CH* beside(const PARA_CH& path, int own, int index) {
  if (index < 0 || index >= path.grp_count() || !path[index].word) return nullptr;
  const WORDGRP& left = *path[std::min(own, index)].word;
  const WORDGRP& right = *path[std::max(own, index)].word;
  return left.last_break->line == right.first_break->line ? path[index].reading : nullptr;
}

// In fifths.
int sound_share(const WORD_CH& reading, const LANGPACK& model) {
  const ModelTables::JunkClasses& junk = model.tables().junk_chars;
  const auto junk_end = std::ranges::find(junk, ModelTables::no_class);
  int sound = 0;
  int counted = 0;
  for (const GRPNCH& pair : reading.pairs()) {
    if (pair.choice->get_ch() == no_space_char) continue;
    ++counted;
    sound += std::find(junk.begin(), junk_end, model.ch_to_index(*pair.choice)) == junk_end;
  }
  return counted > 0 ? std::min(sound * 5 / counted, 4) : 0;
}

bool is_flat_dash(const WORD_CH& reading, const WORDGRP& word) {
  return reading.grp_count() == 1 && reading.string().starts_with(u'-') && word.box.width() > 2 * word.box.height();
}

// It was told from dirt by its place in a table.
bool stands_for_nothing(const WORD_CH& reading) {
  return std::ranges::all_of(reading.pairs(),
                             [](const GRPNCH& pair) { return pair.group->start->flag(CLUMP_FLAGS::nil_sign); });
}

// Dirt passes for strokes, dots and letters, but seldom for signs of several parts, or for a caret. CSEL does not know
// them all, and for that alone the "≤" of "x ≤ 5", "m^3" and whole lines of fractions would pass for dirt.
bool holds_uncommon_sign(const WORD_CH& reading) {
  constexpr std::u16string_view signs = u"^≤≥≠≈±÷‰№₺₽₴₹½¼¾⅓⅔⅛⅜⅝⅞";
  constexpr int max_distance = 50;  // of PCC's answer; on dirty receipts it is 70 and more
  return std::ranges::any_of(reading.pairs(), [&](const GRPNCH& pair) {
    const CLASS_CH* answer = pair.group->first_choice_of(CLASSIFIER_NAME::PCC);
    const char16_t sign = pair.choice->get_ch();
    return (is_one_of(sign, signs) || is_drawn_sign(sign)) && answer && *answer == *pair.choice &&
           answer->distance <= max_distance;
  });
}

bool is_tabular(const POLY_REGN& region) {
  return region_of_type(region.parent, REGN_TYPE::TABL) || region.justification == JUSTIFICATION::tabular;
}

}  // namespace

int junk_word_kcon(const PARA_CH& path, int index, const LANGPACK& model) {
  const auto [word, reading] = path[index];
  if (!word || !reading) return 0;
  const WORD_CH* previous = beside(path, index, index - 1);
  const WORD_CH* next = beside(path, index, index + 1);
  const WORD_CH* neighbour = next && (!previous || next->word_lp > previous->word_lp) ? next : previous;

  const bool opens_list_item = !previous && is_flat_dash(*reading, *word);
  const auto is_known = [](const WORD_CH* it) { return it && it->source == WordSource::SYS_DICT; };
  const auto is_unrivalled = [](const WORD_CH* it) { return it && it->flag(WORD_CH_FLAGS::unrivalled); };
  return pack_key(junk_dims, {opens_list_item ? 0 : quantize_logprob(reading->worst_ch_lp()),
                              quantize_logprob(reading->worst_seg_lp()), sound_share(*reading, model),
                              length_class(reading->strlen()),
                              neighbour ? quantize_logprob(neighbour->worst_ch_lp()) : 0, is_known(reading), !neighbour,
                              is_known(neighbour), is_unrivalled(reading), is_unrivalled(neighbour)});
}

void LANGPACK::set_noise_conf(const POLY_REGN& region, const PARA_CH& path, int index, float level) const {
  const auto [word, reading] = path[index];
  if (!word || !reading) return;
  const int key = junk_word_kcon(path, index, *this);
  if (model_observer) model_observer->on_reading(WTREE_TYPES::junk, key, *reading);
  reading->noise_lp =
      reading->string() == u"•" ? bullet_noise_lp : word_tree[static_cast<int>(WTREE_TYPES::junk)].ch_to_lp(0, key);
  const bool may_discard = teeout_discard_junk && !word->flag(WORDGRP_FLAGS::fixed) &&
                           level > langpack_noise_level_min && !(langpack_noise_table_exempt && is_tabular(region)) &&
                           !stands_for_nothing(*reading) && !holds_uncommon_sign(*reading);
  word->set_flag(WORDGRP_FLAGS::noise, may_discard && reading->noise_lp <= noise_limit);
}

}  // namespace zelk
