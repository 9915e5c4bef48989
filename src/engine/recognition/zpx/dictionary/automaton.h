// A compiled word list of the ZPX engine: a graph whose arcs are labelled with symbols, written out as bytes. A node is
// a run of arcs, and an arc is a label followed by its target: the next node itself, a reference to it, or 0 for none.
// A character is one symbol, after up to three prefix symbols. Damaged arcs lose words, and do no other harm.
#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/recognition/zpx/runtime/memory_pools.h"

namespace zelk {

class ZpxReader;

// The position of the label of the arc taken last. A root is a label-like byte before the first node.
struct ZPX_DICT_CURSOR {
  int position = 0;
};

class ZPX_DICT {
 public:
  static std::optional<ZPX_DICT> load(ZpxReader& reader);

  // Nothing when there is no such sub-dictionary.
  std::optional<ZPX_DICT_CURSOR> start(int subdictionary = 0) const;
  // Nothing when no word continues with the character.
  std::optional<ZPX_DICT_CURSOR> step(ZPX_DICT_CURSOR cursor, char character) const;
  // A bit for each class of the word that ends here, negated for an added word; 0 when none ends.
  int word_classes(ZPX_DICT_CURSOR cursor) const;
  int lookup(std::string_view word) const;
  void for_each_word(const std::function<void(const std::string&)>& visit) const;

  // Nothing when a character is outside the alphabet.
  std::optional<std::vector<int>> encode_word(std::string_view word) const;
  std::string decode_word(std::span<const int> symbols) const;

  // No classes take the word out. False when it cannot be spelt or there is no room. Earlier cursors do not see it.
  bool add_word(std::string_view word, std::uint32_t classes);
  void discard_additions();

 private:
  static constexpr int page_size = 65536;
  static constexpr int ends_word = 1;  // bits of a label
  static constexpr int has_sibling = 2;
  static constexpr int symbol_step = 4;

  struct Spelling {
    int symbol = 0;
    int prefix_count = 0;
  };
  struct Arc {
    int symbol = 0;
    bool is_word_end = false;
    std::optional<int> target{};
  };

  ZPX_DICT() = default;
  void read_alphabet(ZpxReader& tables, int offset, int record_count, bool has_wide_entries);

  int byte_at(int position) const { return position < std::ssize(arcs_) ? arcs_[position] : 0; }
  int table_byte(std::size_t offset) const { return offset < tables_.size() ? tables_[offset] : 0; }
  bool is_label(int position) const { return byte_at(position) >= first_label_; }
  int label_at(int position) const { return is_label(position) ? byte_at(position) - first_label_ : 0; }
  int symbol_at(int position) const { return label_at(position) & ~(symbol_step - 1); }

  int resolve(int position) const;
  int reference_size(int position) const;
  std::optional<int> first_child(int label) const;
  std::optional<int> next_sibling(int label) const;
  std::optional<int> find_arc(std::optional<int> node, int symbol) const;
  std::vector<Arc> arcs_of(std::optional<int> node) const;

  int append_node(std::span<const Arc> arcs);
  std::optional<int> with_word(std::optional<int> node, std::span<const int> symbols, std::uint32_t classes);

  ZpxVector<std::uint8_t> tables_;  // the header and the body, which the header's offsets point into
  ZpxVector<std::uint8_t> arcs_;
  std::array<std::optional<Spelling>, 256> alphabet_;
  std::vector<int> roots_;
  int loaded_size_ = 0;
  int loaded_root_ = 0;

  // A byte of the arcs is told by the range that it lies in.
  int first_short_ = 0;
  int first_medium_ = 0;
  int first_far_ = 0;
  int first_label_ = 0;

  int symbol_count_ = 0;
  int prefix_symbol_ = 0;
  int dense_symbol_ = 0;  // its target is an array of arcs, indexed by symbol
  int skip_symbol_ = 0;
  int character_table_ = 0;
  int short_table_ = 0;
  int medium_table_ = 0;
  bool has_one_page_ = false;
  bool has_annotations_ = false;
};

}  // namespace zelk
