/*
 * Checks the conversions between character strings and the two numeric code sets, Ravlin and Brek,
 * and then the storage of ambiguity lists. choice_of wraps a text as a classifier choice, and
 * strings_of joins a list into one string for comparison.
 */
#include <gtest/gtest.h>

#include "engine/model/choice/ambiguity_sets.h"
#include "engine/model/choice/brek_code.h"
#include "engine/model/choice/ravlin_code.h"
#include "host/base/bit_serial.h"

namespace zelk {
namespace {

CLASS_CH choice_of(std::u16string_view text, int score = 0) { return {CLASSIFIER_NAME::CSEL, score, text}; }

std::u16string strings_of(const CLASS_CH_LIST& list) {
  std::u16string text;
  // The blank after each string makes an empty one visible.
  for (const CLASS_CH& choice : list) text += choice.safe_get_str() + u' ';
  return text;
}

TEST(RavlinCode, CodesBecomeStrings) {
  CLASS_CH_LIST list;
  // 0x4101 comes out as U+0101, 0x4000 lower, while 0x5000 comes out as U+5000 unchanged.
  for (const int code : {65, 230, 248, 0x4101, 0x5000, 440})
    RavlinChrConv::InsertChoices(list, static_cast<Ravlin>(code), 0, CLASSIFIER_NAME::CSEL);
  EXPECT_EQ(strings_of(list), u"A ffi é ā \u5000 \x0F ");
}

TEST(RavlinCode, OnlyTheEndOfAStringFoldsIntoALigature) {
  const struct {
    std::u16string_view text;
    int position;
    bool ligatures;
    int code;
    int remaining;
  } cases[] = {{u"ffi", 0, true, 230, 0}, {u"ffi", 0, false, 'f', 2}, {u"xfl", 1, true, 228, 0},
               {u"flx", 0, true, 'f', 2}, {u"ij", 0, true, 'i', 1},   {u"é", 0, true, 248, 0},
               {u"Ω", 0, true, 15, 0},    {u"я", 0, true, 15, 0}};
  for (const auto& [text, position, ligatures, code, remaining] : cases) {
    const auto converted = RavlinChrConv::CLASS_CH2Ravlin(choice_of(text), position, ligatures);
    EXPECT_EQ(number_of(converted.code), code);
    EXPECT_EQ(converted.remaining, remaining);
  }
}

TEST(BrekCode, ConvertsCharactersLigaturesAndAmbiguities) {
  // The two letters f and i give a code, but the single ligature character gives 0, as does ffi.
  const std::pair<std::u16string_view, int> cases[] = {{u"é", 179}, {u"fi", 134}, {u"ﬁ", 0}, {u"ffi", 0}, {u"•", 139}};
  for (const auto& [text, code] : cases) EXPECT_EQ(static_cast<int>(BrekChrConv::CLASS_CH2Brek(choice_of(text))), code);

  CLASS_CH_LIST list;
  for (const int code : {267, 144, 179, 297, 312})
    BrekChrConv::InsertChoices(list, static_cast<Brek>(code), 0, CLASSIFIER_NAME::CSEL);
  EXPECT_EQ(strings_of(list), u"o O 0 ffi é ");
  EXPECT_EQ(list.front()->tag, 11);
  // One letter may fall under several codes; l has seven, listed in ascending order.
  EXPECT_EQ(BrekChrConv::GetResolve(u'l'),
            (std::vector{Brek{272}, Brek{273}, Brek{278}, Brek{284}, Brek{292}, Brek{293}, Brek{308}}));
  EXPECT_EQ(xchar2ochar(Ravlin{142}), "3/4");
}

TEST(AmbiguitySets, ReloadEqualAndRefuseATruncatedStream) {
  CLASSIND classes;
  classes.setup(256);
  // The order of these calls ties characters to lists: m takes the first and x the second, which
  // stays empty.
  classes.ch_to_index(u'm');
  classes.ch_to_index(u'x');
  std::array<CLASS_CH_LIST, 2> lists;
  lists[0].push_back(std::make_unique<CLASS_CH>(choice_of(u"rn", -3)));
  lists[0].push_back(std::make_unique<CLASS_CH>(choice_of(u"", 9)));
  BIT_SERIAL written;
  ASSERT_TRUE(AMBIG_CH(classes, lists).serialize(written));

  AMBIG_CH table;
  BIT_SERIAL whole(written.bytes());
  ASSERT_TRUE(table.deserialize(whole));
  // The second blank comes from the empty string, which must survive the round trip as an entry.
  EXPECT_EQ(strings_of(*table.ch_to_ambigs(choice_of(u"m"))), u"rn  ");
  EXPECT_EQ(table.ch_to_ambigs(choice_of(u"m"))->front()->distance, -3);
  EXPECT_TRUE(table.ch_to_ambigs(choice_of(u"x"))->empty());
  // A character without an index gives null, while x gives an empty list, so a caller has to test
  // the pointer first.
  EXPECT_EQ(table.ch_to_ambigs(choice_of(u"q")), nullptr);

  // Two missing bytes at the end must be enough for loading to report failure, even into a table
  // that was filled before.
  BIT_SERIAL truncated(std::span(written.bytes()).first(written.bytes().size() - 2));
  EXPECT_FALSE(table.deserialize(truncated));
}

}  // namespace
}  // namespace zelk
