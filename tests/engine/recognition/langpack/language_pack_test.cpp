/*
 * Exercises the language model on hand-made clumps, from classifier answers up to the choice
 * between whole words. Ranked answers go into a clump's group, where the model combines and prunes
 * them; readings built on such groups are scored or settled and then sorted, and the front one is
 * the winner. Choices and readings pile up, so loops clear what the next case must not inherit.
 * The font manager, the chop valuer, the language list and one language pack are global, so tests
 * that change them have to put them back or clear them.
 */
#include "engine/recognition/langpack/language_pack.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <filesystem>
#include <utility>

#include "engine/geometry/region/region.h"
#include "engine/model/choice/choice_order.h"
#include "engine/model/font/font_manager.h"
#include "engine/model/word/word_path.h"
#include "engine/recognition/langpack/choices/choice_zones.h"
#include "engine/recognition/langpack/chop_valuer.h"
#include "engine/recognition/langpack/feature_keys.h"
#include "engine/recognition/langpack/words/amm_word_values.h"
#include "engine/recognition/langpack/words/apostrophes.h"
#include "engine/recognition/langpack/words/initial_i.h"
#include "engine/recognition/langpack/words/touching_letters.h"
#include "engine/run/global_info.h"
#include "tests/engine/recognition/core/lattice.h"
#include "tests/support/clump_line.h"
#include "training/langpack/rule_tree.h"
#include "training/langpack/seed_model.h"

namespace zelk {
namespace {

using enum CLASSIFIER_NAME;

class LanguagePack : public testing::Test {
 protected:
  // The boxes stand 2 apart within a pair and 18 apart between the pairs, so breaking at 10 gives
  // two words of two clumps: 0 and 1, then 2 and 3.
  LanguagePack() {
    training::fill_seed_model(model);
    line.break_words(10);
    line.region().xheight = 10;
    line.region().kern_gap = 4;
  }
  // Removing the file does no harm in tests that wrote none. The font manager outlives the
  // fixture, so it has to be emptied here.
  ~LanguagePack() override {
    std::filesystem::remove(path);
    model.clear_all();
    font_mgr.shutdown();
  }

  // Sends the tables through the file and back, so that what follows works on what was really
  // stored. Reading is not tried if writing failed.
  bool reload() { return model.serialize(path.c_str()) && model.deserialize(path.c_str()); }

  // The characters are ranked in order, ten apart in distance.
  void answer(int clump, CLASSIFIER_NAME classifier, std::u16string_view characters) {
    CLUMPGRP& group = line.group(clump);
    for (int rank = 0; rank < std::ssize(characters); ++rank) {
      auto choice = std::make_unique<CLASS_CH>(classifier, 10 * rank, characters[rank]);
      choice->rank = static_cast<std::int16_t>(rank);
      // The list finds the place for the choice itself. The first one placed becomes the top
      // choice, and answers given later by other classifiers do not displace it.
      CLASS_CH* placed = insert_choice_into_poset(std::move(choice), group.choices);
      if (!group.top_choice) group.top_choice = placed;
    }
  }

  // Creates the combined choices from the classifiers' answers, prunes them and returns the
  // survivors in list order, best first. It may be called again after more answers have come in.
  std::u16string combined(int clump) {
    CLUMPGRP& group = line.group(clump);
    model.create_comb_chs(group, 0, COMB_TYPES::FixedVP, line.region());
    model.prune_comb_chs(group, nullptr, 0);
    std::u16string text;
    for (const CLASS_CH& choice : scored_in(group.choices)) text += choice.get_str();
    return text;
  }

  // A reading of the two clumps of the second word, or of the first of them.
  WORD_CH* read(std::u16string_view text, WordSource source, int class_lp = 0) {
    // Text position i is tied to clump 2 + i, so a text of one letter leaves the last clump
    // uncovered. The given class_lp goes to each letter, not to the word as a whole. The word
    // class is that of a system dictionary word whatever the source, so tests that need a
    // difference have to set it through the source or the values.
    std::vector<GRPNCH> pairs;
    for (int i = 0; i < std::ssize(text); ++i) {
      CLUMPGRP& group = line.group(2 + i);
      group.segmentation_lp = 0;
      pairs.push_back({&group, group.choices.emplace_back(text[i], RCOMB, class_lp)});
    }
    WORD_CH* reading = line.word(1).hypotheses.emplace_back();
    reading->setup(pairs);
    reading->source = source;
    reading->word_class = WordClass::SYS_DICT;
    return reading;
  }

