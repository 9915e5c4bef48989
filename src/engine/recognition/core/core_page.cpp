// The measures of a page and the walks over its words that several passes need.

#include "engine/recognition/core/core_page.h"

#include <algorithm>

#include "engine/geometry/region/region.h"
#include "engine/model/word/word_group.h"
#include "engine/model/word/word_path.h"
#include "engine/recognition/classify/registry.h"
#include "engine/recognition/langpack/dictionary_manager.h"
#include "engine/recognition/langpack/language_pack.h"
#include "engine/run/global_info.h"
#include "host/page/page.h"

namespace zelk {
namespace {

// Passes over breaks at which no word starts. A break without a first clump ends the chain, as
// does the end of the list.
WORDGRP* chain_word_from(WORDBRK* run) {
  while (run && run->first_clump && run->words.empty()) run = run->next();
  return run && run->first_clump ? run->words.back() : nullptr;
}

}  // namespace

// The word breaks are counted once, here, and the count later serves as the whole in
// report_progress.
CorePage::CorePage(POLY_BASE_ILIST& text_regions)
    : regions(text_regions),
      factory(dict_mgr.factory()),
      classifiers(class_mgr),
      word_breaks(count_word_breaks(text_regions)),
      is_small_print(GlobalInfo::thePage && GlobalInfo::thePage->IsSmallPrint()) {
  for (const LANGUAGES language : GlobalInfo::langs) languages.insert(language);
}

std::vector<PrintedWord> words_of(const CorePage& page) {
  std::vector<PrintedWord> words;
  for (const POLY_REGN& region : only<POLY_REGN>(page.regions)) {
    for (const auto& [word, reading] : region.para()) {
      // Entries of the path that lack a word or a reading are left out of the log.
      if (!word || !reading) continue;
      const std::u16string& text = reading->string();
      words.push_back({word->flag(WORDGRP_FLAGS::noise) ? u"<" + text + u">" : text, word->box});
    }
  }
  return words;
}

void CorePage::report_progress(int start, int end, int done) const {
  // The spacing fixes add breaks that were not counted.
  set_progress(done < word_breaks ? start + (end - start) * done / word_breaks : end);
}

// Starts from 0, so a page without text regions counts as free of noise.
float CorePage::noise_level() const {
  float level = 0;
  for (const POLY_REGN& region : only<POLY_REGN>(regions)) level = std::max(level, region.tiny_outline_rate);
  return level;
}

void set_progress(int percent) {
  GlobalInfo::progress = percent;
  GlobalInfo::tarvo_progress(percent);
}

int count_word_breaks(const POLY_BASE_ILIST& regions) {
  int count = 0;
  for (const POLY_REGN& region : only<POLY_REGN>(regions)) count += region.wordbrks.size();
  return count;
}

WORDGRP* first_chain_word(POLY_REGN& region) { return chain_word_from(region.wordbrks.front()); }

// Goes on from the break where the word ends, so words that start inside it are passed over.
WORDGRP* next_chain_word(const WORDGRP& word) { return chain_word_from(word.end_break); }

void set_noise_probs(POLY_REGN& region, float noise_level) {
  for (int i = 0; i < region.para().grp_count(); ++i) langpack.set_noise_conf(region, region.para(), i, noise_level);
}

}  // namespace zelk
