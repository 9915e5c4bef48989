// The sets of characters by their shape, and their numbering.

#include "engine/style/letters/letter_traits.h"

namespace zelk::style {
namespace {

// The accent has to come off first, because `is_among` finds only codes below 128.
bool has_base_among(Ravlin code, std::string_view ascii) { return is_among(_xaccent(code).base, ascii); }

struct CodeRange {
  int first;
  int last;
};

// The classes are counted through these ranges of Ravlin codes.
constexpr CodeRange classed_codes[] = {
    {'0', '9'},     {'A', 'Z'},     {'a', 'z'},     {0x80, 0x81},   {0x84, 0x86},   {0xE0, 0xE7},   {0xF8, 0xFB},
    {0x103, 0x10A}, {0x10F, 0x112}, {0x123, 0x124}, {0x129, 0x12C}, {0x133, 0x134}, {0x14D, 0x152}, {0x159, 0x15A},
    {0x171, 0x171}, {0x176, 0x17D}, {0x182, 0x182}, {0x19D, 0x1A2}, {0x1AB, 0x1AC}, {0x1C9, 0x1CA},
};

}  // namespace

bool spans_cap_height(Ravlin code) { return has_base_among(code, "ABCDEFGHIKLMNOPRSTUVWXYZ!?"); }
bool is_tall_and_broad(Ravlin code) { return has_base_among(code, "ABCDEFGHKLMNOPRSTUVWXYZf?"); }
bool reaches_top_line(Ravlin code) { return is_tall_and_broad(code) || has_base_among(code, "bdhk"); }
// Takes the code as it is, since an accent would lift the letter above the x-height.
bool spans_x_height(Ravlin code) { return is_among(code, "acemnorsuvwx"); }
bool is_case_ambiguous(Ravlin code) { return has_base_among(code, "cosuvwxzpyCOPSTUVWXYZ0ilI1"); }

std::optional<int> character_class(Ravlin code) {
  const int number = number_of(code);
  int classes_before = 0;
  for (const auto [first, last] : classed_codes) {
    // The classes run on from range to range: "A" follows the ten digits as 10, "a" is 36 and 0x80
    // is 62. The ranges add up to 127, which `character_class_count` must match. Widening a range
    // shifts all the classes after it.
    if (number >= first && number <= last) return classes_before + number - first;
    classes_before += last - first + 1;
  }
  // A code between the ranges, such as ":", has no class.
  return std::nullopt;
}

CharacterKind char_kind(Ravlin code) {
  if (is_letter(code)) return CharacterKind::letter;
  if (is_digit(code)) return CharacterKind::digit;
  return code == Ravlin::reject || is_among(code, "/:") ? CharacterKind::joining_sign : CharacterKind::other;
}

}  // namespace zelk::style
