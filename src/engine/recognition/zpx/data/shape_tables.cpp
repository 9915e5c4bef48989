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

// The code is marked before its parts are visited, so a composition that leads back to itself ends
// the recursion. A code without a record is marked as well, which is how
// `zpx_copy_missing_records()` finds the gaps.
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

// `letters` includes the variants; `variants` keeps those that none of the languages expects.
struct Alphabet {
  ZpxCodeSet letters;
  ZpxCodeSet variants;
};

// Only one language's tables are active, so each gets the letters of all that are used with it.
Alphabet joint_alphabet() {
  Alphabet alphabet;
  ZpxCodeSet expected;
  for (const int language : zpx_all_languages()) {
    const ZPX_CHARSET_ENTRY* lists = zpx_charset_lists(language);
    if (!lists) continue;
    const ZpxCodeSet variants = codes_in(lists->variants);
    alphabet.letters |= codes_in(lists->letters) | variants;
    // A character that one language lists both ways counts as a variant there, but another
    // language can still make it expected. If one has letters "ab" and variant "c", and another
    // has letter "c", then c is in `letters` but not in `variants`.
    expected |= codes_in(lists->letters) & ~variants;
  }
  alphabet.variants = alphabet.letters & ~expected;
  return alphabet;
}

// Tells which codes depend on the alphabet. Verdicts and ligatures do not, and neither do digits
// or punctuation without a letter class, except for the two inverted marks on the Western page.
bool must_be_listed(const ZPX_SHAPE_TABLES& script, const ZPX_SHAPE_RECORD& record) {
  const int code = record.code;
  if (code < zpx_first_character || code >= zpx_first_ligature) return false;
  if (zpx_shapes.code_page == windows_western && (code == inverted_exclamation || code == inverted_question)) {
    return true;
  }
  return script.recognisable[code] && script.defined[code] && record.classes.has_any(zpx_letters);
}

ZPX_SHAPE_TABLES derived(const ZPX_SHAPE_TABLES& script, const Alphabet& alphabet) {
  // Works on a full copy, so the script's own records and classes stay as they are for the next
  // language.
  ZPX_SHAPE_TABLES tables = script;
  for (int code = 0; code < zpx_code_count; ++code) {
    std::optional<ZPX_SHAPE_RECORD>& record = tables.records[code];
    tables.recognisable[code] = record && (alphabet.letters[code] || !must_be_listed(script, *record));
    if (tables.recognisable[code]) record->classes.set(ZpxClass::excluded_variant, alphabet.variants[code]);
  }
  std::erase_if(tables.code_list, [&](int code) { return !tables.recognisable[code]; });
  // Comes last, since it reads both the recognisable codes and the variant class set in the loop.
  zpx_recompute_switches(tables);
  return tables;
}

}  // namespace

void ZPX_SHAPE_TABLES::close_over_composition() {
  recognisable.set(1).set(zpx_reject_code);
  zpx_set_defined_table(*this, recognisable);
}

// The set is taken by value, so a caller may pass `tables.defined` itself although the reset
// empties it.
void zpx_set_defined_table(ZPX_SHAPE_TABLES& tables, ZpxCodeSet codes) {
  tables.defined.reset();
  for (int code = 0; code < zpx_code_count; ++code) {
    if (codes[code]) define(tables, code);
  }
}

void zpx_recompute_switches(ZPX_SHAPE_TABLES& tables) {
  tables.accent_classes.reset();
  tables.has_accents = tables.has_expected_accents = false;
  for (const std::optional<ZPX_SHAPE_RECORD>& record : tables.records) {
    // Letters of class `none` are passed over, so a family's plain letter does not turn on the
    // accent switches.
    if (!record || !tables.recognisable[record->code] || record->accent_class == zpx_accent::none) continue;
    tables.accent_classes.set(record->accent_class);
    tables.has_accents = true;
    tables.has_expected_accents |= !record->classes.has(ZpxClass::excluded_variant) && record->code != 'i';
  }
  tables.close_over_composition();
}

void zpx_copy_missing_records(ZPX_SHAPE_TABLES& tables, const ZPX_SHAPE_TABLES& source) {
  for (int code = 0; code < zpx_code_count; ++code) {
    // Only gaps among the defined codes are filled. The parts of a copied record are not defined
    // in turn, so they need to be in the set already.
    if (!tables.defined[code] || tables.records[code]) continue;
    tables.records[code] = source.records[code];
    tables.defined[code] = tables.records[code].has_value();
  }
}

// Existing components keep their places, and those that would go beyond ten are dropped.
void zpx_shape_record_merge(ZPX_SHAPE_RECORD& into, const ZPX_SHAPE_RECORD& from) {
  into.classes |= from.classes;
  for (const ZpxComponent& component : from.components) {
    if (into.components.size() < ZPX_SHAPE_RECORD::max_components) into.components.push_back(component);
  }
}

ZPX_SHAPE_TABLES* ZpxShapeData::find(int key) {
  const auto found = tables.find(key);
  return found == tables.end() ? nullptr : &found->second;
}

// Family 0 means that a character has none, so it finds no row whatever the keys are. The pointer
// leads into `accent_rows` and ends when these are replaced.
const ZpxAccentRow* ZpxShapeData::accent_row(int family) const {
  const auto found = std::ranges::find_if(accent_rows, [&](const ZpxAccentRow& row) { return row[0] == family; });
  return family == 0 || found == accent_rows.end() ? nullptr : &*found;
}

bool ZpxShapeData::has_foreign_letters() const { return code_page == windows_cyrillic || code_page == windows_greek; }

// Language sets should be made before this call: the alphabet joins all languages known now, and a
// language that has tables is skipped, so one added later does not widen them.
void zpx_derive_language_tables(bool activate) {
  ZPX_SHAPE_TABLES* script = zpx_shapes.find(zpx_script_key);
  for (const int language : zpx_all_languages()) {
    if (!script || !zpx_charset_lists(language) || zpx_shapes.find(language)) continue;
    // Must precede the derivation, which copies the script as it stands.
    if (zpx_environment.vietnamese && language == zpx_vietnamese_id) add_vietnamese_letters(*script);
    zpx_shapes.tables.emplace(language, derived(*script, joint_alphabet()));
    if (activate) zpx_activate_language_tables(language);
  }
}

void zpx_free_shape_tables() { zpx_shapes = {}; }

// An unknown key leaves the tables that were active before in place.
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
  // A negative language selects the script. If the chosen key has no tables, the answer describes
  // whichever were active already.
  zpx_activate_language_tables(std::max(language, zpx_script_key));
  return zpx_get_charset_string();
}

// Codes come in ascending order, one byte each in the script's code page; ligatures are left out
// because they do not fit a byte.
std::string zpx_get_charset_string() {
  std::string characters;
  for (int code = zpx_first_character; code < zpx_first_ligature; ++code) {
    if (zpx_is_recognisable(code)) characters += static_cast<char>(code);
  }
  return characters;
}

}  // namespace zelk
