/*
 * Stores words as paths of characters below a head node that has no character of its own, so words
 * with the same beginning share nodes.
 */
#include "host/language/word_trie.h"

#include <algorithm>

namespace zelk {

const TRIE_NODE* TRIE_NODE::try_find_it(char16_t ch) const {
  const auto child = std::ranges::find(children_, ch, &TRIE_NODE::ch_);
  return child != children_.end() ? &*child : nullptr;
}

TRIE_NODE& TRIE::add_word(std::u16string_view word) {
  TRIE_NODE* node = &head_;
  for (const char16_t ch : word) {
    const auto child = std::ranges::find(node->children_, ch, &TRIE_NODE::ch_);
    node = child != node->children_.end() ? &*child : &node->children_.emplace_back();
    node->ch_ = ch;
  }
  // Without this mark "car" would be lost as a mere beginning of "card". An empty word marks the
  // head.
  node->ends_word_ = true;
  return *node;
}

std::vector<std::u16string> TRIE::words() const {
  std::vector<std::u16string> found;
  collect(head_, {}, found);
  return found;
}

// A word comes before its longer forms, and siblings come in the order they were added, not by
// alphabet.
void TRIE::collect(const TRIE_NODE& node, const std::u16string& prefix, std::vector<std::u16string>& words) {
  if (node.ends_word_) words.push_back(prefix);
  for (const TRIE_NODE& child : node.children_) collect(child, prefix + child.ch_, words);
}

}  // namespace zelk
