// The word lists that the script and language files bring, by id. Words are in the script's code page.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/recognition/zpx/dictionary/automaton.h"
#include "host/language/lent_dictionaries.h"

namespace zelk {

// On failure all dictionaries are unloaded.
int zpx_read_dictionary_chunk(bool of_script, ZpxReader& reader);
void zpx_unload_dictionaries();

// Null when it is not loaded.
const ZPX_DICT* zpx_dictionary_find(int id);
std::vector<int> zpx_dictionary_enumerate();
// The lines of text that follow a language's dictionaries.
std::span<const std::string> zpx_word_text();
// The word's classes in the first dictionary that has it, or 0.
int zpx_dictionary_lookup(std::string_view word);
// Writes all words to the debug file "zpx_dict.txt".
void zpx_dictionary_dump();

// Lends the Polish and the Russian dictionary to the host, until they are unloaded.
void zpx_setup_dictionaries(ZpxCharCallback advance);
bool zpx_dict_advance(char character, ZPX_FSM_STATE& state);
bool zpx_dict_end(const ZPX_FSM_STATE& state);

int zpx_add_user_words(std::string_view word, std::uint32_t classes);
int zpx_add_user_words_unchecked(std::string_view word, std::uint32_t classes);
void zpx_discard_user_words();

}  // namespace zelk
