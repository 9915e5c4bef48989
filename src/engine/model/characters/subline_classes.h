// On which of a text line's four sublines the top and the bottom of each character lie.
#pragma once

#include <cstdint>

#include "engine/model/characters/character_tables.h"
#include "host/base/flags.h"

namespace zelk {

// Several bits for one edge span a range: the edge may lie anywhere between the highest and the lowest of them.
enum class SublineBit {
  bottom_on_descender = 0,
  bottom_on_baseline = 1,
  bottom_on_x_line = 2,
  bottom_on_top_line = 3,
  top_on_descender = 4,
  top_on_baseline = 5,
  top_on_x_line = 6,
  top_on_top_line = 7,
  bottom_mid_x_band = 8,     // midway between x-line and baseline
  bottom_mid_descender = 9,  // midway between baseline and descender line
  top_mid_x_band = 12,       // midway between x-line and baseline
  top_mid_ascender = 14,     // midway between top line and x-line
};
using SublineClass = Flags<SublineBit, std::uint16_t>;

// The bits that make up a character's bottom code and its top code.
inline constexpr SublineClass subline_bottom_bits = SublineClass::from_bits(0x030F);
inline constexpr SublineClass subline_top_bits = SublineClass::from_bits(0x50F0);

// Where the character lies in most faces. Empty for codes without ink and from `ravlin_latin_count` on.
SublineClass _xsubl(Ravlin code);

// The lines that the code or any of its look-alikes in the language reaches, without the midway bits.
SublineClass _xsublambiginlang(Ravlin code, RavlinLanguage language, CharacterSet set);

}  // namespace zelk
