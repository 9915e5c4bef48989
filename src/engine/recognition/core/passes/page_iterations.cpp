// The iterations over a page's words, with the vote on the language of each region, and the closing re-classification.

#include "engine/recognition/core/passes/page_iterations.h"

#include <algorithm>
#include <array>
#include <limits>
#include <map>
#include <string>

#include "engine/geometry/region/region.h"
#include "engine/model/word/word_debug.h"
#include "engine/model/word/word_group.h"
#include "engine/recognition/classify/amm/maintenance.h"
#include "engine/recognition/classify/registry.h"
#include "engine/recognition/core/passes/quote_fix.h"
#include "engine/recognition/core/strategy/dictionary_watch.h"
#include "engine/recognition/core/strategy/word_strategy.h"
#include "engine/recognition/core/word_path_search.h"
#include "engine/recognition/langpack/ambiguity_search.h"
#include "engine/recognition/langpack/language_pack.h"
#include "engine/run/global_info.h"
#include "host/base/histogram.h"
#include "host/services/log.h"

namespace zelk {
namespace {

INT_THRESHOLD paws_max_iterations{"paws_max_iterations", 10, {0, 1000}};  // rounds over the page
INT_THRESHOLD paws_lang_vote_iterations{
    "paws_lang_vote_iterations", 4, {0, 1000}};                    // then the page decides for its regions
INT_THRESHOLD paws_lang_min_words{"paws_lang_min_words", 10};      // fewer words do not decide a region's language
FLOAT_THRESHOLD paws_lang_ratio{"paws_lang_ratio", 10.0f};         // nor does a smaller lead
INT_THRESHOLD paws_build_amm_tree{"paws_build_amm_tree", 0};       // speeds up the search for learnt glyphs
INT_THRESHOLD paws_reclassify{"paws_reclassify", 0};               // also the settled words
INT_THRESHOLD paws_keep_done_score{"paws_keep_done_score", -358};  // a settled word that reads worse is taken up again

constexpr std::array percent_by_iteration = {10, 6, 3, 2, 1, 1, 1, 1};
constexpr int reclassify_start_percent = 65;
constexpr int reclassify_end_percent = 85;

std::optional<LANGUAGES> clear_winner(HISTOGRAM& votes) {
  const int winner = votes.mode();
  const int count = votes.count(winner);
  votes.add(winner, -count);
  const auto runner_up = static_cast<float>(votes.empty() ? 0 : votes.count(votes.mode()));
  if (count <= paws_lang_min_words || static_cast<float>(count) <= runner_up * paws_lang_ratio) return std::nullopt;
  return static_cast<LANGUAGES>(winner);
}

// The English words on a Greek page do not make it English.
bool is_language_of_page(std::optional<LANGUAGES> language) {
  return language && std::ranges::count(GlobalInfo::langs, *language) > 0;
}

std::optional<int> best_total(WORDGRP& word) {
  return word.hypotheses.empty() ? std::nullopt : std::optional(LANGPACK::total_score(*word.hypotheses.front()));
}

class Iteration {
 public:
  Iteration(const CorePage& page, int base_percent, int percent)
      : page_(page), base_percent_(base_percent), percent_(percent) {}

  // False when it was cancelled.
  bool run_region(POLY_REGN& region) {
    langpack.set_current_lang(region.language);
    HISTOGRAM word_languages(0, language_count);
    for (WORDGRP* word = first_chain_word(region); word; word = next_chain_word(*word)) {
      if (!word->flag(WORDGRP_FLAGS::done)) {
        work_on(*word, page_.context(region));
      } else if (const WORD_CH* best = word->hypotheses.front(); best && is_language_of_page(best->language)) {
        word_languages.add(number_of(*best->language));
        page_word_languages_.add(number_of(*best->language));
      }
      advance_progress();
      if (GlobalInfo::cancel) return false;
    }
    if (!region.language && !word_languages.empty()) region.language = clear_winner(word_languages);
    if (region.language) region_languages_.add(number_of(*region.language), region.wordbrks.size());
    has_undecided_region_ |= !region.language;
    return true;
  }

  // On a Russian page full of English terms no region has a clear winner, yet the page is not English.
  void impose_dominant_language() const {
    const LANGUAGES first = GlobalInfo::langs.empty() ? LANGUAGES::english : GlobalInfo::langs.front();
    const HISTOGRAM& votes = region_languages_.empty() ? page_word_languages_ : region_languages_;
    const LANGUAGES dominant = votes.empty() ? first : static_cast<LANGUAGES>(votes.mode());
    for (POLY_REGN& region : only<POLY_REGN>(page_.regions)) region.language = region.language.value_or(dominant);
  }

