// Patterns for `PatternGrammar`: the many things with a form of their own that stand in letters, forms, books, receipts
// and listings.
#pragma once

#include <span>
#include <string_view>

namespace zelk::training {

struct PatternTopic {
  std::string_view name;
  std::u16string_view patterns;  // one a line
  bool is_of_programs = false;   // which no typewriter ever wrote
};

// What the patterns share: "<Month>" is the field "Month". A line that stands there twice comes up twice as often.
std::span<const PatternTopic> pattern_fields();
std::span<const PatternTopic> pattern_topics();

}  // namespace zelk::training
