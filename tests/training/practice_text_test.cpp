// The marks and patterns from which practice text is made.

#include <gmock/gmock.h>

#include <ranges>

#include "host/language/utf8.h"
#include "training/look_alikes/pattern_grammar.h"
#include "training/look_alikes/print_patterns.h"
#include "training/pages/markup.h"
#include "training/pages/token_patterns.h"

namespace zelk::training {
namespace {

TEST(Markup, OnlyAnOpeningUnderscoreStartsEmphasis) {
  // The order of the rows matters, because one reader takes them all and remembers open emphasis:
  // "_two" opens it, "words_," is still inside and closes it, and "end_" is plain again.
  const struct {
    std::u16string_view word;
    std::u16string_view printed;
    Face face;
  } words[] = {{u"my_file", u"my_file", Face::plain},
               {u"_two", u"two", Face::emphasised},
               {u"words_,", u"words,", Face::emphasised},
               {u"end_", u"end_", Face::plain},
               {u"\uE001__init__", u"__init__", Face::typewriter},
               {u"\uE000Name", u"Name", Face::small_capitals}};
  MarkupReader markup;
  for (const auto& [word, printed, face] : words) {
    const MarkedWord read = markup.read(word);
    EXPECT_EQ(to_utf8(read.text), to_utf8(printed));
    EXPECT_EQ(read.face, face) << to_utf8(word);
  }
}

TEST(TokenPatterns, EveryPatternIsFilledIn) {
  const TokenPatterns patterns({u"harbour", u"tide"}, {u"Smith"});
  Random random(1);
  // One pattern tries each notation: a choice in braces, A for a capital, 9 for a digit from 1, #
  // for any digit, a word from the first list, and {<} for a plain "<". "Nr. K40-tide<" would
  // match.
  EXPECT_THAT(to_utf8(patterns.filled_in(u"{No|Nr}. A9#-<word>{<}", random)),
              testing::MatchesRegex("N[or]\\. [A-Z][1-9][0-9]-(harbour|tide)<"));
  // The kinds are run through by number up to cell, so a kind placed after cell would not be
  // tried.
  for (int kind = 0; kind <= static_cast<int>(TokenKind::cell); ++kind) {
    // Choices are random, so each kind is drawn 1000 times to reach its rarer patterns. A brace
    // left in the text shows a choice that was not resolved.
    for (int count = 0; count < 1000; ++count)
      ASSERT_EQ(patterns.token(static_cast<TokenKind>(kind), random).find_first_of(u"{}"), std::u16string::npos);
  }
}

// A misspelt field or an open brace throws.
TEST(PatternGrammar, EveryPatternOfThePrintIsFilledIn) {
  PatternGrammar grammar;
  // These fields are not among pattern_fields(), so the test supplies them itself; the patterns
  // below may refer to them.
  for (const char* const words :
       {"word", "short word", "Word", "WORD", "Name", "NAME", "joinedName", "region", "region code"})
    grammar.add(words, u"tide");
  // The fields go in before any topic is filled in, since a topic's pattern can name them.
  for (const PatternTopic& field : pattern_fields())
    for (const auto pattern : std::views::split(field.patterns, u'\n'))
      grammar.add(std::string(field.name), std::u16string_view(pattern.begin(), pattern.end()));
  Random random(1);
  for (const PatternTopic& topic : pattern_topics()) {
    // Each line is one pattern. An empty line would count as a pattern as well and give empty
    // text.
    for (const auto pattern : std::views::split(topic.patterns, u'\n')) {
      const std::u16string_view line(pattern.begin(), pattern.end());
      for (int count = 0; count < 100; ++count)
        ASSERT_FALSE(grammar.filled_in(line, random).empty()) << to_utf8(line) << " in " << topic.name;
    }
  }
}

}  // namespace
}  // namespace zelk::training
