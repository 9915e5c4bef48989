/*
 * Expands a pattern into one random text by reading it from left to right and calling itself on
 * whatever a group or a field yields. Groups can therefore nest, and the patterns of a field may
 * name further fields. Patterns are stored unchecked, so an unclosed brace or an unknown field
 * throws only when a draw comes upon it.
 */
#include "training/look_alikes/pattern_grammar.h"

#include <stdexcept>

#include "host/language/utf8.h"

namespace zelk::training {
namespace {

// The alternatives of a group whose brace has just been opened; `at` ends on the closing one.
std::vector<std::u16string_view> alternatives_of(std::u16string_view pattern, std::size_t& at) {
  std::vector<std::u16string_view> alternatives;
  std::size_t start = ++at;
  // Only a bar at depth 1 divides: {a|{b|c}} gives "a" and "{b|c}", and the inner group is left to
  // the next call of `filled_in`.
  for (int depth = 1; at < pattern.size(); ++at) {
    if (pattern[at] == u'{') ++depth;
    if (pattern[at] == u'}') --depth;
    if (depth == 0 || (depth == 1 && pattern[at] == u'|')) {
      alternatives.push_back(pattern.substr(start, at - start));
      start = at + 1;
    }
    if (depth == 0) return alternatives;
  }
  throw std::logic_error("unclosed brace in " + to_utf8(pattern));
}

// Where the field that opens at `at` ends; a sign that merely means "less than" opens none.
std::size_t end_of_field(std::u16string_view pattern, std::size_t at) {
  const std::size_t end =
      pattern.find_first_not_of(u"ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789 ", at + 1);
  // "a < b" runs to the end of the pattern without a closing sign, and "<>" has no name, so both
  // stay plain text.
  return end != pattern.npos && end > at + 1 && pattern[end] == u'>' ? end : pattern.npos;
}

}  // namespace

void PatternGrammar::add(const std::string& field, const std::vector<std::u16string>& patterns) {
  std::vector<std::u16string>& all = fields_[field];
  all.insert(all.end(), patterns.begin(), patterns.end());
}

std::u16string PatternGrammar::filled_in(std::u16string_view pattern, Random& random) const {
  constexpr std::u16string_view letters = u"ABCDEFGHIJKLMNOPQRSTUVWXYZ";
  std::u16string text;
  for (std::size_t at = 0; at < pattern.size(); ++at) {
    const char16_t c = pattern[at];
    if (c == u'{') {
      // `at` now stands on the closing brace, and the loop's own step goes past it.
      text += filled_in(random.pick(alternatives_of(pattern, at)), random);
    } else if (const std::size_t end = c == u'<' ? end_of_field(pattern, at) : pattern.npos; end != pattern.npos) {
      const std::string name = to_utf8(pattern.substr(at + 1, end - at - 1));
      const auto field = fields_.find(name);
      if (field == fields_.end()) throw std::logic_error("no field is called " + name);
      text += filled_in(random.pick(field->second), random);
      at = end;
    } else if (c == u'#' || c == u'~') {
      text += random.between(c == u'#' ? u'0' : u'1', u'9');
    } else if (c == u'^' || c == u'`') {
      // The difference is 32, which takes G (71) to g (103).
      text += random.pick(letters) + (c == u'`' ? u'a' - u'A' : 0);
    } else {
      text += c;
    }
  }
  return text;
}

}  // namespace zelk::training
