// The Brek code: an 8-bit character code, extended by codes that each stand for a set of confusable characters.
// Offered to the host; the engine itself does not use it.
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "engine/model/characters/ravlin.h"
#include "engine/model/choice/classifier_name.h"
#include "engine/model/model_fwd.h"

namespace zelk {

enum class Brek : std::uint16_t { none = 0, first_non_ascii = 128, first_ambiguity = 256 };

struct BrekChrConv {
  // The characters of the codes from 128 on; 0 where there is none.
  static const std::array<char16_t, 128> d_Unicode;
  // The codes of the characters from U+0080 to U+00FF.
  static const std::array<Brek, 128> d_Brek;
  // The characters of each ambiguity code.
  static const std::array<std::string_view, 56> ambig_strs;

  // Both give `Brek::none` for what has no code.
  static Brek Ravlin2Brek(Ravlin code);
  static Brek CLASS_CH2Brek(const CLASS_CH& choice);

  // One choice for each character that the code stands for.
  static void InsertChoices(CLASS_CH_LIST& list, Brek code, int score, CLASSIFIER_NAME classifier);

  // The ambiguity codes that contain the character, in ascending order.
  static std::vector<Brek> GetResolve(char16_t character);
};

// The bytes that stand for a character in output: its Brek code, or else those of the characters that spell it.
// Empty when it has neither.
std::string xchar2ochar(Ravlin code);

}  // namespace zelk
