// The identifiers of the classifiers, and of the other makers of choices.
#pragma once

#include <cstdint>

namespace zelk {

// The order matters: it breaks ties between choices, and trained files store the numbers.
enum class CLASSIFIER_NAME : std::uint8_t {
  CSEL,
  PCC,
  SISITS,
  ZPX,
  STPM,
  AMM,
  OLC,
  SYSTEM,
  WILDCARD,
  AMBI,
  GROUNDTRUTH,
  UNKNOWN,
  RCOMB,   // the language pack's combination of all answers
  RCOMBA,  // the same, with the adaptive classifier's rating
  PDF,
  ARABIC,
  COUNT,
};

inline constexpr int classifier_count = static_cast<int>(CLASSIFIER_NAME::COUNT);

const char* classifier_label(CLASSIFIER_NAME classifier);

}  // namespace zelk
