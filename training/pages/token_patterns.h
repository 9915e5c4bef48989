// Makes up what documents hold besides words: names, amounts, dates, codes, addresses. A dictionary is no help with
// these, and a reader that has never met them turns them into something more familiar.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "training/corpus/random.h"

namespace zelk::training {

enum class TokenKind {
  name,        // of people and places
  reference,   // the years, numerals and citations of a book
  figure,      // amounts, dates and measures
  code,        // part numbers, versions and keys
  address,     // of mail, the web and files
  identifier,  // from a program
  cell,        // what the columns of a table hold
};

class TokenPatterns {
 public:
  // `words` are in small letters, and at least one has six of them. `names` may be empty.
  TokenPatterns(std::vector<std::u16string> words, std::vector<std::u16string> names);

  static std::u16string_view pattern(TokenKind kind, Random& random);
  // In a pattern # is any figure, 9 one that is not zero, A a capital, a a small letter and N a name; {this|that} is
  // one of several texts, and <field> one of those in `field`.
  std::u16string filled_in(std::u16string_view pattern, Random& random) const;
  std::u16string token(TokenKind kind, Random& random) const { return filled_in(pattern(kind, random), random); }

 private:
  std::u16string field(std::u16string_view name, Random& random) const;
  std::u16string word_of_at_least(std::size_t letters, Random& random) const;
  std::u16string made_up_word(Random& random) const;
  std::u16string proper_name(Random& random) const;
  std::u16string code(Random& random) const;

  std::vector<std::u16string> words_;
  std::vector<std::u16string> names_;
};

std::u16string in_capitals(std::u16string text);
std::u16string capitalised(std::u16string text);

}  // namespace zelk::training
