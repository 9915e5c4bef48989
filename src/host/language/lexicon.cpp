/*
 * Keeps words and their flags as a graph in which equal endings are stored once, packed into one
 * array of 32-bit numbers. Number 0 is the place of the root. Each node is a head, with its count
 * of edges from bit 16 up and its flags below, followed by its edges in ascending order of their
 * characters. Words pass from entries_for through compile into the graph, save and open move it to
 * and from a file, and follow goes one character further from a node.
 */
#include "host/language/lexicon.h"

#include <algorithm>
#include <stdexcept>
#include <unordered_map>

#include "host/base/checksum_trailer.h"
#include "host/base/data_file.h"
#include "host/language/alphabets.h"
#include "host/language/character_classes.h"

namespace zelk {
namespace {

constexpr std::string_view signature = "ZELKLEX1";
constexpr int edge_count_shift = 16;
// An edge holds the place of its target in the low 21 bits and its character in the 11 above.
// Places therefore end at 2097151 and characters at 2047.
constexpr int node_bits = 21;
constexpr std::uint32_t node_mask = (1u << node_bits) - 1;
constexpr char16_t character_limit = 1 << (32 - node_bits);

// Builds from the leaves up, and stores equal nodes once.
class GraphBuilder {
 public:
  // The root is known only after all nodes below it are stored; its place then goes into the
  // number kept free at the front.
  std::vector<std::uint32_t> build(std::span<const LexiconEntry> sorted) && {
    const Lexicon::Node root = node_for(sorted, 0);
    words_[0] = root;
    return std::move(words_);
  }

 private:
  // The entries agree in their first `depth` characters.
  Lexicon::Node node_for(std::span<const LexiconEntry> entries, std::size_t depth) {
    std::u32string node(1, 0);
    auto next = entries.begin();
    // Sorting puts the entries that end here first. Equal spellings meet in this loop, and their
    // flags are joined.
    for (; next != entries.end() && next->spelling.size() == depth; ++next) node[0] |= next->flags.bits();
    while (next != entries.end()) {
      const char32_t ch = next->spelling[depth];
      // The entries that share the next character lie side by side in sorted order and form one
      // edge.
      const auto end =
          std::find_if(next, entries.end(), [&](const LexiconEntry& e) { return e.spelling[depth] != ch; });
      node.push_back(ch << node_bits | node_for({next, end}, depth + 1));
      node[0] += 1u << edge_count_shift;
      next = end;
    }
    return store(node);
  }

  // Head and edges together are the key. Children are stored first, so equal endings already have
  // equal places and their parents compare equal, too.
  Lexicon::Node store(const std::u32string& node) {
    const auto [known, is_new] = places_.try_emplace(node, static_cast<Lexicon::Node>(words_.size()));
    if (is_new) words_.insert(words_.end(), node.begin(), node.end());
    if (words_.size() > node_mask) throw std::length_error("too many words for one lexicon");
    return known->second;
  }

  std::vector<std::uint32_t> words_{0};
  std::unordered_map<std::u32string, Lexicon::Node> places_;
};

}  // namespace

std::vector<LexiconEntry> entries_for(std::u16string_view word, std::optional<LANGUAGES> language) {
  using enum EntryFlag;
  std::u16string spelling(word);
  // "’" lies above the character limit, so a word that kept it would be dropped by can_hold.
  std::ranges::replace(spelling, u'’', u'\'');
  if (std::ranges::none_of(word, ChrUIsLower)) {
    for (char16_t& ch : spelling) ch = small_letter_in(language, ch);
    return {{spelling, upper_case}};
  }
  // The search cannot fail, for a word without a small letter has already returned. The initial
  // need not be the first character, as in "'t".
  char16_t& initial = *std::ranges::find_if(spelling, [](char16_t ch) { return ChrUIsLower(ch) || ChrUIsUpper(ch); });
  EntryFlags flags = ChrUIsUpper(initial) ? capitalised : lower_case;
  initial = small_letter_in(language, initial);
  // "Paris" becomes "paris" with the flags for a capital and for capitals throughout. "iPhone"
  // keeps its inner capital and thus only lower_case.
  if (std::ranges::none_of(spelling, ChrUIsUpper)) flags.set({capitalised, upper_case});

  std::vector<LexiconEntry> entries{{spelling, flags}};
  if (spelling.find(u'ß') != std::u16string::npos) {
    // "Straße" also gets the entry "strasse", for capitals only.
    for (std::size_t at; (at = spelling.find(u'ß')) != std::u16string::npos;) spelling.replace(at, 1, u"ss");
    entries.push_back({spelling, upper_case});
  }
  return entries;
}

bool Lexicon::can_hold(std::u16string_view spelling) {
  // The test for an empty spelling must come first, as max() needs at least one character.
  return !spelling.empty() && std::ranges::max(spelling) < character_limit;
}

Lexicon Lexicon::compile(std::vector<LexiconEntry> entries) {
  // Words that do not fit the format are left out without notice. The sorting after this is what
  // node_for relies on.
  std::erase_if(entries, [](const LexiconEntry& entry) { return !can_hold(entry.spelling); });
  std::ranges::sort(entries, {}, &LexiconEntry::spelling);
  const auto words = std::make_shared<const std::vector<std::uint32_t>>(GraphBuilder().build(entries));
  return {words, *words};
}

std::optional<Lexicon> Lexicon::open(const std::string& path) {
  const std::optional<LoadedFile> file = LoadedFile::open(path);
  if (!file) return std::nullopt;
  DataReader reader(checked_contents(file->bytes()));
  reader.expect(signature);
  const auto words = reader.view<std::uint32_t>(reader.remaining() / sizeof(std::uint32_t));
  // The root is stored last, so a file that was cut short lacks it.
  if (!reader.ok() || words.empty() || words[0] >= words.size()) return std::nullopt;
  // The root with its edges must end exactly where the array does: at place 10 with 3 edges, the
  // array has 14 numbers.
  if (words[0] + 1 + (words[words[0]] >> edge_count_shift) != words.size()) return std::nullopt;
  return Lexicon(std::make_shared<LoadedFile>(*file), words);
}

bool Lexicon::save(const std::string& path) const {
  DataWriter writer;
  writer.write_text(signature);
  writer.write_all(words_);
  return save_file(path, with_checksum_trailer(writer.bytes()));
}

std::optional<Lexicon::Node> Lexicon::follow(Node node, char16_t ch) const {
  if (node >= words_.size()) return std::nullopt;
  // Cut to what the array holds, so that a wrong count in a file cannot lead beyond its end.
  const std::size_t edges = std::min<std::size_t>(words_[node] >> edge_count_shift, words_.size() - node - 1);
  for (const std::uint32_t edge : words_.subspan(node + 1, edges)) {
    // The edges ascend, so the first one above `ch` ends the search.
    if (edge >> node_bits < ch) continue;
    if (edge >> node_bits == ch) return edge & node_mask;
    break;
  }
  return std::nullopt;
}

}  // namespace zelk
