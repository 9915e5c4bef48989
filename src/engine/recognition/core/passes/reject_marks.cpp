// Decides which chosen characters count as rejected.

#include "engine/recognition/core/passes/reject_marks.h"

#include "engine/geometry/region/region.h"
#include "engine/model/word/word_group.h"
#include "engine/model/word/word_path.h"

namespace zelk {
namespace {

// The two classifiers that REJECT_MODE::not_adaptive accepts as witnesses.
bool is_adaptive(const CLASS_CH& choice) {
  return choice.classifier == CLASSIFIER_NAME::STPM || choice.classifier == CLASSIFIER_NAME::AMM;
}

bool is_rejected(const WORDGRP& word, const CLUMPGRP& group, const CLASS_CH& chosen, REJECT_MODE mode) {
  // True if no choice of the candidate both equals the chosen one and passes `counts`.
  const auto none_agrees = [&](auto counts) {
    return std::ranges::none_of(group.choices, [&](const CLASS_CH& other) { return other == chosen && counts(other); });
  };
  switch (mode) {
    case REJECT_MODE::unsettled_words:
      // Judges the word as a whole: all its characters are rejected or none.
      return !word.flag(WORDGRP_FLAGS::done);
    case REJECT_MODE::unconfirmed:
      // Compared by address, since the chosen one would otherwise confirm itself.
      return none_agrees([&](const CLASS_CH& other) { return &other != &chosen; });
    case REJECT_MODE::not_adaptive:
      // Here the chosen one may vouch for itself, if an adaptive classifier made it.
      return none_agrees(is_adaptive);
    default:
      return false;
  }
}

}  // namespace

// The flag is written for each choice whatever the outcome, so a later run replaces the marks of
// an earlier one, and REJECT_MODE::none clears them.
void mark_rejects(const POLY_BASE_ILIST& regions, REJECT_MODE mode) {
  for (const POLY_REGN& region : only<POLY_REGN>(regions)) {
    for (const auto& [word, reading] : region.para()) {
      for (const auto& [group, choice] : reading->pairs())
        choice->set_flag(CLASS_CH_FLAGS::rejected, is_rejected(*word, *group, *choice, mode));
    }
  }
}

}  // namespace zelk
