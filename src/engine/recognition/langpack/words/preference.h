#pragma once

#include <algorithm>

#include "engine/model/word/hypothesis.h"

namespace zelk {

// Values `meant` at least as highly as the misreading, which then cannot win.
inline void prefer_to_misreading(WORD_CH& meant, WORD_CH& misreading) {
  const int gain = std::max(misreading.word_lp - meant.word_lp, 0);
  meant.word_lp += gain;
  meant.confidence += gain;
  constexpr int loss = 300000;
  misreading.word_lp -= loss;
  misreading.confidence -= loss;
}

}  // namespace zelk
