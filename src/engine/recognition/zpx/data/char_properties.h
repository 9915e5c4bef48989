// What the active shape tables say of a code. Every query answers 0, false or nothing for a code that they lack.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/recognition/zpx/data/shape_tables.h"

namespace zelk {

inline bool zpx_is_recognisable(int code) {
  return code < zpx_code_count && zpx_shapes.active && zpx_shapes.active->recognisable[code];
}
inline bool zpx_is_defined(int code) {
  return code < zpx_code_count && zpx_shapes.active && zpx_shapes.active->defined[code];
}

// Both give a blank record of weight 0 for any other code.
const ZPX_SHAPE_RECORD& zpx_recognisable_record(int code);
const ZPX_SHAPE_RECORD& zpx_defined_record(int code);

inline bool zpx_char_has_mark1(int code, ZpxTrait mark) { return zpx_recognisable_record(code).traits.has(mark); }
inline int zpx_char_mark2(int code, int mask) { return zpx_recognisable_record(code).caller_marks & mask; }
inline int zpx_char_value(int code) { return zpx_recognisable_record(code).value; }
inline int zpx_char_extra_value(int code) { return zpx_recognisable_record(code).extra_value; }
inline int zpx_char_weight(int code) { return zpx_recognisable_record(code).weight; }
inline int zpx_char_accent_family(int code) { return zpx_recognisable_record(code).accent_family; }
inline int zpx_char_accent_class(int code) { return zpx_recognisable_record(code).accent_class; }
// Listed as a variant, or a Latin letter in a Greek or Cyrillic script.
bool zpx_char_excluded_variant(int code);
const ZpxAccentRow* zpx_accent_family_row(int family);
std::optional<char> zpx_char_first_marked_component(int code);
// Of a character or an f ligature.
int zpx_text_export_code(std::string_view text);

inline bool zpx_char_has_mark3(int code, ZpxAlternate mark) { return zpx_defined_record(code).alternates.has(mark); }
inline bool zpx_char_has_class(int code, ZpxClasses classes) {
  return zpx_defined_record(code).classes.has_any(classes);
}
inline int zpx_char_related_code(int code) { return zpx_defined_record(code).related_code; }

struct ZpxSpelling {
  std::string text;
  int weight = 0;
};
// The other readings of this kind that a code stands for.
std::vector<ZpxSpelling> zpx_char_components(int code, ZpxAlternate kind);

inline bool zpx_accent_switch() { return zpx_shapes.active && zpx_shapes.active->has_accents; }
inline bool zpx_second_switch() { return zpx_shapes.active && zpx_shapes.active->has_expected_accents; }

}  // namespace zelk
