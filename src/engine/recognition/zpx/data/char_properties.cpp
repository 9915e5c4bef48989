/*
 * Answers questions about a character code from the active shape tables. Record lookups go through
 * record_if, which hands back one shared blank record when the code has none, so the queries read
 * fields without a null test. The others pick components out of a record by kind, or search the
 * ligature codes by name.
 */
#include "engine/recognition/zpx/data/char_properties.h"

namespace zelk {
namespace {

constexpr int ascii_count = 128;

// Pass is_known only after testing the range of code and the active tables, because both are used
// here unchecked once it is true. The blank record is static so that the returned reference
// outlives the call.
const ZPX_SHAPE_RECORD& record_if(bool is_known, int code) {
  static const ZPX_SHAPE_RECORD blank{.weight = 0};
  return is_known && zpx_shapes.active->records[code] ? *zpx_shapes.active->records[code] : blank;
}

bool is_of_kind(const ZpxComponent& component, ZpxAlternate kind) {
  return component.flags.has(kind) && !component.flags.has(ZpxAlternate::disabled);
}

int total_weight(const std::string& text) {
  int weight = 0;
  for (const char byte : text) weight += zpx_char_weight(zpx_code_of(byte));
  return weight;
}

}  // namespace

const ZPX_SHAPE_RECORD& zpx_recognisable_record(int code) { return record_if(zpx_is_recognisable(code), code); }
const ZPX_SHAPE_RECORD& zpx_defined_record(int code) { return record_if(zpx_is_defined(code), code); }

bool zpx_char_excluded_variant(int code) {
  const ZpxClasses classes = zpx_recognisable_record(code).classes;
  return classes.has(ZpxClass::excluded_variant) ||
         (zpx_shapes.has_foreign_letters() && code < ascii_count && classes.has_any(zpx_letters));
}

const ZpxAccentRow* zpx_accent_family_row(int family) {
  return zpx_is_recognisable(family) ? zpx_shapes.accent_row(family) : nullptr;
}

std::optional<char> zpx_char_first_marked_component(int code) {
  for (const ZpxComponent& component : zpx_recognisable_record(code).components) {
    if (is_of_kind(component, ZpxAlternate::first_marked)) return zpx_shapes.texts[component.text][0];
  }
  return std::nullopt;
}

int zpx_text_export_code(std::string_view text) {
  if (text.size() == 1) return zpx_recognisable_record(zpx_code_of(text[0])).export_code;
  // Text that does not begin with f, empty text included, fails the condition at once and answers
  // 0. A ligature whose export code is 0 is passed over and the search goes on.
  for (int code = zpx_first_ligature; code < zpx_code_count && text.starts_with('f'); ++code) {
    const ZPX_SHAPE_RECORD& ligature = zpx_recognisable_record(code);
    if (ligature.name == text && ligature.export_code != 0) return ligature.export_code;
  }
  return 0;
}

std::vector<ZpxSpelling> zpx_char_components(int code, ZpxAlternate kind) {
  const ZPX_SHAPE_RECORD& record = zpx_defined_record(code);
  std::vector<ZpxSpelling> spellings;
  // Here the components only decide whether there is an answer: one of whatever kind, even
  // disabled, is enough, and the spellings come from the shared list.
  if (kind == ZpxAlternate::code_list && !record.components.empty()) {
    for (const int listed : zpx_shapes.active->code_list) {
      if (zpx_is_recognisable(listed)) spellings.push_back({{static_cast<char>(listed)}, zpx_char_weight(listed)});
    }
    return spellings;
  }
  for (const ZpxComponent& component : record.components) {
    if (!is_of_kind(component, kind)) continue;
    const std::string& text = zpx_shapes.texts[component.text];
    // A ligature keeps the one weight of its record. A lower code gets the sum over its text, so
    // two bytes weighing 3 and 4 give 7.
    spellings.push_back({text, code >= zpx_first_ligature ? record.weight : total_weight(text)});
  }
  return spellings;
}

}  // namespace zelk
