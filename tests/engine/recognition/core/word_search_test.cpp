/*
 * Looks up words along the paths of a lattice and checks which readings come back, how they are
 * classed and when the search gives up. A test builds a lattice from the characters read, offers
 * further choices or joins clumps, and then searches it against a small word list. The ambiguity
 * tests first set the language and run the ambiguity search on a reading, which adds choices that
 * the word search then finds. The last two tests check the string helpers that wildcards and
 * matching rest on.
 */
#include "engine/recognition/core/word_search/word_search.h"

#include <gmock/gmock.h>

#include <tuple>

#include "engine/model/clump/lattice_choices.h"
#include "engine/recognition/core/word_search/query_tree.h"
#include "engine/recognition/core/word_search/string_match.h"
#include "engine/recognition/langpack/ambiguity_search.h"
#include "tests/engine/recognition/core/lattice.h"

namespace zelk::test {
namespace {

using testing::ElementsAre;

class WordSearch : public testing::Test {
 protected:
  WordSearch() { set_up_words(factory, {u"clear", u"dear", u"well", u"known", u"don't", u"international", u"modern"}); }

  WORD_CH_LIST search(Lattice& word, WordSearchMode mode = {}, const char* wildcards = nullptr) {
    WORD_CH_LIST readings;
    // The outcome is kept in the fixture and overwritten by the next search, so a test must look
    // at it before searching again.
    result = word_search(word.first(), word.end(), 0, wildcards, mode, word.region(), factory, readings);
    return readings;
  }

