// Spells out the paths of a tree of characters as choices.

#include "engine/recognition/core/word_search/query_tree.h"

#include "engine/model/clump/lattice_choices.h"

namespace zelk {
namespace {

// Walks the tree depth first with one shared buffer for the current string, and appends each
// full-length string as a choice unless it contains wildcard_char or the list already has it.
bool list_has(CLASS_CH_IT it, std::u16string_view text) {
  for (it.to_first(); it; ++it) {
    if (it->get_str() == text) return true;
  }
  return false;
}

}  // namespace

// "abc" gives a root of length 3 with a, b and c one below another. An empty text leaves the root
// childless.
QueryTree::QueryTree(std::u16string_view text) : length_(text.size()) {
  if (!text.empty()) children_.emplace_back(text.substr(1)).ch_ = text.front();
}

void QueryTree::Traverse(CLASS_CH_IT& at) {
  std::u16string path;
  visit(path, length_, at);
  children_.clear();
}

void QueryTree::visit(std::u16string& path, std::size_t length, CLASS_CH_IT& at) const {
  for (const QueryTree& child : children_) {
    path.push_back(child.ch_);
    if (path.size() == length && !is_one_of(wildcard_char, path) && !list_has(at, path))
      at.append(std::make_unique<CLASS_CH>(CLASSIFIER_NAME::WILDCARD, 0, path))->rank = 0;
    child.visit(path, length, at);
    path.pop_back();
  }
}

}  // namespace zelk
