// Asks the word searches about a string, as if each of its characters had been read beyond doubt.

#include <algorithm>
#include <memory>
#include <string_view>
#include <utility>

#include "engine/geometry/region/region.h"
#include "engine/model/word/word_group.h"
#include "engine/recognition/langpack/language_pack.h"
#include "engine/run/global_info.h"
#include "host/language/character_classes.h"

namespace zelk {
namespace {

// Gives the region one word, with a flawless candidate for each character.
WORDGRP& spell_out(std::u16string_view text, POLY_REGN& region) {
  // One clump for each character and a space to close the row, so "abc" takes four. The last
  // character thus has a next clump to end its group.
  for (std::size_t i = 0; i < text.size(); ++i) region.clumps.emplace_back();
  CLUMP* space = region.clumps.emplace_back();
  space->set_space(CLUMP_SPACE::definite);

  CLUMP* clump = region.clumps.front();
  for (const char16_t ch : text) {
    CLUMPGRP* group = clump->make_clumpgrp(clump->next());
    // A log probability of 0 is certainty, so no character costs the reading anything.
    group->top_choice = group->choices.emplace_back(ch, CLASSIFIER_NAME::RCOMB, 0);
    group->joined_lp = group->broken_lp = group->segmentation_lp = 0;
    group->weight = 1;
    clump = clump->next();
  }

  // The run ends at the space but does not count it. The word refers to clumps and breaks held by
  // the region, which must outlive it.
  WORDBRK* run = region.wordbrks.emplace_back();
  run->first_clump = region.clumps.front();
  run->end_clump = space;
  run->clump_count = static_cast<int>(text.size());
  return *run->make_wordgrp(run, region.wordbrks.emplace_back(), run->box, 1);
}

// The first filled slot decides, from dictionary down to top choice. A digit makes a dictionary
// reading a number, even among letters. The pointer is null only for `unreadable`.
std::pair<WordKind, WORD_CH*> best_kind(const WordPoset& slots, std::u16string_view text) {
  if (WORD_CH* word = slots[WordPoset::dictionary]) {
    if (std::ranges::any_of(text, ChrUIsDigit)) return {WordKind::number, word};
    return {word->is_compound() ? WordKind::compound : WordKind::word, word};
  }
  if (slots[WordPoset::capitals]) return {WordKind::capitals, slots[WordPoset::capitals]};
  if (slots[WordPoset::alphabetic]) return {WordKind::letters, slots[WordPoset::alphabetic]};
  return {slots[WordPoset::top_choice] ? WordKind::other : WordKind::unreadable, slots[WordPoset::top_choice]};
}

}  // namespace

// `best` may be null; otherwise it is emptied first, so it stays null for an empty text or where
// no slot was filled.
WordKind LANGPACK::analyse_word_string(std::u16string_view text, const PFSM_FACTORY* factory,
                                       std::unique_ptr<WORD_CH>* best) const {
  if (best) best->reset();
  if (text.empty()) return WordKind::other;

  POLY_REGN region;
  if (!GlobalInfo::langs.empty()) region.language = GlobalInfo::langs.front();
  WordPoset slots;
  compute_word_poset(spell_out(text, region), region, factory, nullptr, slots);

  const auto [kind, reading] = best_kind(slots, text);
  if (best && reading) {
    // The pairs point to groups and candidates of the local region, which is gone on return, so
    // they are blanked before the reading is handed to the caller. Its pairs must not be followed.
    std::ranges::fill(reading->pairs(), GRPNCH{});
    *best = take_from_list(reading);
  }
  return kind;
}

// Compounds, numbers and words found only as capitals or letters do not count here.
bool LANGPACK::is_word(std::u16string_view text, const PFSM_FACTORY& factory) const {
  return analyse_word_string(text, &factory) == WordKind::word;
}

}  // namespace zelk
