// Fills in patterns for what has a form of its own: dates, sums, codes, addresses.
#pragma once

#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "training/corpus/random.h"

namespace zelk::training {

// In a pattern # is any figure, ~ one that is not zero, ^ a capital and ` a small letter; {this|that} is one of several
// patterns, and <field> one of those with that name.
class PatternGrammar {
 public:
  void add(const std::string& field, std::u16string_view pattern) { fields_[field].emplace_back(pattern); }
  void add(const std::string& field, const std::vector<std::u16string>& patterns);

  // Throws for an unknown field.
  std::u16string filled_in(std::u16string_view pattern, Random& random) const;

 private:
  std::map<std::string, std::vector<std::u16string>, std::less<>> fields_;
};

}  // namespace zelk::training
