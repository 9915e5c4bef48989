// What a script knows of one character. A code is a byte of the script's code page, or a ligature from 256 on.
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <vector>

#include "host/base/flags.h"

namespace zelk {

inline constexpr int zpx_code_count = 277;
inline constexpr int zpx_first_character = 6;  // lower codes are verdicts of the classifier
inline constexpr int zpx_first_ligature = 256;
inline constexpr int zpx_reject_code = 2;  // a network's answer for what is no character
inline constexpr int zpx_lower_verdict_code = 4;
inline constexpr int zpx_upper_verdict_code = 5;

constexpr int zpx_code_of(char byte) { return static_cast<unsigned char>(byte); }

enum class ZpxClass {
  leading_only = 0,  // offered only at the context's position, unless it has one of the `anywhere` classes
  inner = 1,
  trailing = 2,
  standalone = 6,
  capital = 11,
  small_letter = 12,
  digit = 13,
  punctuation = 14,
  excluded_variant = 17,
  recognisable = 18,
};
using ZpxClasses = Flags<ZpxClass>;
inline constexpr ZpxClasses zpx_letters{ZpxClass::capital, ZpxClass::small_letter};

enum class ZpxTrait {
  several_parts = 0,
  in_code_list = 9,
};

// Which other readings a match brings along. The components have the same flags.
enum class ZpxAlternate {
  components = 1,
  related_code = 2,
  code_list = 3,
  marked_run_list = 4,
  two_letters = 5,
  digit_like = 6,
  first_marked = 7,
  disabled = 12,
};
using ZpxAlternates = Flags<ZpxAlternate, std::uint16_t>;

struct ZpxComponent {
  int text = 0;  // number in the engine's text list
  ZpxAlternates flags;
};

// The file's three mark words are `traits`, `caller_marks` and `alternates`, in this order.
struct ZPX_SHAPE_RECORD {
  static constexpr int name_size = 15;
  static constexpr int max_components = 10;

  int code = 0;
  char16_t unicode = 0;
  int unused_word = 0;  // kept as it stands in the file
  int related_code = 0;
  std::array<int, 2> composition{};
  int accent_family = 0;
  int accent_class = 0;
  std::string name = "unnamed";  // of a ligature: its letters
  Flags<ZpxTrait, std::uint16_t> traits{};
  int value = 0;  // offered to callers, like the next one; the engine reads neither
  int caller_marks = 0;
  ZpxAlternates alternates{};
  ZpxClasses classes{};
  std::vector<ZpxComponent> components{};
  int export_code = 0;
  int extra_value = 0;  // nor this
  int weight = 1;
};

namespace zpx_accent {
enum Class {
  none = 0,
  acute = 1,
  double_acute = 2,
  breve = 3,
  caron = 4,
  cedilla = 5,
  i_dot = 6,
  grave = 7,
  circumflex = 8,
  macron = 9,
  ogonek = 10,
  hook = 11,
  tilde = 12,
  dot = 13,
  ring = 14,
  diaeresis = 15,
  class_count = 16,
};
}  // namespace zpx_accent

// The family's key, then the code of its member in each accent class, or 0.
using ZpxAccentRow = std::array<std::uint8_t, zpx_accent::class_count>;

inline constexpr int zpx_shape_script_version = 2;
inline constexpr int zpx_script_text_size = 4;

}  // namespace zelk
