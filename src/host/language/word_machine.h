// Word machines decide, one character at a time, whether a token is a dictionary word, a string of letters or a
// number. A token includes the quotes, brackets and stops around it. A word that is divided at the end of a line is
// fed with its hyphen and a line feed.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "host/language/languages.h"
#include "host/language/lexicon.h"

namespace zelk {

class PFSM_FACTORY;
class TRIE;

// What the last character fed was. Below `digit` the number is the language of the dictionary that has the word.
enum class MachineType : std::int16_t {
  letter = -1,  // of no language, or of several
  digit = 127,
  mixed = 128,
  after_pronoun_i = 129,  // a letter of an English word that can follow "I"
  user_word = 130,
  document_word = 131,
  uncounted = 132,  // punctuation around the word, the line feed, the joint of a compound
  joiner = 133,
  unit_prefix = 138,
  unit_suffix = 139,
};

constexpr std::optional<LANGUAGES> language_of(MachineType type) {
  return is_language(static_cast<int>(type)) ? std::optional(static_cast<LANGUAGES>(type)) : std::nullopt;
}

// Fed after a complete German word, it starts the next part of a compound.
inline constexpr char16_t compound_joint = u'|';

class ADVANCE_HINT {
 public:
  void add_choice(char16_t ch) { choices_ += ch; }
  int get_count() const { return static_cast<int>(choices_.size()); }
  char16_t get_choice(int index) const { return choices_[index]; }
  void log(const char* heading) const;

 private:
  std::u16string choices_;
};

// One way of reading what has been fed so far; see machines/token_machine.h.
struct TokenReading {
  std::uint32_t position : 21;
  std::uint32_t word_list : 4;
  std::uint32_t phase : 4;
  std::uint32_t letter_case : 3;

  bool operator==(const TokenReading&) const = default;
};

// A machine's state: a small value that is good until its factory is set up again.
class PFSM {
 public:
  MachineType get_type() const { return type_; }
  // The type is already final wherever a word can end.
  MachineType completion_type() const { return type_; }
  // No state is hopeless while it accepts characters.
  bool stops_search() const { return false; }

 private:
  friend class PFSM_HANDLE;
  friend class MachineStep;

  static constexpr int max_readings = 13;

  const PFSM_FACTORY* factory_ = nullptr;
  MachineType type_ = MachineType::letter;
  std::uint8_t count_ = 0;
  bool complete_ = false;
  std::array<TokenReading, max_readings> readings_{};
};

class PFSM_HANDLE {
 public:
  PFSM_HANDLE() = default;  // unset
  explicit PFSM_HANDLE(const PFSM& state) : state_(state) {}

  bool is_set() const { return state_.count_ > 0; }
  const PFSM& get_machine() const { return state_; }

  // Unset when the character is not accepted.
  [[nodiscard]] PFSM_HANDLE advance(char16_t ch) const;
  [[nodiscard]] PFSM_HANDLE advance(std::u16string_view text) const;
  bool would_accept(char16_t ch) const { return advance(ch).is_set(); }
  bool at_end() const { return state_.complete_; }
  ADVANCE_HINT hint() const;

 private:
  PFSM state_;
};

class PFSM_FACTORY {
 public:
  struct WordList {
    Lexicon words;
    MachineType type;
  };

  // With a language, the dictionaries of the other languages are left out. The tries are copied.
  void setup(std::optional<LANGUAGES> language, std::span<const Dictionary* const> dictionaries, const TRIE& user_words,
             const TRIE& doc_words);
  void clear() { lists_.clear(); }

  PFSM_HANDLE get_dict_machine() const;
  PFSM_HANDLE get_alpha_machine() const;
  PFSM_HANDLE get_number_machine() const;

  std::span<const WordList> word_lists() const { return lists_; }

 private:
  std::vector<WordList> lists_;
};

}  // namespace zelk
