// Converts between choices, which hold Unicode, and the Ravlin codes of the character tables.
#pragma once

#include <optional>

#include "engine/model/characters/ravlin.h"
#include "engine/model/choice/classifier_name.h"
#include "engine/model/model_fwd.h"

namespace zelk {

struct RavlinChrConv {
  struct Converted {
    Ravlin code = Ravlin::null;  // the reject for a character without a code below `ravlin_indexed_count`
    int remaining = 0;           // characters of the choice after those converted
  };

  // Sets the choice's string; a ligature is spelt out, and an unassigned code gives the reject.
  static void Ravlin2CLASS_CH(Ravlin code, CLASS_CH& choice);

  // The character at `position`. With `ligatures`, a string that ends in a ligature from there gives that one code.
  static Converted CLASS_CH2Ravlin(const CLASS_CH& choice, int position = 0, bool ligatures = false);

  // Inserts a new choice for the code at its place in the list.
  static void InsertChoices(CLASS_CH_LIST& list, Ravlin code, int score, CLASSIFIER_NAME classifier);
};

// Single characters, by code page 21 alone.
std::optional<char16_t> ChrConvFromRavlin2Unicode(Ravlin code);
std::optional<Ravlin> ChrConvFromUnicode2Ravlin(char16_t character);

}  // namespace zelk
