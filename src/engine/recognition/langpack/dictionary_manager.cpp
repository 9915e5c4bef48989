// Obtains a document's dictionaries, and lists the words that are good in any document.

#include "engine/recognition/langpack/dictionary_manager.h"

#include <algorithm>
#include <array>
#include <iterator>
#include <string>

#include "host/base/threshold.h"
#include "host/language/formulas.h"
#include "host/language/script_groups.h"
#include "host/language/spell_check.h"

namespace zelk {

// Keeps pointers to the dictionaries of a document's languages, with a second list for Latin words
// beside another script, and sets up word machines over them. The expected order is set_langs,
// init_doc, then init_lang: the first empties the word lists, the second refills them, and the
// third passes lists and dictionaries to the factories.
DICT_MGR dict_mgr;

namespace {

INT_THRESHOLD dict_add_international{"dict_add_international", 1};  // names and units that every language uses

constexpr int highest_roman_numeral = 32;

// Tens are written as repeated X, so this holds up to 39: 29 gives "XX" and "IX", 30 gives "XXX"
// and an empty unit.
std::u16string roman_numeral(int number) {
  constexpr std::array units{u"", u"I", u"II", u"III", u"IV", u"V", u"VI", u"VII", u"VIII", u"IX"};
  return std::u16string(number / 10, u'X') + units[number % 10];
}

// Those that look like no word. "µg/L" would be read as "pg/L", a millionth of that, and "mg/dL" as "mg/clL".
void add_units(TRIE& words) {
  constexpr std::array amounts{u"g", u"mg", u"µg", u"ng", u"mol", u"mmol", u"µmol", u"nmol"};
  constexpr std::array volumes{u"l", u"L", u"dl", u"dL", u"ml", u"mL"};
  for (const char16_t* unit :
       {u"µg", u"µl", u"µL", u"µm", u"µs", u"µmol", u"µA", u"µV", u"µF", u"µH", u"kJ", u"dL", u"mL"}) {
    words.add_word(unit);
  }
  // The copy into a string matters: adding u'/' to a bare pointer would move the pointer instead
  // of joining text. The loops add 48 words.
  for (const std::u16string amount : amounts) {
    for (const char16_t* volume : volumes) words.add_word(amount + u'/' + volume);
  }
}

}  // namespace

void DICT_MGR::clear() {
  user_words_.clear();
  doc_words_.clear();
  dicts_.clear();
  latin_dicts_.clear();
  factory_.clear();
  latin_factory_.clear();
}

void DICT_MGR::set_langs(std::span<const LANGUAGES> languages) {
  clear();
  // A null result is skipped, so the lists hold no null pointers.
  const auto obtain = [](std::optional<LANGUAGES> language, std::vector<const Dictionary*>& dictionaries) {
    if (const Dictionary* dictionary = ChkGetMDMD(language)) dictionaries.push_back(dictionary);
  };
  for (const LANGUAGES language : languages) obtain(language, dicts_);
  // No language stands for the international dictionary, which is not obtained when no languages
  // are given.
  if (!languages.empty() && dict_add_international) obtain(std::nullopt, dicts_);

  const auto is_in_latin_letters = [](LANGUAGES language) { return is_latin(script_group_of(language)); };
  // Also true of an empty list. latin_dicts_ then stays empty, which tells init_lang to leave the
  // Latin factory alone.
  if (std::ranges::all_of(languages, is_in_latin_letters)) return;
  std::ranges::copy_if(dicts_, std::back_inserter(latin_dicts_), [&](const Dictionary* dictionary) {
    return !dictionary->language || is_in_latin_letters(*dictionary->language);
  });
  // If all dictionaries exist, Russian alone ends up with the international and the English one
  // here, while Russian with German has the German and the international one.
  if (std::ranges::none_of(languages, is_in_latin_letters)) obtain(LANGUAGES::english, latin_dicts_);
}

void DICT_MGR::init_doc(std::span<const LANGUAGES> languages) {
  user_words_.clear();
  doc_words_.clear();
  // Only the first language counts for these.
  if (!languages.empty() && languages.front() == LANGUAGES::english) {
    for (const char16_t* word : {u"1st", u"£m", u"£bn"}) doc_words_.add_word(word);
  }
  add_units(doc_words_);
  // Their "l" stands where a capital might: "NaCI".
  for (const std::u16string& salt : salts_of_chlorine()) doc_words_.add_word(salt.c_str());
  for (int number = 1; number <= highest_roman_numeral; ++number) doc_words_.add_word(roman_numeral(number));
}

PFSM_FACTORY& DICT_MGR::init_lang(std::optional<LANGUAGES> language) {
  factory_.setup(language, dicts_, user_words_, doc_words_);
  // The Latin factory is set up for all its dictionaries, whatever language was asked for.
  if (!latin_dicts_.empty()) latin_factory_.setup(std::nullopt, latin_dicts_, user_words_, doc_words_);
  return factory_;
}

bool DICT_MGR::lang_dict_loaded() const {
  // The international dictionary has no language and does not count.
  return std::ranges::any_of(dicts_, [](const Dictionary* dictionary) { return dictionary->language.has_value(); });
}

bool DICT_MGR::has_dictionary(std::optional<LANGUAGES> language) const {
  // Two empty optionals compare equal, which is how intl_dict_loaded finds the international
  // dictionary.
  return std::ranges::any_of(dicts_, [&](const Dictionary* dictionary) { return dictionary->language == language; });
}

}  // namespace zelk