  bool wants_another() const {
    return (has_open_word_ && has_moving_word_) || (has_undecided_region_ && !region_languages_.empty());
  }

 private:
  void work_on(WORDGRP& word, const WordContext& context) {
    const auto waits = [&] { return word.water.state() == WATER_STATE::nothing_to_repair; };
    const std::optional<int> old_total = best_total(word);
    if (!word.flag(WORDGRP_FLAGS::fixed)) recognize_word(waits(), word, context);
    const bool is_done = word.flag(WORDGRP_FLAGS::done);
    has_open_word_ |= !is_done;
    // A word that was cut in this round may read better at once, but is finished in the next. On a page where all
    // others are settled, "first" would stay "fkst".
    has_moving_word_ |= is_done || best_total(word) != old_total || waits();
  }

  void advance_progress() {
    const int percent = base_percent_ + percent_ * ++words_seen_ / std::max(1, page_.word_breaks);
    if (percent_ != 0 && percent > GlobalInfo::progress) set_progress(percent);
  }

  const CorePage& page_;
  int base_percent_;
  int percent_;
  int words_seen_ = 0;
  bool has_open_word_ = false;
  bool has_moving_word_ = false;
  bool has_undecided_region_ = false;
  HISTOGRAM region_languages_{0, language_count};  // weighted by their word breaks
  HISTOGRAM page_word_languages_{0, language_count};
};

// What a settled word read before it was taken up again.
struct SettledReading {
  std::u16string text;
  int word_lp;
};
using SettledReadings = std::map<const WORDGRP*, SettledReading>;

struct OldReadings {
  SettledReadings settled;
  std::map<const WORDGRP*, std::u16string> from_dictionary;  // of all words that are classified again
};

void reopen_if_doubtful(WORDGRP& word, SettledReadings& reopened) {
  WordPoset slots;
  LANGPACK::collect_word_poset(word, slots);
  langpack.value_word_poset(slots, WTREE_TYPES::final, word);
  langpack.order_word_poset(word.hypotheses);
  const WORD_CH* best = word.hypotheses.front();
  if (best && !word.flag(WORDGRP_FLAGS::noise) && best->word_lp >= paws_keep_done_score) return;
  word.set_flag(WORDGRP_FLAGS::done, false);
  if (best) reopened[&word] = {best->string(), best->word_lp};
}

// By now AMM knows the page, but it may know only one of two letters of like shape: on a page with many a "j", the only
// "John" would end as "john". So a reading that is worth less than the old one does not replace it.
void keep_better_reading(WORDGRP& word, const SettledReading& old) {
  const WORD_CH* best = word.hypotheses.front();
  if (!best || best->string() == old.text || best->word_lp >= old.word_lp) return;
  const auto same = std::ranges::find(word.hypotheses, old.text, &WORD_CH::string);
  if (!same) return;
  same->word_lp = best->word_lp;
  word.hypotheses.push_front(take_from_list(&*same));
}

bool offer_double_r(const WORD_CH& reading) {
  bool has_n = false;
  for (const auto& [group, choice] : reading.pairs()) {
    if (!choice || !choice->is(u'n') || has_clear_shape(*group)) continue;
    offer_look_alike(*group, u"rr");
    has_n = true;
  }
  return has_n;
}

// Classifying a candidate again drops what it was only said to resemble: "Harry" would end as "Hany". `known` is what
// the dictionaries made of the word before, if anything. To offer all look-alikes to the other words would do harm, as
// most are names: "yearmon" would become "yeoman".
void recover_look_alikes(WORDGRP& word, const std::u16string* known, const CorePage& page, POLY_REGN& region) {
  if (word.hypotheses.empty() || word.hypotheses.front()->from_dictionary()) return;
  const WORD_CH& best = *word.hypotheses.front();
  const std::u16string text = best.string();
  if (known && !std::ranges::find(word.hypotheses, *known, &WORD_CH::string)) {
    ambig_best_path(best);
  } else if (!offer_double_r(best)) {
    return;
  }
  watch_dict(word, page.factory, nullptr, WTREE_TYPES::final, region);

  const WORD_CH* found = word.hypotheses.front();
  const bool is_word = found && (known ? found->string() == *known : found->from_dictionary());
  if (!is_word) keep_better_reading(word, {text, std::numeric_limits<int>::max()});
}

// These two answer false when they were cancelled.
bool reclassify_doubtful_words(const CorePage& page, POLY_REGN& region, int& words_seen, OldReadings& old) {
  for (WORDGRP* word = first_chain_word(region); word; word = next_chain_word(*word)) {
    if (word->flag(WORDGRP_FLAGS::fixed)) continue;
    if (word->flag(WORDGRP_FLAGS::done)) reopen_if_doubtful(*word, old.settled);
    if (!word->flag(WORDGRP_FLAGS::done)) {
      const WORD_CH* best = word->hypotheses.front();
      if (best && best->from_dictionary()) old.from_dictionary[word] = best->string();
      page.classifiers.clean_adaptive_classify(*word, region);
    }
    page.report_progress(reclassify_start_percent, reclassify_end_percent, ++words_seen);
    if (GlobalInfo::cancel) return false;
  }
  return true;
}

bool reclassify_all_runs(const CorePage& page, POLY_REGN& region, int& words_seen, OldReadings& /*old*/) {
  for (WORDBRK& run : region.wordbrks) {
    WORDGRP* word = run.words.front();
    if (word && !word->flag(WORDGRP_FLAGS::fixed)) page.classifiers.clean_adaptive_classify(*word, region);
    page.report_progress(reclassify_start_percent, reclassify_end_percent, ++words_seen);
    if (GlobalInfo::cancel) return false;
  }
  return true;
}

bool needs_last_reading(const WORDGRP& word) {
  if (paws_reclassify) return !word.flag(WORDGRP_FLAGS::fixed);
  return word.hypotheses.empty() || !word.flags.has_any({WORDGRP_FLAGS::fixed, WORDGRP_FLAGS::done});
}

}  // namespace

bool paws_iteration(const CorePage& page, IterationState& state) {
  if (state.iteration > 0) {
    show_brk(3, formatted("Iteration%d", state.iteration - 1).c_str(),
             formatted("Iteration%d", state.iteration).c_str(), stage_dialogue);
  }
  const int percent = state.iteration < std::ssize(percent_by_iteration) ? percent_by_iteration[state.iteration] : 0;
  Iteration iteration(page, state.progress_base, percent);
  for (POLY_REGN& region : only<POLY_REGN>(page.regions)) {
    if (!iteration.run_region(region)) return false;
  }
  page.classifiers.complete_adaption();
  state.progress_base += percent;
  if (++state.iteration >= paws_lang_vote_iterations) iteration.impose_dominant_language();
  return state.iteration < paws_max_iterations && iteration.wants_another();
}

void reclassify_words(const CorePage& page) {
  const float noise_level = page.noise_level();
  const auto reclassify = paws_reclassify ? reclassify_all_runs : reclassify_doubtful_words;
  int words_seen = 0;
  for (POLY_REGN& region : only<POLY_REGN>(page.regions)) {
    langpack.set_current_lang(region.language);
    if (!paws_reclassify) set_noise_probs(region, noise_level);
    OldReadings old;
    if (!reclassify(page, region, words_seen, old)) return;
    for (WORDBRK& run : region.wordbrks) {
      for (WORDGRP& word : run.words) {
        if (!needs_last_reading(word)) continue;
        watch_dict(word, page.factory, nullptr, WTREE_TYPES::final, region);
        const auto known = old.from_dictionary.find(&word);
        recover_look_alikes(word, known != old.from_dictionary.end() ? &known->second : nullptr, page, region);
        if (const auto settled = old.settled.find(&word); settled != old.settled.end())
          keep_better_reading(word, settled->second);
        debug_word(word, region);
      }
    }
    top_choice_search(region);
  }
  curl_path_quotes(page);
}

void finish_iterations(const CorePage& page) {
  if (amm_show_samples) mm_show_protos();
  if (paws_build_amm_tree) {
    mm_build_tree();
    mm_draw_tree();
  }
  show_brk(2, "Iterations", "Fix QuotesC", stage_dialogue);
  fix_quotes_c(page);
  show_brk(2, "Fix QuotesC", "Reclassify", stage_dialogue);
  reclassify_words(page);
}

void paws(const CorePage& page) {
  IterationState state;
  while (paws_iteration(page, state)) continue;
  if (!GlobalInfo::cancel) finish_iterations(page);
}

}  // namespace zelk
