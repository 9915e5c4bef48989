/*
 * Builds the ZPX records for one script group and converts between texts and record codes. The
 * constructor fills the records from the alphabet first, because the links between small and
 * capital letters and the accent families are both found by searching them. Single characters are
 * numbered by the group's code page, longer texts from zpx_first_ligature upwards. The lookups
 * only read what the constructor left.
 */
#include "training/zpx/characters.h"

#include <algorithm>

#include "host/language/character_classes.h"
#include "host/language/code_pages.h"
#include "host/language/is_one_of.h"
#include "training/corpus/alphabet.h"

namespace zelk::training {
namespace {

constexpr std::u16string_view same_shape_letters = u"copsuvwxzçòóôõöøùúûüćčśšşźżžőűůūųвгджзийклмнптцчшщъыьэюяєґљњџ";
// Their marks stand beside the letter or on its other side, where the check of the accents does not look.
constexpr std::u16string_view oddly_accented_letters = u"ďťľĺĽĹģįΆΈΉΊΌΎΏ";

ZpxClass class_of(char16_t character) {
  if (ChrUIsUpper(character)) return ZpxClass::capital;
  if (ChrUIsLower(character)) return ZpxClass::small_letter;
  return ChrUIsDigit(character) ? ZpxClass::digit : ZpxClass::punctuation;
}

}  // namespace

// The letter i and the ogonek letters are settled first, because the table has no entry for their
// classes. A letter with an unlisted mark, or one of the oddly accented, counts as unaccented: ď
// gives none although č gives caron.
zpx_accent::Class accent_class_of(char16_t letter) {
  static const std::map<AccentMark, zpx_accent::Class> classes{
      {AccentMark::acute, zpx_accent::acute},     {AccentMark::grave, zpx_accent::grave},
      {AccentMark::tilde, zpx_accent::tilde},     {AccentMark::circumflex, zpx_accent::circumflex},
      {AccentMark::ring, zpx_accent::ring},       {AccentMark::diaeresis, zpx_accent::diaeresis},
      {AccentMark::cedilla, zpx_accent::cedilla}, {AccentMark::caron, zpx_accent::caron},
      {AccentMark::breve, zpx_accent::breve},     {AccentMark::dot, zpx_accent::dot},
      {AccentMark::macron, zpx_accent::macron},   {AccentMark::double_acute, zpx_accent::double_acute},
  };
  if (letter == u'i') return zpx_accent::i_dot;
  if (is_one_of(letter, u"ąęųĄĘĮŲ")) return zpx_accent::ogonek;
  const auto found = classes.find(U2I(letter).accent);
  return found == classes.end() || is_one_of(letter, oddly_accented_letters) ? zpx_accent::none : found->second;
}

ZpxCharacters::ZpxCharacters(ScriptGroup group) : group_(group) {
  for (const WeightedText& entry : alphabet_of(group)) {
    if (entry.text.size() > 1) {
      add_ligature(entry.text);
    } else if (const int code = code_of(entry.text[0])) {
      add_character(code);
    }
  }
  std::ranges::sort(records_, {}, &ZPX_SHAPE_RECORD::code);
  relate_same_shapes();
  group_accent_families();
}

void ZpxCharacters::add_character(int code) {
  // Two characters can share a code, as code_of sends a letter to its Latin twin. The second is
  // dropped to keep codes unique.
  if (std::ranges::count(records_, code, &ZPX_SHAPE_RECORD::code) > 0) return;
  const char16_t character = text_of(code)[0];
  ZPX_SHAPE_RECORD record{.code = code, .unicode = character, .name = {static_cast<char>(code)}, .export_code = code};
  record.classes = {ZpxClass::recognisable, class_of(character)};
  records_.push_back(record);
}

// A match of either case offers the other too. In Cyrillic that makes a pair of в and B.
void ZpxCharacters::relate_same_shapes() {
  for (const char16_t letter : same_shape_letters) {
    const auto small = std::ranges::find(records_, letter, &ZPX_SHAPE_RECORD::unicode);
    // The capital is sought by code because its record may hold the twin's character. Pairs that
    // the script lacks are skipped.
    const auto capital = std::ranges::find(records_, code_of(ChrUConv2Upper(letter)), &ZPX_SHAPE_RECORD::code);
    if (small == records_.end() || capital == records_.end()) continue;
    small->alternates = capital->alternates = ZpxAlternate::related_code;
    small->related_code = capital->code;
    capital->related_code = small->code;
    // shape_code_of reads this: with o at 111 and O at 79, the text O is learnt under 111.
    small_of_capital_[capital->code] = small->code;
  }
}

void ZpxCharacters::add_ligature(std::u16string_view text) {
  // The place in ligatures_ is both the component's text number and the offset of the code, so
  // entries must keep their order.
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
    record.accent_family = code_of(U2I(record.unicode).base);
    rows[record.accent_family][0] = record.accent_family;
    rows[record.accent_family][accent] = record.code;
  }
  // A bare letter was passed over above and can join its family only once the rows are known. In
  // the western group, é at 233 fills row 101 with e in slot 0 and itself in the acute slot; here
  // e gets family 101.
  for (ZPX_SHAPE_RECORD& record : records_) {
    if (rows.contains(record.code)) record.accent_family = record.code;
  }
  for (const auto& [key, row] : rows) accent_rows_.push_back(row);
}

int ZpxCharacters::code_of(char16_t character) const {
  const CodePage page = code_page_of(group_);
  // The twin's code wins if the page has one, then the character's own code; 0 means that neither
  // exists.
  const auto shared = ChrConvUnicode2CP(learnt_as({&character, 1})[0], page);
  return shared ? *shared : ChrConvUnicode2CP(character, page).value_or(0);
}

int ZpxCharacters::code_of(std::u16string_view text) const {
  if (text.size() == 1) return code_of(text[0]);
  const auto found = std::ranges::find(ligatures_, to_utf8(text));
  return found == ligatures_.end() ? 0 : zpx_first_ligature + static_cast<int>(found - ligatures_.begin());
}

int ZpxCharacters::shape_code_of(std::u16string_view text) const {
  const int code = code_of(text);
  const auto small = small_of_capital_.find(code);
  return small == small_of_capital_.end() ? code : small->second;
}

std::u16string ZpxCharacters::text_of(int code) const {
  // An unknown ligature number throws, while a code without a character becomes a question mark.
  if (code >= zpx_first_ligature) return to_utf16(ligatures_.at(code - zpx_first_ligature));
  return {ChrConvCP2Unicode(code_page_of(group_), code).value_or(u'?')};
}

}  // namespace zelk::training
