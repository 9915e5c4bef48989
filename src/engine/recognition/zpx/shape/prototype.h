// A stored template of a character, and how closely a match must agree with it.
#pragma once

#include <cstdint>

#include "engine/recognition/zpx/shape/char_template.h"

namespace zelk {

// What the two highest bits of a code word say about the type's slant.
enum class ZpxPosture { measured, italic, upright };

struct ZPX_PROTOTYPE {
  static constexpr int code_mask = 0x1FF;

  std::uint16_t code_word = 0;
  ZpxTemplateBits bits;
  std::uint8_t threshold = 0;  // the distance that scores 240
  std::uint8_t aspect_byte = 0;
  std::uint16_t group = 0;  // its network

  int code() const { return code_word & code_mask; }
  ZpxPosture posture() const {
    if (code_word & 0x8000) return ZpxPosture::upright;
    return code_word & 0x4000 ? ZpxPosture::italic : ZpxPosture::measured;
  }
  int aspect_class() const { return aspect_byte & 15; }
  int aspect_tolerance() const { return aspect_byte >> 4 & 7; }
  int penalty_allowance() const { return aspect_byte >> 5 & 3; }
  bool has_narrow_tolerance() const { return (aspect_byte & 0x80) != 0; }
};

// The three tables of a script.
enum ZpxTableSlot { zpx_normal_table, zpx_small_table, zpx_low_resolution_table, zpx_table_count };

inline constexpr int zpx_oldest_template_format = 5;  // its templates are 12 by 12
inline constexpr int zpx_leaf_node_flag = 1;

}  // namespace zelk
