// One state of the Viterbi search over a word, kept on the clump at which its path has arrived.
#pragma once

#include "engine/model/model_fwd.h"

namespace zelk {

struct VIT_STATE : DLIST_PTR {
  char16_t first_key;  // the two characters that the path ends with
  char16_t second_key;
  int steps;
  int pending_weight;
  float score;
  VIT_STATE* previous;  // null at the start of a path
  CLASS_CH* choice;
  CLUMPGRP* group;

  VIT_STATE(char16_t first_key, char16_t second_key, int steps, int pending_weight, VIT_STATE* previous,
            CLASS_CH* choice, CLUMPGRP* group, float score)
      : first_key(first_key),
        second_key(second_key),
        steps(steps),
        pending_weight(pending_weight),
        score(score),
        previous(previous),
        choice(choice),
        group(group) {}
};

}  // namespace zelk
