// A tree of characters whose paths of one length become wildcard choices.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "engine/model/model_fwd.h"

namespace zelk {

class QueryTree {
 public:
  QueryTree() = default;
  // With the one path that spells the text.
  explicit QueryTree(std::u16string_view text);

  // Adds after `at`, which moves along, a choice for each string that its list lacks. It uses the tree up.
  void Traverse(CLASS_CH_IT& at);

 private:
  void visit(std::u16string& path, std::size_t length, CLASS_CH_IT& at) const;

  char16_t ch_ = 0;
  std::size_t length_ = 0;  // of the paths from here
  std::vector<QueryTree> children_;
};

}  // namespace zelk
