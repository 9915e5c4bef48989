/*
 * Builds a tiny compressed dictionary by hand and checks lookup, enumeration, user words, the link
 * to the word machines and resistance to damage. small_dictionary returns a complete chunk, load
 * feeds it to the engine, and words lists what the dictionary with that id then holds. The loaded
 * dictionaries are engine state, so a test must load its chunk before it looks up or lists words.
 */
#include <gmock/gmock.h>

#include "engine/recognition/zpx/dictionary/dictionary_registry.h"
#include "engine/recognition/zpx/runtime/results.h"
#include "engine/recognition/zpx/runtime/streams.h"
#include "host/language/word_machine.h"
#include "host/language/word_trie.h"
#include "tests/engine/recognition/zpx/started_engine.h"
#include "training/corpus/random.h"

namespace zelk::test {
namespace {

using testing::UnorderedElementsAre;

// The words "a", "ab", "b" and "cb". A "c" is spelt as a prefix and an "a"; the root is a dense node.
std::vector<std::uint8_t> small_dictionary(int id) {
  // Labels advance in steps of four because the two low bits of an arc byte are the end and more
  // flags.
  constexpr int end = 1, more = 2, short_reference = 1, medium_reference = 8, far = 16, label = 32;
  constexpr int classes = label, a = label + 4, b = label + 8, prefix = label + 12, dense = label + 16;
  constexpr int class_record = 92, spellings = 106, short_table = 110, medium_table = 113, roots = 116,
                descriptor = 118;
  constexpr int characters = 154, body_end = 170;
  std::vector<std::uint8_t> tables(body_end);
  // clang-format off
  const std::vector<std::uint8_t> arcs{
      label, dense, far, 0, 5,
      dense, 0, 0, 0,  a + end, far, 0, 21,  b + end, far, 0, 28,  prefix, far, 0, 31,
      classes + more, label + 4 + more, 0, label + 8, 0,  b + end, short_reference,
      classes, label, 0,
      a, b + end, medium_reference, 0};
  const std::pair<int, int> fields[] = {
      {4, 4}, {6, short_reference}, {7, medium_reference}, {8, far}, {9, label}, {11, characters}, {13, short_table},
      {15, medium_table}, {19, body_end}, {21, class_record}, {23, prefix - label}, {32, 92}, {35, dense - label},
      {43, roots}, {47, 1}, {52, 255}, {71, arcs.size()}, {82, 1},
      {class_record, 14}, {class_record + 5, 'a'}, {class_record + 7, 3}, {class_record + 9, spellings},
      {spellings, 4}, {spellings + 1, 8}, {spellings + 2, 4 + 1},
      {short_table + 2, 28}, {medium_table + 2, 28}, {roots + 1, descriptor},
      {characters + 2, 'a'}, {characters + 4, 'b'}, {characters + 10, 'c'}};
  // clang-format on
  for (const auto& [offset, value] : fields) tables[offset] = value;
  ZpxWriter chunk;
  chunk.be32(id);
  chunk.write_all(tables);
  chunk.write_all(arcs);
  return chunk.bytes();
}

class ZpxDictionary : public StartedEngine {
 protected:
  static int load(const std::vector<std::uint8_t>& chunk) {
    ZpxReader reader(chunk);
    return zpx_read_dictionary_chunk(true, reader);
  }
  // The dictionary must be loaded, as the result of the find is used unchecked.
  static std::vector<std::string> words(int id) {
    std::vector<std::string> all;
    zpx_dictionary_find(id)->for_each_word([&](const std::string& word) { all.push_back(word); });
    return all;
  }
};

TEST_F(ZpxDictionary, FollowsEveryKindOfArc) {
  ASSERT_EQ(load(small_dictionary(5)), 0);
  // The class list at 21 names labels 1 and 2, giving 2 + 4 = 6 for "a". The shared node at 28
  // names label 0, giving 1. A "c" alone is only the start of a word and gives 0.
  const std::pair<const char*, int> classes[] = {{"a", 6}, {"ab", 1}, {"b", 1}, {"cb", 1},
                                                 {"c", 0}, {"ba", 0}, {"d", 0}};
  for (const auto& [word, expected] : classes) EXPECT_EQ(zpx_dictionary_lookup(word), expected) << word;
  EXPECT_THAT(words(5), UnorderedElementsAre("a", "ab", "b", "cb"));
}

TEST_F(ZpxDictionary, AddedWordsLeaveSharedNodesAloneAndCanBeDiscarded) {
  EXPECT_EQ(zpx_add_user_words("ba", 4), zpx_error::no_dictionary);
  ASSERT_EQ(load(small_dictionary(48)), 0);
  EXPECT_FALSE(zpx_dictionaries_changed());
  // "b" ends in the node that "ab" and "cb" also use, so extending it in place would create "abac"
  // and "cbac" as well.
  EXPECT_EQ(zpx_add_user_words("bac", 4), 0);
  EXPECT_EQ(zpx_add_user_words("c", 1), 0);
  // Class 0 removes a word, here one from the loaded dictionary itself.
  EXPECT_EQ(zpx_add_user_words("a", 0), 0);
  // The room for additions is used up by now, and the refused word must not show up in the list
  // below.
  EXPECT_EQ(zpx_add_user_words("bad", 4), zpx_error::out_of_memory);
  EXPECT_TRUE(zpx_dictionaries_changed());
  // A class given by the user comes back negated.
  EXPECT_EQ(zpx_dictionary_lookup("bac"), -4);
  EXPECT_THAT(words(48), UnorderedElementsAre("ab", "b", "bac", "c", "cb"));
  zpx_discard_user_words();
  EXPECT_THAT(words(48), UnorderedElementsAre("a", "ab", "b", "cb"));
}

TEST_F(ZpxDictionary, ThePolishOneReachesTheWordMachines) {
  ASSERT_EQ(load(small_dictionary(32)), 0);
  // The callback turns away characters from 128 up before they reach the dictionary.
  zpx_setup_dictionaries([](char16_t ch, ZPX_FSM_STATE& state) { return ch < 128 && zpx_dict_advance(ch, state); });
  PFSM_FACTORY factory;
  // Both tries are empty, so a match can only come from the loaded dictionary.
  factory.setup(std::nullopt, {}, TRIE(), TRIE());
  const PFSM_HANDLE word = factory.get_dict_machine().advance(u"cb");
  EXPECT_TRUE(word.at_end());
  EXPECT_EQ(language_of(word.get_machine().get_type()), LANGUAGES::polish);
  EXPECT_FALSE(factory.get_dict_machine().advance(u"ba").is_set());
}

TEST_F(ZpxDictionary, DamageIsRefusedOrHarmless) {
  const std::vector<std::uint8_t> whole = small_dictionary(5);
  for (std::size_t size = 0; size < whole.size(); ++size) EXPECT_LT(load({whole.begin(), whole.begin() + size}), 0);
  training::Random random(1);
  for (int trial = 0; trial < 3000; ++trial) {
    std::vector<std::uint8_t> damaged = whole;
    // Values below 64 cover the flags, references and labels used in the arcs, so many damaged
    // chunks stay plausible. The result of the load is ignored, since the lookups must return
    // either way.
    for (int count = 0; count < 4; ++count) damaged[random.below(damaged.size())] = random.below(64);
    load(damaged);
    for (const char* word : {"ab", "cb", "bbbb"}) zpx_dictionary_lookup(word);
  }
}

}  // namespace
}  // namespace zelk::test
