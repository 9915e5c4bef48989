// Features that the keys of the word trees and of the junk tree share.
#pragma once

#include <algorithm>

#include "engine/model/word/hypothesis.h"

namespace zelk {

inline int length_class(int length) { return std::clamp(length, 1, 7) - 1; }

inline bool is_compound_like(const WORD_CH& reading) {
  return reading.word_class > WordClass::INT_DICT && reading.word_class != WordClass::PURENUM;
}

}  // namespace zelk
