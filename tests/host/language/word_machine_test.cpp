#include "host/language/word_machine.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "host/base/checksum_trailer.h"
#include "host/language/spell_check.h"
#include "host/language/utf8.h"
#include "host/language/word_trie.h"

namespace zelk {
namespace {

using enum LANGUAGES;
using Tokens = std::initializer_list<std::u16string_view>;

PFSM_FACTORY factory_for(std::initializer_list<LANGUAGES> languages, std::optional<LANGUAGES> only = std::nullopt) {
  std::vector<const Dictionary*> dictionaries;
  for (const LANGUAGES language : languages) {
    if (const Dictionary* dictionary = ChkGetMDMD(language)) dictionaries.push_back(dictionary);
  }
  TRIE user_words;
  user_words.add_word(u"Zelk");
  PFSM_FACTORY factory;
  factory.setup(only, dictionaries, user_words, {});
  return factory;
}

void expect_verdicts(const PFSM_HANDLE& machine, Tokens accepted, Tokens refused) {
  for (const auto token : accepted) EXPECT_TRUE(machine.advance(token).at_end()) << to_utf8(token);
  for (const auto token : refused) EXPECT_FALSE(machine.advance(token).at_end()) << to_utf8(token);
}

TEST(WordMachine, EnglishWordsWithTheirCaseAndPunctuation) {
  const PFSM_FACTORY factory = factory_for({english});
  expect_verdicts(
      factory.get_dict_machine(),
      {u"clear", u"Cæsar", u"(Hello,", u"HELLO", u"don’t", u"I'm", u"dog's", u"dogs'", u"well-known", u"and/or",
       u"inter-\nnational", u"well-\nknown", u"“London.”", u"McDonald", u"e.g.", u"colour", u"ZELK", u"I"},
      {u"", u"well–known", u"c1ear", u"heIIo", u"wOrd", u"london", u"clear water", u"clear\n", u"interna-", u"inter-\n",
       u"l", u"Il", u"((((a", u"a.....", u"house|boat", u"zelk", u"(", u"dog'S"});
}

TEST(WordMachine, OtherLanguagesElideAndCompound) {
  const PFSM_FACTORY factory = factory_for({french, german, spanish});
  expect_verdicts(factory.get_dict_machine(),
                  {u"l'homme", u"Qu’il", u"a-t-il", u"peut-\nêtre", u"cœur", u"Etat", u"ELEVE", u"STRASSE",
                   u"Garten|katze", u"Zeitungs|katze", u"¿Hablaríamos?"},
                  {u"l'hommx", u"Garten|", u"Garten||katze", u"Garten|Katze", u"Garten|und", u"Zeitungs", u"katze"});
}

TEST(WordMachine, EachScriptHasItsOwnCapitalsAndSpellings) {
  const auto expect_in = [](LANGUAGES language, Tokens accepted, Tokens refused) {
    expect_verdicts(factory_for({language}).get_dict_machine(), accepted, refused);
  };
  expect_in(turkish, {u"Işık", u"IŞIK", u"İçin", u"İÇİN", u"Sorgular'a", u"IŞIK'tan.", u"IŞIK'IN"},
            {u"Için", u"İşık", u"İÇIN", u"Işık'lerı", u"Işık'TAN", u"O'dan"});
  expect_in(greek, {u"δρόμος", u"ΔΡΟΜΟΣ", u"Έχω", u"ΕΧΩ"}, {u"δρομος", u"δρόμοσ", u"Εχω"});
  expect_in(russian, {u"и", u"ещё", u"еще", u"МОСКВА"}, {u"ы", u"coн"});
  expect_in(romanian, {u"şi", u"ţară", u"să-l"}, {u"să-I"});
  expect_in(italian, {u"dell’acqua", u"è"}, {u"dellacqua"});
  expect_in(catalan, {u"l'escola", u"col·lecció"}, {});

  const ADVANCE_HINT hint = factory_for({greek}).get_dict_machine().advance(u"θάλασ").hint();
  ASSERT_GT(hint.get_count(), 0);
  EXPECT_EQ(hint.get_choice(0), u'σ');
}

TEST(WordMachine, TypesSayWhoseWordItIs) {
  const auto type_of = [](const PFSM_FACTORY& factory, std::u16string_view token) {
    return factory.get_dict_machine().advance(token).get_machine().get_type();
  };
  const PFSM_FACTORY both = factory_for({english, french});
  EXPECT_EQ(language_of(type_of(both, u"maison")), french);
  EXPECT_EQ(language_of(type_of(both, u"should'")), english);
  EXPECT_EQ(type_of(both, u"table"), MachineType::letter);
  EXPECT_EQ(type_of(both, u"table,"), MachineType::uncounted);
  EXPECT_EQ(type_of(both, u"well-"), MachineType::joiner);
  EXPECT_EQ(type_of(both, u"Zelk"), MachineType::user_word);

  const PFSM_FACTORY one = factory_for({english, french}, english);
  EXPECT_EQ(type_of(one, u"am"), MachineType::after_pronoun_i);
  EXPECT_EQ(language_of(type_of(one, u"table")), english);
  EXPECT_FALSE(one.get_dict_machine().advance(u"maison").at_end());

  const ADVANCE_HINT hint = one.get_dict_machine().advance(u"xylopho").hint();
  ASSERT_EQ(hint.get_count(), 1);
  EXPECT_EQ(hint.get_choice(0), u'n');
}

TEST(WordMachine, LetterStringsAndNumbers) {
  const PFSM_FACTORY factory;
  expect_verdicts(factory.get_alpha_machine(), {u"xqz", u"(Xqz),", u"XQZ", u"McXqz", u"O'Xqz", u"U.S.A.", u"xq-\nz"},
                  {u"xQz", u"XQz", u"x1z", u"x z", u"x-\n", u"..."});
  expect_verdicts(
      factory.get_number_machine(),
      {u"$1,250.00", u"21st", u"-3.5%", u"(1990–95).", u"12:30", u"3/4", u".5", u"1980s", u"5kg", u"1½", u"@9.00",
       u"@$8.20", u"@", u"©2026", u"1’250.50", u"52°31'12\"", u"52°31.5'N", u"(2°1′7,5″)", u"5’11\","},
      {u"1O", u"1l", u"1s", u"2st", u"5k", u"1,,2", u"$", u"1 2", u"$$5", u"237'1", u"52'31'12", u"49°25", u"(0°1492)",
       u"49°250\"", u"52.31'12\""});
  expect_verdicts(factory.get_number_machine(), {u"£'000", u"(€’000)"}, {u"£'00", u"£'"});
}

TEST(Lexicon, ComesBackFromItsFileUnlessCutShort) {
  const std::string path = testing::TempDir() + "lexicon_test.bin";
  ASSERT_TRUE(Lexicon::compile(entries_for(u"Ox")).save(path));
  {
    const std::optional<Lexicon> words = Lexicon::open(path);
    ASSERT_TRUE(words);
    const Lexicon::Node end = words->follow(words->follow(words->root(), u'o').value(), u'x').value();
    EXPECT_EQ(words->flags(end), EntryFlags(EntryFlag::capitalised, EntryFlag::upper_case));
  }
  auto size = checked_contents(LoadedFile::open(path)->bytes()).size();
  std::filesystem::resize_file(path, size);
  EXPECT_TRUE(Lexicon::open(path)) << "the trailer is optional";
  while (size-- > 0) {
    std::filesystem::resize_file(path, size);
    EXPECT_FALSE(Lexicon::open(path)) << size;
  }
  std::filesystem::remove(path);
}

}  // namespace
}  // namespace zelk
