// The spell-check service: the dictionaries of the data folder. Each is read when it is first asked for, and stays
// for the life of the process.
#pragma once

#include <optional>
#include <string>

#include "host/language/languages.h"
#include "host/language/lexicon.h"
#include "host/services/settings.h"

namespace zelk {

// Off, a page is read as if its languages had no dictionaries.
inline CBoolSetting spell_UseDictionaries{"spell_UseDictionaries", true};

// In all of these, no language means the international dictionary.
std::string dictionary_file_name(std::optional<LANGUAGES> language);
// Null when there is none; a damaged one is also reported to the user.
const Dictionary* ChkGetMDMD(std::optional<LANGUAGES> language);

// Maps them ahead of their use; the international one too if the setting spell_AddInternationalDict says so.
void ChkAddLangDicts(const LanguageSet& languages);

bool has_dictionary(LANGUAGES language);
LanguageSet languages_with_dictionary();

}  // namespace zelk
