/*
 * Tells which characters belong to a language's writing and exchanges letters for their
 * look-alikes in another script. The work is lookup in constant strings: a table of alphabets, and
 * pairs of strings whose equal positions belong together. Admission goes in two steps:
 * `admitted_everywhere` settles what does not depend on the language, and only then are the
 * alphabets searched. Exact twins go through Latin, so that a Greek Ρ on a Russian page becomes P
 * and then Cyrillic Er; a foreign form is kept only if the language's alphabet has it.
 */
#include "host/language/alphabets.h"

#include <algorithm>
#include <span>
#include <utility>

#include "host/language/character_classes.h"
#include "host/language/code_pages.h"
#include "host/language/is_one_of.h"
#include "host/language/script_groups.h"

namespace zelk {
namespace {

constexpr std::u16string_view peculiar_punctuation = u"¡¿„‚№";
constexpr std::u16string_view common_ligatures = u"ﬀﬁﬂﬃﬄ";

struct Alphabet {
  LANGUAGES language;
  std::u16string_view characters;
};

using enum LANGUAGES;

// Capitals are found through their small letters, so they need no place here. İ is listed all the
// same, because it lowers to the ASCII i, which is not in the Turkish entry.
constexpr Alphabet alphabets[] = {
    {english, u"éêçæœ"},  // of loanwords and older spellings
    {german, u"äöüß„‚"},
    {french, u"àâçèéêëîïôùûüÿæœ"},
    {dutch, u"áèéêëíïóöúü„"},
    {norwegian, u"æøåéòô"},
    {swedish, u"åäöé"},
    {finnish, u"åäöšž"},
    {danish, u"æøåé„"},
    {portuguese, u"àáâãçéêíóôõúü"},
    {brazilian, u"àáâãçéêíóôõúü"},
    {spanish, u"áéíñóúü¡¿"},
    {catalan, u"àçèéíïòóúü¡¿"},
    {italian, u"àèéìíòóùú"},
    {greek, u"αβγδεζηθικλμνξοπρσςτυφχψωάέήίόύώϊϋΐΰ"},
    {polish, u"ąćęłńóśźż„"},
    {czech, u"áčďéěíňóřšťúůýž„‚"},
    {hungarian, u"áéíóöőúüű„"},
    {slovak, u"áäčďéíĺľňóôŕšťúýž„‚"},
    {slovenian, u"čšžćđ„‚"},
    {croatian, u"čćđšž„‚"},
    {romanian, u"ăâîşţ„"},  // see `with_cedilla`
    {turkish, u"âçğıİîöşûü"},
    {estonian, u"äõöüšž„"},
    {latvian, u"āčēģīķļņšūž„"},
    {lithuanian, u"ąčęėįšųūž„"},
    {serbian, u"абвгдђежзијклљмнњопрстћуфхцчџш„"},
    {bulgarian, u"абвгдежзийклмнопрстуфхцчшщъьюя„№"},
    {ukrainian, u"абвгґдеєжзиіїйклмнопрстуфхцчшщьюя„№"},
    {russian, u"абвгдеёжзийклмнопрстуфхцчшщъыьэюя„№"},
    {japanese, u""},
    {arabic, u""},
    {vietnamese, u"àáảãạăằắẳẵặâầấẩẫậđèéẻẽẹêềếểễệìíỉĩịòóỏõọôồốổỗộơờớởỡợùúủũụưừứửữựỳýỷỹỵ"},
};

// Languages without an entry get every letter that their group commonly uses.
constexpr std::u16string_view any_cyrillic = u"абвгґѓдђеёєжзѕиіїйјкќлљмнњопрстћуўфхцчџшщъыьэюя„";
constexpr std::u16string_view any_western = u"àáâãäåæçèéêëìíîïðñòóôõöøùúûüýþÿœß";

// Letters in the same position look the same. Those that are merely alike (α and a, З and 3) must stay out, since every
// answer of the classifiers on a Greek or Cyrillic page is rewritten by these tables.
struct Twins {
  // Both strings need the same length, since a position found in one is used unchecked as an index
  // into the other.
  std::u16string_view latin;
  std::u16string_view foreign;
};

constexpr Twins cyrillic_twins{u"ABCEHIJKMOPSTXYËÏaceijopsxyëï", u"АВСЕНІЈКМОРЅТХУЁЇасеіјорѕхуёї"};
constexpr Twins greek_twins{u"ABEZHIKMNOPTYXÏoó", u"ΑΒΕΖΗΙΚΜΝΟΡΤΥΧΪοό"};

// Twins in italics only, or merely alike. The letters beside them tell which they are.
constexpr Twins cyrillic_near_twins{u"hkmnu", u"ћктпи"};
constexpr Twins greek_near_twins{u"akpuvxy", u"ακρυνχγ"};

const Twins& near_twins_of(LANGUAGES language) { return language == greek ? greek_near_twins : cyrillic_near_twins; }

constexpr char16_t first_foreign_letter = u'Ά';

// Not admitted as guests. Their marks are a tick beside the letter, and none at all: "l'Empire" would become "ľEmpire",
// and "Spanish" with a worn dot "Spanısh".
constexpr std::u16string_view unclear_guests = u"ďľťı";

constexpr std::u16string_view comma_letters = u"șȘțȚ";
constexpr std::u16string_view cedilla_letters = u"şŞţŢ";

char16_t translated(char16_t character, std::u16string_view from, std::u16string_view to) {
  const std::size_t position = from.find(character);
  return position == std::u16string_view::npos ? character : to[position];
}

// Whether all languages admit the character or none does; nothing when that depends on the language.
std::optional<bool> admitted_everywhere(char16_t character) {
  // The ligatures must be settled before the next test: Unicode counts them as small letters, so
  // they would be sought in the alphabets, which do not list them.
  if (character < 0x80 || is_one_of(character, common_ligatures)) return true;
  if (ChrUIsAlpha(character) || is_one_of(character, peculiar_punctuation)) return std::nullopt;
  return ChrConvUnicode2CP(character, CodePage::engine).has_value();
}

bool is_own_character(LANGUAGES language, char16_t character) {
  const std::u16string_view own = own_characters(language);
  return is_one_of(character, own) || is_one_of(ChrUConv2Lower(character), own);
}

}  // namespace

std::u16string_view own_characters(LANGUAGES language) {
  for (const Alphabet& alphabet : alphabets) {
    if (alphabet.language == language) return alphabet.characters;
  }
  return is_cyrillic(language) ? any_cyrillic : any_western;
}

bool in_alphabet(LANGUAGES language, char16_t character) {
  if (const auto admitted = admitted_everywhere(character)) return *admitted;
  return is_own_character(language, character);
}

bool in_alphabet(const LanguageSet& languages, char16_t character) {
  if (const auto admitted = admitted_everywhere(character)) return *admitted;
  // An empty set admits only what does not depend on the language. The numbers of LANGUAGES must
  // run from 0 to language_count - 1 for this loop to meet them all.
  for (int number = 0; number < language_count; ++number) {
    if (languages.contains(LANGUAGES{number}) && is_own_character(LANGUAGES{number}, character)) return true;
  }
  return false;
}

bool is_guest_letter(const LanguageSet& languages, char16_t letter) {
  constexpr char16_t first_marked_letter = u'À';
  if (languages.empty() || in_alphabet(languages, letter)) return false;
  // Has to come before the Latin test, which Ω would fail.
  if (letter == u'Ω') return true;
  // ChrUIsAlpha keeps out signs that lie among the letters, such as ×. One language of a non-Latin
  // group is enough to refuse: ö is a guest for English alone, but not for English together with
  // Russian.
  return letter >= first_marked_letter && is_latin_letter(letter) && ChrUIsAlpha(letter) &&
         !is_one_of(ChrUConv2Lower(letter), unclear_guests) &&
         std::ranges::all_of(languages.list(), [](LANGUAGES host) { return is_latin(script_group_of(host)); });
}

// The two passes cannot disturb each other: the first leaves either a Latin letter, which the
// Greek table does not look for, or the character as it was.
char16_t latin_twin(char16_t character) {
  if (character < first_foreign_letter) return character;
  const char16_t twin = translated(character, cyrillic_twins.foreign, cyrillic_twins.latin);
  return translated(twin, greek_twins.foreign, greek_twins.latin);
}

char16_t look_alike_in(LANGUAGES language, char16_t character) {
  char16_t twin = latin_twin(character);
  if (!is_cyrillic(language) && language != greek) return twin;
  const Twins& twins = language == greek ? greek_twins : cyrillic_twins;
  twin = translated(twin, twins.latin, twins.foreign);
  // Falls back to the character as it came, not to its Latin twin. In Russian an s would become ѕ,
  // which that alphabet lacks, so s stays.
  return in_alphabet(language, twin) ? twin : character;
}

// The merely similar letters go first and count only if the alphabet has them: h becomes ћ in
// Serbian but stays h in Russian, while u becomes и in both. `look_alike_in` then deals with the
// exact twins.
char16_t close_twin_in(LANGUAGES language, char16_t character) {
  const Twins& near = near_twins_of(language);
  const char16_t twin = translated(character, near.latin, near.foreign);
  return look_alike_in(language, in_alphabet(language, twin) ? twin : character);
}

char16_t close_latin_twin(LANGUAGES language, char16_t character) {
  const Twins& near = near_twins_of(language);
  return latin_twin(translated(character, near.foreign, near.latin));
}

bool has_twin(LANGUAGES language, char16_t letter) {
  // Writes the letter in both scripts and compares. In Russian, Er gives P and Er, which differ,
  // so it has a twin; ж gives ж twice and has none.
  return close_latin_twin(language, letter) != close_twin_in(language, letter);
}

char16_t small_letter_in(std::optional<LANGUAGES> language, char16_t character) {
  return language == turkish && character == u'I' ? u'ı' : ChrUConv2Lower(character);
}

std::u16string_view other_small_letters(char16_t capital) {
  // The usual small letter, such as σ for Σ, comes from ChrUConv2Lower and is left out here. Ϊ
  // also stands for a bare ι, since Μάιος is written ΜΑΪΟΣ in capitals.
  constexpr std::pair<char16_t, std::u16string_view> others[] = {
      {u'Α', u"ά"}, {u'Ε', u"έ"}, {u'Η', u"ή"}, {u'Ι', u"ί"},  {u'Ο', u"ό"},
      {u'Σ', u"ς"}, {u'Υ', u"ύ"}, {u'Ω', u"ώ"}, {u'Ϊ', u"ΐι"}, {u'Ϋ', u"ΰυ"}};
  if (capital < first_foreign_letter) return {};
  for (const auto& [letter, small_letters] : others) {
    if (letter == capital) return small_letters;
  }
  return {};
}

char16_t with_cedilla(char16_t character) { return translated(character, comma_letters, cedilla_letters); }

char16_t as_spelt_in(const LanguageSet& languages, char16_t character) {
  const bool has_commas = languages.contains(romanian) && !languages.contains(turkish);
  return has_commas ? translated(character, cedilla_letters, comma_letters) : character;
}

}  // namespace zelk
