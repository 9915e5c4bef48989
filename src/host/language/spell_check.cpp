/*
 * Opens dictionary files on demand and keeps them in one map, keyed by path. ChkGetMDMD does the
 * opening, and ChkAddLangDicts calls it just to fill the map. has_dictionary looks only for the
 * file, so it can hold for a language whose dictionary ChkGetMDMD then refuses as damaged.
 */
#include "host/language/spell_check.h"

#include <map>
#include <mutex>

#include "host/services/files.h"
#include "host/services/settings.h"

namespace zelk {
namespace {

std::mutex dictionaries_mutex;
// A std::map does not move its entries and none is erased here, so pointers handed out earlier
// stay good while others are added.
std::map<std::string, Dictionary> dictionaries_by_path;

bool is_readable(const std::string& path) { return fopenU8(path, "rb") != nullptr; }

}  // namespace

std::string dictionary_file_name(std::optional<LANGUAGES> language) {
  return "words-" + std::string(language ? language_code(*language) : "international") + ".bin";
}

const Dictionary* ChkGetMDMD(std::optional<LANGUAGES> language) {
  if (!spell_UseDictionaries) return nullptr;
  const std::string path = data_path(dictionary_file_name(language));
  const std::lock_guard lock(dictionaries_mutex);
  if (const auto known = dictionaries_by_path.find(path); known != dictionaries_by_path.end()) return &known->second;

  const std::optional<Lexicon> words = Lexicon::open(path);
  if (words) return &dictionaries_by_path.emplace(path, Dictionary{language, *words}).first->second;
  // A missing file gives no warning. Neither failure is stored, so the next call tries the file
  // again.
  if (is_readable(path)) warn_damaged_data_file(path);
  return nullptr;
}

void ChkAddLangDicts(const LanguageSet& languages) {
  for (const LANGUAGES language : languages.list()) ChkGetMDMD(language);
  if (spell_AddInternationalDict) ChkGetMDMD(std::nullopt);
}

bool has_dictionary(LANGUAGES language) {
  return !language_code(language).empty() && is_readable(data_path(dictionary_file_name(language)));
}

LanguageSet languages_with_dictionary() {
  LanguageSet found;
  for (int number = 0; number < language_count; ++number) {
    if (has_dictionary(LANGUAGES{number})) found.insert(LANGUAGES{number});
  }
  return found;
}

}  // namespace zelk
