/*
 * Follows a word through a dictionary one small letter at a time and gives the flags of the node
 * where it ends. A language without a dictionary counts as one that lacks the word.
 */
#include "reader/mending/listed_words.h"

#include <algorithm>

#include "host/language/character_classes.h"
#include "host/language/spell_check.h"

namespace zelk::reader {

EntryFlags spellings_of(std::u16string_view word, LANGUAGES language) {
  const Dictionary* dictionary = ChkGetMDMD(language);
  if (!dictionary) return {};
  std::optional<Lexicon::Node> node = dictionary->words.root();
  for (const char16_t code : word) {
    node = dictionary->words.follow(*node, ChrUConv2Lower(code));
    if (!node) return {};
  }
  return dictionary->words.flags(*node);
}

bool is_listed(std::u16string_view word, const LanguageSet& languages) {
  return std::ranges::any_of(languages.list(), [&](LANGUAGES language) { return spellings_of(word, language).any(); });
}

}  // namespace zelk::reader
