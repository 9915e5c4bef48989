/*
 * Keeps the loaded dictionaries in one map by id, and beside it the lines of text that came with
 * the languages. A chunk is read straight into both, and a failure empties both. Lookups walk the
 * map, while the host gets bare pointers into it and comes back through zpx_dict_advance and
 * zpx_dict_end. Those pointers are why the host's machines are forgotten before the map is
 * cleared. User words go into the dictionary with id 48, and the state value dictionaries_changed
 * follows what happens to it.
 */
#include "engine/recognition/zpx/dictionary/dictionary_registry.h"

#include <algorithm>
#include <map>

#include "engine/recognition/zpx/runtime/engine_state.h"
#include "engine/recognition/zpx/runtime/results.h"
#include "engine/recognition/zpx/runtime/streams.h"

namespace zelk {
namespace {

constexpr int last_of_language = 12;
constexpr int user_dictionary = 48;
constexpr std::pair<int, LANGUAGES> lent[] = {{13, LANGUAGES::russian}, {32, LANGUAGES::polish}};
constexpr int count_field_size = 9;

// Entries of a std::map keep their address when others are added, so the pointers lent to the host
// stay good while more dictionaries load.
std::map<int, ZPX_DICT> zpx_dictionaries;
std::vector<std::string> word_text;

ZPX_DICT* find(int id) {
  const auto found = zpx_dictionaries.find(id);
  return found == zpx_dictionaries.end() ? nullptr : &found->second;
}

// Answers its id.
int zpx_read_dictionary(ZpxReader& reader) {
  const int id = reader.field();
  std::optional<ZPX_DICT> dictionary = ZPX_DICT::load(reader);
  // A dictionary without a start is refused here, since zpx_setup_dictionaries uses start()
  // without a check.
  if (!reader.require(dictionary && dictionary->start())) return id;
  zpx_dictionaries.insert_or_assign(id, std::move(*dictionary));
  if (id == user_dictionary) zpx_set_state_value(zpx_state::dictionaries_changed, 0);
  return id;
}

void read_word_text(ZpxReader& reader) {
  const int size = reader.decimal(count_field_size);
  int lines = reader.decimal(count_field_size);
  const ByteSpan text = reader.read_bytes(size);
  // Ends at the stated number of lines or at the end of the text, whichever comes first. A final
  // newline opens no further line: "ab\n" with a count of 2 gives just "ab".
  for (auto start = text.begin(); lines > 0 && start != text.end(); --lines) {
    const auto end = std::find(start, text.end(), '\n');
    word_text.emplace_back(start, end);
    start = end == text.end() ? end : end + 1;
  }
}

}  // namespace

int zpx_read_dictionary_chunk(bool of_script, ZpxReader& reader) {
  // Set before reading, because reading the user dictionary puts it back to 0.
  zpx_set_state_value(zpx_state::dictionaries_changed, 1);
  int id = zpx_read_dictionary(reader);
  // A script brings a single dictionary and no text. A language brings a run of them, closed by id
  // 12, and then its text.
  if (!of_script) {
    while (reader.ok() && id != last_of_language) id = zpx_read_dictionary(reader);
    read_word_text(reader);
  }
  if (reader.ok()) return 0;
  zpx_unload_dictionaries();
  return zpx_error::bad_file;
}

void zpx_unload_dictionaries() {
  forget_zpx_pfsms();
  zpx_dictionaries.clear();
  word_text.clear();
}

const ZPX_DICT* zpx_dictionary_find(int id) { return find(id); }

std::vector<int> zpx_dictionary_enumerate() {
  std::vector<int> ids;
  for (const auto& [id, dictionary] : zpx_dictionaries) ids.push_back(id);
  return ids;
}

std::span<const std::string> zpx_word_text() { return word_text; }

int zpx_dictionary_lookup(std::string_view word) {
  for (const auto& [id, dictionary] : zpx_dictionaries) {
    // Added words have negative classes, which count as found too. Ids are tried in rising order.
    if (const int classes = dictionary.lookup(word)) return classes;
  }
  return 0;
}

void zpx_dictionary_dump() {
  const File file = open_debug_file("zpx_dict.txt");
  if (!file) return;
  int position = 0;
  for (const auto& [id, dictionary] : zpx_dictionaries) {
    std::fprintf(file.get(), "Dict %d, id=%d\n", position++, id);
    if (id == last_of_language) continue;
    dictionary.for_each_word([&](const std::string& word) { std::fprintf(file.get(), "%s\n", word.c_str()); });
  }
}

void zpx_setup_dictionaries(ZpxCharCallback advance) {
  forget_zpx_pfsms();
  for (const auto& [id, language] : lent) {
    if (const ZPX_DICT* dictionary = find(id)) {
      setup_zpx_pfsm({dictionary, dictionary->start()->position}, language, advance, zpx_dict_end);
    }
  }
}

bool zpx_dict_advance(char character, ZPX_FSM_STATE& state) {
  const auto next = static_cast<const ZPX_DICT*>(state.dictionary)->step({state.position}, character);
  // A character that does not fit leaves the state where it was.
  if (next) state.position = next->position;
  return next.has_value();
}

bool zpx_dict_end(const ZPX_FSM_STATE& state) {
  return static_cast<const ZPX_DICT*>(state.dictionary)->word_classes({state.position}) != 0;
}

int zpx_add_user_words(std::string_view word, std::uint32_t classes) {
  if (const int error = zpx_check_api_state(ZpxOperation::add_user_words)) return error;
  if (const int error = zpx_add_user_words_unchecked(word, classes)) return error;
  return zpx_set_state_value(zpx_state::dictionaries_changed, 1);
}

int zpx_add_user_words_unchecked(std::string_view word, std::uint32_t classes) {
  ZPX_DICT* dictionary = find(user_dictionary);
  if (!dictionary) return zpx_error::no_dictionary;
  // add_word gives the same false for a word that cannot be spelt as for lack of room, so both
  // come out as out_of_memory.
  return dictionary->add_word(word, classes) ? 0 : zpx_error::out_of_memory;
}

void zpx_discard_user_words() {
  if (ZPX_DICT* dictionary = find(user_dictionary)) dictionary->discard_additions();
}

}  // namespace zelk