  LANGPACK model;
  test::ClumpLine line = test::ClumpLine::of_boxes(
      {{5, 10, 15, 20}, {17, 10, 27, 20}, {45, 10, 55, 20}, {57, 10, 67, 20}}, {20, 10, 5, 25});
  // The test's name is part of the path, so tests that run side by side do not share a file.
  const std::string path =
      testing::TempDir() + "lpdata_" + testing::UnitTest::GetInstance()->current_test_info()->name();
};

TEST_F(LanguagePack, ModelComesBackFromItsFileUnlessDamaged) {
  const int a = model.find(u"a");
  SizeTables sizes;
  sizes[italic_gaps].resize(a + 1);
  sizes[italic_gaps][a] = {
      .leading = {.b = -1}, .trailing = {.b = -2}, .pairs = {{.reference = model.find(u"v"), .a = 0.5f}}};
  model.set_char_sizer(model.ch_count(), sizes);
  model.set_junk_chars(std::vector{0, 3, 9});
  ASSERT_TRUE(reload());

  const auto choice = [](char16_t ch) { return CLASS_CH(CSEL, 0, ch); };
  // The two kerns fit the sizes set above: the pair a-v takes 0.5 * 10 = 5 from 7 and leaves 2,
  // while a-a has no pair entry and gets 7 + 2 = 9 from the trailing -2.
  EXPECT_EQ(model.backward_kern_size(7, 10, true, choice(u'a'), choice(u'v'), false), 2);
  EXPECT_EQ(model.backward_kern_size(7, 10, true, choice(u'a'), choice(u'a'), false), 9);
  EXPECT_EQ(model.backward_space_size(15, true, choice(u'a'), choice(u'v')), 10);
  EXPECT_THAT(std::span(model.tables().junk_chars).first(3), testing::ElementsAre(2, 1, -1));
  // A character that the model does not have shares the index of the fallback character.
  EXPECT_EQ(model.ch_to_index(choice(u'字')), model.ch_to_index(choice(LANGPACK::fallback_char)));
  EXPECT_EQ(chop_valuer.log_prob(a, 0), probability_to_lp(0.05));

  // Cuts off one byte first and then a third of the rest each time, down to 1, since 1 * 2 / 3 is
  // 0. Each cut has to be refused and must leave nothing half loaded, neither in the model nor in
  // the global chop valuer.
  for (auto size = std::filesystem::file_size(path) - 1; size > 0; size = size * 2 / 3) {
    std::filesystem::resize_file(path, size);
    EXPECT_FALSE(model.deserialize(path.c_str())) << size;
    EXPECT_FALSE(model.is_trained() || chop_valuer.is_trained() || model.tables().class_count > 0);
  }
  // No path at all is accepted, unlike a damaged file.
  EXPECT_TRUE(model.deserialize(nullptr));
}

TEST_F(LanguagePack, AgreementOrdersTheCombinedChoices) {
  ASSERT_TRUE(reload());
  answer(0, CSEL, u"ce58");
  answer(0, PCC, u"e");
  answer(0, ZPX, u"e");
  // CSEL prefers the c, but the e has the first places of PCC and ZPX and moves ahead. The second
  // call must give the same, so combined choices from the first must not count as further votes.
  EXPECT_EQ(combined(0), u"ec5");
  EXPECT_EQ(combined(0), u"ec5");
  EXPECT_TRUE(line.group(0).flag(CLUMPGRP_FLAGS::digits_pruned));
  // The key is packed as digits of a mixed base: 3 + 4 = 7, then 7 * 5 + 4 = 39, 39 * 3 = 117 and
  // 117 * 5 = 585. A change in the order or size of one digit shifts the whole table.
  EXPECT_EQ(comb_kcon(agreement_on(CLASS_CH(CSEL, 0, u'c'), line.group(0))), (((3 + 4 * 1) * 5 + 4) * 3 + 0) * 5 + 0);

  // A choice that a reading points at survives being replaced.
  CLASS_CH* used = line.group(0).choices.front();
  // The flag keeps the object alive after the next combining has taken it off the list; without it
  // the pointer read below would dangle.
  used->set_flag(CLASS_CH_FLAGS::used_in_word);
  combined(0);
  EXPECT_FALSE(line.group(0).choices.contains(used));
  EXPECT_TRUE(used->is(u'e'));
}

TEST_F(LanguagePack, ADigitOfOneClassifierYieldsToOneOfTwo) {
  ASSERT_TRUE(reload());
  answer(0, ZPX, u"30");
  answer(1, ZPX, u"30");
  answer(1, CSEL, u"OD0");
  // With ZPX alone, the second figure is pruned. On the other clump the 0 has votes from both
  // classifiers and stays, while the 3 that ZPX put first goes.
  EXPECT_EQ(combined(0), u"3");
  EXPECT_EQ(combined(1), u"OD0");
}

TEST_F(LanguagePack, AdaptiveAnswersRescoreTheChoicesInPlace) {
  ASSERT_TRUE(reload());
  answer(0, CSEL, u"ce");
  ASSERT_EQ(combined(0), u"ce");
  CLUMPGRP& group = line.group(0);
  // Remembers the object of the second choice, because readings may hold such pointers. After the
  // adaptive answers the same object must stand in front with a new score and RCOMBA as its
  // classifier.
  const CLASS_CH* second = next_in_list(group.choices.front());

  answer(0, PCC, u"e");
  answer(0, AMM, u"eo");
  group.set_flag(CLUMPGRP_FLAGS::amm_segmented);
  EXPECT_EQ(combined(0), u"eco");
  EXPECT_EQ(group.choices.front(), second);
  EXPECT_EQ(second->classifier, RCOMBA);
}

// AMM names the nearest letter that the page has had: "i.v." would become "i.y.".
TEST_F(LanguagePack, ALetterNewToThePageIsNotItsNearest) {
  ASSERT_TRUE(reload());
  answer(0, CSEL, u"vy");
  for (const CLASSIFIER_NAME classifier : {PCC, ZPX}) answer(0, classifier, u"v");
  answer(0, AMM, u"y");
  const CLUMPGRP& group = line.group(0);
  // Marks the v as a letter for which AMM has no prototype. The y it names instead is then
  // believed when it is near, at 3, and less so at 11.
  group.first_choice_of(PCC)->amm_rating = amm_has_no_prototype;
  const auto lp_at = [&](int distance) {
    group.first_choice_of(AMM)->distance = distance;
    return model.auto_cls_lp(group, *group.first_choice_of(AMM), COMB_TYPES::FixedVP);
  };
  EXPECT_LT(lp_at(11), lp_at(3));
}

TEST_F(LanguagePack, AStrokeOfXHeightScoresAsAnI) {
  ASSERT_TRUE(reload());
  answer(1, CSEL, u"li");
  const auto lp_of = [&](char16_t ch) {
    return model.auto_cls_lp(line.group(1), CLASS_CH(CSEL, 0, ch), COMB_TYPES::FixedVP);
  };
  EXPECT_EQ(lp_of(u'i'), lp_of(u'l'));
  // The box reaches from 10 down to 20. With the x-line moved down to 14 its top rises above that
  // line, which speaks for the l. Both letters are scored at distance 0, so the shape's place
  // makes the difference.
  line.clump(1).sublines.x_line = 14;
  EXPECT_LT(lp_of(u'i'), lp_of(u'l'));
}

TEST_F(LanguagePack, VotesFilterLookalikes) {
  ASSERT_TRUE(reload());
  answer(0, CSEL, u"1lt");
  answer(1, CSEL, u".,'");
  for (const CLASSIFIER_NAME classifier : {PCC, ZPX}) {
    answer(0, classifier, u"l");
    answer(1, classifier, u",");
  }
  EXPECT_EQ(combined(0), u"lt1");
  EXPECT_EQ(combined(1), u",.'") << "a comma's tail would hang below the line";
  // Raising the baseline by 2 makes the mark hang below it, as a comma does, and the full stop is
  // then dropped.
  line.clump(1).sublines.baseline -= 2;
  EXPECT_EQ(combined(1), u",'");
}

TEST_F(LanguagePack, PrunerKeepsAlternativesWithinTheirMargin) {
  const auto partner = [&](const char16_t* other, int total, int distance) {
    return PrunerSample{CSEL, model.find(u"c"), model.find(other), 2, total, distance};
  };
  // The samples are set before the reload, so the pruner is tested as it comes back from the file.
  // They speak of the c alone, which is why the 6 on the other clump keeps its b.
  model.set_choice_pruner(std::vector{partner(u"o", 200, 13), partner(u"e", 10, 4), partner(u"a", 250, 50)});
  ASSERT_TRUE(reload());
  answer(0, CSEL, u"ceoa");
  answer(1, CSEL, u"6b");
  EXPECT_EQ(combined(0), u"co");
  EXPECT_EQ(combined(1), u"6b");
}

TEST_F(LanguagePack, SegmentationFollowsTheWorseSide) {
  ASSERT_TRUE(reload());
  answer(0, CSEL, u"m");
  CLUMPGRP& group = line.group(0);
  group.set_flag({CLUMPGRP_FLAGS::classified, CLUMPGRP_FLAGS::join_offered});
  line.region().join_fraction = 0.2f;
  // The value returned is that of the worse side: the broken side has 0.99, so the 0.4 comes from
  // the other one.
  EXPECT_EQ(model.set_autoseg_lp(group, line.region()), probability_to_lp(0.4));
  EXPECT_EQ(group.broken_lp, probability_to_lp(0.99));
  EXPECT_EQ(vpjoined_kcon(*group.top_choice, group, line.region()), 2 + 32);
  EXPECT_EQ(vpbroken_kcon(*group.top_choice, group, line.region()), 1 + 32 * 1);

  for (const auto& [distance, lp] :
       {std::pair{9, -9}, {19, -37}, {39, -230}, {69, -3140}, {70, -3240}, {125, -300000}}) {
    // The cost grows slowly at first and then steeply: distance 9 costs 9 in all, while the single
    // step from 69 to 70 costs 100. At 125 it has reached 300000.
    EXPECT_EQ(LANGPACK::log_prob(CLASS_CH(PCC, distance, u'a')), lp);
  }
}

TEST_F(LanguagePack, DictionaryWordWinsUnlessFarBehind) {
  ASSERT_TRUE(reload());
  for (const auto& [class_lp, winner] : {std::pair{-20000, u"of"}, {-100000, u"0f"}}) {
    WORDGRP& word = line.word(1);
    word.hypotheses.clear();
    read(u"0f", WordSource::TOPCHOICE);
    read(u"of", WordSource::SYS_DICT, class_lp);
    WordPoset slots;
    // The three steps depend on each other: collecting fills the slots, valuing sets the worth of
    // the words in them, and ordering sorts the list by it. A listed word may be 20000 worse for
    // each letter and still win, but not 100000.
    EXPECT_EQ(model.collect_word_poset(word, slots), 1);
    model.value_word_poset(slots, WTREE_TYPES::iterations, word);
    model.order_word_poset(word.hypotheses);
    EXPECT_EQ(word.hypotheses.front()->string(), winner);
  }
}

TEST(AmmWordValues, CompareOnlyWhereTheReadingsDiffer) {
  test::Lattice line(u"come");
  WORDGRP& word = line.word(0);
  const auto rate = [&](int letter, char16_t ch, int rating) {
    line.group(letter).choices.emplace_back(AMM, rating, ch)->amm_rating = static_cast<std::int16_t>(rating);
    line.group(letter).weight = 10;
  };
  WORD_CH& come = line.give_reading(word);
  std::vector<GRPNCH> pairs(come.pairs().begin(), come.pairs().end());
  // Copies the pairs of the first reading and swaps only the first letter, so the two share their
  // other choices.
  pairs[0].choice = test::offer(line.group(0), u'e', -2000);
  WORD_CH& eome = *word.hypotheses.emplace_back();
  eome.setup(pairs);
  rate(0, u'c', 20);
  rate(0, u'e', 10);
  rate(1, u'o', 90);
  // The lower rating is better, so the e with 10 beats the c with 20 and gives its word 1 and the
  // other -1. The 90 of the o belongs to both readings and must not count.
  value_word_poset_amm(word.hypotheses);
  EXPECT_EQ(eome.word_lp, 1);
  EXPECT_EQ(come.word_lp, -1);
}

// The trees put all misfits in one class.
TEST_F(LanguagePack, BetweenWordsOfLikeWorthTheLettersDecide) {
  WORDGRP& word = line.word(1);
  word.hypotheses.clear();
  // Overwrites the values after the reading is set up, so each case fixes the worth of the word
  // and that of its letters independently.
  const auto add = [&](std::u16string_view text, int word_lp, int class_lp) {
    WORD_CH* reading = read(text, WordSource::VITERBI);
    reading->word_lp = word_lp;
    reading->class_lp = class_lp;
  };
  add(u"FU", -19000, -80000);
  add(u"EU", -20000, -5000);
  // FU is ahead by 1000 as a word, but its letters are 75000 worse, and so EU wins.
  model.order_word_poset(word.hypotheses);
  EXPECT_EQ(word.hypotheses.front()->string(), u"EU");

  // But not between figures and letters of one shape.
  for (const auto& [letters, figures] : {std::pair(u"oo", u"00"), {u"SS", u"$5"}}) {
    word.hypotheses.clear();
    add(letters, -20000, -5000);
    add(figures, -19000, -80000);
    model.order_word_poset(word.hypotheses);
    // The gaps are the same as above, yet the better word value decides here.
    EXPECT_EQ(word.hypotheses.front()->string(), figures);
  }
}

// The list has "Plums", and not "Flums".
TEST_F(LanguagePack, NoListedWordReplacesLettersThatAllClassifiersSee) {
  const struct {
    // The first letters seen by three classifiers, and the winner between a printed Fe and a
    // listed Pe. The F holds only if all three put it first: one dissent, by AMM or by CSEL, lets
    // the listed word in, and so does a PCC that stands alone. An empty string adds no choice.
    std::u16string_view csel, pcc, amm, winner;
  } cases[] = {
      {u"FP", u"FP", u"F", u"Fe"},
      {u"FP", u"FP", u"P", u"Pe"},  // worn
      {u"PF", u"FP", u"F", u"Pe"},
      {u"", u"FP", u"", u"Pe"},
  };
  WORDGRP& word = line.word(1);
  for (const auto& [csel, pcc, amm, winner] : cases) {
    word.hypotheses.clear();
    line.group(2).clear_choices();
    answer(2, CSEL, csel);
    answer(2, PCC, pcc);
    answer(2, AMM, amm);
    read(u"Fe", WordSource::TOPCHOICE, -20000)->word_lp = -200000;
    read(u"Pe", WordSource::SYS_DICT, -230000);
    model.order_word_poset(word.hypotheses);
    EXPECT_EQ(word.hypotheses.front()->string(), winner) << testing::PrintToString(std::u16string(amm));
    // A cut may have taken a part of the letter.
    line.group(2).set_flag(CLUMPGRP_FLAGS::chopped);
    model.order_word_poset(word.hypotheses);
    EXPECT_EQ(word.hypotheses.front()->string(), u"Pe");
    // The cases share this group, so the flag has to be taken back before the next one.
    line.group(2).set_flag(CLUMPGRP_FLAGS::chopped, false);
  }

  word.hypotheses.clear();
  // Joins both clumps into one group, so the w covers the same ink as the two letters of its
  // rival. CSEL and PCC see the w in the whole, which protects it against a split reading that is
  // not from a dictionary.
  CLUMPGRP& whole = *line.group(2).start->join(line.group(3).end);
  whole.segmentation_lp = 0;
  for (const CLASSIFIER_NAME classifier : {CSEL, PCC}) whole.choices.emplace_back(u'w', classifier, 0);
  WORD_CH& printed = *word.hypotheses.emplace_back();
  printed.setup(std::vector<GRPNCH>{{&whole, whole.choices.emplace_back(u'w', RCOMB, -20000)}});
  printed.source = WordSource::TOPCHOICE;
  printed.word_lp = -200000;
  read(u"vv", WordSource::VITERBI, -35000);
  model.order_word_poset(word.hypotheses);
  EXPECT_EQ(word.hypotheses.front()->string(), u"w");
}

// AMM names the nearest letter that it has learnt, however far.
TEST_F(LanguagePack, ALetterThatIsNewToThePageIsNoOther) {
  for (const auto& [distance, winner] : {std::pair{12, u"De"}, {1, u"Oe"}}) {
    line.word(1).hypotheses.clear();
    line.group(2).clear_choices();
    for (const CLASSIFIER_NAME classifier : {CSEL, PCC}) answer(2, classifier, u"D");
    // With the classifier first, the number is a distance; where the character comes first, as in
    // read, it is a log probability. At distance 12 the O of AMM does not count against the D that
    // the others see, but at 1 it does.
    line.group(2).choices.emplace_back(AMM, distance, u'O');
    read(u"De", WordSource::TOPCHOICE, -20000)->word_lp = -200000;
    read(u"Oe", WordSource::SYS_DICT, -150000);
    model.order_word_poset(line.word(1).hypotheses);
    EXPECT_EQ(line.word(1).hypotheses.front()->string(), winner);
  }
}

// The Russian list has "штанов", and not "Штапов". CSEL does not know these letters.
TEST_F(LanguagePack, NoListedWordReplacesClearCyrillicLetters) {
  for (const auto& [by_zpx, winner] : {std::pair(u"п", u"па"), {u"н", u"на"}}) {
    line.word(1).hypotheses.clear();
    line.group(2).clear_choices();
    // This Latin n must not count as a vote against the Cyrillic letter. PCC and ZPX together
    // protect the п, and once ZPX sees an н the listed word wins.
    answer(2, CSEL, u"n");
    answer(2, PCC, u"п");
    answer(2, ZPX, by_zpx);
    read(u"па", WordSource::TOPCHOICE, -20000)->word_lp = -200000;
    read(u"на", WordSource::SYS_DICT, -230000);
    model.order_word_poset(line.word(1).hypotheses);
    EXPECT_EQ(line.word(1).hypotheses.front()->string(), winner);
  }
}

// Or "Hillyard" would become "Halyard". Each stroke may as well be an I.
TEST_F(LanguagePack, NoListedWordJoinsClearStrokes) {
  for (const auto& [joined_lp, winner] : {std::pair{-240000, u"ll"}, {-100000, u"a"}}) {
    WORDGRP& word = line.word(1);
    word.hypotheses.clear();
    read(u"ll", WordSource::TOPCHOICE, -30000)->word_lp = -200000;
    CLUMPGRP& joined = *line.group(2).start->join(line.group(3).end);
    joined.segmentation_lp = 0;
    WORD_CH& listed = *word.hypotheses.emplace_back();
    // The joined letter covers both strokes as one pair. At -240000 it is too poor to replace two
    // strokes of -30000 each, but at -100000 the listed word wins.
    listed.setup(std::vector<GRPNCH>{{&joined, joined.choices.emplace_back(u'a', RCOMB, joined_lp)}});
    listed.source = WordSource::SYS_DICT;
    model.order_word_poset(word.hypotheses);
    EXPECT_EQ(word.hypotheses.front()->string(), winner);
  }
}

// Where the "а" of "Вагин" touches the "г", its tail makes a "т" of that, as in "ватин".
TEST_F(LanguagePack, NoListedWordMovesTheCutBetweenClearLetters) {
  test::ClumpLine touching =
      test::ClumpLine::of_boxes({{5, 10, 15, 20}, {16, 10, 18, 20}, {19, 10, 29, 20}}, {20, 10, 5, 25});
  touching.break_words(10);
  // The narrow middle box belongs to both groups. One reading gives it to the first letter and the
  // other to the second, so the two readings differ in the place of the cut as well as in the last
  // letter.
  CLUMPGRP& first = *touching.group(0).start->join(touching.group(1).end);
  CLUMPGRP& second = *touching.group(1).start->join(touching.group(2).end);
  WORD_CH_LIST& readings = touching.word(0).hypotheses;
  const auto read = [&](CLUMPGRP& left, CLUMPGRP& right, char16_t letter, int lp, WordSource source) {
    left.segmentation_lp = right.segmentation_lp = 0;
    WORD_CH& reading = *readings.emplace_back();
    reading.setup(std::vector<GRPNCH>{{&left, left.choices.emplace_back(u'а', RCOMB, 0)},
                                      {&right, right.choices.emplace_back(letter, RCOMB, lp)}});
    reading.source = source;
    return &reading;
  };
  for (const CLASSIFIER_NAME classifier : {CSEL, PCC}) {
    // The first letter looks the same with and without the middle box, so it cannot settle where
    // the cut belongs.
    first.choices.emplace_back(u'а', classifier, 0);
    touching.group(0).choices.emplace_back(u'а', classifier, 0);
  }
  for (const CLASSIFIER_NAME classifier : {PCC, ZPX}) touching.group(2).choices.emplace_back(u'г', classifier, 0);
  for (const auto& [by_shape, winner] : {std::pair(u'г', u"аг"), {u'т', u"ат"}}) {
    readings.clear();
    second.clear_choices();
    // This answer decides: if the wider second half still looks like a г, the printed reading
    // stays, and if it looks like a т, the listed word wins.
    second.choices.emplace_back(PCC, 40, by_shape);
    read(first, touching.group(2), u'г', -20000, WordSource::TOPCHOICE)->word_lp = -200000;
    read(touching.group(0), second, u'т', -70000, WordSource::SYS_DICT);
    model.order_word_poset(readings);
    EXPECT_EQ(readings.front()->string(), winner);
  }
}

// "Kalev" is a name, but "everv" a word whose "y" has lost its tail.
TEST_F(LanguagePack, AListedWordMayLackTheTailOfALetter) {
  test::ClumpLine worn = test::ClumpLine::of_boxes(
      {{5, 10, 15, 20}, {17, 10, 27, 20}, {29, 10, 39, 20}, {41, 10, 51, 20}, {53, 10, 63, 20}}, {20, 10, 5, 25});
  worn.break_words(10);
  WORD_CH_LIST& readings = worn.word(0).hypotheses;
  // The last letter is a v to three classifiers, which would protect it from a listed word if the
  // lost tail were not allowed for.
  for (const CLASSIFIER_NAME classifier : {CSEL, PCC, AMM}) worn.group(4).choices.emplace_back(u'v', classifier, 0);
  worn.group(4).choices.emplace_back(u'y', CSEL, 1);  // it does not see tails
  const auto read = [&](std::u16string_view text, WordSource source, int last_lp) {
    std::vector<GRPNCH> pairs;
    for (std::size_t i = 0; i < text.size(); ++i) {
      worn.group(i).segmentation_lp = 0;
      // The given value goes to the last of the five letters, the one in doubt; the others get 0.
      pairs.push_back({&worn.group(i), worn.group(i).choices.emplace_back(text[i], RCOMB, i == 4 ? last_lp : 0)});
    }
    WORD_CH& reading = *readings.emplace_back();
    reading.setup(pairs);
    reading.source = source;
    return &reading;
  };
  // The evidence on the last letter is the same in both cases. The word in small letters gives way
  // to the listed one, and the one with a capital keeps its v.
  for (const auto& [print, listed, winner] :
       {std::tuple(u"everv", u"every", u"every"), {u"Arlev", u"Arley", u"Arlev"}}) {
    readings.clear();
    read(print, WordSource::TOPCHOICE, -1000)->word_lp = -200000;
    read(listed, WordSource::SYS_DICT, -150000);
    model.order_word_poset(readings);
    EXPECT_EQ(readings.front()->string(), winner);
  }
}

// The list has "Hartmans", but not "Hartman". To CSEL a wide caret is a hyphen.
TEST_F(LanguagePack, NoLikelierWordReplacesASignThatFitsTheLineBetter) {
  const struct {
    std::u16string_view printed, likelier, csel;
  } cases[] = {{u"n,", u"ns", u","}, {u"m^", u"mA", u"^"}, {u"0^", u"0-", u"-"}};
  WORDGRP& word = line.word(1);
  for (const auto& [printed, likelier, csel] : cases) {
    line.group(3).clear_choices();
    answer(3, CSEL, csel);
    // PCC and AMM see the printed sign in all three cases, while CSEL sides with the rival in the
    // last one.
    for (const CLASSIFIER_NAME classifier : {PCC, AMM}) answer(3, classifier, printed.substr(1));
    for (const bool is_out_of_line : {true, false}) {
      word.hypotheses.clear();
      read(printed, WordSource::TOPCHOICE, -1000)->word_lp = -200000;
      // The flag is set on the last letter of the likelier word and is all that differs between
      // the two passes. read makes a new choice each time, so the flag of the first pass does not
      // reach the second.
      read(likelier, WordSource::SYS_DICT, -9000)
          ->pairs()
          .back()
          .choice->set_flag(CLASS_CH_FLAGS::bad_sublines, is_out_of_line);
      model.order_word_poset(word.hypotheses);
      EXPECT_EQ(word.hypotheses.front()->string(), is_out_of_line ? printed : likelier);
    }
  }
}

// Else "OS/2" is "05/2". In small print a 5 may look like an "S", but not to all.
TEST_F(LanguagePack, NoNumberReplacesAnSThatAllClassifiersSee) {
  WORDGRP& word = line.word(1);
  // In the second case CSEL puts the 5 ahead of the S. PCC still sees an S, but the two no longer
  // agree, and the number wins.
  for (const auto& [by_shape, winner] : {std::pair(u"S", u"S/"), {u"5S", u"5/"}}) {
    word.hypotheses.clear();
    line.group(2).clear_choices();
    answer(2, CSEL, by_shape);
    answer(2, PCC, u"S");
    read(u"S/", WordSource::TOPCHOICE, -1000)->word_lp = -200000;
    read(u"5/", WordSource::SYS_DICT, -230000);
    model.order_word_poset(word.hypotheses);
    EXPECT_EQ(word.hypotheses.front()->string(), winner);
  }
}

// The halves of the first "æ" of a page fit better than it does, but not where an "a" and an "e" touch.
TEST_F(LanguagePack, ALigatureIsNoTwoLetters) {
  // The language list is global and is put back at the end. The checks in between use EXPECT, so a
  // failure does not leave the test before that.
  const std::vector<LANGUAGES> languages = std::exchange(GlobalInfo::langs, {LANGUAGES::danish});
  for (const auto& [by_shape, winner] : {std::pair(u'æ', u"æ"), {u'a', u"ae"}}) {
    WORDGRP& word = line.word(1);
    word.hypotheses.clear();
    read(u"ae", WordSource::VITERBI, -5000)->word_lp = -20000;
    CLUMPGRP& whole = *line.group(2).start->join(line.group(3).end);
    // Clears the joined group so that shapes from the first pass cannot vote in the second.
    whole.clear_choices();
    whole.choices.emplace_back(by_shape, CSEL, 0);
    whole.choices.emplace_back(u'æ', PCC, 0);
    WORD_CH& joined = *word.hypotheses.emplace_back();
    joined.setup(std::vector<GRPNCH>{{&whole, whole.choices.emplace_back(u'æ', RCOMB, -20000)}});
    joined.source = WordSource::VITERBI;
    // The ligature starts 100000 behind the two letters. It wins when CSEL and PCC both see it in
    // the whole shape, and loses when CSEL sees an a there.
    joined.word_lp = -120000;
    model.order_word_poset(word.hypotheses);
    EXPECT_EQ(word.hypotheses.front()->string(), winner);
  }
  GlobalInfo::langs = languages;
}

// Or "1851-A" would be read as "18514".
TEST_F(LanguagePack, NoFigureReplacesTwoClearCharacters) {
  // The figure is equally poor in both cases, at -290000, so the quality of the two printed
  // characters decides: at -500 each they stay, and at -60000 each they give way.
  for (const auto& [print_lp, winner] : {std::pair{-500, u"-A"}, {-60000, u"4"}}) {
    WORDGRP& word = line.word(1);
    word.hypotheses.clear();
    read(u"-A", WordSource::TOPCHOICE, print_lp)->word_lp = -200000;
    CLUMPGRP& joined = *line.group(2).start->join(line.group(3).end);
    joined.segmentation_lp = 0;
    WORD_CH& number = *word.hypotheses.emplace_back();
    number.setup(std::vector<GRPNCH>{{&joined, joined.choices.emplace_back(u'4', RCOMB, -290000)}});
    number.source = WordSource::SYS_DICT;
    model.order_word_poset(word.hypotheses);
    EXPECT_EQ(word.hypotheses.front()->string(), winner);
  }
}

TEST_F(LanguagePack, ContextSettlesStrokes) {
  ASSERT_TRUE(reload());
  WORDGRP& word = line.word(1);
  WordPoset slots;
  slots[WordPoset::top_choice] = read(u"In", WordSource::TOPCHOICE);
  slots[WordPoset::viterbi] = read(u"in", WordSource::VITERBI);
  model.value_word_poset(slots, WTREE_TYPES::iterations, word);
  model.order_word_poset(word.hypotheses);
  // Both readings fit the strokes equally well, and valuing the words puts the small letter first.
  EXPECT_EQ(word.hypotheses.front()->string(), u"in");

  const auto first_of = [&](const char16_t* best, const char16_t* rival, StrokeBias bias) {
    word.hypotheses.clear();
    // The unrelated reading in the middle shows that reordering touches the first place alone:
    // whichever form wins, xx has to stay second.
    for (const char16_t* text : {best, u"xx", rival}) read(text, WordSource::VITERBI);
    model.reorder_I_and_1(bias, word.hypotheses);
    EXPECT_EQ(next_in_list(word.hypotheses.front())->string(), u"xx");
    return word.hypotheses.front()->string();
  };
  EXPECT_EQ(first_of(u"1,", u"I,", StrokeBias::none), u"1,");
  EXPECT_EQ(first_of(u"1,", u"I,", StrokeBias::letter), u"I,");
  // After a dollar sign the stroke is a figure, even against a bias towards letters and even when
  // the letter came first.
  EXPECT_EQ(first_of(u"$1", u"$I", StrokeBias::letter), u"$1");
  EXPECT_EQ(first_of(u"$I", u"$1", StrokeBias::none), u"$1");
}

TEST_F(LanguagePack, WhatPrecedesChoosesBetweenTheFormsOfIl) {
  WORDGRP& word = line.word(1);
  for (const auto& [previous, winner] : {std::pair{u'.', u"Il"}, {u'e', u"il"}}) {
    // Clump 1 ends the word before, so its answer is what precedes the reading. After a full stop
    // the capital form wins, after an e the small one.
    line.group(1).clear_choices();
    answer(1, CSEL, {&previous, 1});
    word.hypotheses.clear();
    WordPoset slots;
    slots[WordPoset::top_choice] = read(u"II", WordSource::TOPCHOICE);
    slots[WordPoset::second_top_choice] = read(u"Il", WordSource::TOPCHOICE);
    slots[WordPoset::dictionary] = read(u"il", WordSource::SYS_DICT);
    // Leaves the wrong form II barely behind, so settling has to do the rest.
    slots[WordPoset::top_choice]->word_lp = -1;
    settle_initial_i(slots, word, LANGUAGES::french);
    model.order_word_poset(word.hypotheses);
    EXPECT_EQ(word.hypotheses.front()->string(), winner);
  }
}

TEST_F(LanguagePack, AMarkBesideALetterIsItsCaron) {
  const auto first_of = [&](std::u16string_view split, std::u16string_view word) {
    // The joined letter is a reading of one character and covers the first clump alone, while the
    // split one also takes the mark beside it.
    line.word(1).hypotheses.clear();
    WordPoset slots;
    slots[WordPoset::dictionary] = read(word, WordSource::SYS_DICT);
    slots[WordPoset::top_choice] = read(split, WordSource::TOPCHOICE);
    slots[WordPoset::dictionary]->word_lp = -1;
    settle_apostrophes(slots);
    model.order_word_poset(line.word(1).hypotheses);
    return line.word(1).hypotheses.front()->string();
  };
  EXPECT_EQ(first_of(u"t’", u"ť"), u"ť");
  // The caron letter must have the printed letter as its base, so a listed ť does not replace a d
  // with a mark.
  EXPECT_EQ(first_of(u"d’", u"ť"), u"d’");
}

// A "c" may be what a cut left of an "o", and an "rn" a broken "m", unless the "r" is a clear one.
TEST_F(LanguagePack, DictionariesKnowWhatCutAndBrokenLettersWere) {
  const struct {
    std::u16string_view read, listed;
    int distance;
    bool is_cut, is_listed_meant;
  } cases[] = {{u"cr", u"or", 9, true, true},
               {u"cr", u"or", 9, false, false},
               {u"rn", u"m", 90, false, true},
               {u"rn", u"m", 9, false, false}};
  for (const auto& [text, listed, distance, is_cut, is_listed_meant] : cases) {
    line.word(1).hypotheses.clear();
    // Set both ways in each case, so nothing is left over from the case before.
    line.group(2).set_flag(CLUMPGRP_FLAGS::chopped, is_cut);
    line.group(2).choices.clear();
    // The distance tells how clear the first letter is. At 90 the r is poor and the rn may be a
    // broken m; at 9 it is clear and stays. The c at 9 gives way only where a cut was made.
    line.group(2).choices.emplace_back(CLASSIFIER_NAME::PCC, distance, text.front());
    WordPoset slots;
    slots[WordPoset::dictionary] = read(listed, WordSource::SYS_DICT, -43000);
    slots[WordPoset::top_choice] = read(text, WordSource::TOPCHOICE);
    slots[WordPoset::dictionary]->word_lp = -1;
    settle_touching_letters(slots);
    model.order_word_poset(line.word(1).hypotheses);
    EXPECT_EQ(line.word(1).hypotheses.front()->string(), is_listed_meant ? listed : text);
  }
}

// To the dictionaries, "m’" is a word with a quotation mark, and "m2" none.
TEST_F(LanguagePack, TheClassifiersTellARaisedFigureFromAnApostrophe) {
  for (const auto& [figure_lp, winner] : {std::pair{-20000, u"m2"}, {-90000, u"m'"}}) {
    line.word(1).hypotheses.clear();
    WordPoset slots;
    slots[WordPoset::dictionary] = read(u"m'", WordSource::SYS_DICT);
    slots[WordPoset::top_choice] = read(u"m2", WordSource::TOPCHOICE);
    // The letters of the quoted form are fixed at -50000. A figure at -20000 beats that and wins
    // although its word stands at -90000, while one at -90000 loses.
    slots[WordPoset::dictionary]->class_lp = -50000;
    slots[WordPoset::top_choice]->class_lp = figure_lp;
    slots[WordPoset::top_choice]->word_lp = -90000;
    settle_apostrophes(slots);
    model.order_word_poset(line.word(1).hypotheses);
    EXPECT_EQ(line.word(1).hypotheses.front()->string(), winner);
  }
}

// Uses the global language pack rather than the fixture's model, so it is cleared at the end. The
// string comes back unchanged as the best reading for each kind, even where it is no word at all.
TEST_F(LanguagePack, TheSearchesTellWhatKindOfWordAStringIs) {
  ASSERT_EQ(langpack.init_recognition(nullptr), RECERR::ok);
  PFSM_FACTORY factory;
  test::set_up_words(factory, {u"clear"});
  using enum WordKind;
  for (const auto& [text, kind] :
       {std::pair{u"clear", word}, {u"1911", number}, {u"QRZ", capitals}, {u"clearb", letters}, {u"c7e#r", other}}) {
    std::unique_ptr<WORD_CH> best;
    EXPECT_EQ(langpack.analyse_word_string(text, &factory, &best), kind);
    EXPECT_TRUE(best && best->string() == text);
  }
  langpack.clear_all();
}

TEST_F(LanguagePack, PoorWordsAreNoiseOnNoisyPagesOnly) {
  TREE_PROB& tree = model.set_word_tree(WTREE_TYPES::junk);
  // The table size is the product of the six dimensions, 241920 entries, and has to match
  // junk_dims. The rule then makes the first key decide alone: 0.1 where it is 5 and 0.9
  // elsewhere.
  tree.create(1, 6 * 6 * 5 * 7 * 6 * 32, junk_dims, 0);
  tree.setup(0,
             training::table_by_rule(junk_dims, [](const training::RuleKey& key) { return key[0] == 5 ? 0.1 : 0.9; }));
  // All calls share one word, so the model has to clear the flag as well as set it. A level of 0
  // stands for a page without noise, on which even a poor word is kept.
  const auto is_noise = [&](int class_lp, float level, std::u16string_view text = u"~;") {
    PARA_CH chosen;
    chosen.push_back({&line.word(1), read(text, WordSource::TOPCHOICE, class_lp)});
    model.set_noise_conf(line.region(), chosen, 0, level);
    return line.word(1).flag(WORDGRP_FLAGS::noise);
  };
  EXPECT_TRUE(is_noise(-50000, 0.1f));
  EXPECT_FALSE(is_noise(-50000, 0));
  EXPECT_FALSE(is_noise(-1000, 0.1f));
  EXPECT_TRUE(is_noise(-50000, 0.1f, u"≤"));
  answer(2, PCC, u"≤");
  EXPECT_FALSE(is_noise(-50000, 0.1f, u"≤")) << "a sign that only PCC knows";
  for (const int clump : {2, 3}) line.clump(clump).set_flag(CLUMP_FLAGS::nil_sign);
  EXPECT_FALSE(is_noise(-50000, 0.1f)) << "a dash that stands for nothing in a table";
}

TEST_F(LanguagePack, TheTailOfAJTakesNoRoomFromASpace) {
  // The lower half lies below the baseline.
  test::ClumpLine tailed({"##....##", "##....##", "......##", "....####"}, 5, {10, 5, 0, 20});
  tailed.break_words(1000);
  FONT_STAT_LIST fonts;
  fonts.emplace_back()->space = {.mean = 14, .count = 10, .spread = 3};
  font_mgr.setup_font_list(fonts, model);
  WORDGRP& word = tailed.word(0);
  word.font = 1;
  const struct {
    std::u16string_view text;
    bool italic;
    float correction;
  } cases[] = {{u"fJ", false, 10}, {u"fj", false, 10}, {u"fJ", true, 10}, {u"fj", true, 0}, {u"fe", false, 0}};
  for (const auto& [text, italic, correction] : cases) {
    tailed.read_as(text);
    word.set_flag(WORDGRP_FLAGS::italic, italic);
    const auto side = [&](int i) { return GapSide{tailed.group(i).top_choice, &tailed.group(i), &word}; };
    // The correction of 10 is the room that the tail takes from the gap, 20 - 10. An italic j gets
    // none, and neither does a letter without a tail.
    EXPECT_EQ(model.compute_space_thr(side(0), side(1), 0, 0).value().gap_correction, correction);
  }
}

TEST_F(LanguagePack, SpaceThresholdLiesEquallyManyDeviationsFromKernAndSpace) {
  line.read_as(u"ab23");
  // Dividing by 2 finds the word of a clump: 0 and 1 lie in the first, 2 and 3 in the second.
  const auto side = [&](int clump) {
    return GapSide{line.group(clump).top_choice, &line.group(clump), &line.word(clump / 2)};
  };
  // Without a font there is nothing to measure against, and the result is empty.
  EXPECT_FALSE(model.compute_space_thr(side(0), side(1), 0, 0));

  FONT_STAT_LIST fonts;
  FONT_STAT* font = fonts.emplace_back();
  font->kern = {.mean = 2, .count = 50, .spread = 1};
  font->space = {.mean = 14, .count = 10, .spread = 3};
  font_mgr.setup_font_list(fonts, model);
  line.word(0).font = line.word(1).font = 1;
  // From 2 with a spread of 1 and 14 with a spread of 3, the point 5 is three deviations from the
  // kern and three from the space.
  EXPECT_EQ(model.compute_space_thr(side(0), side(1), 0, 0).value().threshold, 5);

  // Digits 10 wide in cells of 14 stand 4 apart of themselves.
  const SpaceThreshold digits = model.compute_space_thr(side(2), side(3), 14, 0).value();
  EXPECT_EQ(digits.space, 9);
  EXPECT_EQ(digits.gap_correction, -2);

  // What a font knows of the spaces between digits counts, unless it is too narrow for one.
  for (const auto& [digit_gap, space] : {std::pair{12.0f, 12.0f}, std::pair{5.0f, 14.0f}}) {
    font_mgr.nfont_from_index(1)->digit_gap = {.mean = digit_gap, .count = 1};
    // A digit gap of 12 is taken as the space; one of 5 is too narrow, and the font's own 14 is
    // used.
    EXPECT_EQ(model.compute_space_thr(side(2), side(3), 0, 0).value().space, space);
  }

  // The two digits begin at 45 and 57, a pitch of 12. A cell of 16 does not fit that, and one of 7
  // is narrower than the digits, which are 10 wide.
  line.region().para().push_back({&line.word(1), read(u"23", WordSource::TOPCHOICE)});
  EXPECT_TRUE(LANGPACK::test_fp_digits(line.region(), 0, 0, 12));
  EXPECT_FALSE(LANGPACK::test_fp_digits(line.region(), 0, 0, 16));
  EXPECT_FALSE(LANGPACK::test_fp_digits(line.region(), 0, 0, 7));
}

}  // namespace
}  // namespace zelk
