// Which characters a language writes with.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "host/language/languages.h"

namespace zelk {

// The language's letters beyond ASCII, in lower case, and the punctuation that is peculiar to it.
std::u16string_view own_characters(LANGUAGES language);

// ASCII, the f ligatures and the common signs belong to every language; any other letter only to those that use it.
bool in_alphabet(LANGUAGES language, char16_t character);
bool in_alphabet(const LanguageSet& languages, char16_t character);
// Whether names from abroad bring the letter into text of these languages: "Malmö" and "González" are common in
// English. Greek and Cyrillic text spells names in its own letters. The Ω of "5Ω" is a guest wherever it is no letter.
bool is_guest_letter(const LanguageSet& languages, char16_t letter);

// The letter of the language's script that looks the same as `character` (Latin P and Cyrillic Er); the character
// itself when it is of that script already or has no such twin.
char16_t look_alike_in(LANGUAGES language, char16_t character);
// The same for the Latin script.
char16_t latin_twin(char16_t character);

// The same with letters that are alike in italics only, or merely similar, such as и and u.
char16_t close_twin_in(LANGUAGES language, char16_t character);
char16_t close_latin_twin(LANGUAGES language, char16_t character);
// Whether the letter exists in both scripts, or has such a close twin in the other.
bool has_twin(LANGUAGES language, char16_t letter);
constexpr bool is_latin_letter(char16_t letter) { return letter < u'Ά'; }

// As ChrUConv2Lower, but in Turkish I is the capital of ı.
char16_t small_letter_in(std::optional<LANGUAGES> language, char16_t character);
// The further small letters that a capital stands for in a word of capitals: Greek drops its accents there, and has
// one capital for σ and ς.
std::u16string_view other_small_letters(char16_t capital);

// Romanian's code page has only ş and ţ, so the classifiers and the dictionary know its ș and ț by those codes. The
// text gets its commas back, unless it may be Turkish.
char16_t with_cedilla(char16_t character);
char16_t as_spelt_in(const LanguageSet& languages, char16_t character);

}  // namespace zelk