  PFSM_FACTORY factory;
  WORD_SEARCH_RESULT result;
};

TEST_F(WordSearch, FindsTheDictionaryWordBelowTheTopChoices) {
  Lattice word(u"c1ear");
  EXPECT_TRUE(search(word).empty());
  // The "c" begins a listed word, but none goes on with a 1, so the search stops after one clump.
  EXPECT_EQ(result.clumps_reached, 1);

  offer(word.group(1), u'l', -50000);
  const WORD_CH_LIST readings = search(word);
  ASSERT_THAT(texts_of(readings), ElementsAre(u"clear"));
  EXPECT_EQ(readings.front()->language, LANGUAGES::english);
  EXPECT_EQ(readings.front()->priority, 2);
}

TEST_F(WordSearch, ClassesWhatItFinds) {
  using enum WordClass;
  // Marks around a word and a capital at its start do not change its class. The parts of
  // "well-known" are listed but the whole is not, which makes it a compound; the numbers are in no
  // list.
  const std::pair<std::u16string_view, WordClass> cases[] = {
      {u"(Clear,", SYS_DICT}, {u"don't", SYS_DICT}, {u"well-known", COMPOUND}, {u"1,250", PURENUM}, {u"$25", UNITNUM}};
  for (const auto& [text, expected] : cases) {
    Lattice word(text);
    const WORD_CH_LIST readings = search(word);
    ASSERT_THAT(texts_of(readings), ElementsAre(text));
    EXPECT_EQ(readings.front()->word_class, expected) << readings.front()->debug_str();
  }
  // One unit beside a number is accepted, but not one on each side.
  Lattice two_units(u"$5%");
  EXPECT_TRUE(search(two_units).empty());
}

TEST_F(WordSearch, ANumberIsNotGivenUpForUnlikelyOnesWithoutItsPoint) {
  Lattice number(u"8#78");
  offer(number.group(1), u'.', -60000);
  // The joined group covers the "#" and the first 7, so 878 and 818 can be read without a point.
  // They must not crowd out 8.78, whose point has a poor score.
  CLUMPGRP& joined = *number.clump(1).join(&number.clump(3));
  for (const char16_t digit : {u'7', u'1'}) offer(joined, digit, -200000);
  EXPECT_THAT(texts_of(search(number)), testing::Contains(u"8.78"));
}

TEST_F(WordSearch, ReadsAWordThatIsDividedAtALineEnd) {
  Lattice word(u"inter- national", CLUMP_SPACE::possible);
  word.word_break(0).end_clump->set_flag(CLUMP_FLAGS::line_end);
  const WORD_CH_LIST readings = search(word);
  // The hyphen stays in the text, but the word is looked up without it: "international" is listed,
  // so this is a dictionary word and not a compound.
  ASSERT_THAT(texts_of(readings), ElementsAre(u"inter-national"));
  EXPECT_EQ(readings.front()->word_class, WordClass::SYS_DICT);
}

TEST_F(WordSearch, JoinsCompoundsOnlyInGermanRegions) {
  set_up_words(factory, {u"Haus", u"Boot"}, LANGUAGES::german);
  Lattice word(u"Hausboot");
  EXPECT_TRUE(search(word).empty());
  word.region().language = LANGUAGES::german;
  const WORD_CH_LIST readings = search(word);
  ASSERT_THAT(texts_of(readings), ElementsAre(u"Hausboot"));
  // The second part is matched in small letters although "Boot" is listed with a capital; the bar
  // marks the joint.
  EXPECT_EQ(readings.front()->compound_string(), u"Haus|boot");
}

TEST_F(WordSearch, TopChoiceModeKeepsOnlyLookAlikes) {
  Lattice word(u"al");
  offer(word.group(0), u'o', -2000);
  offer(word.group(1), u't', -2000);
  offer(word.group(1), u'i', -3000);
  // The "i" stays because it looks like the "l", although the "t" has the better score. The "o"
  // goes for the same reason.
  EXPECT_THAT(texts_of(search(word, {.letter_strings = true, .top_choices = true})),
              testing::UnorderedElementsAre(u"al", u"ai"));
  // Without the restriction, two choices times three give six strings.
  EXPECT_EQ(search(word, {.letter_strings = true}).size(), 6);
}

TEST_F(WordSearch, AWildcardDeletesASpeckUnlessAnExactWordExists) {
  Lattice word(u"de#ar");
  EXPECT_THAT(texts_of(search(word, {}, "1>0")), ElementsAre(u"dear"));
  // The "e" now also covers the speck, so "dear" has an exact path of four groups. That path
  // replaces the one with the wildcard, however low the "e" scores.
  offer(*word.clump(1).join(&word.clump(3)), u'e', -200000);
  const WORD_CH_LIST readings = search(word, {}, "1>0");
  ASSERT_EQ(result.words_found, 1);
  EXPECT_EQ(readings.front()->grp_count(), 4);
}

TEST_F(WordSearch, GivesUpOnJunk) {
  for (const int length : {45, 60}) {
    Lattice word(std::u16string(length, u'a') + u'#');
    // Two choices at each of 45 places allow 2^45 strings, and the "#" at the end spoils them all.
    // The search has to stop without trying each one.
    for (int i = 0; i < length; ++i) offer(word.group(i), u'o', -1000);
    EXPECT_TRUE(search(word, {.letter_strings = true}).empty());
  }
}

TEST_F(WordSearch, AmbiguitiesOfferRivalWordsOnce) {
  ambig_set_lang(LANGUAGES::english);
  Lattice word(u"clear");
  ambig_best_path(word.give_reading(word.word(0)));
  // Both calls come upon the "d" for "cl"; the second must not add it again, so the joined group
  // keeps a single choice.
  ambig_try_every_position(word.first(), word.end());
  const CLUMPGRP* joined = group_between(word.clump(0), &word.clump(2));
  ASSERT_TRUE(joined);
  EXPECT_EQ(joined->choices.size(), 1);
  EXPECT_THAT(texts_of(search(word)), ElementsAre(u"clear", u"dear"));
  // A path through a choice made by the ambiguity search is graded as such, but it is not handed
  // out as a reading.
  EXPECT_FALSE(extract_string(u"dear", word.first(), word.end()));
  EXPECT_EQ(find_string_match(u"dear", word.first(), word.end()), MatchQuality::ambiguity);
}

TEST_F(WordSearch, LettersThatTouchAreLookedForBehindWhatWasRead) {
  // Touching letters were read as fewer or as others: in "dalmaians" the "i" stands for "ti", and
  // in "interniediate" the "ni" stands for "m".
  const std::tuple<LANGUAGES, std::u16string_view, std::u16string_view> cases[] = {
      {LANGUAGES::russian, u"вюпочен", u"включен"},
      {LANGUAGES::greek, u"κcα", u"και"},
      {LANGUAGES::greek, u"'Ενας", u"Ένας"},
      {LANGUAGES::greek, u"εmλογή", u"επιλογή"},
      {LANGUAGES::english, u"naticnal", u"national"},
      {LANGUAGES::english, u"innially", u"initially"},
      {LANGUAGES::english, u"dalmaians", u"dalmatians"},
      {LANGUAGES::english, u"interniediate", u"intermediate"},
      {LANGUAGES::english, u"fie", u"the"},
  };
  for (const auto& [language, read, printed] : cases) {
    set_up_words(factory, {printed});
    ambig_set_lang(language);
    Lattice word(read);
    // The ambiguity search starts from a reading, so one must be given to the word first, and the
    // language must be set by then.
    ambig_best_path(word.give_reading(word.word(0)));
    EXPECT_THAT(texts_of(search(word)), ElementsAre(printed));
  }
}

TEST_F(WordSearch, AGreekWordHasNoRivalsThatDifferInAVowel) {
  set_up_words(factory, {u"το", u"τα"});
  ambig_set_lang(LANGUAGES::greek);
  // Both words are listed and differ in their last vowel alone, so neither a dictionary reading
  // nor a top choice may bring in the other.
  for (const WordSource source : {WordSource::SYS_DICT, WordSource::TOPCHOICE}) {
    Lattice word(u"το");
    ambig_best_path(word.give_reading(word.word(0), source));
    EXPECT_THAT(texts_of(search(word)), ElementsAre(u"το"));
  }
}

TEST_F(WordSearch, PairsAreNotLookedForInWhatPccSeesAsALetter) {
  set_up_words(factory, {u"station"});
  ambig_set_lang(LANGUAGES::english);
  Lattice word(u"staion");
  // Group 3 is the "i" that would be taken for "ti", as in "dalmaians". The choice has to be in
  // place before the ambiguity search runs, since it is what holds the pair back.
  insert_choice_into_poset(std::make_unique<CLASS_CH>(u'i', CLASSIFIER_NAME::PCC, 1), word.group(3).choices);
  ambig_best_path(word.give_reading(word.word(0)));
  EXPECT_TRUE(search(word).empty());
}

TEST_F(WordSearch, NamesAreNotMadeOthersByTouchingLetters) {
  // Taking "c" for "o" turns "naticnal" into "national", but the same change must not turn one
  // capitalised name into another.
  for (const auto& [name, listed] : {std::pair(u"Marcni", u"Maroni"), {u"Martnez", u"Martinez"}}) {
    set_up_words(factory, {listed});
    ambig_set_lang(LANGUAGES::english);
    Lattice word(name);
    ambig_best_path(word.give_reading(word.word(0)));
    EXPECT_TRUE(search(word).empty());
  }
}

TEST(QueryTree, OffersEachStringThatTheListLacksOnce) {
  CLASS_CH_LIST choices;
  choices.emplace_back(CLASSIFIER_NAME::CSEL, 3, u"rn");
  // The list already holds "rn", the empty string is not offered, and the second "in" finds the
  // first one, so a single choice is added.
  for (const std::u16string_view text : {u"rn", u"in", u"", u"in"}) {
    CLASS_CH_IT at = choices.begin();
    QueryTree tree(text);
    tree.Traverse(at);
    tree.Traverse(at);  // used up
  }
  std::vector<std::u16string> texts;
  for (const CLASS_CH& choice : choices) texts.emplace_back(choice.get_str());
  EXPECT_THAT(texts, ElementsAre(u"rn", u"in"));
  EXPECT_EQ(choices.back()->classifier, CLASSIFIER_NAME::WILDCARD);
}

TEST(StringMatch, GradesAPathByItsWorstStep) {
  using enum MatchQuality;
  // In the third case the O for a zero is a look-alike, but the "a" for an "A" is worse and sets
  // the grade. Two marks may be skipped, three may not. An octal escape ends after three digits,
  // so the "b" behind \017 is a character of its own.
  const std::tuple<std::u16string_view, std::u16string_view, MatchQuality> cases[] = {
      {u"ab", u"ab", exact},          {u"aO", u"a0", look_alike},
      {u"aO", u"A0", other_case},     {u"a\017b", u"ab", skipped_blank},
      {u"a.,b", u"ab", skipped_mark}, {u"axb", u"ab", skipped_other},
      {u"a...b", u"ab", none},        {u"a", u"ab", none}};
  for (const auto& [read, wanted, quality] : cases) {
    Lattice word(read);
    EXPECT_EQ(find_string_match(wanted, word.first(), word.end()), quality);
    // A reading is handed out for an exact path or one that skips a blank; looser grades yield
    // null.
    EXPECT_EQ(extract_string(wanted, word.first(), word.end()) != nullptr,
              quality == exact || quality == skipped_blank);
  }
}

}  // namespace
}  // namespace zelk::test
