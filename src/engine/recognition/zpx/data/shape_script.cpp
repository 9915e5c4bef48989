// Reads the chunk of a script or language file that describes its characters.

#include <algorithm>
#include <ranges>

#include "engine/recognition/zpx/data/file_format.h"
#include "engine/recognition/zpx/data/shape_tables.h"
#include "engine/recognition/zpx/data/vietnamese.h"
#include "engine/recognition/zpx/runtime/engine_state.h"
#include "engine/recognition/zpx/runtime/results.h"
#include "engine/recognition/zpx/runtime/streams.h"

namespace zelk {
namespace {

constexpr int max_texts = 256;
constexpr std::size_t longest_code_list = 9;
constexpr int yen_sign = 165;
constexpr int ascii_english = 47;  // the language that goes with a Greek or Cyrillic script

// The chunk's texts by their numbers in the engine's list.
std::vector<int> read_texts(ZpxReader& reader, bool is_script) {
  std::vector<std::string>& known = zpx_shapes.texts;
  std::vector<int> numbers(reader.byte());
  for (int& number : numbers) {
    const std::string text = reader.text(zpx_script_text_size);
    // A script's texts are appended even when they repeat, whereas a language reuses equal ones.
    // With 40 texts known, a language's text found at 7 gets 7, and a new one gets 40 and is
    // added.
    number = static_cast<int>((is_script ? known.end() : std::ranges::find(known, text)) - known.begin());
    if (reader.require(number < max_texts) && number == std::ssize(known)) known.push_back(text);
  }
  return numbers;
}

// The indices of all components come first in the stream and their flags follow, hence the two
// loops. An index counts within the chunk's own texts and is translated here to the number in the
// engine's list.
void read_components(ZpxReader& reader, const std::vector<int>& texts, std::vector<ZpxComponent>& components) {
  components.resize(reader.byte());
  reader.require(components.size() <= ZPX_SHAPE_RECORD::max_components);
  for (ZpxComponent& component : components) {
    const int index = reader.byte();
    if (reader.require(index < std::ssize(texts))) component.text = texts[index];
  }
  for (ZpxComponent& component : components) component.flags = ZpxAlternates::from_bits(reader.be16());
}

// The fields have no tags, so the order and width of these reads are the format itself. The accent
// class is not in the stream; `enter()` works it out from the family.
ZPX_SHAPE_RECORD zpx_shape_record_read(ZpxReader& reader, const std::vector<int>& texts) {
  ZPX_SHAPE_RECORD record;
  record.code = reader.be16();
  // The code later indexes arrays of this size, which is why the caller enters a record only while
  // the reader is still ok.
  reader.require(record.code < zpx_code_count);
  record.unicode = static_cast<char16_t>(reader.be16());
  record.unused_word = reader.be16();
  record.related_code = reader.byte();
  for (int& part : record.composition) part = reader.byte();
  record.accent_family = reader.byte();
  record.name = reader.text(ZPX_SHAPE_RECORD::name_size);
  record.traits = decltype(record.traits)::from_bits(reader.be16());
  record.value = reader.be16();
  record.caller_marks = reader.be16();
  record.alternates = ZpxAlternates::from_bits(reader.be16());
  record.classes = ZpxClasses::from_bits(reader.be32());
  read_components(reader, texts, record.components);
  record.export_code = reader.byte();
  record.extra_value = reader.byte();
  record.weight = reader.byte();
  return record;
}

bool is_recognisable(const ZPX_SHAPE_RECORD& record) {
  return record.classes.has(ZpxClass::recognisable) ||
         (record.code == yen_sign && zpx_shapes.code_page == windows_western &&
          zpx_get_recognition_option(zpx_option::allow_yen) != 0);
}

// Needs the script's accent rows and code page in place, because both the accent class and the yen
// exception depend on them.
void enter(ZPX_SHAPE_RECORD record, ZPX_SHAPE_TABLES& tables) {
  const ZpxAccentRow* family = zpx_shapes.accent_row(record.accent_family);
  // Slot 0 holds the family's key and not a member, so the search begins at 1. A code found in no
  // slot keeps class `none`.
  for (int accent = 1; family && accent < zpx_accent::class_count; ++accent) {
    if ((*family)[accent] == record.code) record.accent_class = accent;
  }
  const bool recognisable = is_recognisable(record);
  tables.recognisable[record.code] = recognisable;
  if (recognisable && family) {
    tables.accent_classes.set(record.accent_class);
    tables.has_accents |= record.code != 'i';
    tables.has_expected_accents |= record.code != 'i' && !record.classes.has(ZpxClass::excluded_variant);
  }
  if (recognisable && record.traits.has(ZpxTrait::in_code_list)) tables.code_list.push_back(record.code);
  // The move comes last because the lines above still read the record.
  tables.records[record.code] = std::move(record);
}

// The Latin letters are matched through the script's own letters of the same shape.
void borrow_from_script(ZPX_SHAPE_TABLES& tables, const ZPX_SHAPE_TABLES& script) {
  for (int code = 0; code < zpx_code_count; ++code) {
    const int twin = script.records[code] ? script.records[code]->composition[0] : 0;
    // Only the first part is replaced, and only for letters that the language may answer and the
    // script composes from something.
    if (twin != 0 && tables.records[code] && tables.recognisable[code]) tables.records[code]->composition[0] = twin;
  }
  // Closing must follow the replacement, since it walks the compositions. It marks the script's
  // twins as defined, and the copy then fetches the records that the language lacks for them.
  tables.close_over_composition();
  zpx_copy_missing_records(tables, script);
}

// Covers codes 6 to 255 that have a record, which leaves out both the verdicts and the ligatures.
auto character_records(ZPX_SHAPE_TABLES& tables) {
  return std::span(tables.records).subspan(zpx_first_character, zpx_first_ligature - zpx_first_character) |
         std::views::filter([](const auto& record) { return record.has_value(); });
}

void disable_unspellable_components(ZPX_SHAPE_TABLES& tables) {
  const auto is_missing = [&](char byte) { return !tables.recognisable[zpx_code_of(byte)]; };
  for (std::optional<ZPX_SHAPE_RECORD>& record : character_records(tables)) {
    for (ZpxComponent& component : record->components) {
      // One character outside the language is enough to disable the whole component. The flag sits
      // in this language's own record, so the shared text stays usable for others.
      if (std::ranges::any_of(zpx_shapes.texts[component.text], is_missing)) {
        component.flags.set(ZpxAlternate::disabled);
      }
    }
  }
}

// Both the record and the component must carry the `two_letters` flag. If the record for code 109
// has such a component with the text "rn", the pair {"rn", 109} is listed.
void list_letter_pairs(ZPX_SHAPE_TABLES& script) {
  for (const std::optional<ZPX_SHAPE_RECORD>& record : character_records(script)) {
    if (!record->alternates.has(ZpxAlternate::two_letters)) continue;
    for (const auto& [text, flags] : record->components) {
      if (!flags.has(ZpxAlternate::two_letters) || flags.has(ZpxAlternate::disabled)) continue;
      zpx_shapes.letter_pairs.push_back({zpx_shapes.texts[text].substr(0, 2), record->code});
    }
  }
}

}  // namespace

// The script has to be read before the languages, because it supplies the code page, the accent
// rows and the first texts that their records rely on.
int zpx_read_shape_script(int key, int code_page, ZpxReader& reader) {
  if (zpx_shapes.find(key)) return 0;
  const bool is_script = key == zpx_script_key;
  if (is_script) zpx_shapes.code_page = code_page;
  reader.require(reader.byte() == zpx_shape_script_version);
  const std::vector<int> texts = read_texts(reader, is_script);
  // The rows are read for a language too, which moves the reader on to the records, but only the
  // script's are kept.
  std::vector<ZpxAccentRow> rows = reader.read_vector<ZpxAccentRow>(reader.byte());
  if (is_script) {
    if (code_page == windows_western && zpx_environment.vietnamese) add_vietnamese_accent_rows(rows);
    zpx_shapes.accent_rows = std::move(rows);
  }

  ZPX_SHAPE_TABLES tables;
  for (int count = reader.be16(); count > 0 && reader.ok(); --count) {
    ZPX_SHAPE_RECORD record = zpx_shape_record_read(reader, texts);
    if (reader.ok()) enter(std::move(record), tables);
  }
  // Up to this point the new tables are local, so a code list of ten or more entries leaves no
  // tables behind for this key.
  if (!reader.require(tables.code_list.size() <= longest_code_list)) return zpx_error::bad_file;

  tables.close_over_composition();
  const ZPX_SHAPE_TABLES* script = zpx_shapes.find(zpx_script_key);
  // The closed set has to exist before borrowing, and the borrowing closes it again with the new
  // parts.
  if (key == ascii_english && script && zpx_shapes.has_foreign_letters()) borrow_from_script(tables, *script);
  if (is_script) {
    list_letter_pairs(tables);
  } else {
    disable_unspellable_components(tables);
  }
  // Map entries do not move when others are added, so the active pointer set next stays valid as
  // more languages are read.
  zpx_shapes.tables.emplace(key, std::move(tables));
  zpx_activate_language_tables(key);
  return 0;
}

}  // namespace zelk
