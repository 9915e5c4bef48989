// Keeps the removed choices that a reading may still point to.

#include "engine/recognition/langpack/choices/retired_choices.h"

#include "engine/model/clump/candidate.h"

namespace zelk {
namespace {

CLASS_CH_LIST retired_choices;

}  // namespace

void retire_choice(CLUMPGRP& group, CLASS_CH& choice) {
  if (choice.flag(CLASS_CH_FLAGS::used_in_word) && &choice != group.top_choice && &choice != group.amm_choice) {
    retired_choices.push_back(take_from_list(&choice));
  } else {
    group.erase_choice(&choice);
  }
}

void release_retired_choices() { retired_choices.clear(); }

}  // namespace zelk
