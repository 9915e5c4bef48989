// Adds "g" beside "q", "y" beside "v" and "p" beside a "D" that does not fit its line.

#include "engine/recognition/langpack/choices/descender_alternatives.h"

#include "engine/model/choice/choice_order.h"
#include "engine/model/clump/lattice_choices.h"
#include "engine/model/word/word_group.h"
#include "engine/recognition/langpack/language_pack.h"

namespace zelk {
namespace {

char16_t descending_twin(const CLASS_CH& choice) {
  // A "q" or "v" always has a twin, but a "D" only if it was flagged as not fitting the line.
  if (choice.is(u'q')) return u'g';
  if (choice.is(u'v')) return u'y';
  return choice.is(u'D') && choice.flag(CLASS_CH_FLAGS::bad_sublines) ? u'p' : null_char;
}

const CLASS_CH* last_choice_of(const CLUMPGRP& group, CLASSIFIER_NAME classifier) {
  for (auto it = group.choices.last(); it; --it) {
    if (it->classifier == classifier) return it.get();
  }
  return nullptr;
}

// As if a classifier had given it as its least answer.
CLASS_CH* add_answer(CLUMPGRP& group, char16_t ch) {
  // ZPX is the preferred model and CSEL the substitute. With no answer from either there is
  // nothing to copy, and the caller then adds no combined choice.
  const CLASS_CH* model = last_choice_of(group, CLASSIFIER_NAME::ZPX);
  if (!model) model = last_choice_of(group, CLASSIFIER_NAME::CSEL);
  if (!model) return nullptr;
  auto answer = std::make_unique<CLASS_CH>(*model);
  answer->set_ch(ch);
  // A copy of the classifier's first answer must not tie with it: rank 0 at distance 40 becomes
  // rank 1 at 41. A model of lower rank is copied with rank and distance unchanged.
  if (answer->rank == 0) {
    answer->rank = 1;
    if (answer->distance < worst_measured_distance) ++answer->distance;
  }
  return insert_choice_into_poset(std::move(answer), group.choices);
}

void add_combined_choice(CLUMPGRP& group, const CLASS_CH& answer, int font, const POLY_REGN& region) {
  const CLASSIFIER_NAME maker = group.test_and_set_amm_seg() ? CLASSIFIER_NAME::RCOMBA : CLASSIFIER_NAME::RCOMB;
  const int lp = langpack.auto_cls_lp(group, answer, LANGPACK::combiner_for_group(group));
  auto combined = std::make_unique<CLASS_CH>(answer, maker, lp);
  // wseg_lp answers in finer steps than a choice stores, hence the division by lp_unit.
  combined->slp = static_cast<std::int16_t>(langpack.wseg_lp(group, *combined, font, region) / CLASS_CH::lp_unit);
  insert_choice_into_poset(std::move(combined), group.choices);
}

}  // namespace

bool add_descender_alternatives(CLUMPGRP& group, int font, const POLY_REGN& region) {
  bool added = false;
  for (const CLASS_CH& choice : group.choices) {
    const char16_t twin = descending_twin(choice);
    // The list grows during the loop, but g, y and p have no twins themselves. A "q" from two
    // classifiers adds just one "g", because the second finds it here.
    if (twin == null_char || choice_starting_with(group, twin)) continue;
    if (const CLASS_CH* answer = add_answer(group, twin)) {
      add_combined_choice(group, *answer, font, region);
      added = true;
    }
  }
  return added;
}

bool add_word_descender_alternatives(WORDGRP& word, const POLY_REGN& region) {
  bool added = false;
  for (CLUMP& clump : word.clumps()) {
    for (CLUMPGRP& group : clump.groups) added |= add_descender_alternatives(group, word.first_break->font, region);
  }
  return added;
}

}  // namespace zelk
