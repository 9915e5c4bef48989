// The dictionaries of the document's languages, and the word machines over them.
#pragma once

#include <optional>
#include <span>
#include <vector>

#include "host/language/word_machine.h"
#include "host/language/word_trie.h"

namespace zelk {

class DICT_MGR {
 public:
  void clear();
  // Obtains the dictionaries. A language that has none is passed over.
  void set_langs(std::span<const LANGUAGES> languages);
  // Refills the words that every document may use.
  void init_doc(std::span<const LANGUAGES> languages);

  // Set the factory up for one language, or for all.
  PFSM_FACTORY& init_lang(std::optional<LANGUAGES> language);
  PFSM_FACTORY& init_all() { return init_lang(std::nullopt); }
  PFSM_FACTORY& factory() { return factory_; }
  // For the words in Latin letters on a Greek or Cyrillic page. A page that names no language for them has English
  // ones.
  const PFSM_FACTORY& latin_factory() const { return latin_factory_; }

  bool lang_dict_loaded() const;
  bool intl_dict_loaded() const { return has_dictionary(std::nullopt); }
  bool lang0_dict_loaded() const { return has_dictionary(LANGUAGES::english); }

 private:
  bool has_dictionary(std::optional<LANGUAGES> language) const;

  std::vector<const Dictionary*> dicts_;        // the host's
  std::vector<const Dictionary*> latin_dicts_;  // only beside another script
  TRIE user_words_;
  TRIE doc_words_;
  PFSM_FACTORY factory_;
  PFSM_FACTORY latin_factory_;
};

extern DICT_MGR dict_mgr;

}  // namespace zelk
