// A word list as a graph in which words share their beginnings and their endings. It is walked where it lies in its
// file, and every step is checked against the file's end.
//
// A file is the signature and then 32-bit words: the root's index, and the nodes. A node is one word with its entry
// flags (low 16 bits) and its number of edges, then the edges by ascending character: the character in the high 11
// bits, the index of the next node in the low 21.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "host/base/flags.h"
#include "host/language/languages.h"

namespace zelk {

// Words are spelt in small letters, except for the capitals inside a word like "mcDonald". The first three flags say
// how the word may be written.
enum class EntryFlag {
  lower_case,
  capitalised,
  upper_case,
  follows_pronoun_i,
  elided,     // as the French "l'": another word must follow at once
  compounds,  // a German noun: may be part of a longer word
};
using EntryFlags = Flags<EntryFlag, std::uint16_t>;

struct LexiconEntry {
  std::u16string spelling;
  EntryFlags flags;
};

// The entries that admit a word as it is listed, and in capitals; a word in small letters also capitalised.
std::vector<LexiconEntry> entries_for(std::u16string_view word, std::optional<LANGUAGES> language = {});

// Copies share the graph.
class Lexicon {
 public:
  using Node = std::uint32_t;

  // Edges have room for the Latin, Greek and Cyrillic letters below U+0800.
  static bool can_hold(std::u16string_view spelling);
  // Leaves out the words that it cannot hold. Throws std::length_error when there are too many.
  static Lexicon compile(std::vector<LexiconEntry> entries);
  static std::optional<Lexicon> open(const std::string& path);
  [[nodiscard]] bool save(const std::string& path) const;

  Node root() const { return words_[0]; }
  std::optional<Node> follow(Node node, char16_t ch) const;
  EntryFlags flags(Node node) const { return EntryFlags::from_bits(node < words_.size() ? words_[node] : 0); }

 private:
  Lexicon(std::shared_ptr<const void> owner, std::span<const std::uint32_t> words)
      : owner_(std::move(owner)), words_(words) {}

  std::shared_ptr<const void> owner_;
  std::span<const std::uint32_t> words_;
};

struct Dictionary {
  std::optional<LANGUAGES> language;  // nothing for the international one
  Lexicon words;
};

}  // namespace zelk
