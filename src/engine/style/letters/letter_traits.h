// What the style pass knows about a character before it has seen the glyph. An accented letter counts as its base
// letter, except that it does not end at the x-height.
#pragma once

#include <optional>
#include <string_view>

#include "engine/model/characters/character_tables.h"

namespace zelk::style {

constexpr bool is_among(Ravlin code, std::string_view ascii) {
  return number_of(code) < 128 && ascii.find(static_cast<char>(code)) != std::string_view::npos;
}

inline bool is_digit(Ravlin code) { return _Xtype(code).has(CharType::digit); }
inline bool is_lower(Ravlin code) { return _Xtype(code).has(CharType::lower); }
inline bool is_upper(Ravlin code) { return _Xtype(code).has(CharType::upper); }
inline bool is_letter(Ravlin code) { return _Xtype(code).has_any(letter_types); }
inline bool is_alphanumeric(Ravlin code) { return _Xtype(code).has_any(alphanumeric_types); }
inline bool is_punctuation(Ravlin code) { return _Xtype(code).has(CharType::punctuation); }
// One upright stroke, which fills its box whatever its weight.
constexpr bool is_single_stem(Ravlin code) { return is_among(code, "Iil"); }

// Stands on the baseline and reaches the cap line.
bool spans_cap_height(Ravlin code);
// Is at least as high as a capital, and more than a stroke wide.
bool is_tall_and_broad(Ravlin code);
// Reaches the cap line or the ascender line, and is more than a stroke wide.
bool reaches_top_line(Ravlin code);
bool spans_x_height(Ravlin code);
// Looks like a character of another height, so that its height proves little.
bool is_case_ambiguous(Ravlin code);

// The digits, the letters and the common accented letters are numbered, for tables with an entry to each.
inline constexpr int character_class_count = 127;
std::optional<int> character_class(Ravlin code);

enum class CharacterKind { other, joining_sign, letter, digit };
CharacterKind char_kind(Ravlin code);

}  // namespace zelk::style
