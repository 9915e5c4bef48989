// A small set of words that is built at run time. Each word may carry a list of other strings.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace zelk {

class TRIE_NODE {
 public:
  // The node after one more character, or null.
  const TRIE_NODE* try_find_it(char16_t ch) const;
  bool ends_word() const { return ends_word_; }

  void add_sublist(std::u16string_view text) { sublist_.emplace_back(text); }
  const std::vector<std::u16string>& sublist() const { return sublist_; }

 private:
  friend class TRIE;

  char16_t ch_ = 0;
  bool ends_word_ = false;
  std::vector<TRIE_NODE> children_;
  std::vector<std::u16string> sublist_;
};

// Adding a word voids pointers to nodes.
class TRIE {
 public:
  void clear() { head_ = {}; }
  // Returns the word's node, whether it is new or not.
  TRIE_NODE& add_word(std::u16string_view word);

  const TRIE_NODE* get_head() const { return &head_; }
  std::vector<std::u16string> words() const;

 private:
  static void collect(const TRIE_NODE& node, const std::u16string& prefix, std::vector<std::u16string>& words);

  TRIE_NODE head_;
};

}  // namespace zelk
