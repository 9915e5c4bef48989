// Derives a language's tables from the script's, and chooses the active ones.

#include "engine/recognition/zpx/data/shape_tables.h"

#include <algorithm>

#include "engine/recognition/zpx/data/char_properties.h"
#include "engine/recognition/zpx/data/charset_table.h"
#include "engine/recognition/zpx/data/file_format.h"
#include "engine/recognition/zpx/data/language_sets.h"
#include "engine/recognition/zpx/data/vietnamese.h"
#include "engine/recognition/zpx/runtime/engine_state.h"

namespace zelk {
namespace {

constexpr int inverted_exclamation = 161;
constexpr int inverted_question = 191;

void define(ZPX_SHAPE_TABLES& tables, int code) {
  if (tables.defined[code]) return;
  tables.defined.set(code);
  if (!tables.records[code]) return;
  for (const int part : tables.records[code]->composition) {
    if (part != 0) define(tables, part);
  }
}

ZpxCodeSet codes_in(const std::string& list) {
  ZpxCodeSet codes;
  for (const char byte : list) codes.set(zpx_code_of(byte));
  return codes;
}

// Letters are judged by the tables that are active now, so those that an earlier language lacks stay allowed.
bool must_be_listed(int code) {
  if (code < zpx_first_character || code >= zpx_first_ligature) return false;
  if (zpx_shapes.code_page == windows_western && (code == inverted_exclamation || code == inverted_question))
    return true;
  return zpx_is_recognisable(code) && zpx_char_has_class(code, zpx_letters);
}

ZPX_SHAPE_TABLES derived(const ZPX_SHAPE_TABLES& script, const ZPX_CHARSET_ENTRY& lists) {
  const ZpxCodeSet variants = codes_in(lists.variants);
  const ZpxCodeSet listed = codes_in(lists.letters) | variants;
  ZPX_SHAPE_TABLES tables = script;
  tables.recognisable.reset();
  tables.accent_switch = tables.second_switch = false;
  for (int code = 0; code < zpx_code_count; ++code) {
    std::optional<ZPX_SHAPE_RECORD>& record = tables.records[code];
    if (!record || (!listed[code] && must_be_listed(code))) continue;
    tables.recognisable.set(code);
    record->classes.set(ZpxClass::excluded_variant, variants[code]);
    if (record->accent_class == zpx_accent::none) continue;
    tables.accent_classes.set(record->accent_class);
    tables.accent_switch = true;
    tables.second_switch |= !variants[code] && code != 'i';
  }
  std::erase_if(tables.code_list, [&](int code) { return !tables.recognisable[code]; });
  tables.close_over_composition();
  return tables;
}

}  // namespace

void ZPX_SHAPE_TABLES::close_over_composition() {
  recognisable.set(1).set(zpx_reject_code);
  defined.reset();
  for (int code = 0; code < zpx_code_count; ++code) {
    if (recognisable[code]) define(*this, code);
  }
}

ZPX_SHAPE_TABLES* ZpxShapeData::find(int key) {
  const auto found = tables.find(key);
  return found == tables.end() ? nullptr : &found->second;
}

const ZpxAccentRow* ZpxShapeData::accent_row(int family) const {
  const auto found = std::ranges::find_if(accent_rows, [&](const ZpxAccentRow& row) { return row[0] == family; });
  return family == 0 || found == accent_rows.end() ? nullptr : &*found;
}

bool ZpxShapeData::has_foreign_letters() const { return code_page == windows_cyrillic || code_page == windows_greek; }

void zpx_derive_language_tables(bool activate) {
  ZPX_SHAPE_TABLES* script = zpx_shapes.find(zpx_script_key);
  for (const int language : zpx_all_languages()) {
    const ZPX_CHARSET_ENTRY* lists = zpx_charset_lists(language);
    if (!script || !lists || zpx_shapes.find(language)) continue;
    if (zpx_environment.vietnamese && language == zpx_vietnamese_id) add_vietnamese_letters(*script);
    zpx_shapes.tables.emplace(language, derived(*script, *lists));
    if (activate) zpx_activate_language_tables(language);
  }
}

void zpx_free_shape_tables() { zpx_shapes = {}; }

bool zpx_activate_language_tables(int key) {
  const ZPX_SHAPE_TABLES* tables = zpx_shapes.find(key);
  if (tables) zpx_shapes.active = tables;
  return tables != nullptr;
}

bool zpx_set_language_text(int key, const std::string& text) {
  if (ZPX_SHAPE_TABLES* tables = zpx_shapes.find(key)) tables->language_text = text;
  return zpx_activate_language_tables(key);
}

std::string zpx_select_script_tables() {
  return zpx_activate_language_tables(zpx_script_key) ? zpx_get_charset_string() : std::string();
}

std::string zpx_select_language_tables(int language) {
  zpx_derive_language_tables(false);
  zpx_activate_language_tables(std::max(language, zpx_script_key));
  return zpx_get_charset_string();
}

std::string zpx_get_charset_string() {
  std::string characters;
  for (int code = zpx_first_character; code < zpx_first_ligature; ++code) {
    if (zpx_is_recognisable(code)) characters += static_cast<char>(code);
  }
  return characters;
}

}  // namespace zelk
