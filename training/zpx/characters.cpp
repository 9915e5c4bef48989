#include "training/zpx/characters.h"

#include <algorithm>
#include <map>

#include "host/language/character_classes.h"
#include "host/language/code_pages.h"
#include "training/corpus/alphabet.h"

namespace zelk::training {
namespace {

constexpr std::u16string_view same_shape_letters = u"copsuvwxzçòóôõöøùúûü";

bool has_same_shape_case(char16_t character) {
  return same_shape_letters.find(ChrUConv2Lower(character)) != std::u16string_view::npos;
}

int western_code(char16_t character) { return ChrConvUnicode2CP(character, CodePage::western).value_or(0); }

ZpxClass class_of(char16_t character) {
  if (ChrUIsUpper(character)) return ZpxClass::capital;
  if (ChrUIsLower(character)) return ZpxClass::small_letter;
  return ChrUIsDigit(character) ? ZpxClass::digit : ZpxClass::punctuation;
}

}  // namespace

zpx_accent::Class accent_class_of(char16_t letter) {
  static const std::map<AccentMark, zpx_accent::Class> classes{
      {AccentMark::acute, zpx_accent::acute},     {AccentMark::grave, zpx_accent::grave},
      {AccentMark::tilde, zpx_accent::tilde},     {AccentMark::circumflex, zpx_accent::circumflex},
      {AccentMark::ring, zpx_accent::ring},       {AccentMark::diaeresis, zpx_accent::diaeresis},
      {AccentMark::cedilla, zpx_accent::cedilla},
  };
  if (letter == u'i') return zpx_accent::i_dot;
  const auto found = classes.find(U2I(letter).accent);
  return found == classes.end() ? zpx_accent::none : found->second;
}

ZpxCharacters::ZpxCharacters() {
  for (const WeightedText& entry : western_alphabet()) {
    if (entry.text.size() > 1) {
      add_ligature(entry.text);
    } else if (const int code = western_code(entry.text[0])) {
      add_character(entry.text[0], code);
    }
  }
  std::ranges::sort(records_, {}, &ZPX_SHAPE_RECORD::code);
  group_accent_families();
}

void ZpxCharacters::add_character(char16_t character, int code) {
  ZPX_SHAPE_RECORD record{.code = code, .unicode = character, .name = {static_cast<char>(code)}, .export_code = code};
  record.classes = {ZpxClass::recognisable, class_of(character)};
  if (has_same_shape_case(character)) {
    record.mark3 = ZpxAlternate::related_code;
    record.related_code = western_code(ChrUIsLower(character) ? ChrUConv2Upper(character) : ChrUConv2Lower(character));
  }
  records_.push_back(record);
}

void ZpxCharacters::add_ligature(std::u16string_view text) {
  const int number = static_cast<int>(ligatures_.size());
  ligatures_.push_back(to_utf8(text));
  records_.push_back({.code = zpx_first_ligature + number,
                      .name = ligatures_.back(),
                      .classes = {ZpxClass::recognisable, ZpxClass::small_letter},
                      .components = {{number, ZpxAlternate::components}}});
}

// A family is named after its bare letter, which belongs to it too.
void ZpxCharacters::group_accent_families() {
  std::map<int, ZpxAccentRow> rows;
  for (ZPX_SHAPE_RECORD& record : records_) {
    const zpx_accent::Class accent = accent_class_of(record.unicode);
    if (accent == zpx_accent::none) continue;
    record.accent_family = U2I(record.unicode).base;
    rows[record.accent_family][0] = record.accent_family;
    rows[record.accent_family][accent] = record.code;
  }
  for (ZPX_SHAPE_RECORD& record : records_) {
    if (rows.contains(record.code)) record.accent_family = record.code;
  }
  for (const auto& [key, row] : rows) accent_rows_.push_back(row);
}

int ZpxCharacters::code_of(std::u16string_view text) const {
  if (text.size() == 1) return western_code(text[0]);
  const auto found = std::ranges::find(ligatures_, to_utf8(text));
  return found == ligatures_.end() ? 0 : zpx_first_ligature + static_cast<int>(found - ligatures_.begin());
}

int ZpxCharacters::shape_code_of(std::u16string_view text) const {
  return text.size() == 1 && has_same_shape_case(text[0]) ? western_code(ChrUConv2Lower(text[0])) : code_of(text);
}

std::u16string ZpxCharacters::text_of(int code) const {
  if (code >= zpx_first_ligature) return to_utf16(ligatures_.at(code - zpx_first_ligature));
  return {ChrConvCP2Unicode(CodePage::western, code).value_or(u'?')};
}

}  // namespace zelk::training
