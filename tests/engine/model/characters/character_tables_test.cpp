/*
 * Checks the character tables of the engine's code page: the subline classes used for line
 * fitting, the rings of characters that look alike, and the tables for accents, ligatures and
 * pieces. code_of and text_of translate between Unicode and engine codes, so that expected values
 * can be written as plain text.
 */
#include "engine/model/characters/character_tables.h"

#include <gtest/gtest.h>

#include <string>

#include "engine/model/characters/subline_classes.h"
#include "host/language/code_pages.h"
#include "host/language/engine_code_page.h"

namespace zelk {
namespace {

// A character that the engine's code page lacks makes value() fail instead of yielding a wrong
// code.
Ravlin code_of(char16_t character) { return Ravlin{ChrConvUnicode2CP(character, CodePage::engine).value()}; }

std::u16string text_of(std::span<const Ravlin> codes) {
  std::u16string text;
  for (const Ravlin code : codes) text += engine_code_page[number_of(code)];
  return text;
}

// The printable ASCII characters whose subline class, under `mask`, is `bits`.
std::string ascii_with(SublineClass mask, int bits) {
  // Collects in code order, so the expected strings must be sorted that way. The whole masked
  // value has to match: Q has 0x83 and is missing from the list for 0x1, because 0x2 is set as
  // well.
  std::string characters;
  for (char ascii = '!'; ascii <= '~'; ++ascii)
    if ((_xsubl(ravlin(ascii)) & mask).bits() == bits) characters += ascii;
  return characters;
}

TEST(SublineClasses, AsciiFallsIntoTheClassesThatLineFittingExpects) {
  EXPECT_EQ(ascii_with(subline_bottom_bits, 0x1), "#[\\]gjpqy{}");
  EXPECT_EQ(ascii_with(subline_top_bits, 0x40), "acegmnopqrsuvwxyz");
  // The t has 0xC2, with both 0x80 and 0x40, and therefore does not appear among the plain
  // x-height letters above.
  const std::pair<char, int> samples[] = {{'A', 0x82},  {'7', 0x82}, {'j', 0x4081}, {'\'', 0x4184}, {'-', 0x66},
                                          {'(', 0x281}, {'Q', 0x83}, {'f', 0x83},   {'t', 0xC2}};
  for (const auto& [ascii, bits] : samples) EXPECT_EQ(_xsubl(ravlin(ascii)).bits(), bits) << ascii;
}

TEST(SublineClasses, EveryCharacterWithInkHasATopAndABottom) {
  for (std::uint16_t number = 0; number < ravlin_latin_count; ++number) {
    // Codes without a shape have no ink to place, so they need no class.
    if (_xchrep(Ravlin{number}) == Ravlin::none) continue;
    EXPECT_TRUE(_xsubl(Ravlin{number}).has_any(subline_top_bits)) << number;
    EXPECT_TRUE(_xsubl(Ravlin{number}).has_any(subline_bottom_bits)) << number;
  }
}

TEST(CharacterTables, RingsCloseAndStayWithinOneShape) {
  EXPECT_EQ(text_of(x_ambiglist(ravlin('1'))), u"1Il");
  EXPECT_TRUE(x_ambiglist(Ravlin{460}).empty());
  for (std::uint16_t number = 0; number < ravlin_latin_count; ++number) {
    Ravlin walk{number};
    for (const Ravlin member : x_ambiglist(Ravlin{number})) {
      ASSERT_EQ(walk, member);
      EXPECT_EQ(_xchrep(member), _xchrep(Ravlin{number}));
      walk = _xambig(walk);
    }
    EXPECT_EQ(walk, Ravlin{number});
  }
  EXPECT_EQ(_xchrep(ravlin('A')), 'A');
  // Case and accent do not count towards the shape.
  EXPECT_EQ(_xchrep(code_of(u'Ö')), _xchrep(code_of(u'ó')));
}

TEST(CharacterTables, AccentsComposeAndFollowTheLanguage) {
  EXPECT_EQ(_xaccent(Ravlin{248}), (AccentedLetter{ravlin('e'), Ravlin::acute}));
  EXPECT_EQ(x_makeaccent(ravlin('u'), Ravlin::diaeresis), code_of(u'ü'));
  // The dot belongs to the i already, so adding one gives the plain letter.
  EXPECT_EQ(x_makeaccent(ravlin('i'), ravlin('.')), 'i');
  // A pair that has no composed character yields null.
  EXPECT_EQ(x_makeaccent(ravlin('q'), Ravlin::acute), Ravlin::null);
  EXPECT_EQ(text_of(_xambiginlang(code_of(u'é'), RavlinLanguage::french, CharacterSet::all)), u"éèêë");
  // The character asked about is left out as well if the language does not use it.
  EXPECT_EQ(text_of(_xambiginlang(code_of(u'à'), RavlinLanguage::german, CharacterSet::all)), u"ä");
  EXPECT_EQ(text_of(_xambiginlang(ravlin('o'), RavlinLanguage::english, CharacterSet::numeric)), u"0");
  EXPECT_EQ(_xaccentinlang(RavlinLanguage::german).size(), 1u);
}

TEST(CharacterTables, LigaturesAndPieces) {
  EXPECT_EQ(_Xtype(Ravlin::ft), (CharTypes{CharType::lower, CharType::digraph, CharType::ligature}));
  EXPECT_EQ(text_of(x_fromtrigraph(code_of(u'¾'))), u"3/4");
  EXPECT_EQ(x_npieceok(code_of(u'ü'), 3), true);
  EXPECT_EQ(x_npieceok(ravlin('i'), 1), false);
  // For a space there is no answer, which differs from false.
  EXPECT_EQ(x_npieceok(ravlin(' '), 1), std::nullopt);
}

}  // namespace
}  // namespace zelk
