// What the passes of the recognition core share: the page they work on and the ways they walk it.
#pragma once

#include <vector>

#include "engine/geometry/outline/outline_node.h"
#include "engine/model/model_fwd.h"
#include "host/language/correction.h"
#include "host/language/languages.h"

namespace zelk {

class CLASS_MGR;
class PFSM_FACTORY;
class POLY_REGN;
enum class DLG_TYPE;

// Of the debugger's break points between the stages.
inline constexpr DLG_TYPE stage_dialogue{3};

// All that is needed to read and repair the words of one region.
struct WordContext {
  POLY_REGN& region;
  const PFSM_FACTORY& factory;
  CLASS_MGR& classifiers;
};

struct CorePage {
  // With the engine's own classifiers and word machines. Make a new one when the word breaks have changed.
  explicit CorePage(POLY_BASE_ILIST& text_regions);

  WordContext context(POLY_REGN& region) const { return {region, factory, classifiers}; }
  // Sets and reports the progress of a step that runs from `start` to `end` percent and has dealt with `done` words.
  void report_progress(int start, int end, int done) const;
  // Of the noisiest region.
  float noise_level() const;

  POLY_BASE_ILIST& regions;
  const PFSM_FACTORY& factory;
  CLASS_MGR& classifiers;
  int word_breaks;
  LanguageSet languages;
  bool is_small_print;  // as in CPage
};

// Those finally chosen, for the log of corrections. The ones in angle brackets are noise.
std::vector<PrintedWord> words_of(const CorePage& page);

// Notes the progress of the run, and reports it.
void set_progress(int percent);

int count_word_breaks(const POLY_BASE_ILIST& regions);

// The words that the passes work on form a chain through a region: at each break the last word that starts there.
// Null at the end.
WORDGRP* first_chain_word(POLY_REGN& region);
WORDGRP* next_chain_word(const WORDGRP& word);

// Judges each word of the region's chosen path as text or noise.
void set_noise_probs(POLY_REGN& region, float noise_level);

}  // namespace zelk
