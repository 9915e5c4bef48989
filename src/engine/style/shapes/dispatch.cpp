// The table of shape handlers.

#include "engine/style/shapes/dispatch.h"

#include <array>
#include <string_view>

#include "engine/style/shapes/handlers.h"

namespace zelk::style {
namespace {

// Spreads groups of characters that share a handler into an array indexed by character code, at
// compile time, so that a lookup costs one bounds check and one read.
struct HandlerEntry {
  std::string_view characters;
  ShapeHandler handler;
};

constexpr HandlerEntry shape_handler_table[] = {
    {"2", shape_2},   {"$", shape_dollar}, {"4", shape_4},      {"A", shape_A},   {"B", shape_B},
    {"D", shape_D},   {"E", shape_E},      {"F", shape_F},      {"H", shape_H},   {"K", shape_K},
    {"L", shape_L},   {"M", shape_M},      {"N", shape_N},      {"5", shape_5},   {"R", shape_R},
    {"T", shape_T},   {"", shape_extra_a}, {"", shape_extra_b}, {"b", shape_b},   {"Cc", shape_Cc},
    {"d", shape_d},   {"e", shape_e},      {"f", shape_f},      {"h", shape_h},   {"ij", shape_ij},
    {"k", shape_k},   {"1Il", shape_1Il},  {"m", shape_m},      {"n", shape_n},   {"0Oo", shape_0Oo},
    {"Pp", shape_Pp}, {"q", shape_q},      {"r", shape_r},      {"Ss", shape_Ss}, {"t", shape_t},
    {"Uu", shape_Uu}, {"Ww", shape_Ww},    {"Yy", shape_Yy},
};

// Slots start out null and stay so for characters that no entry lists; judge_glyph then returns an
// empty shape.
constexpr auto shape_code_map = [] {
  std::array<ShapeHandler, 128> map{};
  // A character listed twice would keep the later entry's handler, and one outside 0 to 127 would
  // not compile.
  for (const HandlerEntry& entry : shape_handler_table)
    for (const char character : entry.characters) map[character] = entry.handler;
  return map;
}();

}  // namespace

ShapeHandler shape_handler_for(Ravlin code) {
  // Codes from 128 up give null without an array read, while "I", code 73, gives shape_1Il.
  return number_of(code) < std::ssize(shape_code_map) ? shape_code_map[number_of(code)] : nullptr;
}

}  // namespace zelk::style
