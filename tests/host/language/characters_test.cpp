#include <gtest/gtest.h>

#include <tuple>

#include "host/language/alphabets.h"
#include "host/language/character_classes.h"
#include "host/language/character_extents.h"
#include "host/language/code_pages.h"
#include "host/language/engine_code_page.h"
#include "host/language/script_groups.h"

namespace zelk {
namespace {

TEST(CodePages, EveryAssignedEngineCodeRoundTrips) {
  for (int code = 0; code < engine_code_page_size; ++code) {
    const auto character = ChrConvCP2Unicode(CodePage::engine, code);
    if (!character) continue;
    EXPECT_EQ(ChrConvUnicode2CP(*character, CodePage::engine), code);
  }
  EXPECT_FALSE(ChrConvCP2Unicode(CodePage::engine, engine_code_page_size));
  EXPECT_FALSE(ChrConvUnicode2CP(u'Ω', CodePage::engine));
}

TEST(CodePages, CodesThatTheEngineReliesOnStayPut) {
  const std::pair<int, char16_t> pinned[] = {
      {128, u'æ'}, {134, u'ß'}, {140, u'½'}, {150, u'¨'}, {152, u'˚'}, {160, u'¡'}, {162, u'«'}, {224, u'œ'},
      {227, u'ﬁ'}, {231, u'ﬄ'}, {233, u'“'}, {234, u'´'}, {242, u'„'}, {244, u'‹'}, {247, u'⅔'}, {248, u'é'},
      {251, u'ç'}, {386, u'Ç'}, {498, u'І'}, {503, u'ј'}, {520, u'о'}, {532, u'ь'}, {547, u'Ы'}};
  for (const auto& [code, character] : pinned) EXPECT_EQ(engine_code_page[code], character) << code;
  for (const int small : {132, 291, 337, 345, 378, 413, 417, 427})
    EXPECT_EQ(ChrUConv2Upper(engine_code_page[small]), engine_code_page[small + 1]) << small;
}

TEST(CodePages, SignedBytesConvert) {
  EXPECT_EQ(ChrConvCP2Unicode(CodePage::western, '\xE9'), u'é');
  EXPECT_EQ(ChrConvCP2Unicode(CodePage::cyrillic, '\xE9'), u'й');
  EXPECT_EQ(ChrConvUnicode2CP(u'ł', CodePage::central_european), 0xB3);
  EXPECT_FALSE(ChrConvUnicode2CP(u'ł', CodePage::western));
}

TEST(CharacterClasses, InternalFormSplitsAccentsAndIsReversible) {
  EXPECT_EQ(U2I(u'ö'), (InternalChar{u'o', AccentMark::diaeresis}));
  EXPECT_EQ(U2I(u'Ç'), (InternalChar{u'C', AccentMark::cedilla}));
  EXPECT_EQ(U2I(u'ø'), InternalChar{u'ø'});
  for (char16_t character = 0; character < 0x3000; ++character) ASSERT_EQ(qI2U(U2I(character)), character);
}

TEST(CharacterClasses, EveryVisibleCharacterIsOfOneKind) {
  for (const char16_t character : engine_code_page) {
    const int kinds = ChrUIsAlpha(character) + ChrUIsDigit(character) + ChrUIsPunct(character) + ChrUIsMisc(character);
    EXPECT_EQ(kinds, character > u' ' && character != 0x7F) << int{character};
  }
}

TEST(CharacterExtents, WidensInvertedBoundsToTheLetter) {
  SublineBounds bounds{50, 10, 50, 10};
  ChrUFindValidSublines(u'ж', 10, 20, 40, 50, 2, bounds);
  EXPECT_EQ(std::tie(bounds.top_low, bounds.top_high, bounds.bottom_low, bounds.bottom_high),
            std::tuple(18, 22, 38, 42));
  EXPECT_TRUE(ChrUSizeAttrib(u'Q')->spans_all_zones());
  EXPECT_TRUE(ChrUSizeAttrib(u'É')->accent_above);
}

TEST(Alphabets, LettersBelongToTheirLanguagesAndSignsToAll) {
  using enum LANGUAGES;
  EXPECT_TRUE(in_alphabet(english, u'é'));
  EXPECT_FALSE(in_alphabet(english, u'ß'));
  EXPECT_FALSE(in_alphabet(english, u'¡'));
  EXPECT_TRUE(in_alphabet(english, u'—'));
  EXPECT_TRUE(in_alphabet(LanguageSet{english, french}, u'É'));
  EXPECT_EQ(look_alike_in(russian, u'P'), u'Р');
  EXPECT_EQ(look_alike_in(russian, u'j'), u'j');
  EXPECT_EQ(look_alike_in(portuguese, u'Р'), u'P');
  EXPECT_EQ(look_alike_in(russian, u'3'), u'3');
  EXPECT_EQ(look_alike_in(greek, u'i'), u'i');
  EXPECT_EQ(look_alike_in(ukrainian, u'ï'), u'ї');
  EXPECT_EQ(as_spelt_in({romanian}, u'ş'), u'ș');
  EXPECT_EQ(as_spelt_in({romanian, turkish}, u'ş'), u'ş');
}

TEST(Alphabets, GuestsAreLatinLettersWithClearMarksAndTheOhm) {
  using enum LANGUAGES;
  for (const char16_t guest : std::u16string_view(u"öÖłşø"))
    EXPECT_TRUE(is_guest_letter({english}, guest)) << int{guest};
  for (const char16_t other : std::u16string_view(u"éoľıж×"))
    EXPECT_FALSE(is_guest_letter({english}, other)) << int{other};
  EXPECT_FALSE(is_guest_letter({english, swedish}, u'ö'));
  EXPECT_FALSE(is_guest_letter({english, russian}, u'ö'));
  EXPECT_TRUE(is_guest_letter({english, russian}, u'Ω'));
  EXPECT_FALSE(is_guest_letter({english, greek}, u'Ω'));
}

TEST(Alphabets, OnlyGreekAndCyrillicCannotShareAPage) {
  using enum LANGUAGES;
  EXPECT_TRUE(can_share_page(russian, english));
  EXPECT_TRUE(can_share_page(german, polish));
  EXPECT_TRUE(can_share_page(greek, polish));
  EXPECT_FALSE(can_share_page(greek, russian));
}

// A letter that is missing there could never be ZPX's answer.
TEST(Alphabets, FitTheCodePageOfTheirGroup) {
  for (const ScriptGroup group : script_groups) {
    for (const LANGUAGES language : languages_of(group)) {
      for (const char16_t own : own_characters(language)) {
        EXPECT_TRUE(ChrConvUnicode2CP(ChrUConv2Upper(own), code_page_of(group))) << language_code(language) << int{own};
      }
    }
  }
}

}  // namespace
}  // namespace zelk
