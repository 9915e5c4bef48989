// Has the language pack read a word, and cuts the word's clumps to fit what the dictionaries made of it.

#include "engine/recognition/core/strategy/dictionary_watch.h"

#include "engine/model/clump/lattice_choices.h"
#include "engine/model/word/word_group.h"
#include "engine/recognition/chop/chop_manager.h"
#include "engine/recognition/langpack/language_pack.h"

namespace zelk {

int watch_dict_plain(WORDGRP& word, const PFSM_FACTORY& factory, const char* wildcards, WTREE_TYPES stage,
                     POLY_REGN& region) {
  LANGPACK::sort_groups_by_prob(word);
  WordPoset slots;
  word.dictionary_count = langpack.compute_word_poset(word, region, &factory, wildcards, slots);
  langpack.value_word_poset(slots, stage, word);
  langpack.order_word_poset(word.hypotheses);
  return word.dictionary_count;
}

std::vector<GRPNCH> open_proposals(const WORDGRP& word) {
  std::vector<GRPNCH> proposals;
  for (const WORD_CH& reading : word.hypotheses) {
    if (!reading.from_dictionary()) continue;
    for (const GRPNCH& pair : reading.pairs()) {
      const bool is_open = is_proposal(*pair.choice) && !pair.choice->flag(CLASS_CH_FLAGS::chop_tried);
      if (is_open && std::ranges::count(proposals, pair.choice, &GRPNCH::choice) == 0) proposals.push_back(pair);
    }
  }
  return proposals;
}

bool chop_for_proposals(WORDGRP& word, POLY_REGN& region) {
  // A chop may replace the candidates and choices that the readings point to.
  struct Request {
    std::u16string text;
    CLUMP* first;
    CLUMP* end;
  };
  std::vector<Request> requests;
  for (const auto& [group, choice] : open_proposals(word)) {
    choice->set_flag(CLASS_CH_FLAGS::chop_tried);
    requests.push_back({choice->safe_get_str(), group->start, group->end});
  }
  for (const auto& [text, first, end] : requests)
    chop_mgr.chop_for_string(text, first, end, word.first_break->font, region);
  return !requests.empty();
}

int watch_dict(WORDGRP& word, const PFSM_FACTORY& factory, const char* wildcards, WTREE_TYPES stage,
               POLY_REGN& region) {
  watch_dict_plain(word, factory, wildcards, stage, region);
  if (word.hypotheses.empty()) return no_reading;
  if (word.dictionary_count == 0) return 0;

  if (chop_for_proposals(word, region)) {
    langpack.update_and_prune(word, region);
    watch_dict_plain(word, factory, nullptr, WTREE_TYPES::precore, region);
    if (word.hypotheses.empty()) return no_reading;
  }
  word.set_flag(WORDGRP_FLAGS::changed, false);
  return word.dictionary_count;
}

}  // namespace zelk
